/** What the page bridge gives an interface document. */
export type Vesk = {
  readonly onState: (listener: (update: unknown) => void) => () => void
  readonly onHistory: (listener: (history: unknown) => void) => () => void
  /** One listener at a time, which also hears the last notice that came before it. */
  readonly onPilot: (listener: (id: unknown) => void) => () => void
  readonly ready: () => void
  readonly send: (command: unknown) => void
  readonly sync: (request: unknown) => void
}

declare global {
  var vesk: Vesk | undefined
}
