import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import type { NativePage } from "../page.ts"

export interface ConsoleLine {
  readonly level: "debug" | "info" | "warning" | "error"
  readonly text: string
  readonly line: number
}

const LEVELS: Record<string, ConsoleLine["level"]> = {
  debug: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
}
/** A page that says more than this in a second is no longer listened to: it would hold up the other pages. */
const MAX_PER_SECOND = 500
const MAX_TEXT = 10_000

const textOf = ({ value, description, type }: Protocol.Runtime.RemoteObject): string =>
  typeof value === "string" ? value : (description ?? (value === undefined ? type : JSON.stringify(value)))

/** Hears a page's console over a connection of its own, which exists only as long as there is a listener. */
export class ConsoleWatch {
  readonly #devtools: DevTools
  readonly #opened: Promise<DevToolsSession>
  readonly #tell: (line: ConsoleLine) => void
  #count = 0
  #since = 0

  constructor(page: NativePage, devtools: DevTools, tell: (line: ConsoleLine) => void) {
    this.#devtools = devtools
    this.#tell = tell
    this.#opened = page.opened().then(({ targetId }) => this.#open(targetId))
    this.#opened.catch((cause: unknown) => console.error("A page's console could not be heard", cause))
  }

  stop(): void {
    this.#opened.then(
      (session) => session.detach(),
      () => {},
    )
  }

  async #open(targetId: string): Promise<DevToolsSession> {
    const session = await this.#devtools.attach(targetId)
    // What was said before would be told once more.
    await session.send("Runtime.discardConsoleEntries")
    session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) =>
      this.#hear(LEVELS[type] ?? "info", args.map(textOf).join(" "), stackTrace?.callFrames[0]?.lineNumber),
    )
    session.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception, lineNumber } }) =>
      this.#hear("error", `${text} ${exception?.description ?? ""}`.trim(), lineNumber),
    )
    await session.send("Runtime.enable")
    return session
  }

  #hear(level: ConsoleLine["level"], text: string, line = 0): void {
    if (performance.now() - this.#since > 1_000) [this.#since, this.#count] = [performance.now(), 0]
    if (++this.#count === MAX_PER_SECOND) this.stop()
    if (this.#count < MAX_PER_SECOND) this.#tell({ level, text: text.slice(0, MAX_TEXT), line: line + 1 })
  }
}
