import { setTimeout as wait } from "node:timers/promises"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import { onThisMachine } from "../this-machine.ts"
import type { TypedKey } from "./document/kept-keys.ts"
import { giveKey, type Recipient } from "./given-keys.ts"
import { hearProbe } from "./keyboard-place.ts"
import type { KeyPress, Shortcuts } from "./shortcuts.ts"
import { opensField } from "./taken-keys.ts"

/** A page that is asked about a shortcut may never answer. */
const UNDECIDED_MS = 5_000
/** A page that hangs tells late what was typed there, or never. */
const TELLS_WITHIN_MS = 2_000
/** Whoever would have got an older key is gone. */
const WAITS_AT_MOST_MS = 15_000
/** A document that is busier than another tells its keys later. */
const SAME_MOMENT_MS = 20
const PAUSE_MS = 500
/** A key that opens a dialog gets no answer while the dialog is open. */
const DEALS_WITHIN_MS = 300
const PATIENTLY = 0
const LOOK_MS = 10

const keyboards = new WeakMap<HostDocument, Keyboard>()

/** The keyboard of this window. */
export const keyboardOf = (host: HostDocument): Keyboard => {
  const keyboard = keyboards.get(host) ?? new Keyboard(host)
  keyboards.set(host, keyboard)
  return keyboard
}

/**
 * Knows whom the keys of a window are meant for, and has those that wait. Each is given to one place, in the order of typing. What
 * a document tells too late for that is lost.
 */
export class Keyboard {
  readonly #host: HostDocument
  /** The page that had it last. */
  page: NativePage | undefined
  #waiting: Array<TypedKey> = []
  /** Settles when the keys that were given last have arrived. */
  #arrived: Promise<unknown> = Promise.resolve()
  /** What was typed before then is given, or lost. */
  #givenUntil = 0
  /** A program has it for a moment. */
  #isLent = false
  #returnedAt = Number.NEGATIVE_INFINITY
  /** A shortcut that opens a field went down, and its field isn't there yet. */
  #undecided: PromiseWithResolvers<void> | undefined
  #isRunning = false
  /** Settles when a page that lost the keyboard has told of all that was typed there. */
  #hasTold = Promise.withResolvers<void>()
  /** What documents of pages ask that have the keyboard. */
  readonly #questions = new WeakMap<PageFrame, { readonly number: number }>()
  #turn = 0
  #clickedAt = Number.NEGATIVE_INFINITY
  #fieldOpenedAt = Number.NEGATIVE_INFINITY
  #heard = Promise.withResolvers<void>()
  #heardAt = Number.NEGATIVE_INFINITY
  #decidedAt = 0
  /** When a shortcut's field last was gone before anything could be typed there. */
  #missedAt = Number.NEGATIVE_INFINITY

