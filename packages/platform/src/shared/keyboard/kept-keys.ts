import { isCommandKey } from "./command-key.ts"
import { type CutWord, goesOn } from "./cut-word.ts"
import type { HeldKey } from "./pressed-key.ts"
import { MARK, TO_CHROMIUM, TO_GUEST, TO_INTERFACE, TO_PAGE, TO_PROGRAM } from "./signs.ts"

/** A key that a document may not have, or not yet. It waits in the main process. */
export interface TypedKey extends HeldKey {
  readonly isUp: boolean
  /** Milliseconds from when it was typed until it was told: a document that was busy tells late. */
  readonly age: number
  /** Typed while a program had the keyboard. */
  readonly isStray: boolean
}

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

export interface Loan {
  /** A click finds its own way to what it focuses. */
  readonly isClick?: boolean
  /** Only there the program's keys may arrive. */
  readonly isBorrower: boolean
  /** They are meant for another frame of that page. */
  readonly isForOther?: boolean
  /** The program's page isn't what the user has before them. */
  readonly isBehind?: boolean
  /** The document that has the keyboard: it may close what it shows as soon as it notices that the keyboard is away. */
  readonly home?: Window | null | undefined
}

/**
 * The document's end of the keyboard: passes on what is the document's own, and tells the main process of every other key.
 * What that gives comes behind a mark (`given-keys.ts`).
 */
