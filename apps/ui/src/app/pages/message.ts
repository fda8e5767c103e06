/*
 * Says what a person can do to the divider between two split panes; `pagesRules` has one rule for
 * each tag.
 */
import type { SplitId } from "@ferrune/protocol"

/**
 * `dx` and `room` are both in pixels, so their quotient is a share of the width.
 */
export type PagesMessage =
  | { readonly _tag: "PressedSplitDivider"; readonly id: SplitId; readonly index: number }
  | { readonly _tag: "DraggedSplitDivider"; readonly dx: number; readonly room: number }
  | { readonly _tag: "ReleasedSplitDivider" }
  | { readonly _tag: "DoubleClickedSplitDivider"; readonly id: SplitId }
