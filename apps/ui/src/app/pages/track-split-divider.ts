import { mount } from "@ferrune/interface/runtime"
import { SPLIT_GAP, type SplitId } from "@ferrune/protocol"
import { trackPress } from "../track-press.ts"
import type { PagesMessage } from "./message.ts"

/** The width that the panes share among them. */
const roomBeside = ({ parentElement: panes }: HTMLElement): number =>
  Math.max(1, panes === null ? 0 : panes.clientWidth - SPLIT_GAP * panes.querySelectorAll(".split-divider").length)

/** Follows a drag of the divider behind the pane at `index`. The sizes come back with the state. */
export const TrackSplitDivider = mount<{ readonly id: SplitId; readonly index: number }, PagesMessage>(
  "pages/TrackSplitDivider",
  (divider, { id, index }, tell) =>
    trackPress(divider, {
      pressed: () => tell({ _tag: "PressedSplitDivider", id, index }),
      dragged: (dx) => tell({ _tag: "DraggedSplitDivider", dx, room: roomBeside(divider) }),
      released: () => tell({ _tag: "ReleasedSplitDivider" }),
    }),
)
