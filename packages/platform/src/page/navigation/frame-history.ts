import { setTimeout } from "node:timers/promises"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { LiveHistory } from "./session-history.ts"

export const VIEW_SOURCE = "view-source:"
const REST_FACTOR = 10
const TRIES = 100
const PAUSE_MS = 20

/** The history that Chromium holds for a frame. */
export class FrameHistory {
  readonly #frame: ControlledFrame
  readonly #tell: (live: LiveHistory) => void
  #isStale = false
  /** Those under way: until they are done, Chromium tells of entries that can't be gone to. */
  #resets = 0
  #reading: Promise<void> | undefined

  constructor(frame: ControlledFrame, tell: (live: LiveHistory) => void) {
    this.#frame = frame
    this.#tell = tell
  }

  /** One at a time, and once more when something changed meanwhile: a page can change its history in a loop. */
  read(): Promise<void> {
    this.#isStale = true
    this.#reading ??= this.#readUntilFresh().finally(() => {
      this.#reading = undefined
    })
    return this.#reading
  }

  async goTo(entryId: number): Promise<void> {
    await this.#insist(() => this.#frame.session.send("Page.navigateToHistoryEntry", { entryId }).then(() => true))
  }

  /** Drops what Chromium holds beside the current page. */
  async reset(): Promise<void> {
    this.#resets++
    await this.#insist(() => this.#frame.session.send("Page.resetNavigationHistory").then(() => true))
    this.#resets--
    await this.read()
  }

  /** Around a commit Chromium refuses to touch the history. */
  async #insist<Result>(send: () => Promise<Result>): Promise<Result | undefined> {
    for (let tries = 0; tries < TRIES && !this.#frame.isGone; tries++) {
      const answer = await unlessGone(send())
      if (answer) return answer
      await setTimeout(PAUSE_MS)
    }
    return undefined
  }

  async #readUntilFresh(): Promise<void> {
    for (;;) {
      this.#isStale = false
      const start = performance.now()
      await this.#readOnce()
      if (!this.#isStale) return
      // The more there is to read, the rarer it is read.
      await setTimeout((performance.now() - start) * REST_FACTOR)
    }
  }

  async #readOnce(): Promise<void> {
    const { session, name } = this.#frame
    const answer = await this.#insist(() => session.send("Page.getNavigationHistory"))
    if (answer === undefined || this.#isStale || this.#resets > 0) return
    const entries = answer.entries.map(({ id, url, title, userTypedURL }) => ({
      id,
      url: userTypedURL === VIEW_SOURCE + url ? userTypedURL : url,
      title,
    }))
    // The frame's blank document, or the nothing that a window begins with, is still there: the reset will tell again.
    if (!entries.some(({ url }) => url === "" || url.includes(name)))
      this.#tell({ entries, index: answer.currentIndex })
  }
}
