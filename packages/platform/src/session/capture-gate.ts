import { setTimeout as wait } from "node:timers/promises"
import type { Chromium } from "../chromium/chromium.ts"

export interface Devices {
  readonly camera: boolean
  readonly microphone: boolean
}

type Answer = (isAllowed: boolean) => void

/** Chromium doesn't tell when it has acted on an answer. */
const ACTED_WITHIN_MS = 1_000

/**
 * Chromium asks whether a page may capture without saying what, and a page can always get at a function that we haven't
 * wrapped. But no page gets more than the application itself has: while a yes goes to a page that may use only one of the
 * two devices, the application gives up the other. What is being captured already goes on.
 */
export class CaptureGate {
  readonly #chromium: Chromium
  #turn: Promise<unknown> = Promise.resolve()
  /** Those who wait to go through without a device go together, so that no page can keep others waiting. */
  readonly #waiting = new Map<keyof Devices, Array<Answer>>()

  constructor(chromium: Chromium) {
    this.#chromium = chromium
  }

  admit({ camera, microphone }: Devices, answer: Answer): void {
    if (camera && microphone) this.#turn = this.#turn.then(() => answer(true))
    else if (camera || microphone) this.#queue(camera ? "microphone" : "camera", answer)
    else answer(false)
  }

  #queue(lacking: keyof Devices, answer: Answer): void {
    const others = this.#waiting.get(lacking)
    this.#waiting.set(lacking, [...(others ?? []), answer])
    if (!others) this.#turn = this.#turn.then(() => this.#passWithout(lacking))
  }

  async #passWithout(name: keyof Devices): Promise<void> {
    const isSafe = await this.#set(name, "denied")
    for (const answer of this.#waiting.get(name) ?? []) answer(isSafe)
    this.#waiting.delete(name)
    await wait(ACTED_WITHIN_MS)
    await this.#set(name, "granted")
  }

  async #set(name: keyof Devices, setting: "granted" | "denied"): Promise<boolean> {
    const { devtools, origin } = this.#chromium
    try {
      await devtools.browser.send("Browser.setPermission", { permission: { name }, setting, origin })
      return true
    } catch (cause) {
      if (!devtools.browser.isClosed) console.error(`The ${name} could not be ${setting}`, cause)
      return false
    }
  }
}
