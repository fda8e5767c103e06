import type { CutWord } from "./keyboard/cut-word.ts"
import type { HeardProbe, Loan, TypedKey } from "./keyboard/kept-keys.ts"
import type { HeldKey } from "./keyboard/pressed-key.ts"
import type { News } from "./notice.ts"
import type { AskedQuestion, PageQuestion } from "./page-questions.ts"

/** What our scripts in a document tell the main process. Where there is nothing to say, it is `true`. */
export interface FromPage {
  readonly acted: true
  readonly ask: AskedQuestion
  readonly captured: boolean
  readonly control: true
  readonly edited: true
  readonly external: string
  readonly focused: boolean
  readonly fullScreen: boolean
  readonly hasRoot: boolean
  readonly icons: ReadonlyArray<string>
  readonly key: HeldKey
  /** The number under which a key was offered to the page. */
  readonly keyHeard: number
  readonly keyUnused: number
  readonly keyUsed: number
  readonly listed: true
  readonly menu: { readonly at: number; readonly target: MenuTarget }
  readonly mouseDown: true
  readonly narrowed: number
  readonly notificationWish: string
  readonly objecting: string | null
  readonly pageState: string
  readonly painted: true
  readonly playing: number
  readonly printing: true
  readonly pressed: { readonly at: number; readonly by: "Keyboard" | "Pointer" }
  readonly probe: HeardProbe
  readonly ready: true
  readonly signSeen: true
  readonly step: -1 | 1
  readonly suggested: Suggested | null
  /** Tab led out of the document, at that time. */
  readonly tabbedOut: number
  readonly title: string
  readonly toldAll: null
  /** The user brought text there, or gets back what they typed. */
  readonly touched: true
  readonly typed: TypedKey
  readonly typingFor: TypingQuestion
  /** Whether there is text of the user's that no later document gets back. */
  readonly unsavedText: boolean
  readonly wheelZoom: boolean
}

/** What our scripts in a document are told or asked, with what their first listener answers. */
export interface ToPage {
  readonly answer: (answer: { readonly id: string; readonly answer: string }) => void
  /** The answer about the location, which the document has to use at once. */
  readonly locate: (turn: { readonly question: PageQuestion; readonly answer: string; readonly until: number }) => void
  readonly buried: () => void
  readonly carrier: () => HTMLInputElement
  readonly control: () => void
  readonly freePointer: () => void
  readonly handsKeyboardOn: () => boolean
  readonly keyboardLeft: () => boolean
  readonly keyboardWasAway: () => void
  readonly keepsDocument: (departure: Departure) => boolean
  readonly lend: (loan: Omit<Loan, "home">) => void
  readonly mayObject: (departure: Departure) => boolean
  readonly notificationNews: (news: News) => void
  /** Documents tell of each press of the mouse, but only of the first key after that. */
  readonly programActed: () => void
  /** A program presses something just now, or has done so. */
  readonly programActs: (isActing: boolean) => void
  readonly refocus: () => void
  readonly refuseClicks: (isRefusing: boolean) => void
  readonly releaseKeys: (isLast: boolean) => boolean
  readonly repeatDeparture: () => void
  readonly replaceWord: (replacement: string) => void
  readonly retell: () => void
  /** The state that was told for the document when it was there before. */
  readonly return: (state: string) => void
  /** The user went to another place of the document, for which it kept that state. */
  readonly stepped: (place: { readonly url: string; readonly state: string | null }) => void
  /** Comes from another script of ours, since no function leaves its document. */
  readonly stepping: (repeat: () => void) => void
  readonly takeBack: () => void
  readonly takeClick: () => string | undefined
  readonly takePost: (url: string) => boolean
  readonly typingIsFor: (answer: TypingAnswer) => boolean
  readonly word: () => string | undefined
}

/** A document has the keyboard, and doesn't know whom the next keys are meant for. */
export interface TypingQuestion {
  readonly number: number
  /** When the key of a shortcut came up that had not gone down here. */
  readonly shortcutAt?: number
}

/** What waits elsewhere comes first, unless the answer is the last. */
interface TypingAnswer {
  readonly number: number
  readonly isLast: boolean
  readonly word: CutWord
}

/** What lies under the pointer when the user asks for a menu. */
export interface MenuTarget {
  readonly x: number
  readonly y: number
  readonly linkUrl: string
  readonly sourceUrl: string
  readonly image: boolean
  readonly editable: boolean
  readonly selection: string
}

/** Where we are about to take the page; nothing for a reload or a close. */
export interface Departure {
  readonly url?: string
  readonly step?: number
}

/** What a field's `<datalist>` offers now, and where the field lies in its frame. */
export interface Suggested {
  readonly rows: ReadonlyArray<{ readonly value: string; readonly label: string }>
  /** The row that the arrow keys have reached, or -1. */
  readonly chosen: number
  readonly box: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number }
}
