import { TAB_DRAG_TYPE } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { DragMessage } from "./message.ts"
import type { DragItem, DropSlot } from "./model.ts"

const FOLDER_DRAG_TYPE = "application/x-vesk-folder"

type Sending = Send<DragMessage>
type Accepted = "tabs" | "tabs and folders"

/** What is dragged out of this very document: a page can give the same types to what is dragged out of it. */
let begun: DragItem | undefined

const typeOf = ({ _tag }: DragItem): string => (_tag === "Tab" ? TAB_DRAG_TYPE : FOLDER_DRAG_TYPE)

/** What hangs at the pointer is a picture of the element alone, which needs a ground of its own over any page. */
const liftForPicture = ({ dataset }: HTMLElement): void => {
  dataset.lifted = ""
  requestAnimationFrame(() => delete dataset.lifted)
}

/** Properties of an element that can be dragged elsewhere in the sidebar, a tab also onto the pages. */
export const dragSource = (item: DragItem, send: Sending) => ({
  draggable: true,
  onDragStart: (event: DragEvent) => {
    const { dataTransfer } = event
    if (dataTransfer === null) return
    event.stopPropagation()
    begun = item
    dataTransfer.setData(typeOf(item), item.id)
    dataTransfer.effectAllowed = "move"
    liftForPicture(event.currentTarget as HTMLElement)
    send(
      item._tag === "Tab"
        ? { _tag: "StartedDraggingTab", id: item.id }
        : { _tag: "StartedDraggingFolder", id: item.id },
    )
  },
  onDragEnd: (event: DragEvent) => {
    event.stopPropagation()
    begun = undefined
    send({ _tag: "EndedDragging" })
  },
})

const accepts = ({ types }: DataTransfer, accepted: Accepted): boolean =>
  begun !== undefined && types.includes(typeOf(begun)) && (accepted === "tabs and folders" || begun._tag === "Tab")

/** Where the pointer is in the element, from 0 at its start to 1 at its end. */
export type PointerPart = { readonly across: number; readonly down: number }

const partOf = (event: DragEvent): PointerPart => {
  const { left, top, width, height } = (event.currentTarget as HTMLElement).getBoundingClientRect()
  return {
    across: width > 0 ? (event.clientX - left) / width : 0.5,
    down: height > 0 ? (event.clientY - top) / height : 0.5,
  }
}

/** Properties of an element that takes what is dragged; the innermost one that accepts it decides where it lands. */
export const dropTarget = (accepted: Accepted, slotAt: (part: PointerPart) => DropSlot, send: Sending) => {
  const accepting = (act: (event: DragEvent, data: DataTransfer) => void) => (event: DragEvent) => {
    const { dataTransfer } = event
    if (dataTransfer === null || !accepts(dataTransfer, accepted)) return
    event.preventDefault()
    event.stopPropagation()
    act(event, dataTransfer)
  }
  const over = accepting((event, data) => {
    data.dropEffect = "move"
    send({ _tag: "DraggedOver", slot: slotAt(partOf(event)) })
  })
  return {
    // A quick drag may end before the element that it has just entered hears of anything else.
    onDragEnter: over,
    onDragOver: over,
    onDrop: accepting((event, data) => {
      // Of an element that was gone at the end of its drag, none is heard, and what is dropped now may be a page's.
      if (begun && data.getData(typeOf(begun)) === begun.id)
        send({ _tag: "Dropped", item: begun, slot: slotAt(partOf(event)) })
    }),
  }
}

/** Properties of the element around all targets: what none of them accepts lands nowhere. */
export const beyondDropTargets = (send: Sending) => ({
  onDragOver: () => send({ _tag: "DraggedOver", slot: null }),
})
