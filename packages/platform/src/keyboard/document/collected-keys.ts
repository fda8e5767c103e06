import type { HeldKey } from "../scripts/keys.ts"

/** What is typed while a program has the keyboard. It arrives again when the keyboard is back. */
export interface CollectedKey extends HeldKey {
  readonly isUp: boolean
}

/** A program's own key: it goes down and comes up under the same time. */
export type ProgramKey = Pick<HeldKey, "code" | "key" | "time">

/** What a document tells of a key that was sent to find out who has the keyboard. */
export interface HeardProbe {
  readonly key: string
  /** Milliseconds since something else was typed there. */
  readonly since: number
  /** Several keys make one character, and are not done yet. */
  readonly isComposing: boolean
  /** The document is about to hand the keyboard on to a frame in it. */
  readonly isPassing?: boolean
}

interface Loan {
  readonly key?: ProgramKey | undefined
  /** Only there the program's key may arrive. */
  readonly isBorrower: boolean
  /** The document that has the keyboard: it may close what it shows as soon as it notices that the keyboard is away. */
  readonly home?: Window | null | undefined
}

/**
 * Takes all keys from a document while a program borrows the keyboard, and tells them: the document may be the program's, the
 * user's or one that the keyboard passes. Sent to pages as its text, so it uses nothing from outside its body.
 */
export const collectKeys = (
  describe: (event: KeyboardEvent) => HeldKey,
  timeOf: (event: KeyboardEvent) => number,
  tell: (key: CollectedKey) => void,
) => {
  const SAME_PRESS_MS = 4
  const LONGEST_MS = 5_000
  const LATE_MS = 1_000
  let loan: Loan = { isBorrower: false }
  let focused: Element | null | undefined
  let returning: ReadonlyArray<CollectedKey> = []
  /** Keys from before then may still be on their way here when the keyboard is gone. */
  let end = Number.NEGATIVE_INFINITY
  let hasTold = false
  /** JSON has no infinity. */
  let typedAt = -1e9
  let isComposing = false

  const isSame = (one: ProgramKey, other: ProgramKey): boolean =>
    (one.code === other.code || one.key === other.key) && Math.abs(one.time - other.time) < SAME_PRESS_MS

  const note = (event: KeyboardEvent): void => {
    typedAt = timeOf(event)
    isComposing = event.isComposing
  }

  const collect = (event: KeyboardEvent): "Program" | "User" | undefined => {
    const key = { ...describe(event), isUp: event.type === "keyup" }
    const isProgram = loan.key !== undefined && isSame(loan.key, key)
    if (isProgram && loan.isBorrower) return "Program"
    if (!isProgram) note(event)
    const back = returning.find((other) => other.isUp === key.isUp && isSame(other, key))
    if (back) {
      returning = returning.filter((other) => other !== back)
      return undefined
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    if (isProgram) return "Program"
    hasTold = true
    tell(key)
    return "User"
  }

  /** The keyboard went somewhere else in the end. */
  const tellAbsence = (): void => {
    if (loan.home && !loan.home.document.hasFocus())
      for (const target of [focused, loan.home]) target?.dispatchEvent(new FocusEvent("blur"))
    loan = { ...loan, home: undefined }
  }

  return {
    begin: (next: Loan): void => {
      const home = next.home?.document.hasFocus() ? next.home : undefined
      loan = { ...next, home }
      focused = home?.document.activeElement
      returning = []
      hasTold = false
      end = performance.now() + LONGEST_MS
    },
    /** These come back, and may pass. Until they have, what is typed meanwhile waits behind them. */
    expect: (keys: ReadonlyArray<CollectedKey>): void => {
      returning = [...returning, ...keys]
      if (performance.now() < end) end = performance.now() + LONGEST_MS
    },
    /** For the document that has the keyboard: false while it has told more than came back. */
    release: (): boolean => {
      const isDone = !hasTold
      hasTold = false
      if (!isDone) return false
      end = Number.NEGATIVE_INFINITY
      tellAbsence()
      return true
    },
    /** For all others. */
    leave: (): void => {
      end = Math.min(end, performance.now())
      tellAbsence()
    },
    isLent: (): boolean => performance.now() < end,
    typing: () => ({ since: performance.now() - typedAt, isComposing }),
    hideAbsence: (event: Event): void => {
      if (event.isTrusted && loan.home && performance.now() < end) event.stopImmediatePropagation()
    },
    /** The user clicked there, and moves the focus on purpose. */
    hideNothing: (): void => {
      loan = { ...loan, home: undefined }
    },
    /** Every key passes here. Tells whose one is that is not for the document. */
    ownerOf: (event: KeyboardEvent): "Program" | "User" | undefined => {
      if (timeOf(event) <= end && performance.now() <= end + LATE_MS) return collect(event)
      note(event)
      return undefined
    },
  }
}
