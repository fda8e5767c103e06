/*
 * Finds the first split that holds the tab; null finds none.
 */
import type { TabId } from "../identifiers.ts"
import type { Split } from "./sidebar.ts"

export const splitOf = (splits: ReadonlyArray<Split>, tab: TabId | null): Split | undefined =>
  tab === null ? undefined : splits.find((split) => split.tabs.includes(tab))
