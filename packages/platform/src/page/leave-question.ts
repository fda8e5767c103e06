import type { FrameTree } from "./frame-tree.ts"
import type { Departure } from "./scripts/leaving.ts"

/** How long an objection and the navigation or close that it belongs to may lie apart. */
const OBJECTION_LIVES_MS = 3_000
/** A page that hangs is left unasked. */
const PATIENCE_MS = 2_000
const NEVER = Number.NEGATIVE_INFINITY

const isRecent = (time: number): boolean => performance.now() - time < OBJECTION_LIVES_MS

/**
 * Pages may object to being left. Chromium lets every such page go at once and only mentions the objection. So the page is
 * asked before we take it anywhere, and when it goes by itself, the request or close that follows is held.
 */
export class LeaveQuestion {
  readonly #ask: () => boolean | Promise<boolean>
  #tree: FrameTree | undefined
  #objectedAt = NEVER
  #agreedAt = NEVER
  #stayedAt = NEVER
  #answer: Promise<boolean> | undefined

  constructor(ask: () => boolean | Promise<boolean>) {
    this.#ask = ask
  }

  watch(tree: FrameTree): void {
    this.#tree = tree
    tree.main.session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return
      if (!isRecent(this.#agreedAt)) this.#objectedAt = performance.now()
      this.#agreedAt = NEVER
    })
    tree.on("navigated", ({ frame }) => {
      if (frame === tree.main) this.#objectedAt = this.#agreedAt = NEVER
    })
    tree.on("message", async ({ frame, channel }) => {
      if (channel !== "leaving" || !(await this.#askForPage())) return
      this.#agreedAt = performance.now()
      tree.send(frame, "leave", true)
    })
  }

  /** The user does something in the page. */
  rest(): void {
    this.#stayedAt = NEVER
  }

  /** Whether we may take the page away. */
  async mayDepart(departure: Departure): Promise<boolean> {
    if (this.#answer) return this.#answer
    this.rest()
    const tree = this.#tree
    if ((await tree?.ask(tree.main, "objects", departure, PATIENCE_MS)) !== true) return true
    const isAgreed = await this.#askOnce()
    if (isAgreed) this.#agreedAt = performance.now()
    return isAgreed
  }

  /** Whether a departure that has begun goes on. Asks only when the page has just objected. */
  async mayGoOn(): Promise<boolean> {
    if (this.#answer) return this.#answer
    if (!isRecent(this.#objectedAt)) return true
    this.#objectedAt = NEVER
    return this.#askForPage()
  }

  /** A page that tries again and again would keep its user in the question. */
  async #askForPage(): Promise<boolean> {
    const isAgreed = !isRecent(this.#stayedAt) && (await this.#askOnce())
    if (!isAgreed) this.#stayedAt = performance.now()
    return isAgreed
  }

  #askOnce(): Promise<boolean> {
    this.#answer ??= Promise.resolve(this.#ask()).finally(() => {
      this.#answer = undefined
    })
    return this.#answer
  }
}
