/*
 * Builds one partition's table from call names to functions, along with the parts that have to
 * outlive a single call. Stateful parts are made first, because some are handed to others or serve
 * both the table and the refreshing. Their `api` objects are then merged with those of the
 * stateless groups into `functions`. The caller gets the table, several of the parts themselves,
 * and two handles: `refresh` passes news of the profile on to whatever follows it, and `close`
 * ends what has to be ended.
 */
import type { NativePage } from "@ferrune/platform"
import { actionApi } from "./api/action.ts"
import { makeAlarms } from "./api/alarms.ts"
import type { ApiFunctions } from "./api/api.ts"
import { bookmarksApi } from "./api/bookmarks.ts"
import { browserSettingsApi } from "./api/browser-settings.ts"
import { browsingDataApi } from "./api/browsing-data.ts"
import { clipboardApi } from "./api/clipboard.ts"
import { commandsApi } from "./api/commands.ts"
import { consoleApi } from "./api/console.ts"
import { COOKIES_API } from "./api/cookies.ts"
import { makeDownloads } from "./api/downloads.ts"
import { faviconOf, faviconsApi } from "./api/favicons.ts"
import { makeHistory } from "./api/history.ts"
import { makeIdentity } from "./api/identity.ts"
import { managementApi } from "./api/management.ts"
import { makeMenus } from "./api/menus.ts"
import { messagingApi } from "./api/messaging.ts"
import { NAVIGATION_API } from "./api/navigation.ts"
import { pageRulesApi } from "./api/page-rules.ts"
import { permissionsApi } from "./api/permissions.ts"
import { runtimeApi } from "./api/runtime.ts"
import { SCRIPTING_API } from "./api/scripting.ts"
import { searchApi } from "./api/search.ts"
import { sessionFetchApi } from "./api/session-fetch.ts"
import { makeSessions } from "./api/sessions.ts"
import { makeSidePanels, type SidePanelOptions } from "./api/side-panel.ts"
import { storageApi } from "./api/storage.ts"
import { tabGroupsApi } from "./api/tab-groups.ts"
import { TABS_API } from "./api/tabs.ts"
import { USER_SCRIPTS_API } from "./api/user-scripts.ts"
import { windowsApi } from "./api/windows.ts"
import { makeCookieChanges } from "./events/cookie-changes.ts"
import { makeGroupEvents } from "./events/group-events.ts"
import { makeNavigationEvents } from "./events/navigation-events.ts"
import { makeTabEvents } from "./events/tab-events.ts"
import { makeWebRequests } from "./events/web-request.ts"
import type { ActionPopups } from "./extension/action-popups.ts"
import type { ExtensionLogs } from "./extension/extension-logs.ts"
import type { NativeLoading } from "./extension/native-loading.ts"
import { describeFrame } from "./gate/frame-details.ts"
import { followWindow } from "./gate/main-window.ts"
import { openTab } from "./gate/told-tabs.ts"
import type { WholePartition } from "./gate/whole-partition.ts"
import { followPageRules } from "./rules/button-rules.ts"
import { makeRules } from "./rules/rules-api.ts"

/**
 * Each member of `loading` goes to one place: `rules` to the rules, `requests` to the web requests
 * and `keys` to the commands. `actionChanged` is shared more widely: rules, page rules, tab events
 * and the action functions all get it.
 */
interface ApisOptions {
  readonly context: WholePartition
  readonly loading: Pick<NativeLoading, "rules" | "requests" | "keys">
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
  managementApi,
  messagingApi,
  permissionsApi,
  runtimeApi,
  searchApi,
  storageApi,
  tabGroupsApi,
]

/** These look for news of their own when an extension comes or the profile changes. */
const FOLLOWING = [makeAlarms, makeHistory, makeSessions, makeDownloads]

/** All that the extensions of a partition can call. */
export const makeApis = ({ context, loading, popups, logs, sidePanels: panelOptions, actionChanged }: ApisOptions) => {
  const { session, tabs, all } = context
  const favicon = faviconOf(context)
  const identity = makeIdentity()
  const menus = makeMenus({
    pressed: (extension, page: NativePage) => openTab(tabs, tabs.ofPage(page), extension),
    frameOf: (page, request) => {
      const frame = page.menus.frameOf(request)
      // When the request has no frame, that empty answer is passed on, and `describeFrame` isn't
      // called without one.
      return frame && describeFrame(context, page, frame)
    },
  })
  // Has to exist before the tab events below, which take its `opened`.
  const navigation = makeNavigationEvents(context)
  const requests = makeWebRequests(context, loading.requests)
  const rules = makeRules({
    partition: session.partition,
    enforced: loading.rules,
    tabs,
    all,
    changed: actionChanged,
  })
  const sidePanels = makeSidePanels(panelOptions)
  // This one object is used three times: `windowsApi` describes and changes the window through it,
  // `refresh` updates it, and `close` ends it.
  const window = followWindow(context)
  // Each maker is called once, and the same objects later give both their `api` and their
  // `refresh`. Making them a second time for the table would let calls and refreshes work on
  // different objects.
  const following = FOLLOWING.map((make) => make(context))
  // Whatever is listed here needs a `refresh` method. A new part that follows the profile has to
  // be added here or to `FOLLOWING`, or `refresh` passes it by.
  const followers = [window, makeGroupEvents(context), makeCookieChanges(context), ...following]
  // This maker gives back a bare function and not an object with `refresh`, so it stays out of
  // `followers` and is called by itself.
  const refreshTabs = makeTabEvents(context, { activated: actionChanged, opened: navigation.opened })

  // `Object.assign` lets a later group replace an earlier function of the same name without a
  // word, so a name given twice is decided by the order here.
  const functions: ApiFunctions = Object.assign(
    {},
    ...PLAIN.map((make) => make(context)),
    ...[identity, menus, popups, requests, rules, sidePanels, ...following].map(({ api }) => api),
    actionApi(popups, actionChanged),
    commandsApi(loading.keys),
    consoleApi(logs),
    faviconsApi(favicon),
    pageRulesApi(followPageRules(context, actionChanged)),
    windowsApi(context.isPrivate, window),
    COOKIES_API,
    NAVIGATION_API,
    SCRIPTING_API,
    sessionFetchApi(rules.judgeOwn),
    TABS_API,
    USER_SCRIPTS_API,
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
      // Tabs come first, then the followers in the order of their list. None of them is awaited.
      refreshTabs()
      for (const { refresh } of followers) refresh()
    },
    close: () => {
      rules.close()
      requests.close()
      window.close()
    },
  }
}
