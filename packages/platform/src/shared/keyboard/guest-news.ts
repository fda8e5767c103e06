import type { TypedKey } from "./kept-keys.ts"
import type { KeyPress } from "./pressed-key.ts"

/** What is told of the keys in a frame that isn't ours, but lies in our documents. */
export type GuestNews =
  | { readonly shortcut: KeyPress }
  /** The frame may not have this one. */
  | { readonly typed: TypedKey }
  | { readonly isPressed: true }
  /** The keyboard is there since then without a press. By right it last came at the other time. Both in milliseconds since 1970. */
  | { readonly since: number; readonly cameAt: number }
