import type { History } from "@ferrune/protocol"
import type { Point } from "../search/index.ts"

export type PaletteMessage =
  | { readonly _tag: "ChangedHistory"; readonly history: History }
  | { readonly _tag: "UpdatedQuery"; readonly value: string; readonly inputType: string }
  | { readonly _tag: "AcceptedCompletion" }
  | { readonly _tag: "PressedArrow"; readonly key: string }
  | { readonly _tag: "PressedEnter" }
  | { readonly _tag: "HoveredResult"; readonly index: number; readonly at: Point }
  | { readonly _tag: "ClickedResult"; readonly index: number }
