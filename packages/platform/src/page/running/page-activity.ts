import { setTimeout } from "node:timers/promises"
import { Emitter } from "../../emitter.ts"
import type { PageQuestion } from "../../shared/page-questions.ts"
import type { FrameTree, PageFrame } from "../frames/frame-tree.ts"

interface PageActivityEvents {
  /** What the main frame plays, in the page's own words. */
  readonly media: unknown
  /** The user left a floating video to see its page. */
  readonly backToTab: undefined
}

const ACTIONS: Record<string, string> = {
  Play: "play",
  Pause: "pause",
  PreviousTrack: "previoustrack",
  NextTrack: "nexttrack",
}

/** A document that is being left may just have sent what was there. */
const TOLD_WITHIN_MS = 100

/** What a page is doing, by the word of its frames. */
export class PageActivity extends Emitter<PageActivityEvents> {
  readonly #edited = new Set<PageFrame>()
  readonly #playing = new Set<PageFrame>()
  readonly #capturing = new Set<PageFrame>()
  readonly #touched = new Set<PageFrame>()
  readonly #typed = new Set<PageFrame>()
  readonly #unsavedText = new Set<PageFrame>()
  readonly #all = [this.#edited, this.#playing, this.#capturing, this.#touched, this.#typed, this.#unsavedText]
  #tree: FrameTree | undefined
  #isCoverDriven = false
  /** The question under which the main frame waits for the next media action. */
  #awaiting: string | undefined

  get isBusy(): boolean {
    return this.#edited.size + this.#playing.size + this.#capturing.size > 0
  }

  /** Text, chosen files or a call may be in its documents. */
  get holdsWork(): boolean {
    return this.#edited.size + this.#unsavedText.size + this.#capturing.size > 0
  }

  /** The user has typed or clicked in its documents, not only a program. */
  get isTouched(): boolean {
    return this.#touched.size > 0
  }

  /** Whatever was done above its documents, a program did. */
  get isPrograms(): boolean {
    return this.#isCoverDriven && !this.isTouched
  }

  /** Text that the user has brought into its documents, and not only a program, may still be there. */
  get hasUsersText(): boolean {
    return this.#unsavedText.size > 0 || this.#typed.values().some((frame) => this.#edited.has(frame))
  }

  /** Whether text of the user's would be lost with the frame's document, as what is in the page's own fields isn't. */
  async losesText(frame: PageFrame): Promise<boolean> {
    const isThere = () => this.#unsavedText.values().some((holder) => this.#isWithin(holder, frame))
    if (isThere()) await setTimeout(TOLD_WITHIN_MS)
    return isThere()
  }

  watch(tree: FrameTree): void {
    this.#tree = tree
    this.#forget()
    tree.on("navigated", ({ frame }) => (frame === tree.main ? this.#forget() : this.#drop(frame)))
    tree.on("removed", (frame) => this.#drop(frame))
    tree.on("message", ({ frame, channel, payload }) => {
      if (channel === "ask") this.#hear(frame, payload as PageQuestion)
    })
  }

  /** What lies above the page's own documents, and goes with them. */
  watchCover(tree: FrameTree): void {
    tree.on("navigated", ({ frame }) => this.#drop(frame))
    tree.on("removed", (frame) => this.#drop(frame))
  }

  /** A program does something in what lies there. */
  driveCover(): void {
    this.#isCoverDriven = true
  }

  setEdited(frame: PageFrame): void {
    this.#edited.add(frame)
  }

  setUnsavedText(frame: PageFrame, isThere: boolean): void {
    mark(this.#unsavedText, frame, isThere)
  }

  setPlaying(frame: PageFrame, isPlaying: boolean): void {
    mark(this.#playing, frame, isPlaying)
  }

  touch(frame: PageFrame, isTyped = false): void {
    this.#touched.add(frame)
    if (isTyped) this.#typed.add(frame)
  }

  /** "Play", "Pause", "PreviousTrack" or "NextTrack"; anything else does nothing. */
  act(action: string): void {
    const answer = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined
    if (this.#tree === undefined || this.#awaiting === undefined || answer === undefined) return
    this.#tree.send(this.#tree.main, "answer", { id: this.#awaiting, answer })
    this.#awaiting = undefined
  }

  #hear(frame: PageFrame, { id, subject, details }: PageQuestion): void {
    const isMain = frame === this.#tree?.main
    if (subject === "capturing") mark(this.#capturing, frame, details)
    else if (subject === "mediaAction" && isMain) this.#awaiting = id
    else if (subject === "mediaReport" && isMain) this.emit("media", details)
  }

  #isWithin(inner: PageFrame, outer: PageFrame): boolean {
    if (outer === this.#tree?.main) return true
    let frame: PageFrame | undefined = inner
    while (frame && frame !== outer) frame = this.#tree?.get(frame.parentId ?? "")
    return frame === outer
  }

  #drop(frame: PageFrame): void {
    for (const frames of this.#all) frames.delete(frame)
  }

  #forget(): void {
    this.#awaiting = undefined
    this.#isCoverDriven = false
    for (const frames of this.#all) frames.clear()
  }
}

const mark = (frames: Set<PageFrame>, frame: PageFrame, isMarked: boolean): void => {
  if (isMarked) frames.add(frame)
  else frames.delete(frame)
}
