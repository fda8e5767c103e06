import { setTimeout as wait } from "node:timers/promises"
import type { FrameTree, PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { PageQuestion } from "../shared/page-questions.ts"
import { unlessGone } from "../unless-gone.ts"
import { askerOf, originOf, type Permissions } from "./askers.ts"

const CALLS_WITHIN_MS = 1_000
const ASKS_WITHIN_MS = 2_000
/** Chromium seldom asks about a document that it is telling where it is. */
const ASKS_AGAIN_WITHIN_MS = 300
const OTHERS_ASK_WITHIN_MS = 30

type LocationQuestion = Extract<PageQuestion, { readonly subject: "location" }>

interface Turn {
  readonly hear: () => void
  readonly answer: Promise<boolean>
}

/** The frames of other sites that the page lets ask for the location. */
const othersThatMayAsk = async (page: NativePage): Promise<ReadonlyArray<PageFrame>> => {
  const others = page.frames.filter((frame) => originOf(askerOf(page, frame).url) !== originOf(page.url))
  const mayAsk = await Promise.all(
    others.map(async ({ id, session }) => {
      const policy = await unlessGone(session.send("Page.getPermissionsPolicyState", { frameId: id }))
      return policy?.states.find(({ feature }) => feature === "geolocation")?.allowed !== false
    }),
  )
  return others.filter((_, nth) => mayAsk[nth])
}

/**
 * Chromium asks in the name of the page, whichever of its frames wants the location. So they call it one after the other, and
 * what the user said holds for the frame whose turn it is. A page may get at a function that we haven't wrapped, and call out
 * of turn: when several have asked, nobody is told.
 */
export class LocationGate {
  readonly #permissions: Permissions
  readonly #turns = new WeakMap<FrameTree, Turn>()
  readonly #last = new WeakMap<FrameTree, Promise<void>>()

  constructor(permissions: Permissions) {
    this.#permissions = permissions
  }

  /** Answers the frame's question when its turn comes. */
  async ask(page: NativePage, frame: PageFrame, question: LocationQuestion): Promise<void> {
    const { document } = frame
    const tree = page.frame?.tree
    const isAllowed = await this.#permissions.ask({ ...askerOf(page, frame), permission: "geolocation" })
    if (!tree) return
    const take = async () => {
      if (document.isHere) await this.#passOn(tree, frame, question, isAllowed)
    }
    this.#last.set(tree, (this.#last.get(tree) ?? Promise.resolve()).then(take))
  }

  async #passOn(tree: FrameTree, frame: PageFrame, question: LocationQuestion, isAllowed: boolean): Promise<void> {
    const { document } = frame
    const asked = Promise.withResolvers<void>()
    const decided = Promise.withResolvers<boolean>()
    let questions = 0
    const hear = () => {
      questions++
      asked.resolve()
    }
    this.#turns.set(tree, { hear, answer: decided.promise })
    const answer = isAllowed ? "granted" : "denied"
    const call = tree.ask(frame, "locate", { question, answer, until: Date.now() + CALLS_WITHIN_MS }, 0)
    await Promise.race([call, wait(CALLS_WITHIN_MS)])
    await Promise.race([asked.promise, wait(question.details.isWatching ? ASKS_AGAIN_WITHIN_MS : ASKS_WITHIN_MS)])
    if (questions > 0) await wait(OTHERS_ASK_WITHIN_MS)
    this.#turns.delete(tree)
    decided.resolve(isAllowed && document.isHere && questions === 1)
  }

  /** What Chromium is told. Nothing when the page alone can be the one that asks, and it isn't its turn. */
  async decide(page: NativePage): Promise<boolean | undefined> {
    const turn = page.frame && this.#turns.get(page.frame.tree)
    turn?.hear()
    if (turn) return turn.answer
    // When a page is seen again, Chromium asks anew for those of its frames that it has told before.
    const others = await othersThatMayAsk(page)
    const sites = [page.url, ...others.map((frame) => askerOf(page, frame).url)]
    if (others.length === 0) return undefined
    return sites.every((url) => this.#permissions.holds({ page, url, permission: "geolocation" }))
  }
}