export const keepKeys = (
  recipient: "Page" | "Interface" | "Guest",
  tell: (key: TypedKey) => void,
  tellProbe: (probe: HeardProbe) => void,
) => {
  /** The application edits text by a key without a name (`edit-text.ts`), which couldn't be given again as it was. */
  const TYPES_NOTHING = /^(|Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Process|Unidentified)$/
  const LONGEST_MS = 5_000
  const LATE_MS = 1_000
  const SET_BACK_MS = 1_000
  /** A page has to ask whom the keys are meant for that arrive there. */
  let isAnswered = recipient === "Interface"
  /** A later question makes the answer to this one worthless, also that of the next document in the same frame. */
  let question = performance.timeOrigin
  let isAsking = false
  let cutWord: CutWord | undefined
  let loan: Loan | undefined
  let focused: Element | null | undefined
  /** Keys from before then may still be on their way here when the keyboard is gone. */
  let end = Number.NEGATIVE_INFINITY
  let hasTold = false
  let mark: { readonly sign: number; readonly press: string } | undefined
  /** Any other key would give itself away by coming up. */
  const seenDown = new Set<string>()
  /** JSON has no infinity. */
  let typedAt = -1e9
  let isComposing = false
  let lastTime = 0
  let hasDeadKey = false
  let isAfterDeadKey = false
  /** Only what it types tells what a dead key made of it. */
  let letter: TypedKey | undefined

  /** Each document of the interface counts from its own start. */
  const timeOf = ({ timeStamp, view }: KeyboardEvent): number =>
    timeStamp + (view ?? window).performance.timeOrigin - performance.timeOrigin

  const describe = (event: KeyboardEvent): HeldKey => {
    const isSign = event.getModifierState("AltGraph")
    // This clock alone goes on while the machine sleeps, but it counts whole milliseconds, in which two keys may go down.
    const time = Date.now() - performance.now() + timeOf(event)
    lastTime = time < lastTime - SET_BACK_MS ? time : Math.max(lastTime + 0.01, time)
    return {
      key: event.key,
      code: event.code,
      control: event.ctrlKey && !isSign,
      shift: event.shiftKey,
      alt: event.altKey && !isSign,
      meta: event.metaKey,
      keyCode: event.keyCode,
      location: event.location,
      isRepeat: event.repeat,
      time: lastTime,
    }
  }

  const hide = (event: Event): void => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  const nameOf = (type: string, { code, ctrlKey, shiftKey, altKey, metaKey }: KeyboardEvent): string =>
    [type, code, ctrlKey, shiftKey, altKey, metaKey].join()

  const readMark = (event: KeyboardEvent): void => {
    const sign = event.key.codePointAt(0) ?? 0
    if (sign < TO_PAGE) tellProbe({ key: event.key, since: performance.now() - typedAt, isComposing })
    else if (sign <= TO_PROGRAM) mark = { sign, press: nameOf(event.location === 1 ? "keyup" : "keydown", event) }
  }

  const isMine = (sign: number): boolean => {
    if (sign === TO_PROGRAM) return loan?.isBorrower === true && !loan.isForOther
    // It may have lost the keyboard again since it was let in.
    if (sign === TO_GUEST) return recipient === "Guest" && (isAsking || isAnswered)
    // A page's document may have handed the keyboard on, to a frame that then gets what was typed on the way.
    return recipient === (sign < TO_INTERFACE ? "Page" : "Interface")
  }

  const isKept = (event: KeyboardEvent): boolean => {
    const isBefore = timeOf(event) <= end && performance.now() <= end + LATE_MS
    if (loan && isBefore) return true
    if (isAnswered && !isBefore && !(cutWord && goesOn(cutWord, describe(event)))) return false
    if (event.isComposing || TYPES_NOTHING.test(event.key) || isCommandKey(event)) return false
    return event.type === "keydown" || !seenDown.has(event.code)
  }

  /** The keyboard went somewhere else in the end. */
  const tellAbsence = (): void => {
    const home = loan?.home
    if (home && !home.document.hasFocus())
      for (const target of [focused, home]) target?.dispatchEvent(new FocusEvent("blur"))
    loan = undefined
  }

  const keep = (): void => {
    end = performance.now() + LONGEST_MS
  }

  const hasAll = (isLast: boolean): boolean => {
    const isDone = isLast && !hasTold
    hasTold = false
    return isDone
  }

  const take = (event: KeyboardEvent): void => {
    hasTold = true
    const age = performance.now() - timeOf(event)
    const key = { ...describe(event), isUp: event.type === "keyup", age, isStray: loan !== undefined }
    if (isAfterDeadKey && !key.isUp && [...key.key].length === 1) {
      event.stopImmediatePropagation()
      letter = key
      return
    }
    hide(event)
    tell(key)
  }

  return {
    describe,
    take,
    /** For each character that is typed, before the document hears of it. */
    hearCharacter: (event: KeyboardEvent): void => {
      if (!letter || !event.isTrusted) return
      hide(event)
      tell({ ...letter, key: event.key })
    },
    /** What is typed from now on waits, until it is known whom it is meant for. */
    keep: (): void => {
      if (performance.now() > end) loan = undefined
      keep()
    },
    /** From now on the document has to be told anew that the keys are meant for it. Gives the number of that question. */
    ask: (): number => {
      isAnswered = false
      isAsking = true
      return ++question
    },
    /** The keyboard left. Whatever still comes here is for others. */
    lose: (): void => {
      isAnswered = false
      isAsking = false
      question++
    },
    /** False while keys have to come here first: what was told, and what waits elsewhere unless this is the last. */
    answer: (number: number, isLast: boolean, word?: CutWord): boolean => {
      if (number !== question) return true
      isAnswered = hasAll(isLast)
      isAsking = !isAnswered
      cutWord = word
      return isAnswered
    },
    isAsking: (): boolean => isAsking,
    /** A program borrows the keyboard. Whatever else goes down or comes up meanwhile is the user's. */
    lend: (next: Loan): void => {
      const home = next.home?.document.hasFocus() ? next.home : undefined
      loan = { ...next, home }
      focused = home?.document.activeElement
      keep()
    },
    /** After a loan or a shortcut, for the document that has the keyboard. False while keys have to come here first. */
    release: (isLast = true): boolean => {
      const isDone = hasAll(isLast)
      end = isDone ? Number.NEGATIVE_INFINITY : performance.now() + LONGEST_MS
      if (isDone) tellAbsence()
      return isDone
    },
    /** For all others. */
    leave: (): void => {
      end = Math.min(end, performance.now())
      const late = loan && { isBorrower: false }
      tellAbsence()
      loan = late
    },
    isKeeping: (): boolean => performance.now() < end,
    isLent: (): boolean => loan !== undefined && performance.now() < end,
    hideAbsence: (event: Event): void => {
      if (event.isTrusted && loan?.home && performance.now() < end) event.stopImmediatePropagation()
    },
    /** The user clicked there, and moves the focus on purpose. */
    hideNothing: (): void => {
      cutWord = undefined
      if (loan) loan = { ...loan, home: undefined }
    },
    /**
     * Every key passes here. Tells whose it is that the document may have, or under which number it was offered; of all others the
     * document hears nothing.
     */
    ownerOf: (event: KeyboardEvent): "User" | "Program" | "Nobody" | number => {
      if (event.key === TO_CHROMIUM) {
        event.stopImmediatePropagation()
        return "Nobody"
      }
      if (event.keyCode === MARK) {
        hide(event)
        readMark(event)
        return "Nobody"
      }
      const given = mark?.press === nameOf(event.type, event) ? mark.sign : undefined
      if (given !== undefined) mark = undefined
      if (given !== TO_PROGRAM) [typedAt, isComposing] = [timeOf(event), event.isComposing]
      const isOwn = given === undefined ? !isKept(event) : isMine(given)
      if (event.type === "keydown" && event.key !== "Shift") {
        letter = undefined
        isAfterDeadKey = hasDeadKey
        hasDeadKey = event.key === "Dead"
      }
      if (!isOwn) {
        if (given === undefined || recipient === "Guest") take(event)
        else hide(event)
        return "Nobody"
      }
      if (event.type === "keydown") seenDown.add(event.code)
      else seenDown.delete(event.code)
      if (given === TO_PROGRAM) return "Program"
      return given === undefined || given === TO_PAGE || given >= TO_GUEST ? "User" : given - TO_PAGE
    },
  }
}
