import type { MenuTarget } from "../page-channels.ts"
import type { TypedKey } from "./kept-keys.ts"
import type { KeyPress } from "./pressed-key.ts"

/** Where the user asked for a menu in an extension's page, which is known by the name of its frame. */
export interface GuestMenu extends MenuTarget {
  readonly page: string
}

/** What is told of the keys in a frame that isn't ours, but lies in our documents. */
export type GuestNews =
  | { readonly shortcut: KeyPress }
  | { readonly menu: GuestMenu }
  /** The frame may not have this one. */
  | { readonly typed: TypedKey }
  /** All times are in milliseconds since 1970. */
  | { readonly pressedAt: number }
  | { readonly tabbedOutAt: number }
  /** The keyboard has gone elsewhere, if only for a moment. */
  | { readonly hasLeft: true }
  /** The keyboard is there since then without a press. The answer counts only as long as it stays. */
  | { readonly since: number; readonly question: number }
