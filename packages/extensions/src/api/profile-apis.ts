/*
 * Builds the functions that concern the profile from one partition context and merges them into a
 * single table. Some makers return a part with both `api` and `refresh`, others just their
 * functions, so the two kinds are spread in separately.
 */
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"
import { bookmarksApi } from "./bookmarks.ts"
import { browsingDataApi } from "./browsing-data.ts"
import { makeCookieChanges } from "./cookie-changes.ts"
import { makeDownloads } from "./downloads.ts"
import { makeHistory } from "./history.ts"
import { managementApi } from "./management.ts"
import { searchApi } from "./search.ts"
import { makeSessions } from "./sessions.ts"
import { makeTabGroups } from "./tab-groups.ts"
import { tabsApi } from "./tabs.ts"
import { makeWindows } from "./windows.ts"

/** What extensions may see and do of the profile itself. Each part looks for news of its own when the profile changes. */
export const makeProfileApis = (context: PartitionContext) => {
  // Held by name because its `close` is handed on too.
  const windows = makeWindows(context)
  const others = [makeTabGroups, makeHistory, makeSessions, makeDownloads, makeCookieChanges]
  const parts = [windows, ...others.map((make) => make(context))]
  // A later table would replace a function of the same name from an earlier one.
  const api: ApiFunctions = Object.assign(
    {},
    ...parts.map((part) => part.api),
    ...[tabsApi, searchApi, bookmarksApi, browsingDataApi, managementApi].map((make) => make(context)),
  )
  return { api, refreshes: parts.map(({ refresh }) => refresh), close: windows.close }
}
