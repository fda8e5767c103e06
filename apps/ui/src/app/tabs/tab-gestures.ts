import type { Send } from "@ferrune/interface/runtime"
import type { TabId } from "@ferrune/protocol"
import { dragSource } from "../drag/drag-and-drop.ts"
import type { Message } from "../message.ts"
import { pointOf } from "../point.ts"

const MIDDLE = 1

/** What the pointer can do with a tab, besides its buttons. */
export const tabGestures = (id: TabId, send: Send<Message>) => ({
  ...dragSource({ _tag: "Tab", id }, send),
  // Some systems begin to scroll on the middle button, and then never tell of the click.
  onMouseDown: (event: MouseEvent) => {
    if (event.button === MIDDLE) event.preventDefault()
  },
  onAuxClick: (event: MouseEvent) => {
    if (event.button === MIDDLE) send({ _tag: "MiddleClickedTab", id })
  },
  onContextMenu: (event: MouseEvent) => {
    event.preventDefault()
    send({ _tag: "RightClickedTab", id, ...pointOf(event) })
  },
})

/** Lets a click select the tab before it reaches the row. */
export const selectsTab = (id: TabId) => ({ "data-select-tab": id })
