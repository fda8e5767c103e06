/*
 * Lays out the Today list, with loose tabs as rows and groups as nested lists under a header. Each
 * tab is first turned into a row, a function that draws a whole group, or null, and nearRows takes
 * the result together with the function that draws a row. The members of an open group go through
 * nearRows in the same way.
 */
import type { Tab, TabGroup } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import { zoneMark } from "../drag/marks.ts"
import { type ListedTab, type ListRow, rowLister, rowSize } from "./list-rows.ts"
import { type Branch, nearRows, type Standing, takeRow } from "./near-rows.tsx"
import type { RowContext } from "./row-context.ts"
import { listRow } from "./split-row.tsx"

type GroupHeaderProps = { readonly group: TabGroup; readonly count: number }

/**
 * The count is passed in apart from the rows, so it stays visible while the group is collapsed.
 */
const GroupHeader = ({ group: { id, name, collapsed }, count }: GroupHeaderProps) => (
  <div class="row ink">
    <button
      type="button"
      class="select"
      title={name}
      aria-expanded={!collapsed}
      onClick={() => order({ _tag: "ToggleGroupCollapsed", id })}
    >
      <span class="label" dir="auto">
        {name}
      </span>
      <span class="count">{count}</span>
    </button>
    <button
      type="button"
      class="close ink"
      title={`Close the tabs in ${name}`}
      aria-label={`Close the tabs in ${name}`}
      onClick={() => order({ _tag: "CloseGroup", id })}
    />
  </div>
)

/** The Today tabs in their order; a group stands where its first tab does. */
export const todayList = (tabs: ReadonlyArray<Tab>, groups: ReadonlyArray<TabGroup>, context: RowContext) => {
  const rowOf = rowLister(tabs, context.splits)
  // Looks up the group by tab id; if two groups name the same tab, the later one wins.
  const groupOf = new Map(groups.flatMap((group) => group.tabs.map((id) => [id, group])))
  // Indexes are counted before grouping, so a row inside a group still knows its place in the
  // whole of Today, which drop slots and marks are measured by.
  const listed = tabs.map((tab, index): ListedTab => ({ tab, index }))
  const membersOf = Map.groupBy(
    listed.filter(({ tab }) => groupOf.has(tab.id)),
    ({ tab }) => groupOf.get(tab.id),
  )

  const row = (row: ListRow, standing: Standing) => {
    const place = { index: row.index, size: rowSize(row) }
    const mark = zoneMark(context.dropSlot, "Today", place, tabs.length)
    return listRow(row, { index: row.index, folder: null, mark, ...standing }, context)
  }
  // takeRow comes before the members are handled, just as the header stands before them.
  const groupRow = (group: TabGroup, members: ReadonlyArray<ListedTab>, rows: ReadonlyArray<ListRow | null>) => {
    takeRow(context)
    return (
      <li
        key={`group-${group.id}`}
        class={classList({ collapsed: group.collapsed }, `group group-${group.color.toLowerCase()}`)}
      >
        <GroupHeader group={group} count={members.length} />
        {group.collapsed ? null : <ul>{nearRows(rows, context, row)}</ul>}
      </li>
    )
  }
  // With tabs a b c d and a group of b and d, the entries are a, the group, c and null: the group
  // stands at b and d is drawn inside it.
  const rows = listed.map((entry): ListRow | Branch | null => {
    const group = groupOf.get(entry.tab.id)
    if (group === undefined) return rowOf(entry)
    const members = membersOf.get(group)
    // Compares the objects themselves, which works because the members are the very entries of
    // `listed`.
    if (members?.[0] !== entry) return null
    const inside = members.map(rowOf)
    return () => groupRow(group, members, inside)
  })
  return nearRows(rows, context, row)
}