  constructor(host: HostDocument) {
    this.#host = host
    this.toldAll()
    host.on("keyboard.typed", (key) => this.take(key))
    host.on("keyboard.probe", (probe) => hearProbe(probe, "Interface"))
    host.on("keyboard.expected", (time) => {
      // A busy document hears of it when the field is there already.
      if (!this.suspect(time)) this.#serve((turn) => this.#giveToField(turn))
    })
    host.on("keyboard.started", () => this.#serve((turn) => this.#giveToField(turn)))
  }

  take(key: TypedKey): void {
    if (key.isStray && !this.#isLent) {
      // What a page tells later still could be its own invention.
      if (performance.now() < this.#returnedAt + TELLS_WITHIN_MS) void giveKey(this.#host.session, key, "Anyone")
    } else if (key.time > this.#givenUntil - SAME_MOMENT_MS) this.#waiting.push(key)
    this.#heardAt = performance.now()
    this.#goOn()
  }

  beginLoan(): void {
    this.#isLent = true
  }

  endLoan(): void {
    this.#isLent = false
    this.#returnedAt = performance.now()
    for (const key of this.#next()) this.take(key)
  }

  toldAll(): void {
    this.#hasTold.resolve()
  }

  /** It may have come back since. */
  leftPage(frame: PageFrame, number: number): void {
    if ((this.#questions.get(frame)?.number ?? number) < number) this.#questions.delete(frame)
    this.toldAll()
    this.#goOn()
  }

  #goOn(): void {
    this.#heard.resolve()
    this.#heard = Promise.withResolvers()
  }

  /** A shortcut that opens a field went down. Maybe the page uses it itself. */
  expect(): void {
    if (this.#undecided) return
    const undecided = Promise.withResolvers<void>()
    this.#undecided = undecided
    const told = Promise.withResolvers<void>()
    this.#hasTold = told
    setTimeout(told.resolve, TELLS_WITHIN_MS).unref()
    this.page?.gaps.letIn()
    setTimeout(() => {
      if (this.#undecided !== undecided || this.#isRunning) return
      this.#lose()
      this.#serve(() => this.#leaveField())
    }, UNDECIDED_MS).unref()
  }

  /** A document heard only how the key of such a shortcut came up. False when it is known already what that led to. */
  suspect(time: number): boolean {
    const isNew = time > this.#decidedAt
    if (isNew) this.expect()
    return isNew
  }

  /** Until it has left the page, that has to keep the document which tells what is typed there. */
  get leaving(): Promise<unknown> | undefined {
    return this.#undecided && this.#hasTold.promise
  }

  #drop(): void {
    this.#waiting = []
    this.#givenUntil = Date.now()
  }

  /** What was typed for a field that nobody knows any more is for no page: one could send it. */
  #lose(): void {
    this.#drop()
    this.#missedAt = performance.now()
    this.decide()
  }

  /** Whoever has the keyboard now may have what is typed. */
  decide(): void {
    this.#isRunning = false
    this.#decidedAt = Date.now()
    this.toldAll()
    this.#undecided?.resolve()
    this.#undecided = undefined
  }

  /** Runs a shortcut. After one that opens a field, what is typed waits until that is there. */
  run(shortcuts: Shortcuts, press: KeyPress & { readonly time?: number }, wasInPage: boolean): boolean {
    if (!opensField(press)) return shortcuts.run(press, this.#host)
    // What was typed before the shortcut is not for its field, but a document can tell sooner of the next letters than of that.
    const since = (press.time ?? Date.now()) - PAUSE_MS
    this.#waiting = this.#waiting.filter(({ time }) => time > since)
    this.expect()
    if (!wasInPage) this.toldAll()
    this.#host.tell(wasInPage ? "pages.takeKeyboard" : "typing.begin")
    this.#serve((turn) => this.#follow(turn))
    return shortcuts.run(press, this.#host)
  }

  /** Gives all that waits, and what is typed until nothing more has to wait. `release` is false while there is more. */
  async give(recipient: Recipient, release: (isLast: boolean) => Promise<unknown>): Promise<void> {
    while ((await release(this.#waiting.length === 0)) === false) {
      // Another shortcut came meanwhile, and has a say in what waits.
      const keys = this.#undecided ? [] : this.#next()
      const given = Promise.all(keys.map((key) => giveKey(this.#host.session, key, recipient)))
      this.#arrived = Promise.race([given, wait(DEALS_WITHIN_MS)])
      await this.#arrived
      await this.#undecided?.promise
    }
  }

  /** For a document of a page that asks whom its keys are meant for. It may hang, and answers when it can. */
  async giveToPage({ frame: shown }: NativePage, frame: PageFrame, number: number): Promise<void> {
    // The frame's next document counts anew.
    const question = { number }
    this.#questions.set(frame, question)
    const isOpen = () => this.#questions.get(frame) === question
    await this.give("Page", async () => {
      await this.#meantForPage(isOpen)
      if (!isOpen()) return undefined
      return shown?.tree.ask(frame, "typingIsFor", { number, isLast: this.#waiting.length === 0 }, PATIENTLY)
    })
  }

  /** Settles when the page in this frame has what was typed there, unless a shortcut's field may get that. */
  async hasGivenTo(frame: ControlledFrame): Promise<void> {
    const end = performance.now() + onThisMachine(TELLS_WITHIN_MS)
    const isOwing = () => this.page?.frame === frame && this.#waiting.length > 0 && !this.#undecided
    while (isOwing() && performance.now() < end) await wait(LOOK_MS)
    await this.#arrived
  }

  /** A field closed by itself while somebody typed into it. Who doesn't look types on, and maybe presses Enter. */
  async #dropUntilPause(isOpen: () => boolean): Promise<void> {
    const pause = onThisMachine(PAUSE_MS)
    const isRecent = (time: number) => performance.now() - time < pause
    let isCutOff = isRecent(this.#missedAt) || (await this.#host.call("typing.sinceText")) < pause
    while (isCutOff && isOpen() && !isRecent(this.#clickedAt) && !this.#undecided) {
      this.#waiting = []
      await wait(pause)
      isCutOff = isRecent(this.#heardAt)
    }
  }

  /**
   * A page has taken the keyboard by itself from a field that is still open. Whoever clicked there is only known a moment later:
   * so the field gets it back with the next key.
   */
  async #backToField(isOpen: () => boolean): Promise<void> {
    while (isOpen() && !this.#undecided && this.#clickedAt < this.#fieldOpenedAt) {
      if (!(await this.#host.call("typing.hasOpenField"))) return
      if (this.#waiting.length === 0) await this.#heard.promise
      else if (isOpen() && !this.#undecided) {
        this.expect()
        this.#host.tell("typing.regain")
        this.#serve((turn) => this.#giveToField(turn))
      }
    }
  }

  /** The user clicked into a page, and so says whom the keys are meant for. */
  clicked(): void {
    if (this.#isLent) return
    this.#clickedAt = performance.now()
    this.#goOn()
    if (!this.#undecided) return
    this.#drop()
    this.#serve(() => this.#leaveField())
  }

  async #meantForPage(isOpen: () => boolean): Promise<void> {
    // Another shortcut may come meanwhile.
    do {
      await this.#undecided?.promise
      await this.#backToField(isOpen)
      await this.#dropUntilPause(isOpen)
    } while (this.#undecided && isOpen())
  }

  /** The last shortcut alone decides whom the keys are meant for. */
  #serve(work: (turn: number) => Promise<void>): void {
    const turn = ++this.#turn
    this.#isRunning = true
    work(turn).then(
      () => turn === this.#turn && this.decide(),
      (cause: unknown) => {
        if (turn === this.#turn) this.#lose()
        if (!this.#host.isClosed) console.error("What was typed ahead is lost", cause)
      },
    )
  }

  #next(): ReadonlyArray<TypedKey> {
    const oldest = Date.now() - WAITS_AT_MOST_MS
    const keys = this.#waiting.filter(({ time }) => time > oldest).sort((one, other) => one.time - other.time)
    this.#waiting = []
    this.#givenUntil = keys.at(-1)?.time ?? this.#givenUntil
    return keys
  }

  async #follow(turn: number): Promise<void> {
    const given = await this.#givenByShortcut()
    if (given !== "pages.focus") return this.#giveToField(turn)
    await this.#host.call("typing.leave")
    if (turn === this.#turn) await this.#leaveField()
  }

  /** What the application gives the keyboard while it runs a shortcut: its own document with the field, or a page. */
  async #givenByShortcut(): Promise<string | undefined> {
    const given = Promise.withResolvers<string | undefined>()
    const stop = this.#host.on("keyboard.given", given.resolve)
    setImmediate(() => given.resolve(undefined))
    const name = await given.promise
    stop()
    return name
  }

  /** A page that has the keyboard asks for what was typed. */
  async #leaveField(): Promise<void> {
    while (!(await this.#host.call("typing.release")));
  }

  async #giveToField(turn: number): Promise<void> {
    await this.#hasTold.promise
    while (turn === this.#turn) {
      // Not before the field is there: what it can't take is lost.
      const isTyped = this.#waiting.length > 0
      const owner = await this.#host.call("typing.open", isTyped)
      if (turn !== this.#turn) return
      if (owner !== "Field") this.#missedAt = performance.now()
      if (owner === "Page") {
        this.#drop()
        return this.#leaveField()
      }
      const keys = isTyped ? this.#next().filter(({ isUp }) => !isUp) : []
      if (owner === "Field") {
        this.#fieldOpenedAt = performance.now()
        await this.#host.call("typing.type", keys)
      }
      if (await this.#host.call("typing.release", this.#waiting.length === 0)) {
        this.#givenUntil = Date.now()
        return
      }
    }
  }
}
