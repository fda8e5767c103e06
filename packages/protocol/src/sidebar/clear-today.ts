import type { TabId } from "../identifiers.ts"
import type { Split } from "./sidebar.ts"
import { splitOf } from "./split-of.ts"
import type { PlacedTab } from "./tab-order.ts"

/** The tabs that "Clear Today" closes: all of Today but what is on screen. */
export const clearedToday = <Row extends PlacedTab>(
  tabs: ReadonlyArray<Row>,
  splits: ReadonlyArray<Split>,
  active: TabId | null,
): ReadonlyArray<Row> => {
  const shown = active === null ? [] : (splitOf(splits, active)?.tabs ?? [active])
  return tabs.filter((tab) => tab.zone === "Today" && !shown.includes(tab.id))
}
