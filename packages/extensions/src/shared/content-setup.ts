import type { Manifest } from "./manifest.ts"

/** What the extension's part in a web page knows from the start. */
export interface ContentSetup {
  readonly id: string
  /** The id that the store and other services know. */
  readonly storeId: string
  /** Where its files are found from a web page. */
  readonly files: string
  readonly manifest: Manifest
  readonly locale: string
  /** Its translated texts, as JSON. */
  readonly messages: string
  readonly isPrivate: boolean
  /** The world is for scripts of the user, which have little of what extensions have. */
  readonly forUser?: { readonly messaging: boolean }
}

/** The name under which the main process reaches the extension's part in a web page. */
export const CONTENT_HANDLE = "ferruneContent"
export const CONTENT_BINDING = "ferruneExtension"
/** Below the address of its files. */
export const LAST_WORDS = "ferrune-last-words"

export interface ContentHandle {
  /** The main process listens from now on. As the document goes, it knows by that secret who speaks. */
  readonly open: (secret: string) => void
  readonly receive: (message: unknown) => unknown
  /** Takes what the page's own scripts send under this event. */
  readonly hearPage: (event: string) => void
  /** False when the script ran already in this document. */
  readonly begin: (script: string) => boolean
  /** Adds a style sheet, or takes it away again. */
  readonly style: (css: string, isShown: boolean) => void
}
