import { type BrowserState, splitOf, type TabId } from "@ferrune/protocol"
import type { TabsModel } from "./model.ts"

type Selecting = TabsModel["selecting"]

export const withActiveTab = (state: BrowserState, id: TabId | null): BrowserState => ({
  ...state,
  activeTabId: id,
  profiles: state.profiles.map((profile) =>
    profile.id === state.activeProfileId ? { ...profile, activeTabId: id } : profile,
  ),
})

/** Whether a click may show the tab as active at once. The panes of a split wait for the main process. */
export const canPreselect = ({ activeTabId, tabs, splits }: BrowserState, id: TabId): boolean =>
  id !== activeTabId &&
  tabs.some((tab) => tab.id === id) &&
  splitOf(splits, id) === undefined &&
  splitOf(splits, activeTabId) === undefined

export const pendingSelection = (selecting: Selecting, { activeTabId, tabs }: BrowserState): Selecting =>
  selecting !== null && activeTabId === selecting.from && tabs.some(({ id }) => id === selecting.id) ? selecting : null
