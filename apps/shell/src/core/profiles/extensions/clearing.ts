/*
 * Clears browsing data on behalf of an extension, from a given time on. With since 500, a visit at
 * 499 stays and one at 500 goes. Downloads that are running or paused stay in the list.
 */
import type { ProfileForExtensions } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

export const clearingFor = (browser: Cores, owner: () => ProfileRecord): ProfileForExtensions["clear"] => {
  const downloads = browser.downloads.forExtensions(owner)
  return async ({ history, cache, downloads: isListCleared }, since) => {
    if (history) {
      browser.tabs.changeHistory(
        owner(),
        owner().history.filter(({ lastVisit }) => lastVisit < since),
      )
      if (since <= 0) owner().dispatch({ _tag: "ForgetClosed" })
    }
    if (isListCleared)
      for (const { id, startedAt, state } of downloads.list())
        if (startedAt >= since && state !== "Progressing" && state !== "Paused") downloads.forget(id)
    // A failure rejects the promise, so the extension's side hears of it.
    if (cache) await Effect.runPromise(owner().session.clearCache)
  }
}
