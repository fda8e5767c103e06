import { setTimeout } from "node:timers/promises"
import type { DevToolsSession } from "../devtools.ts"

const MAX_REMEMBERED = 20
const PATIENCE_MS = 300
const PAUSE_MS = 10

/**
 * Whether the user had a hand in the windows that a page opens. The window itself doesn't say, but the page's target does,
 * mostly a little earlier.
 */
export class WindowOpenings {
  #openings: ReadonlyArray<{ readonly url: string; readonly isWanted: boolean }> = []

  watch(session: DevToolsSession): void {
    session.on("Page.windowOpen", ({ url, userGesture }) => this.#remember(url, userGesture))
    // Chromium itself refuses links that a script clicks in another tab's name.
    session.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
      if (disposition !== "currentTab") this.#remember(url, true)
    })
  }

  async isWanted(url: string): Promise<boolean> {
    for (let waited = 0; waited < PATIENCE_MS; waited += PAUSE_MS) {
      const opening = this.#openings.find((candidate) => candidate.url === url)
      this.#openings = this.#openings.filter((candidate) => candidate !== opening)
      if (opening) return opening.isWanted
      await setTimeout(PAUSE_MS)
    }
    return false
  }

  #remember(url: string, isWanted: boolean): void {
    this.#openings = [...this.#openings, { url, isWanted }].slice(-MAX_REMEMBERED)
  }
}
