/*
 * Builds the one object through which tabs are reached, by spreading the methods of many factories
 * around a shared map of tab records. Each of these factories gets `browser` and not the others'
 * methods; those for closing and for agents, for example, look up `browser.tabs` when a method
 * runs, so they can be built before this object is complete. A spread copies values once, and a
 * later one wins over an earlier one of the same name, so names must stay distinct.
 */
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import type { Cores } from "./cores.ts"
import type { TabRecord } from "./state/records.ts"
import { makeAddresses } from "./tabs/addresses.ts"
import { makeAgents } from "./tabs/agents.ts"
import { makeArchivedTabs } from "./tabs/archived-tabs.ts"
import { live } from "./tabs/browser-model.ts"
import { makeClosing } from "./tabs/closing.ts"
import { makeFind } from "./tabs/find.ts"
import { makeLifecycle } from "./tabs/lifecycle.ts"
import { makeOpenedWindows } from "./tabs/opened-windows.ts"
import { makeOpening } from "./tabs/opening.ts"
import { makeHangQuestions } from "./tabs/page/hang-questions.ts"
import { makePageActions } from "./tabs/page/page-actions.ts"
import { makePageEvents } from "./tabs/page/page-events.ts"
import { makePageFullScreen } from "./tabs/page/page-full-screen.ts"
import { makeShownTabs } from "./tabs/shown-tabs.ts"
import { makeFolders } from "./tabs/sidebar/folders.ts"
import { makeGroups } from "./tabs/sidebar/groups.ts"
import { makeSplits } from "./tabs/sidebar/splits.ts"
import { makeTabRows } from "./tabs/sidebar/tab-rows.ts"
import { makeZones } from "./tabs/sidebar/zones.ts"
import { makeSiteControls } from "./tabs/site-controls.ts"
import { makeTabNames } from "./tabs/tab-names.ts"
import { tabVariables } from "./tabs/variables.ts"
import { makeVisits } from "./tabs/visits.ts"
import { makeWaking } from "./tabs/waking.ts"

/** The tabs of all profiles: their pages, and their order in the sidebar. */
export const makeTabs = (browser: Cores, agentEnabled: boolean) => {
  // Closing a tab for good deletes its entry here, while a tab that rests in its place keeps its
  // record.
  const all = new Map<TabId, TabRecord>()
  return {
    all,
    get: (id: TabId) => all.get(id),
    has: (id: TabId) => all.has(id),
    /** Nothing for a tab that sleeps. */
    pageOf: (id: TabId): Page | undefined => {
      // An unknown id gives undefined as well, and so does a tab whose view still holds a page
      // that was destroyed, since `live` checks for that.
      const tab = all.get(id)
      return tab && live(tab)
    },
    ...tabVariables(agentEnabled),

    ...makeShownTabs(browser),
    ...makeOpening(browser),
    ...makeAddresses(browser),
    ...makeWaking(browser),
    ...makeLifecycle(browser),
    ...makeClosing(browser),
    ...makeArchivedTabs(browser),

    ...makePageEvents(browser),
    ...makePageActions(browser),
    ...makePageFullScreen(browser),
    ...makeHangQuestions(browser),
    ...makeOpenedWindows(browser),
    ...makeVisits(browser),
    ...makeFind(browser),
    ...makeSiteControls(browser),
    ...makeAgents(browser),

    ...makeZones(browser),
    ...makeFolders(browser),
    ...makeGroups(browser),
    ...makeSplits(browser),
    ...makeTabNames(browser),
    ...makeTabRows(browser),
  }
}

/**
 * Derived from the factory, so a method that is added to one of the spreads needs no second
 * declaration.
 */
export type Tabs = ReturnType<typeof makeTabs>
