/*
 * Draws the row of a single tab, for the pinned tree and for Today alike. The context shared by
 * all rows is first cut down to the values that concern this tab, and the memoized row is drawn
 * from those. The tab's zone then decides what may be dropped on the row, how the drop slot is
 * found and whether the close button can unpin.
 */
import { memo, type Send } from "@ferrune/interface/runtime"
import type { FolderId, Tab } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import { dropTarget, type PointerPart } from "../drag/drag-and-drop.ts"
import type { DropMark } from "../drag/marks.ts"
import type { DragItem, DropSlot } from "../drag/model.ts"
import { pinnedTabSlot, zoneSlot } from "../drag/slots.ts"
import type { Message } from "../message.ts"
import { namedActive } from "./active-tab.ts"
import { positionInList, type Standing } from "./near-rows.tsx"
import { namingOf, type RowContext } from "./row-context.ts"
import { tabGestures } from "./tab-gestures.ts"
import { CloseButton, SelectButton, SoundButton, TabNameField } from "./tab-parts.tsx"
import { transitionName } from "./transition-name.ts"

/** Where a row stands: its position in its list and, in the pinned tree, the folder of that list. */
export type RowPlace = Standing & {
  /**
   * Counted within the row's own list; in Today that is the whole list of tabs, grouped ones
   * included.
   */
  readonly index: number
  /**
   * Null at the top level of the pinned tree and throughout Today.
   */
  readonly folder: FolderId | null
  readonly mark: DropMark
}

/**
 * Holds plain values where it can, since a memoized row gains nothing from props that change with
 * every gesture elsewhere.
 */
type TabRowProps = RowPlace & {
  readonly tab: Tab
  readonly active: boolean
  readonly driven: boolean
  readonly dragged: boolean
  /** What the name field holds while the tab is renamed. */
  readonly naming: string | null
  /** Pinned rows offer a tab another place than a folder. */
  readonly dragging: DragItem | null
  readonly send: Send<Message>
}

/**
 * Works in two steps: the props are bound when the row is drawn, the pointer's part comes in
 * during the drag. The size is 1 because the row holds one tab. Any zone but Today takes the
 * pinned path.
 */
const slotAt =
  ({ tab, index, folder, dragging }: TabRowProps) =>
  ({ down }: PointerPart): DropSlot =>
    tab.zone === "Today"
      ? zoneSlot("Today", { index, size: 1 }, down)
      : pinnedTabSlot(tab.id, { folder, index, size: 1 }, dragging, down)

/** One tab of the pinned tree or of Today, drawn again only when something on it changed. */
const TabRow = memo("TabRow", (props: TabRowProps) => {
  // A null `naming` means the usual buttons and gestures; an empty string still shows the field.
  // The close button of a pinned tab closes it while it is awake and takes it out of the list once
  // it is asleep.
  const { tab, active, driven, named, dragged, naming, mark, send } = props
  const states = { active, driven, dragged, loading: tab.loading, asleep: tab.asleep }
  return (
    <li
      class={classList(states, "row ink tab", mark)}
      {...transitionName(`tab-${tab.id}`, named)}
      {...positionInList(props)}
      data-tab={tab.id}
      {...namedActive(active)}
      {...dropTarget(tab.zone === "Today" ? "tabs" : "tabs and folders", slotAt(props), send)}
      {...(naming === null ? tabGestures(tab.id, send) : {})}
    >
      {naming === null ? (
        <>
          <SelectButton tab={tab} active={active} driven={driven} send={send} />
          {tab.audible || tab.muted ? <SoundButton tab={tab} /> : null}
          <CloseButton tab={tab} unpins={tab.zone === "Pinned" && tab.asleep} />
        </>
      ) : (
        <TabNameField tab={tab} value={naming} send={send} />
      )}
    </li>
  )
})

/**
 * Today rows get null for `dragging`, so the start of a drag changes only the props of the row
 * being dragged, while pinned rows all learn of it.
 */
export const tabRow = (tab: Tab, place: RowPlace, context: RowContext) => (
  <TabRow
    key={tab.id}
    tab={tab}
    {...place}
    active={tab.id === context.activeTabId}
    driven={context.driving.includes(tab.id)}
    dragged={context.dragging?.id === tab.id}
    naming={namingOf(tab, context)}
    dragging={tab.zone === "Pinned" ? context.dragging : null}
    send={context.send}
  />
)
