import type { SplitId, TabId } from "@ferrune/protocol"

export type PagesMessage =
  | { readonly _tag: "ClickedReloadTab"; readonly id: TabId }
  | { readonly _tag: "ClickedReopenClosedTab" }
  | { readonly _tag: "ClickedCloseSidePanel" }
  | { readonly _tag: "PressedSplitDivider"; readonly id: SplitId; readonly index: number }
  | { readonly _tag: "DraggedSplitDivider"; readonly dx: number; readonly room: number }
  | { readonly _tag: "ReleasedSplitDivider" }
  | { readonly _tag: "DoubleClickedSplitDivider"; readonly id: SplitId }
