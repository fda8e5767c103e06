import type { TabId } from "./identifiers.ts"
import type { Split, Tab } from "./sidebar.ts"

/** The tabs that "Clear Today" closes: all of Today but what is on screen. */
export const clearedToday = (
  tabs: ReadonlyArray<Tab>,
  splits: ReadonlyArray<Split>,
  active: TabId | null,
): ReadonlyArray<Tab> => {
  const shown = active === null ? [] : (splits.find((split) => split.tabs.includes(active))?.tabs ?? [active])
  return tabs.filter((tab) => tab.zone === "Today" && !shown.includes(tab.id))
}
