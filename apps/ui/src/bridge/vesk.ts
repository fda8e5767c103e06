export type ActionState = {
  readonly icon: string
  readonly title: string
  readonly badge: string
  readonly color: string
}

/** What the page bridge gives an interface document. */
export type Vesk = {
  readonly onState: (listener: (update: unknown) => void) => () => void
  readonly onHistory: (listener: (history: unknown) => void) => () => void
  /** One listener at a time, which also hears the last notice that came before it. */
  readonly onPilot: (listener: (id: unknown) => void) => () => void
  readonly ready: () => void
  readonly send: (command: unknown) => void
  readonly sync: (request: unknown) => void
  readonly workspace: (request: unknown) => void
  readonly onWorkspace: (listener: (reply: unknown) => void) => () => void
  readonly agency: (request: unknown) => void
  readonly onAgency: (listener: (reply: unknown) => void) => () => void
  /** Tells how an extension's toolbar button looks, now and whenever that changes. */
  readonly observeAction: (
    profile: string,
    ephemeral: boolean,
    id: string,
    update: (state: ActionState) => void,
  ) => () => void
}

declare global {
  var vesk: Vesk | undefined
}
