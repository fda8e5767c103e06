import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import { DRIVER_WORLD, type NativePage, type PageFrame, runIsolated } from "@ferrune/platform"
import type { PageWorlds } from "../content/page-worlds.ts"

interface Numbers {
  readonly frameId: number
  readonly parentFrameId: number
}

const TOP: Numbers = { frameId: 0, parentFrameId: -1 }
const NONE: Numbers = { frameId: -1, parentFrameId: -1 }
/** A frame may show its next document before its mark is read. */
const TRIES = 3
/** Its process may hang. */
const ANSWERS_WITHIN_MS = 1_000

const hasMark = (frame: PageFrame, mark: string): Promise<boolean> => {
  const code = `getComputedStyle(document.documentElement).getPropertyValue(${JSON.stringify(mark)})`
  return runIsolated(frame, DRIVER_WORLD, code).then(Boolean, () => false)
}

/**
 * What hears of requests has Chromium's numbers for frames; everything else that extensions use has ours. Chromium tells nobody
 * which is which, but marks a frame that is named by its number. A guess could lead a password to another site.
 */
export class FrameNumbers {
  readonly #worlds: PageWorlds
  readonly #known = new WeakMap<NativePage, Map<number, Numbers>>()

  constructor(worlds: PageWorlds) {
    this.#worlds = worlds
  }

  knows(page: NativePage, number: number): boolean {
    return number <= 0 || this.#known.get(page)?.has(number) === true
  }

  /** None for a frame that nobody found. */
  of(page: NativePage, number: number): Numbers {
    return number === 0 ? TOP : (this.#known.get(page)?.get(number) ?? NONE)
  }

  async find(page: NativePage, number: number): Promise<void> {
    for (let tries = 0; tries < TRIES; tries++) {
      const late = wait(ANSWERS_WITHIN_MS, undefined, { ref: false })
      const frame = await Promise.race([this.#findMarked(page, number), late])
      if (frame === "Gone") return
      if (frame) return this.#keep(page, number, frame)
    }
  }

  async #findMarked(page: NativePage, number: number): Promise<PageFrame | "Gone" | undefined> {
    const mark = `--${randomUUID()}`
    const isMarked = await page.frame?.call("markFrame", { number, mark }).catch(() => false)
    const tree = page.frame?.tree
    if (!isMarked || tree === undefined) return "Gone"
    const frames = tree.all.filter((frame) => frame !== tree.main)
    const marked = await Promise.all(frames.map((frame) => hasMark(frame, mark)))
    return frames[marked.indexOf(true)]
  }

  #keep(page: NativePage, number: number, frame: PageFrame): void {
    const parent = page.frame?.tree.get(frame.parentId ?? "")
    const numbers = {
      frameId: this.#worlds.frameIdOf(page, frame),
      parentFrameId: parent ? this.#worlds.frameIdOf(page, parent) : -1,
    }
    this.#known.set(page, (this.#known.get(page) ?? new Map()).set(number, numbers))
  }
}
