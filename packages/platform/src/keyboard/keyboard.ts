import { setTimeout as wait } from "node:timers/promises"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { KeyboardOwner } from "../shared/host-events.ts"
import type { GuestNews } from "../shared/keyboard/guest-news.ts"
import type { TypedKey } from "../shared/keyboard/kept-keys.ts"
import type { KeyPress } from "../shared/keyboard/pressed-key.ts"
import { opensField } from "../shared/keyboard/taken-keys.ts"
import { unlessGone } from "../unless-gone.ts"
import type { LetIn } from "../window/foreign-documents.ts"
import { giveKey } from "./given-keys.ts"
import { takenKeysHeard } from "./hear-taken-keys.ts"
import { Holder } from "./holder.ts"
import { hearProbe, shownAt, whenMoved } from "./keyboard-place.ts"
import { RestOfWord } from "./rest-of-word.ts"
import type { Shortcuts } from "./shortcuts.ts"
import { type WaitingKey, WaitingKeys } from "./waiting-keys.ts"

/** A page that is asked about a shortcut may never answer. */
const UNDECIDED_MS = 5_000
/** A page that hangs says nothing more when the keyboard leaves it. */
const TELLS_WITHIN_MS = 2_000
/** What documents tell of keys from a program's turn comes no later than that. */
const LATE_MS = 2_000
/** A shortcut that was taken before any document is told of later than what is typed after it. */
const HEARD_WITHIN_MS = 1_000
const LEAVES_WITHIN_MS = 500
/** A key that opens a dialog gets no answer while the dialog is open. */
const DEALS_WITHIN_MS = 300
const PATIENTLY = 0

const keyboards = new WeakMap<HostDocument, Keyboard>()

/** The keyboard of this window. */
export const keyboardOf = (host: HostDocument): Keyboard => {
  const keyboard = keyboards.get(host) ?? new Keyboard(host)
  keyboards.set(host, keyboard)
  return keyboard
}

/** What is typed waits for a field that a shortcut opens. */
interface AwaitedField {
  /** While it is only expected, the page may still use the shortcut itself. */
  phase: "Expected" | "Opening"
  /** When the shortcut was pressed, or a moment before. */
  readonly since: number
  /** Settles when it is known whom the keys are meant for. */
  readonly decided: PromiseWithResolvers<void>
  /** Settles when the page that loses the keyboard has told of all that was typed there. */
  readonly told: PromiseWithResolvers<void>
}

/**
 * Knows whom the keys of a window are meant for, and has those that wait. Each is given to one place, in the order of typing. What
 * a document tells too late for that is lost.
 */
export class Keyboard {
  readonly #host: HostDocument
  readonly holder: Holder
  /** When the user last pressed in a frame that isn't ours, by a clock that nobody sets. */
  pressedGuestAt = Number.NEGATIVE_INFINITY
  /** None while the document that has the keyboard may have what is typed. */
  #field: AwaitedField | undefined
  #decidedAt = 0
  /** When the shortcut was pressed that ran last. */
  #pressedAt = 0
  /** The last shortcut alone decides whom the keys are meant for. */
  #turn = 0
  readonly #waiting = new WaitingKeys()
  /** What frames that aren't ours ask just now. */
  readonly #judged = new Set<string>()
  readonly #rest = new RestOfWord()
  /** Settles when the keys that were given last have arrived. */
  #arrived: Promise<unknown> = Promise.resolve()
  /** Settles when the page that asked last knows that what is typed there is its own. */
  #answered: Promise<unknown> = Promise.resolve()
  /** Settles when the program that has the keyboard gives it back. */
  #loan: Promise<void> | undefined
  #returnedAt = Number.NEGATIVE_INFINITY

