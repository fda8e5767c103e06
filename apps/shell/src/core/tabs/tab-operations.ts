import type { BrowserContext } from "../context.ts"
import type {
  ClosingOperations,
  FindOperations,
  HangOperations,
  LifecycleOperations,
  SidebarOperations,
  TabOperations,
} from "../operations.ts"
import { makeAddresses } from "./addresses.ts"
import { makeAgents } from "./agents.ts"
import { makeClosing } from "./closing.ts"
import { makeFind } from "./find.ts"
import { makeLifecycle } from "./lifecycle.ts"
import { makeOpenedWindows } from "./opened-windows.ts"
import { makeHangQuestions } from "./page/hang-questions.ts"
import { makePageActions } from "./page/page-actions.ts"
import { makePageEvents } from "./page/page-events.ts"
import { makePageFullScreen } from "./page/page-full-screen.ts"
import { makeFolders } from "./sidebar/folders.ts"
import { makeGroups } from "./sidebar/groups.ts"
import { makeSplits } from "./sidebar/splits.ts"
import { makeZones } from "./sidebar/zones.ts"
import { makeTabNames } from "./tab-names.ts"
import { makeTabs } from "./tabs.ts"
import { makeVisits } from "./visits.ts"
import { makeWaking } from "./waking.ts"

/** Everything about tabs, their pages and their order in the sidebar. */
export const makeTabOperations = (
  browser: BrowserContext,
): TabOperations & ClosingOperations & HangOperations & LifecycleOperations & FindOperations & SidebarOperations => ({
  ...makeTabs(browser),
  ...makeAddresses(browser),
  ...makeWaking(browser),
  ...makePageEvents(browser),
  ...makeOpenedWindows(browser),
  ...makePageFullScreen(browser),
  ...makeVisits(browser),
  ...makeAgents(browser),
  ...makeClosing(browser),
  ...makeHangQuestions(browser),
  ...makeLifecycle(browser),
  ...makeFind(browser),
  ...makePageActions(browser),
  ...makeZones(browser),
  ...makeTabNames(browser),
  ...makeFolders(browser),
  ...makeGroups(browser),
  ...makeSplits(browser),
})
