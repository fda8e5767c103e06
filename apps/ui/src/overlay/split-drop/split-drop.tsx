import { TAB_DRAG_TYPE } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { type BrowserState, MAX_SPLIT_TABS, splitOf, type TabId } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import { defineLayer, type LayerModel, type LayerNext, type LayerProps } from "../layer/index.ts"

type Side = "Left" | "Right"
type SplitDropModel = { readonly over: Side | null }
type SplitDropMessage = { readonly _tag: "EnteredEdge" | "LeftEdge" | "DroppedOnEdge"; readonly side: Side }

const draggedTabOf = ({ overlay }: BrowserState): TabId | null => (overlay?._tag === "SplitDrop" ? overlay.tab : null)

/** How many pages will lie side by side once the tab is dropped; null when there is no room for another. */
const panesAfterDrop = ({ splits, activeTabId }: BrowserState, dragged: TabId): number | null => {
  const group = splitOf(splits, activeTabId)?.tabs ?? [activeTabId]
  if (group.includes(dragged)) return group.length
  return group.length < MAX_SPLIT_TABS ? group.length + 1 : null
}

const update = (
  model: LayerModel<SplitDropModel>,
  { _tag, side }: SplitDropMessage,
): LayerNext<SplitDropModel, SplitDropMessage> => {
  switch (_tag) {
    case "EnteredEdge":
      return [{ ...model, over: side }]
    case "LeftEdge":
      // The other edge may have been entered before.
      return [model.over === side ? { ...model, over: null } : model]
    case "DroppedOnEdge": {
      const id = model.browser === null ? null : draggedTabOf(model.browser)
      return [{ ...model, over: null }, id === null ? [] : [sendCommand({ _tag: "SplitWithTab", id, side })]]
    }
    default:
      return _tag satisfies never
  }
}

const edge = (side: Side, send: Send<SplitDropMessage>) => {
  const hear = (_tag: SplitDropMessage["_tag"]) => (event: DragEvent) => {
    if (event.dataTransfer?.types.includes(TAB_DRAG_TYPE) !== true) return
    event.preventDefault()
    event.dataTransfer.dropEffect = "move"
    send({ _tag, side })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the same through the tab's menu
    <div
      class={`edge ${side.toLowerCase()}`}
      onDragEnter={hear("EnteredEdge")}
      onDragOver={hear("EnteredEdge")}
      onDragLeave={hear("LeftEdge")}
      onDrop={hear("DroppedOnEdge")}
    />
  )
}

const view = ({ model: { over }, shown, send }: LayerProps<SplitDropModel, SplitDropMessage>) => {
  const dragged = draggedTabOf(shown)
  const panes = dragged === null ? null : panesAfterDrop(shown, dragged)
  if (panes === null) return <p class="float full">Split View shows up to {MAX_SPLIT_TABS} tabs</p>
  return (
    <>
      {over === null ? null : <div class={`room ${over.toLowerCase()}`} style={{ "--panes": String(panes) }} />}
      {edge("Left", send)}
      {edge("Right", send)}
    </>
  )
}

/** Lets a tab that is dragged out of the sidebar be dropped beside the pages. */
export const SplitDrop = defineLayer<SplitDropModel, SplitDropMessage>({
  name: "SplitDrop",
  class: "split-drop",
  shows: draggedTabOf,
  // The dragged tab has landed by then, or is back in its place.
  exitMillis: 0,
  givesWayTo: () => true,
  backdrop: false,
  closesOnEscape: false,
  initial: { over: null },
  update,
  view,
})
