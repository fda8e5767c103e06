import type { DevToolsSession } from "../devtools.ts"

const OPENS_WITHIN_MS = 2_000
const ANSWERS_WITHIN_MS = 1_000
/** A document that may open no windows. */
const OPENS_NONE = /(^|;)\s*sandbox(?![^;]*allow-popups)/

const answers = async (session: DevToolsSession): Promise<boolean> => {
  try {
    await session.send("Runtime.evaluate", { expression: "0" }, { timeout: ANSWERS_WITHIN_MS })
    return true
  } catch {
    return session.isClosed
  }
}

/**
 * A link that is clicked with the middle button, or with a key held down, gets past the sandbox of its frame. An extension's page
 * opens tabs in its own profile, by way of our script: what it opens without that would come to another one's.
 */
export class SandboxEscapes {
  readonly #closed = new Set<string>()
  /** Everything that lies in a frame of ours, with that frame. */
  readonly #frames = new Map<DevToolsSession, string>()
  #escapedAt = Number.NEGATIVE_INFINITY

  /** The frame gets a document with that policy. */
  serve(frame: string, policy: string): void {
    if (OPENS_NONE.test(policy)) this.#closed.add(frame)
  }

  watch(session: DevToolsSession, parent: DevToolsSession, id: string): void {
    const frame = this.#frames.get(parent) ?? id
    this.#frames.set(session, frame)
    void session.closed.then(() => this.#frames.delete(session))
    session.on("Page.frameNavigated", ({ frame: { url } }) => {
      if (url.startsWith("chrome-extension:")) this.#closed.add(frame)
    })
    const note = () => {
      if (this.#closed.has(frame)) this.note()
    }
    session.on("Page.windowOpen", note)
    session.on("Page.frameRequestedNavigation", ({ disposition }) => {
      if (disposition !== "currentTab") note()
    })
  }

  /** A window that appears now was opened by what may open none. */
  note(): void {
    this.#escapedAt = performance.now()
  }

  /** Whether a window that has just appeared may come from such a frame. One that is too busy to tell may have opened it. */
  async mayHaveOpened(): Promise<boolean> {
    const sandboxed = [...this.#frames].filter(([, frame]) => this.#closed.has(frame))
    const haveTold = await Promise.all(sandboxed.map(([session]) => answers(session)))
    return haveTold.includes(false) || performance.now() - this.#escapedAt < OPENS_WITHIN_MS
  }
}
