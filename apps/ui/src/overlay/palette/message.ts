/*
 * The events that drive the command bar's update, as one union told apart by _tag; BackMod and
 * DetachMod share a member because neither carries any data.
 */
import type { History } from "@ferrune/protocol"

export type PaletteMessage =
  | { readonly _tag: "ChangedHistory"; readonly history: History }
  | { readonly _tag: "BackMod" | "DetachMod" }
  | { readonly _tag: "UpdatedQuery"; readonly value: string; readonly inputType: string }
  | { readonly _tag: "AcceptedCompletion" }
  | { readonly _tag: "PressedArrow"; readonly key: string }
  | { readonly _tag: "PressedEnter" }
  | { readonly _tag: "HoveredResult"; readonly index: number }
  | { readonly _tag: "ClickedResult"; readonly index: number }
