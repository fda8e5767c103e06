import type { ProcessGone } from "@ferrune/engine"
import type { DevTools } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { Chromium } from "./chromium.ts"

/** Tells of every process of Chromium that ended abnormally. */
export class ProcessExits extends Emitter<{ readonly exit: ProcessGone }> {
  constructor(chromium: Chromium) {
    super()
    chromium.whenStarted((devtools) => {
      this.#watch(devtools).catch((cause: unknown) => {
        if (!devtools.browser.isClosed) console.error("Ended processes go unnoticed", cause)
      })
    })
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
