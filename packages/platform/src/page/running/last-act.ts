import type { RequestGuard } from "@ferrune/engine"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"

/** Those who are to agree to what a program does. */
export type Doing = ReadonlySet<RequestGuard>

/** Documents and the main process round their times. */
const ROUNDED_MS = 2
const MAX_REMEMBERED = 50

/**
 * Whose doing it is what a page does. What follows from a program's act is the program's, in whatever frame or window it happens
 * and however much later; what follows from the user's own press is the user's. So the last act in the page counts, and a window
 * begins with what counted where it was opened.
 */
export class LastAct {
  readonly #page: NativePage
  /** Those who do something with the page just now, and answer for what it leads to. */
  readonly guards = new Set<RequestGuard>()
  #doing: Doing | undefined
  /** Those that were there when a program acted. What the page adds later is its own. */
  #frames = new WeakSet<PageFrame>()
  /** When a program's presses were on their way. */
  #presses: ReadonlyArray<{ readonly from: number; until: number }> = []

  constructor(page: NativePage) {
    this.#page = page
  }

  /** Nothing when it is the user's. */
  get doing(): Doing | undefined {
    return this.#doing
  }

  set doing(doing: Doing | undefined) {
    this.#doing = doing
    // What a program loads counts as the user's for a moment.
    queueMicrotask(() => this.#page.guard())
  }

  /** Frames that load because the page scrolls are its own. */
  byProgram(isPress = true): void {
    this.doing = this.guards
    if (isPress) this.#frames = new WeakSet(this.#page.frames)
    this.#listen()
  }

  byUser(): void {
    this.doing = undefined
  }

  /** Sends a program's press, of which the page tells as of any other. */
  async press<Answer>(send: () => Promise<Answer>): Promise<Answer> {
    this.byProgram()
    const press = { from: Date.now(), until: Number.POSITIVE_INFINITY }
    this.#presses = [...this.#presses, press].slice(-MAX_REMEMBERED)
    try {
      return await send()
    } finally {
      press.until = Date.now()
    }
  }

  /** Something was pressed in the page then: tells who did it, and remembers. */
  isUsers(time: number): boolean {
    const isPrograms = this.#presses.some(({ from, until }) => from - ROUNDED_MS <= time && time <= until + ROUNDED_MS)
    if (isPrograms) this.#listen()
    else this.byUser()
    return !isPrograms
  }

  /** Whose doing it is when this frame goes to another document. */
  doingIn(frame: PageFrame): Doing | undefined {
    return this.#frames.has(frame) ? this.doing : undefined
  }

  /** To the first key that the user presses from now on. */
  #listen(): void {
    const { frame, frames } = this.#page
    for (const each of frames) frame?.tree.send(each, "programActed")
  }
}
