/*
 * Turns presses and drags of a split's divider into new pane sizes. A press stores the sizes at
 * that moment, each drag sends a command worked out from them, and a release forgets them. The
 * model's own sizes aren't touched here.
 */
import { evenSizes, type SplitId, withMovedDivider } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { Model } from "../model.ts"
import type { Rules } from "../rules.ts"
import type { PagesMessage } from "./message.ts"

const SPLIT_PANE_MIN = 240

const splitIn = ({ browser }: Model, id: SplitId) => browser?.splits.find((split) => split.id === id)

const resizeSplit = (id: SplitId, sizes: ReadonlyArray<number>) => sendCommand({ _tag: "ResizeSplit", id, sizes })

export const pagesRules: Rules<PagesMessage> = {
  PressedSplitDivider: (model, { id, index }) => {
    const split = splitIn(model, id)
    return [split === undefined ? model : { ...model, splitResize: { id, index, from: split.sizes } }]
  },
  DraggedSplitDivider: (model, { dx, room }) => {
    const { splitResize } = model
    // A drag without a stored press has no sizes to start from and is ignored.
    if (splitResize === null) return [model]
    const { id, index, from } = splitResize
    // Each step starts from the sizes at the press, not the latest ones. With a room of 1000, a
    // `dx` of 100 moves the divider by 0.1, and the least share is 0.24.
    return [model, [resizeSplit(id, withMovedDivider(from, index, dx / room, SPLIT_PANE_MIN / room))]]
  },
  ReleasedSplitDivider: (model) => [{ ...model, splitResize: null }],
  DoubleClickedSplitDivider: (model, { id }) => {
    const split = splitIn(model, id)
    return [model, split === undefined ? [] : [resizeSplit(id, evenSizes(split.tabs.length))]]
  },
}
