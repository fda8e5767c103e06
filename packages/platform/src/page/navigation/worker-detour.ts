import type { DevTools } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import { type Bypass, bypassWorkers, mayMeetWorker } from "./service-workers.ts"

/** The page's request follows its objection at once, unless something else has ended the navigation. */
const REQUEST_WITHIN_MS = 5_000
const SIGN_SEEN_WITHIN_MS = 1_000

/**
 * A page that objects to a departure of its own stands still in our script (`holdDepartures`) while its request is led past
 * the service worker that would answer it. So it pauses like any other, but can't go on from there: the page repeats it.
 */
export class WorkerDetour {
  readonly #devtools: DevTools
  readonly #frame: ControlledFrame
  readonly #isAgreed: () => boolean
  #bypass: Bypass | undefined
  /** The page goes on by itself when it has waited too long. */
  #isStanding = false
  #limit: NodeJS.Timeout | undefined
  #signLimit: NodeJS.Timeout | undefined

  constructor(devtools: DevTools, frame: ControlledFrame, isAgreed: () => boolean) {
    this.#isAgreed = isAgreed
    this.#devtools = devtools
    this.#frame = frame
    // A page isn't told where a step through its history leads.
    let started = ""
    frame.session.on("Page.frameStartedNavigating", ({ frameId, url }) => {
      if (frameId === frame.targetId) started = url
    })
    frame.tree.on("message", ({ channel, payload }) => {
      if (channel === "objecting" || channel === "signSeen") this.#isStanding = channel === "objecting"
      if (channel === "objecting") void this.#prepare(payload ?? started)
      if (channel === "signSeen") this.#showSign(false)
    })
  }

  /** Whether the request that has just paused came this way. */
  end(): boolean {
    const bypass = this.#bypass
    this.#bypass = undefined
    clearTimeout(this.#limit)
    bypass?.end()
    return bypass !== undefined
  }

  repeat(): void {
    const { tree } = this.#frame
    tree.send(tree.main, "repeatDeparture")
  }

  async #prepare(url: string): Promise<void> {
    const { session, targetId } = this.#frame
    const isNeeded = !this.#isAgreed() && (await mayMeetWorker(session, url))
    const bypass = isNeeded ? await unlessGone(bypassWorkers(this.#devtools, targetId)) : undefined
    if (!this.#isStanding) return bypass?.end()
    this.end()
    this.#bypass = bypass
    this.#limit = setTimeout(() => this.end(), REQUEST_WITHIN_MS).unref()
    this.#showSign(true)
  }

  /** The one command that reaches a running script and changes something that it can read. */
  #showSign(isShown: boolean): void {
    clearTimeout(this.#signLimit)
    if (isShown) this.#signLimit = setTimeout(() => this.#showSign(false), SIGN_SEEN_WITHIN_MS).unref()
    void unlessGone(this.#frame.session.send("Emulation.setScriptExecutionDisabled", { value: isShown }))
  }
}
