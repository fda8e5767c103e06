/*
 * Draws a row of a tab list: a lone tab through tabRow, or a split whose tabs share one list item.
 * In a split the position, the drop target and the drop mark belong to the row as a whole, while
 * selecting, closing, dragging and renaming belong to each part. Each part gets its own values
 * picked out of the shared context.
 */
import { memo, type Send } from "@ferrune/interface/runtime"
import type { Tab } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import { pinnedSlot, zoneSlot } from "../drag/slots.ts"
import type { Message } from "../message.ts"
import { namedActive } from "./active-tab.ts"
import { type ListRow, rowSize } from "./list-rows.ts"
import { positionInList } from "./near-rows.tsx"
import { namingOf, type RowContext } from "./row-context.ts"
import { tabGestures } from "./tab-gestures.ts"
import { CloseButton, SelectButton, TabNameField } from "./tab-parts.tsx"
import { type RowPlace, tabRow } from "./tab-row.tsx"
import { transitionName } from "./transition-name.ts"

/**
 * Carries only what concerns this one tab, not the whole context, so a change to another tab
 * leaves these values equal.
 */
type SplitPartProps = {
  readonly tab: Tab
  readonly active: boolean
  readonly driven: boolean
  readonly dragged: boolean
  /** What the name field holds while the tab is renamed. */
  readonly naming: string | null
  readonly send: Send<Message>
}

/**
 * While the name field is shown the part has no tab gestures, so dragging over the text doesn't
 * drag the tab and a middle click doesn't close it. The other parts of the split keep theirs.
 */
const SplitPart = memo("SplitPart", ({ tab, active, driven, dragged, naming, send }: SplitPartProps) => (
  <div
    class={classList({ active, driven, dragged, loading: tab.loading, asleep: tab.asleep }, "part ink")}
    {...(naming === null ? tabGestures(tab.id, send) : {})}
  >
    {naming === null ? (
      <>
        <SelectButton tab={tab} active={active} driven={driven} send={send} />
        <CloseButton tab={tab} unpins={false} />
      </>
    ) : (
      <TabNameField tab={tab} value={naming} send={send} />
    )}
  </div>
))

/**
 * `standing` is what remains of the place once index, folder and mark are taken out.
 */
const splitRow = (row: ListRow, { index, folder, mark, ...standing }: RowPlace, context: RowContext) => {
  const { first, partners } = row
  const { activeTabId, driving, dragging, send } = context
  const tabs = [first, ...partners]
  // The size is that of the whole row, so a drop is placed before or after the split and not
  // between its tabs.
  const place = { index, folder, size: rowSize(row) }
  const active = tabs.some(({ id }) => id === activeTabId)
  // The first tab's zone speaks for all of its partners and decides both what may be dropped here
  // and how the slot is worked out.
  const pinned = first.zone === "Pinned"
  return (
    <li
      key={first.id}
      class={classList({ active }, "split-row", mark)}
      {...transitionName(`tab-${first.id}`, standing.named)}
      {...positionInList(standing)}
      aria-label="Split View"
      data-tab={first.id}
      {...namedActive(active)}
      {...dropTarget(
        pinned ? "tabs and folders" : "tabs",
        ({ down }) => (pinned ? pinnedSlot(place, down) : zoneSlot("Today", place, down)),
        send,
      )}
    >
      {tabs.map((tab) => (
        <SplitPart
          key={tab.id}
          tab={tab}
          active={tab.id === activeTabId}
          driven={driving.includes(tab.id)}
          dragged={dragging?.id === tab.id}
          naming={namingOf(tab, context)}
          send={send}
        />
      ))}
    </li>
  )
}

export const listRow = (row: ListRow, place: RowPlace, context: RowContext) =>
  row.partners.length === 0 ? tabRow(row.first, place, context) : splitRow(row, place, context)
