import { setTimeout } from "node:timers/promises"
import type { DevToolsSession } from "../../devtools.ts"
import { withoutFragment } from "../../shared/without-fragment.ts"
import type { FrameTree, PageFrame } from "../frames/frame-tree.ts"
import { withoutViewer } from "../text/pdf.ts"

const MAX_REMEMBERED = 50
const PATIENCE_MS = 10_000
/** A page is busy while it opens one link after another. */
const CLICK_PATIENCE_MS = 60_000
const PAUSE_MS = 10
/** A page that tries this many unwanted windows in that time floods us. */
const MAX_WINDOWS = 20
const WINDOWS_WITHIN_MS = 15_000

interface Corner {
  readonly x?: number
  readonly y?: number
}

const cornerIn = (features: ReadonlyArray<string>): Corner => {
  const find = (name: string) => features.map((feature) => feature.split("=")).find(([key]) => key === name)?.[1]
  const [x, y] = [find("left"), find("top")]
  return { ...(x ? { x: Number(x) } : {}), ...(y ? { y: Number(y) } : {}) }
}

/** A window that the user wanted. */
export interface Opening {
  /** Where a link was clicked with a key held down. */
  readonly clickedIn?: PageFrame | undefined
  /** Where on the screen the page wants its window. */
  readonly corner?: Corner
  /** What the link says of it. */
  readonly referrerPolicy?: string
}

interface Heard {
  readonly url: string
  readonly judge: () => Opening | undefined | Promise<Opening | undefined>
}

/**
 * Whether the user had a hand in the windows that a page opens. The window itself doesn't say, but the target of the frame
 * that opens it does, mostly a little earlier.
 */
export class WindowOpenings {
  #openings: ReadonlyArray<Heard> = []
  #times: ReadonlyArray<number> = []
  #mayOffer = true
  /** Where a form of the page last went that is sent in the address: the request doesn't tell it from a link. */
  formUrl = ""

  watch(tree: FrameTree): void {
    this.#watchTarget(tree, tree.main.session)
    tree.on("target", (session) => this.#watchTarget(tree, session))
  }

  /** The user does something in the page. */
  rest(): void {
    this.#mayOffer = true
  }

  takeOffer(): boolean {
    const mayOffer = this.#mayOffer
    this.#mayOffer = false
    return mayOffer
  }

  /** Counts an unwanted window, and says whether that makes a flood. */
  isFlood(): boolean {
    const now = performance.now()
    this.#times = [...this.#times.filter((time) => now - time < WINDOWS_WITHIN_MS), now]
    const isFlood = this.#times.length >= MAX_WINDOWS
    if (isFlood) this.#times = []
    return isFlood
  }

  async takeWanted(url: string): Promise<Opening | undefined> {
    for (let waited = 0; waited < PATIENCE_MS; waited += PAUSE_MS) {
      const opening = this.#openings.find((candidate) => candidate.url === url)
      this.#openings = this.#openings.filter((candidate) => candidate !== opening)
      if (opening) return opening.judge()
      await setTimeout(PAUSE_MS)
    }
    return undefined
  }

  #watchTarget(tree: FrameTree, session: DevToolsSession): void {
    session.on("Page.windowOpen", ({ url, userGesture, windowFeatures }) =>
      this.#remember({ url, judge: () => (userGesture ? { corner: cornerIn(windowFeatures) } : undefined) }),
    )
    // A link that is clicked with a key held down, or by a script that pretends so.
    session.on("Page.frameRequestedNavigation", ({ frameId, url, reason, disposition }) => {
      if (reason === "formSubmissionGet") this.formUrl = withoutFragment(url)
      const frame = tree.get(frameId)
      if (!frame || disposition === "currentTab") return
      const judge = async () => {
        const referrerPolicy = await tree.ask(frame, "takeClick", undefined, CLICK_PATIENCE_MS)
        return typeof referrerPolicy === "string"
          ? { clickedIn: withoutViewer(frame, tree), referrerPolicy }
          : undefined
      }
      this.#remember({ url, judge })
    })
  }

  #remember(opening: Heard): void {
    this.#openings = [...this.#openings, opening].slice(-MAX_REMEMBERED)
  }
}
