/*
 * Lists the facts the sidebar can report. Those that begin with Completed answer a measurement or
 * wait that sidebarRules started, and a measured anchor may be null, which their rules have to
 * expect.
 */
import type { Rect } from "@ferrune/protocol"

export type SidebarMessage =
  | { readonly _tag: "ClickedFerruneApp"; readonly url: string }
  | { readonly _tag: "ClickedNew" }
  | { readonly _tag: "CompletedMeasureNew"; readonly anchor: Rect | null }
  | { readonly _tag: "PressedSidebarEdge" }
  | { readonly _tag: "DraggedSidebarEdge"; readonly dx: number }
  | { readonly _tag: "ReleasedSidebarEdge" }
  | { readonly _tag: "EnteredBucket" }
  | { readonly _tag: "LeftBucket" }
  | { readonly _tag: "CompletedHoverIntent" }
  | { readonly _tag: "ClickedBucket" }
  | { readonly _tag: "CompletedMeasureBucket"; readonly anchor: Rect | null; readonly expanded: boolean }
