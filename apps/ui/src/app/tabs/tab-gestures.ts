import type { Send } from "@ferrune/interface/runtime"
import type { TabId } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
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
    if (event.button === MIDDLE) order({ _tag: "CloseTab", id })
  },
  onContextMenu: (event: MouseEvent) => {
    event.preventDefault()
    order({ _tag: "ShowTabMenu", id, ...pointOf(event) })
  },
})

/** Lets a click select the tab before it reaches the row. */
export const selectsTab = (id: TabId) => ({ "data-select-tab": id })
