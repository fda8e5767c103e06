import type { DevTools } from "../../devtools.ts"
import { keyboardOf } from "../../keyboard/keyboard.ts"
import type { Departure } from "../../shared/page-channels.ts"
import { unlessGone } from "../../unless-gone.ts"
import { type ControlledFrame, DENIED_URL } from "../frames/controlled-frame.ts"
import type { FrameTree } from "../frames/frame-tree.ts"
import { mayMeetWorker } from "./service-workers.ts"
import { WorkerDetour } from "./worker-detour.ts"

/** How long an objection and the navigation or close that it belongs to may lie apart. */
const OBJECTION_LIVES_MS = 3_000
/** A page that hangs is left unasked. */
const PATIENCE_MS = 2_000
const NEVER = Number.NEGATIVE_INFINITY

const isRecent = (time: number): boolean => performance.now() - time < OBJECTION_LIVES_MS

/**
 * Nothing holds a cover's departure, which goes with the frame beneath it. So it is always asked, as the page itself is where
 * nothing could be held. The window tells of its objection, and lets it go (`window/leaving.ts`).
 */
const coverObjects = async (
  cover: FrameTree,
  { tree, host }: ControlledFrame,
  departure: Departure,
): Promise<boolean> => {
  // Its places are in the history beneath it.
  if (departure.step && (await tree.ask(tree.main, "keepsDocument", departure, PATIENCE_MS)) === true) return false
  const { step: _, ...elsewhere } = departure
  if ((await cover.ask(cover.main, "mayObject", elsewhere, PATIENCE_MS)) !== true) return false
  await keyboardOf(host).hasGiven()
  let hasObjected = false
  const stop = host.session.on("Page.javascriptDialogOpening", ({ type, frameId }) => {
    hasObjected ||= type === "beforeunload" && cover.get(frameId) !== undefined
  })
  await unlessGone(cover.main.session.send("Page.navigate", { url: DENIED_URL }, { timeout: PATIENCE_MS }))
  stop()
  return hasObjected
}

/**
 * Pages may object to being left. Chromium lets every such page go at once and only mentions the objection. So the request
 * or close that follows is held. Where nothing could be held, a navigation that leads nowhere brings out the objection first.
 */
export class LeaveQuestion {
  readonly #ask: (isClosing: boolean, isByPage: boolean) => boolean | Promise<boolean>
  readonly #coverOf: () => FrameTree | undefined
  #frame: ControlledFrame | undefined
  #detour: WorkerDetour | undefined
  /** When the page objected to each departure whose request hasn't come yet: it may begin the next one before that. */
  #objections: ReadonlyArray<number> = []
  #agreedAt = NEVER
  #objectedAt = NEVER
  #stayedAt = NEVER
  #answer: Promise<boolean> | undefined
  #closing: Promise<boolean> | undefined

  /** What lies above the page's own documents is asked in their place. */
  constructor(
    ask: (isClosing: boolean, isByPage: boolean) => boolean | Promise<boolean>,
    coverOf: () => FrameTree | undefined,
  ) {
    this.#ask = ask
    this.#coverOf = coverOf
  }

  watch(devtools: DevTools, watched: ControlledFrame): void {
    const { tree } = watched
    this.#frame = watched
    this.#detour = new WorkerDetour(devtools, watched, () => isRecent(this.#agreedAt))
    tree.main.session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return
      this.#objectedAt = performance.now()
      if (!isRecent(this.#agreedAt)) this.#objections = [...this.#objections, performance.now()]
      this.#agreedAt = NEVER
    })
    tree.on("navigated", ({ frame }) => {
      if (frame === tree.main) this.#startOver()
    })
  }

  /** The page itself has just objected, also when that was agreed before. */
  get hasObjected(): boolean {
    return isRecent(this.#objectedAt)
  }

  /** The user does something in the page. */
  rest(): void {
    this.#stayedAt = NEVER
  }

  /** Whether we may set out to take the page to that address, or to close it, be it that somebody else than the user wants that. */
  async mayDepart(departure: Departure, destination = "", isUsers = true): Promise<boolean> {
    if (this.#answer) return this.#answer
    if (isUsers) this.rest()
    if (!(await this.objects(departure, destination))) return true
    const isAgreed = await (isUsers ? this.#askOnce(destination === "", false) : this.askForPage())
    if (isAgreed) this.#agreedAt = performance.now()
    return isAgreed
  }

  /** The same for closing it. Two questions at once would take each other's answer. */
  objectsToClosing(): Promise<boolean> {
    this.#closing ??= this.objects({}).finally(() => {
      this.#closing = undefined
    })
    return this.#closing
  }

  /** Whether the user would have to be asked first. */
  async objects(departure: Departure, destination = ""): Promise<boolean> {
    if (this.#frame === undefined) return false
    const { tree, session, host } = this.#frame
    const cover = this.#coverOf()
    if (cover) return coverObjects(cover, this.#frame, departure)
    if ((await tree.ask(tree.main, "mayObject", departure, PATIENCE_MS)) !== true) return false
    // Many a page objects only once something is typed into it.
    await keyboardOf(host).hasGiven()
    if (/^https?:/.test(destination) && !(await mayMeetWorker(session, destination))) return false
    this.#startOver()
    await unlessGone(session.send("Page.navigate", { url: DENIED_URL }, { timeout: PATIENCE_MS }))
    const hasObjected = this.#objections.some(isRecent)
    this.#objections = []
    return hasObjected
  }

  /** Whether a request of the main frame goes on. */
  async mayRequest(): Promise<boolean> {
    const detour = this.#detour
    const isDetoured = detour?.end()
    const isAgreed = await this.mayGoOn()
    if (!isAgreed || !isDetoured) return isAgreed
    this.#agreedAt = performance.now()
    detour?.repeat()
    return false
  }

  /** Whether a departure that has begun goes on. Asks only when the page has just objected. */
  async mayGoOn(isClosing = false): Promise<boolean> {
    const hasObjected = this.#takeObjection()
    if (this.#answer) return this.#answer
    return !hasObjected || this.askForPage(isClosing)
  }

  #startOver(): void {
    this.#objections = []
    this.#agreedAt = NEVER
  }

  #takeObjection(): boolean {
    const [first, ...later] = this.#objections.filter(isRecent)
    this.#objections = later
    return first !== undefined
  }

  /** A page that tries again and again would keep its user in the question. */
  async askForPage(isClosing = false): Promise<boolean> {
    const isAgreed = !isRecent(this.#stayedAt) && (await this.#askOnce(isClosing, true))
    if (!isAgreed) this.#stayedAt = performance.now()
    return isAgreed
  }

  #askOnce(isClosing: boolean, isByPage: boolean): Promise<boolean> {
    const ask = async () => {
      const isAgreed = await this.#ask(isClosing, isByPage)
      if (isAgreed) this.#objections = []
      return isAgreed
    }
    this.#answer ??= ask().finally(() => {
      this.#answer = undefined
    })
    return this.#answer
  }
}
