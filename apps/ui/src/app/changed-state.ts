import { drawInTransition, type Next, revealElement } from "@ferrune/interface/runtime"
import { activeTabOf, type BrowserState, hasOverlay, splitOf } from "@ferrune/protocol"
import { noDrag } from "./drag/model.ts"
import type { ChangedBrowserState, Message } from "./message.ts"
import type { Model } from "./model.ts"
import { ACTIVE_TAB } from "./tabs/active-tab.ts"
import { sameArrangement } from "./tabs/arrangement.ts"
import { keepFocus } from "./tabs/keep-focus.ts"
import { followFolderRename, followTabRename } from "./tabs/renaming.ts"
import { pendingSelection, withActiveTab } from "./tabs/selection.ts"

const isRearranged = (before: BrowserState | null, after: BrowserState): boolean =>
  before !== null && before.activeProfileId === after.activeProfileId && !sameArrangement(before, after)

const activeZoneOf = (state: BrowserState) => activeTabOf(state)?.zone

/** New tabs come in above the active one, and a pinned one leaves for the top. */
const mayHideActiveTab = (before: BrowserState, after: BrowserState): boolean =>
  before.activeTabId !== after.activeTabId ||
  before.tabs.length < after.tabs.length ||
  activeZoneOf(before) !== activeZoneOf(after)

/** A transition begins only when every page in the window has drawn: until then the whole window stands still, for seconds. */
const awaitsPage = ({ tabs, splits, activeTabId, peek }: BrowserState): boolean => {
  const shown = splitOf(splits, activeTabId)?.tabs ?? [activeTabId]
  return peek?.loading === true || tabs.some(({ id, loading, waking }) => (loading || waking) && shown.includes(id))
}

/** Shows a new state, together with the gestures that it hasn't caught up with yet. */
export const changedBrowserState = (model: Model, { state }: ChangedBrowserState): Next<Model, Message> => {
  const before = model.browser
  const selecting = pendingSelection(model.selecting, state)
  const browser = selecting === null ? state : withActiveTab(state, selecting.id)
  // A tab dropped on the pages ends its drag there: the sidebar hears of it from the state alone.
  const droppedOutside = hasOverlay(before ?? undefined, "SplitDrop") && !hasOverlay(browser, "SplitDrop")
  const shown = { ...model, browser, selecting, ...(droppedOutside ? noDrag : {}) }
  const [withTab, tabCommands = []] = followTabRename(shown, browser.renamingTab)
  const [next, folderCommands = []] = followFolderRename(withTab, browser.renamingFolder)
  const transition = isRearranged(before, browser) && !awaitsPage(browser) ? [drawInTransition("tabs")] : []
  const reveal = before === null || mayHideActiveTab(before, browser) ? [revealElement(ACTIVE_TAB)] : []
  const kept = before !== null && before.tabs.length > browser.tabs.length ? [keepFocus] : []
  return [next, [...kept, ...transition, ...reveal, ...tabCommands, ...folderCommands]]
}