  constructor(host: HostDocument) {
    this.#host = host
    this.holder = new Holder(host)
    host.on("keyboard.typed", (key) => this.take(key))
    host.on("keyboard.probe", (probe) => hearProbe(probe, "Interface"))
    host.on("keyboard.expected", (time) => this.suspect(time))
    host.on("keyboard.started", () => this.#serve((turn) => this.#giveToField(turn)))
  }

  take(key: TypedKey, page?: NativePage): void {
    const isLate = !this.#loan && performance.now() < this.#returnedAt + LATE_MS
    if (key.isStray && isLate) void giveKey(this.#host.session, key, "Anyone")
    // The window's own document tells of a loan's first keys before it answers that there is one. A page could invent them.
    else if (!key.isStray || this.#loan || page === undefined) this.#waiting.add(key, page ?? this.holder.page)
  }

  /** A frame in one of the interface's documents has the keyboard, or a key that it may not have. */
  hearGuest(news: Exclude<GuestNews, { shortcut: unknown } | { menu: unknown }>, guest: string, letIn: LetIn): void {
    if ("typed" in news) this.take(news.typed)
    else if ("pressedAt" in news) {
      this.pressedGuestAt = performance.now()
      this.#host.tell("views.notePress", { guest, at: news.pressedAt })
    } else if ("hasLeft" in news) this.#host.tell("keyboard.left", { guest })
    else if ("tabbedOutAt" in news) this.#host.tell("keyboard.tabbed", { guest, at: news.tabbedOutAt })
    else {
      // A frame asks again and again until it has its answer.
      const asked = `${guest} ${news.question}`
      if (this.#judged.has(asked)) return
      this.#judged.add(asked)
      void unlessGone(this.#judge(guest, news, letIn)).finally(() => this.#judged.delete(asked))
    }
  }

  async #judge(
    guest: string,
    { since, question }: { readonly since: number; readonly question: number },
    letIn: LetIn,
  ): Promise<void> {
    await this.#host.call("keyboard.whenTold", { guest, since })
    const isRight = await this.#host.call("keyboard.regain", { guest, since, page: this.holder.lastPage })
    let state = isRight ? "More" : undefined
    while (state === "More") {
      state = await letIn(question, this.#waiting.isEmpty)
      if (state === undefined) return
      // What was typed before was meant for others.
      const keys = this.#waiting.takeAll().filter(({ time }) => time >= since)
      const given = Promise.all(keys.map((key) => giveKey(this.#host.session, key, "Guest")))
      await Promise.race([given, wait(DEALS_WITHIN_MS)])
    }
  }

  /** For a program, until it calls the answer. */
  lend(): () => void {
    const { promise, resolve } = Promise.withResolvers<void>()
    this.#loan = promise
    return () => {
      resolve()
      this.#loan = undefined
      this.#returnedAt = performance.now()
      for (const key of this.#waiting.takeStrays()) this.take(key)
    }
  }

  toldAll(): void {
    this.#field?.told.resolve()
  }

  /** A shortcut that opens a field went down, at that time or a moment before. */
  expect(time?: number): AwaitedField {
    // A page that hears a later one has the keyboard again: the user no longer types into the field of the last one.
    if (this.#isOpening && time !== undefined && time > this.#pressedAt) {
      this.#turn++
      this.#waiting.drop(time)
      this.decide()
    }
    if (this.#field) return this.#field
    const since = time ?? Date.now() - HEARD_WITHIN_MS
    const [decided, told] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
    const field: AwaitedField = { phase: "Expected", since, decided, told }
    this.#field = field
    this.#rest.end(since)
    this.holder.page?.gaps.letIn()
    setTimeout(() => this.#field === field && !this.#isOpening && this.#lose(), UNDECIDED_MS).unref()
    return field
  }

  /** A document heard only how the key of such a shortcut came up. Mostly more is known by then. */
  suspect(time: number): void {
    if (time > this.#decidedAt) this.expect()
  }

  get #isOpening(): boolean {
    return this.#field?.phase === "Opening"
  }

  get #undecided(): Promise<void> | undefined {
    return this.#field?.decided.promise
  }

  /** Until it has left the page, that has to keep the document which tells what is typed there. */
  get leaving(): Promise<unknown> | undefined {
    return this.#field && Promise.race([this.#field.told.promise, wait(LEAVES_WITHIN_MS)])
  }

  /** What was typed for a field that has gone missing is for no page: one could send it. */
  #lose(): void {
    this.#waiting.drop()
    this.#rest.cut(Date.now())
    this.decide()
  }

  /** The document that has the keyboard now may have what is typed. */
  decide(): void {
    this.#decidedAt = Date.now()
    this.toldAll()
    this.#field?.decided.resolve()
    this.#field = undefined
  }

  /** The page used a shortcut itself, unless a later one runs by now. */
  leaveToPage(): void {
    if (!this.#isOpening) this.#serve(() => this.#leaveField())
  }

  /** Runs a shortcut. After one that opens a field, what is typed waits until that is there. */
  run(shortcuts: Shortcuts, press: KeyPress, wasInPage: boolean): boolean {
    if (!opensField(press)) {
      const isShortcut = shortcuts.run(press, this.#host)
      if (isShortcut && press.key !== "Escape") this.holder.ranAt = Date.now()
      return isShortcut
    }
    const pressedAt = press.time ?? Date.now()
    // A page that hangs leaves open for a while whether it uses a shortcut, and a later one has its field by now. The clock may
    // have been set back since.
    if (pressedAt < this.#pressedAt && this.#pressedAt <= Date.now()) {
      if (!this.#isOpening) this.decide()
      return true
    }
    this.#pressedAt = pressedAt
    // What waits was typed for the field of an earlier shortcut.
    if (this.#isOpening) this.#waiting.drop(pressedAt)
    const field = this.expect()
    field.phase = "Opening"
    this.#rest.end(pressedAt, field.since)
    if (!wasInPage) this.toldAll()
    this.#host.tell("typing.begin")
    this.#serve((turn) => this.#follow(turn))
    return shortcuts.run(press, this.#host)
  }

  /**
   * Gives all that waits, and what is typed until nothing more has to wait. `release` is false while there is more. What `decision`
   * gives has a say in what waits, and comes first.
   */
  async give(
    page: NativePage | "Interface",
    release: (isLast: boolean) => Promise<unknown>,
    decision = () => this.#undecided,
  ): Promise<void> {
    const isFor = (key: WaitingKey) => page === "Interface" || (this.holder.isFor(page, key) && !this.#rest.has(key))
    const recipient = page === "Interface" ? page : "Page"
    while ((await release(this.#waiting.isEmpty)) === false) {
      // A document that hands the keyboard on to a frame in it has no use for a key.
      if (page !== "Interface" && !this.#waiting.isEmpty && !decision())
        await whenMoved(this.#host, (place) => shownAt(place) === page.frame)
      const mayBeOthers = decision() || (page !== "Interface" && this.holder.hasLeft(page))
      const keys = mayBeOthers ? [] : this.#waiting.takeAll().filter(isFor)
      const given = Promise.all(keys.map((key) => giveKey(this.#host.session, key, recipient)))
      this.#arrived = Promise.race([given, wait(DEALS_WITHIN_MS)])
      await this.#arrived
      await decision()
    }
  }

  /** For a document of a page that asks whom its keys are meant for. It may hang, and answers when it can. */
  giveToPage(page: NativePage, frame: PageFrame, number: number): void {
    const tell = async () => {
      await page.gaps.ended
      await this.#meantForPage()
      const isLast = this.#waiting.isEmpty
      return page.frame?.tree.ask(frame, "typingIsFor", { number, isLast, word: this.#rest.word }, PATIENTLY)
    }
    // What is typed during a loan goes back to where the keyboard was.
    const given = this.give(page, tell, () => this.#undecided ?? this.#loan)
    this.#answered = unlessGone(given)
  }

  /** Settles when a page has what was typed there, unless a shortcut's field may get that. */
  async hasGiven(): Promise<void> {
    const isOwing = !this.#waiting.isEmpty && !this.#field
    await (isOwing ? Promise.race([this.#answered, wait(TELLS_WITHIN_MS)]) : this.#arrived)
  }

  /** A page heard a key that types nothing: what comes after it begins another word. */
  endWord(time: number): void {
    this.#rest.end(time)
  }

  /** Until now that page took no input. */
  missed(frame: ControlledFrame, since: number): void {
    if (this.holder.page?.frame === frame) this.#rest.missed(since)
  }

  /** The user clicked into a page, and so says whom the keys are meant for. */
  clicked(): void {
    if (this.#loan) return
    this.#rest.end(Date.now())
    if (!this.#field) return
    this.#waiting.drop()
    this.#serve(() => this.#leaveField())
  }

  async #meantForPage(): Promise<void> {
    await takenKeysHeard()
    // Another shortcut may come meanwhile.
    do {
      await this.#undecided
      this.#rest.cut(await this.#host.call("typing.cutAt"))
    } while (this.#field)
  }

  #serve(work: (turn: number) => Promise<void>): void {
    const turn = ++this.#turn
    work(turn).then(
      () => turn === this.#turn && this.decide(),
      (cause: unknown) => {
        if (turn === this.#turn) this.#lose()
        if (!this.#host.isClosed) console.error("What was typed ahead is lost", cause)
      },
    )
  }

  async #follow(turn: number): Promise<void> {
    const given = await this.#givenByShortcut()
    if (!given || !("frame" in given)) return this.#giveToField(turn)
    await this.#host.call("typing.leave")
    if (turn === this.#turn) await this.#leaveField()
  }

  /** What the application gives the keyboard while it runs a shortcut: its own document with the field, or a page. */
  async #givenByShortcut(): Promise<KeyboardOwner | undefined> {
    const given = Promise.withResolvers<KeyboardOwner | undefined>()
    const stop = this.#host.on("keyboard.given", given.resolve)
    setImmediate(() => given.resolve(undefined))
    const owner = await given.promise
    stop()
    return owner
  }

  /** A page that has the keyboard asks for what was typed. */
  async #leaveField(): Promise<void> {
    while (!(await this.#host.call("typing.release")));
  }

  async #giveToField(turn: number): Promise<void> {
    const { since = 0, told } = this.#field ?? {}
    await Promise.race([told?.promise, wait(TELLS_WITHIN_MS)])
    let isOpened = false
    while (turn === this.#turn) {
      // Not before the field is there: what it can't take is lost.
      const isTyped = !this.#waiting.isEmpty
      const owner = await this.#host.call("typing.open", isTyped)
      if (turn !== this.#turn) return
      // One that was there closed with a key that it was given.
      if (owner !== "Field" && !isOpened) this.#rest.cut(Date.now())
      isOpened ||= owner === "Field"
      if (owner === "Page") return this.#leaveField()
      const keys = isTyped ? this.#waiting.takeAll().filter(({ isUp, time }) => !isUp && time >= since) : []
      if (owner === "Field") await this.#host.call("typing.type", keys)
      const isReleased = await this.#host.call("typing.release", this.#waiting.isEmpty)
      if (isReleased && turn === this.#turn) return this.#waiting.drop()
    }
  }
}
