import type { TabId } from "@ferrune/protocol"
import type { VNode } from "preact"
import type { ListRow } from "./list-rows.ts"
import type { RowContext } from "./row-context.ts"

/** As the style sheet has them; every row of the list has this size. */
const ROW_GAP = 2
const ROW_PITCH = 32 + ROW_GAP

/**
 * How far down the list its rows have come while they are drawn in order. The divider and the New Tab button aren't
 * counted: the margins are far wider than they are.
 */
export type Ruler = { top: number }

/** Takes the room of one row, and tells whether that is in sight or near it. */
export const takeRow = ({ ruler, sight }: RowContext): boolean => {
  const { top } = ruler
  ruler.top += ROW_PITCH
  return ruler.top >= sight.top && top <= sight.bottom
}

/** What a row can't tell by itself, since not all of its list is in the document. */
export type Standing = { readonly position: number; readonly count: number; readonly named: boolean }

export const positionInList = ({ position, count }: Standing) => ({ "aria-posinset": position, "aria-setsize": count })

/** A folder or group, which is always drawn and takes its own room. */
export type Branch = () => VNode

const holds = (row: ListRow | Branch | undefined, id: string | null | undefined): boolean =>
  id != null && typeof row === "object" && (row.first.id === id || row.partners.some((tab) => tab.id === id))

/** Rows that are scrolled to or in use, and every row that the keyboard can reach in one step. */
const isNeeded = (rows: ReadonlyArray<ListRow | Branch>, at: number, context: RowContext): boolean => {
  const { activeTabId, renamingTab, dragging, sight } = context
  if (at === 0 || at === rows.length - 1) return true
  const before = rows[at - 1]
  const row = rows[at]
  const after = rows[at + 1]
  if (typeof before === "function" || typeof after === "function") return true
  if (holds(row, activeTabId) || holds(row, renamingTab) || holds(row, dragging?.id)) return true
  return holds(before, sight.focused) || holds(row, sight.focused) || holds(after, sight.focused)
}

const gap = (rows: number, before: TabId) => (
  <li key={`gap-${before}`} class="gap" aria-hidden="true" style={{ height: `${rows * ROW_PITCH - ROW_GAP}px` }} />
)

/** Draws one list. A run of rows far out of sight is left out, and an empty element keeps its room. */
export const nearRows = (
  listed: ReadonlyArray<ListRow | Branch | null>,
  context: RowContext,
  draw: (row: ListRow, standing: Standing) => VNode,
): ReadonlyArray<VNode> => {
  const rows = listed.filter((row) => row !== null)
  const drawn: Array<VNode> = []
  let leftOut = 0
  rows.forEach((row, at) => {
    if (typeof row === "function") return void drawn.push(row())
    const near = takeRow(context)
    if (!near && !isNeeded(rows, at, context)) return void leftOut++
    if (leftOut > 0) drawn.push(gap(leftOut, row.first.id))
    leftOut = 0
    drawn.push(draw(row, { position: at + 1, count: rows.length, named: context.named && near }))
  })
  return drawn
}
