import { mount } from "@ferrune/interface/runtime"
import { trackPress } from "../track-press.ts"
import type { SidebarMessage } from "./message.ts"

/** Follows a drag of the sidebar's edge. The width itself comes back with the state. */
export const TrackSidebarEdge = mount<{}, SidebarMessage>("sidebar/TrackEdge", (edge, _, tell) =>
  trackPress(edge, {
    pressed: () => tell({ _tag: "PressedSidebarEdge" }),
    dragged: (dx) => tell({ _tag: "DraggedSidebarEdge", dx }),
    released: () => tell({ _tag: "ReleasedSidebarEdge" }),
  }),
)
