import type { NativePage } from "../page/page.ts"
import type { TypedKey } from "../shared/keyboard/kept-keys.ts"

/** What an older key was typed for is gone. */
const WAITS_AT_MOST_MS = 15_000
/** A document that is busier than another tells its keys later. */
const SAME_MOMENT_MS = 20
/** Nothing is done that long before its time: the clock was set back since. */
const SET_BACK_MS = 1_000

export interface WaitingKey extends TypedKey {
  /** Where it was typed, or who had the keyboard before the interface. Nothing while a program has it. */
  readonly page: NativePage | undefined
  /** By a clock that nobody sets, unlike `time`. */
  readonly typedAt: number
}

/** Keys that no document has got yet. Each is taken from here once; what a document tells too late for that is lost. */
export class WaitingKeys {
  #keys: ReadonlyArray<WaitingKey> = []
  /** What was typed before then is given, or lost. */
  #doneUntil = 0

  get isEmpty(): boolean {
    return this.#keys.length === 0
  }

  add(key: TypedKey, page?: NativePage): void {
    if (this.#doneUntil > Date.now() + SET_BACK_MS) this.#doneUntil = 0
    if (key.time <= this.#doneUntil - SAME_MOMENT_MS) return
    const typedAt = performance.now() - key.age
    this.#keys = [...this.#keys, { ...key, page: key.isStray ? undefined : page, typedAt }]
  }

  /** In the order of typing. */
  takeAll(): ReadonlyArray<WaitingKey> {
    const oldest = performance.now() - WAITS_AT_MOST_MS
    const keys = this.#keys.filter(({ typedAt }) => typedAt > oldest).toSorted((one, other) => one.time - other.time)
    this.#keys = []
    this.#doneUntil = keys.at(-1)?.time ?? this.#doneUntil
    return keys
  }

  /** Those that were typed while a program had the keyboard. */
  takeStrays(): ReadonlyArray<WaitingKey> {
    const strays = this.#keys.filter(({ isStray }) => isStray)
    this.#keys = this.#keys.filter(({ isStray }) => !isStray)
    return strays
  }

  /** Forgets what was typed before that shortcut, or until now. */
  drop(pressedAt?: number): void {
    this.#doneUntil = pressedAt === undefined ? Date.now() : pressedAt - SAME_MOMENT_MS
    this.#keys = this.#keys.filter(({ time }) => time >= this.#doneUntil)
  }
}
