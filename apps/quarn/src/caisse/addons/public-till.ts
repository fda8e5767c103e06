import type { TillWindow } from "../environment.ts"
import type { RegisterState } from "../records/register-state.ts"
import type { OpenSheet } from "../records/sheets.ts"
import type { Ticket } from "../records/ticket.ts"
import type { Notice } from "../till.ts"

/** What the till's own add-ons use of `qevPos`. The members besides `ext` are there once the till has started. */
export interface PublicTill {
  readonly ext: { readonly register: (name: string, hooks: object) => void }
  readonly cur: () => Ticket | null
  readonly state: () => RegisterState
  readonly online: () => boolean
  readonly sheet: () => OpenSheet | null
  readonly openSheet: (sheet: OpenSheet) => void
  readonly closeSheet: () => void
  readonly render: () => void
  readonly save: (immediate?: boolean) => Promise<unknown>
  readonly uid: (prefix: string) => string
  readonly toast: (message: string, kind?: Notice) => void
}

/** Hands the till a function that registers an add-on, whether it runs already or not. */
export const whenTillStarts = (window: TillWindow, register: (till: PublicTill) => void): void => {
  window.qevPosExt ??= []
  ;(window.qevPosExt as { readonly push: (register: (till: PublicTill) => void) => number }).push(register)
}
