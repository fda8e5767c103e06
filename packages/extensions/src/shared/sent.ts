/** What the main process sends. An answer that is awaited comes from the first context that has one. */
export type Sent =
  | readonly ["event", name: string, args: ReadonlyArray<unknown>]
  | readonly ["events", all: ReadonlyArray<readonly [name: string, args: ReadonlyArray<unknown>]>]
  /** A server asks for a name and a password. */
  | readonly ["signIn", details: object]
  | readonly ["message", message: unknown, sender: unknown, isByUser?: boolean]
  /** From a script of the user in a page. */
  | readonly ["userMessage", message: unknown, sender: unknown]
  | readonly ["userConnect", port: string, name: string, sender: unknown]
  | readonly ["external", message: unknown, sender: unknown]
  | readonly ["connect", port: string, name: string, sender: unknown]
  /** From another extension, or from a page itself. */
  | readonly ["connectExternal", port: string, name: string, sender: unknown]
  | readonly ["post", port: string, message: unknown, isByUser?: boolean]
  | readonly ["close", port: string]
  /** Runs a function of Chromium's own that only the extension itself has. */
  | readonly ["run", path: ReadonlyArray<string>, args: ReadonlyArray<unknown>]
  /** Content scripts want to hear of changes in its storage. */
  | readonly ["tellStorage"]

export type Logged = readonly [level: string, message: string, source: string, line: number]
