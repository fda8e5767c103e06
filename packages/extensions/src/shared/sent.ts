export interface SentEvent {
  readonly name: string
  readonly args: ReadonlyArray<unknown>
}

/** Who speaks to an extension: its own contexts, another extension or a page itself, or a script of the user in a page. */
export type Speaker = "Own" | "Stranger" | "UserScript"

/** What a context hears as it starts: it may have missed what others were told. */
export interface Started {
  readonly isStorageHeard: boolean
  readonly isFramed: boolean
}

/** What the main process sends. An answer that is awaited comes from the first context that has one. */
export type Sent =
  | { readonly _tag: "Events"; readonly events: ReadonlyArray<SentEvent>; readonly isAwaited?: boolean }
  /** A server asks for a name and a password. */
  | { readonly _tag: "SignIn"; readonly details: object }
  | {
      readonly _tag: "Message"
      readonly from: Speaker
      readonly message: unknown
      readonly sender: object
      /** Only for the extension's document that this page shows. */
      readonly page?: number
      /** The document that it comes from, which doesn't hear itself. */
      readonly except?: string | undefined
    }
  | {
      readonly _tag: "Connect"
      readonly from: Speaker
      readonly port: string
      readonly name: string
      readonly sender: object
      readonly except?: string | undefined
    }
  | {
      readonly _tag: "Post"
      readonly port: string
      readonly message: unknown
    }
  | { readonly _tag: "Close"; readonly port: string }
  /** Runs a function of the worker's `chrome`, such as "storage.local.get". */
  | {
      readonly _tag: "Run"
      readonly path: string
      readonly args: ReadonlyArray<unknown>
    }
  /** Content scripts want to hear of changes in its storage. */
  | { readonly _tag: "TellStorage" }
  /** A page of its own in a frame of a web page listens to messages. */
  | { readonly _tag: "Framed" }

/** What a part in a web page hears beside. */
export interface CallAnswer {
  readonly _tag: "Answer"
  readonly call: number
  readonly value?: unknown
  readonly error?: string
}

export type Logged = readonly [level: string, message: string, source: string, line: number]
