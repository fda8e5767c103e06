import type { DevTools } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { Chromium } from "./chromium.ts"

export interface ProcessExit {
  /** "Renderer" for what draws a page, "Browser" for Chromium as a whole. */
  readonly process: string
  /** In Chromium's words, e.g. "crashed" or "killed". */
  readonly reason: string
}

/** Tells of every process of Chromium that ended abnormally. */
export class ProcessExits extends Emitter<{ readonly exit: ProcessExit }> {
  constructor(chromium: Chromium) {
    super()
    const watch = (devtools: DevTools) =>
      void this.#watch(devtools).catch((cause: unknown) => {
        if (!devtools.browser.isClosed) console.error("Ended processes go unnoticed", cause)
      })
    watch(chromium.devtools)
    chromium.on("started", watch)
    chromium.on("gone", () => this.emit("exit", { process: "Browser", reason: "crashed" }))
  }

  async #watch(devtools: DevTools): Promise<void> {
    // A browser session of its own: each keeps one filter of targets.
    const { sessionId } = await devtools.browser.send("Target.attachToBrowserTarget")
    const browser = devtools.session(sessionId)
    browser.on("Target.targetCrashed", ({ status }) => this.emit("exit", { process: "Renderer", reason: status }))
    await browser.send("Target.setDiscoverTargets", { discover: true, filter: [{}] })
  }
}
