import type { DevToolsSession } from "../devtools.ts"

/** How long an objection may be behind the navigation or close that it belongs to. */
const OBJECTION_LIVES_MS = 3_000

/**
 * Pages may object to being left. Chromium lets every such page go at once and only mentions the objection; what follows,
 * a request or a close, is then held until the owner has answered.
 */
export class LeaveQuestion {
  #objectedAt = Number.NEGATIVE_INFINITY
  #answer: Promise<boolean> | undefined

  watch(session: DevToolsSession): void {
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") this.#objectedAt = performance.now()
    })
  }

  /** Whether the page is left. Asks only when the page has just objected, and once for all who ask meanwhile. */
  async mayLeave(ask: () => boolean | Promise<boolean>): Promise<boolean> {
    if (this.#answer) return this.#answer
    if (performance.now() - this.#objectedAt > OBJECTION_LIVES_MS) return true
    this.#objectedAt = Number.NEGATIVE_INFINITY
    this.#answer = Promise.resolve(ask())
    try {
      return await this.#answer
    } finally {
      this.#answer = undefined
    }
  }
}
