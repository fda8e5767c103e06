/*
 * Builds the parts of the extension API for one partition and merges their functions into a single
 * table by name. Some makers give bare functions, others an object with state of its own, whose
 * functions are under "api". The ones with state are made once and are partly handed back, since
 * the browser needs more of them than what extensions call. The result also carries the refresh
 * that passes on changes of the profile, and the close that ends what has to be ended.
 */
import type { ActionPopups } from "../action-popups.ts"
import type { ExtensionLogs } from "../extension-logs.ts"
import type { NativeLoading } from "../native-loading.ts"
import type { PartitionContext } from "../partition-context.ts"
import { makeWebRequests } from "../requests/web-request.ts"
import { makeRules } from "../rules/rules-api.ts"
import { makeTabEvents } from "../tab-events.ts"
import { actionApi } from "./action.ts"
import type { ApiFunctions } from "./api.ts"
import { bookmarksApi } from "./bookmarks.ts"
import { browserSettingsApi } from "./browser-settings.ts"
import { browsingDataApi } from "./browsing-data.ts"
import { clipboardApi } from "./clipboard.ts"
import { commandsApi } from "./commands.ts"
import { consoleApi } from "./console.ts"
import { makeCookieChanges } from "./cookie-changes.ts"
import { cookiesApi } from "./cookies.ts"
import { makeDownloads } from "./downloads.ts"
import { faviconOf, faviconsApi } from "./favicons.ts"
import { makeHistory } from "./history.ts"
import { makeIdentity } from "./identity.ts"
import { managementApi } from "./management.ts"
import { makeMenus } from "./menus.ts"
import { messagingApi } from "./messaging.ts"
import { makeNavigation } from "./navigation.ts"
import { makePageRules } from "./page-rules.ts"
import { permissionsApi } from "./permissions.ts"
import { runtimeApi } from "./runtime.ts"
import { scriptingApi } from "./scripting.ts"
import { searchApi } from "./search.ts"
import { sessionFetchApi } from "./session-fetch.ts"
import { makeSessions } from "./sessions.ts"
import { makeSidePanels, type SidePanelOptions } from "./side-panel.ts"
import { storageApi } from "./storage.ts"
import { makeTabGroups } from "./tab-groups.ts"
import { tabsApi } from "./tabs.ts"
import { userScriptsApi } from "./user-scripts.ts"
import { makeWindows } from "./windows.ts"

interface ApisOptions {
  readonly context: PartitionContext
  /**
   * Each of the three goes to one place: the rules to makeRules, the requests to makeWebRequests,
   * and the key presses to commandsApi.
   */
  readonly loading: Pick<NativeLoading, "rules" | "requests" | "press">
  /**
   * Used twice: its own functions join the table, and the action calls open popups through it.
   */
  readonly popups: ActionPopups
  readonly logs: ExtensionLogs
  readonly sidePanels: SidePanelOptions
  /** A toolbar button looks different, or another page is shown. */
  readonly actionChanged: () => void
}

/** Functions that need nothing but to be called. */
const PLAIN = [
  bookmarksApi,
  browserSettingsApi,
  browsingDataApi,
  clipboardApi,
  cookiesApi,
  managementApi,
  messagingApi,
  permissionsApi,
  runtimeApi,
  scriptingApi,
  searchApi,
  sessionFetchApi,
  storageApi,
  tabsApi,
  userScriptsApi,
]

/** These look for news of their own when the profile changes. */
const FOLLOWING = [makeTabGroups, makeHistory, makeSessions, makeDownloads, makeCookieChanges]

/** All that the extensions of a partition can call. */
export const makeApis = ({ context, loading, popups, logs, sidePanels: panelOptions, actionChanged }: ApisOptions) => {
  const { session, tabs, all } = context
  // One instance serves both the extensions' calls and whoever gets the result of makeApis.
  const favicon = faviconOf(context)
  const identity = makeIdentity(context)
  const menus = makeMenus(context)
  const navigation = makeNavigation(context)
  const requests = makeWebRequests(context, loading.requests)
  // Rules report through the same callback as the toolbar button and the page rules, so whoever
  // draws the buttons has one signal to follow.
  const rules = makeRules({
    partition: session.partition,
    enforced: loading.rules,
    tabs,
    all,
    changed: actionChanged,
  })
  const sidePanels = makeSidePanels(panelOptions)
  const windows = makeWindows(context)
  // Windows are made apart from the list because close needs them by name; otherwise they are
  // treated like the rest, with functions for the table and a refresh.
  const following = [windows, ...FOLLOWING.map((make) => make(context))]
  // Needs the navigation made above, which is told here of tabs that open. A tab that becomes
  // active counts as a change of the button, since looks can differ from tab to tab.
  const refreshTabs = makeTabEvents(context, { activated: actionChanged, opened: navigation.opened })

  // Later entries replace earlier ones of the same name without a word, so a name should be given
  // by one part only. The empty object in front takes all the entries, and the parts' own objects
  // stay as they are.
  const functions: ApiFunctions = Object.assign(
    {},
    ...PLAIN.map((make) => make(context)),
    ...[identity, menus, navigation, popups, requests, rules, sidePanels, ...following].map(({ api }) => api),
    actionApi(context, popups, actionChanged),
    commandsApi(loading.press),
    consoleApi(logs),
    faviconsApi(favicon),
    makePageRules(context, actionChanged),
  )
  return {
    functions,
    favicon,
    identity,
    menus,
    navigation,
    requests,
    rules,
    sidePanels,
    /** The profile may have changed. */
    refresh: () => {
      // The tab events go first, then the followers in the order of their list, with the windows
      // at its head.
      refreshTabs()
      for (const { refresh } of following) refresh()
    },
    // Ends the rules, the web requests and the windows. The other parts aren't told, so one that
    // comes to hold something lasting has to be added here.
    close: () => {
      rules.close()
      requests.close()
      windows.close()
    },
  }
}
