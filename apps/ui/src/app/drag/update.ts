/*
 * Keeps the dragged item and its slot in the model while a drag lasts, and sends the shell what
 * comes of it. Both a drop and the drag's end clear these facts, so either may come first or
 * alone.
 */
import { sendCommand } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import { dropCommand } from "./drop.ts"
import type { DragMessage } from "./message.ts"
import { noDrag } from "./model.ts"
import { sameSlot } from "./slots.ts"

export const dragRules: Rules<DragMessage> = {
  StartedDraggingTab: (model, { id }) => [
    { ...model, dragging: { _tag: "Tab", id } },
    [sendCommand({ _tag: "BeganTabDrag", id })],
  ],
  StartedDraggingFolder: (model, { id }) => [{ ...model, dragging: { _tag: "Folder", id } }],
  EndedDragging: (model) => [{ ...model, ...noDrag }, [sendCommand({ _tag: "EndedTabDrag" })]],
  // Drag-over events repeat even while the pointer rests; an equal slot keeps the very same model
  // object.
  DraggedOver: (model, { slot }) => [sameSlot(model.dropSlot, slot) ? model : { ...model, dropSlot: slot }],
  Dropped: (model, { item, slot }) => {
    const command = model.browser === null ? undefined : dropCommand(model.browser, item, slot)
    return [{ ...model, ...noDrag }, command === undefined ? [] : [sendCommand(command)]]
  },
}
