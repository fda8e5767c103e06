import type { HeardProbe, Loan, TypedKey } from "../../../keyboard/document/kept-keys.ts"
import type { TypingAnswer, TypingQuestion } from "../../../keyboard/scripts/awaited-owner.ts"
import type { HeldKey } from "../../../keyboard/scripts/keys.ts"
import type { News } from "../../../session/notifications/notice.ts"
import type { MenuTarget } from "./context-menu.ts"
import type { Departure } from "./leaving.ts"
import type { Suggested } from "./suggestions.ts"

/** What our scripts in a document tell the main process. Where there is nothing to say, it is `true`. */
export interface FromPage {
  readonly acted: true
  /** A question of the page: its number, its subject and the details. */
  readonly ask: string
  readonly captured: boolean
  readonly control: true
  readonly external: string
  readonly focused: boolean
  readonly fullScreen: boolean
  readonly hasRoot: boolean
  readonly icons: ReadonlyArray<string>
  readonly inUse: boolean
  readonly key: HeldKey
  /** The number under which a key was offered to the page. */
  readonly keyHeard: number
  readonly keyUnused: number
  readonly keyUsed: number
  readonly listed: true
  readonly menu: MenuTarget
  readonly mouseDown: true
  readonly narrowed: number
  readonly notificationWish: string
  readonly objecting: string | null
  readonly pageState: string
  readonly painted: true
  readonly playing: number
  readonly probe: HeardProbe
  readonly ready: true
  readonly signSeen: true
  readonly step: -1 | 1
  readonly suggested: Suggested | null
  readonly title: string
  readonly toldAll: null
  readonly typed: TypedKey
  readonly typingFor: TypingQuestion
  readonly wheelZoom: boolean
}

/** What our scripts in a document are told or asked, with what their first listener answers. */
export interface ToPage {
  readonly answer: (answer: { readonly id: string; readonly answer: string }) => void
  readonly buried: () => void
  readonly carrier: () => HTMLInputElement
  readonly control: () => void
  readonly freePointer: () => void
  readonly handsKeyboardOn: () => boolean
  readonly keyboardLeft: () => boolean
  readonly keyboardWasAway: () => void
  readonly lend: (loan: Omit<Loan, "home">) => void
  readonly mayObject: (departure: Departure) => boolean
  readonly notificationNews: (news: News) => void
  readonly refocus: () => void
  readonly refuseClicks: (isRefusing: boolean) => void
  readonly releaseKeys: (isLast: boolean) => boolean
  readonly repeatDeparture: () => void
  readonly replaceWord: (replacement: string) => void
  readonly retell: () => void
  /** The state that was told for the document when it was there before. */
  readonly return: (state: string) => void
  /** Comes from another script of ours, since no function leaves its document. */
  readonly stepping: (repeat: () => void) => void
  readonly takeBack: () => void
  readonly takeClick: () => string | undefined
  readonly takePost: (url: string) => boolean
  readonly typingIsFor: (answer: TypingAnswer) => boolean
  readonly word: () => string | undefined
}
