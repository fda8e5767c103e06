/*
 * Ties the names of page actions to what they do to one given page. A caller narrows a name with
 * `isPageAction` and passes it to `runPageAction`, which builds the table for that page and runs a
 * single entry. Closing is handed in by the caller, as is the profile if it isn't the shown one.
 */
import type { Page } from "@ferrune/engine"
import type { ActionId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { markdownLink } from "../link-sites.ts"

/** The actions that run on any page, in a tab or not. */
const PAGE_ACTIONS = [
  "CloseTab",
  "CopyUrl",
  "CopyMarkdownUrl",
  "Reload",
  "ReloadWithoutCache",
  "ClearCacheAndReload",
  "GoBack",
  "GoForward",
  "ZoomIn",
  "ZoomOut",
  "ActualSize",
  "Print",
  "OpenDevTools",
] as const satisfies ReadonlyArray<ActionId>
/**
 * Taken from the list, so a name added there doesn't compile until `actionsOf` has an entry for
 * it.
 */
export type PageAction = (typeof PAGE_ACTIONS)[number]

export const isPageAction = (action: string): action is PageAction =>
  (PAGE_ACTIONS as ReadonlyArray<string>).includes(action)

export const makePageActions = (browser: Cores) => {
  // The reload waits until the cache is cleared, or the page could load from the old one. Without
  // a page a toast tells of the success; a failure is only logged, with neither reload nor toast.
  const clear = Effect.fn("Browser.clearCache")(
    function* (owner: ProfileRecord, reload?: Page) {
      yield* owner.session.clearCache
      if (reload) reload.reloadIgnoringCache()
      else browser.overlays.showToast("ClearedCache")
    },
    Effect.catch((cause) => Effect.logWarning("Could not clear the cache", cause)),
  )

  const clearCache = (owner: ProfileRecord, reload?: Page) => void browser.runFork(clear(owner, reload))

  const actionsOf = (page: Page, close: () => void, owner: ProfileRecord): Record<PageAction, () => void> => ({
    CloseTab: close,
    CopyUrl: () => browser.desktop.writeText(page.url()),
    CopyMarkdownUrl: () => browser.desktop.writeText(markdownLink(page.title(), page.url())),
    Reload: page.reload,
    ReloadWithoutCache: page.reloadIgnoringCache,
    ClearCacheAndReload: () => clearCache(owner, page),
    GoBack: () => page.canGoBack() && page.goBack(),
    GoForward: () => page.canGoForward() && page.goForward(),
    ZoomIn: () => browser.tabs.zoomSite("In", page),
    ZoomOut: () => browser.tabs.zoomSite("Out", page),
    ActualSize: () => browser.tabs.zoomSite("Reset", page),
    Print: page.print,
    OpenDevTools: () => page.openDevTools(false),
  })

  return {
    clearCache,
    runPageAction: (
      page: Page,
      action: PageAction,
      close: () => void,
      owner: ProfileRecord = browser.profiles.shown,
    ) => {
      // For a destroyed page nothing runs, `close` included.
      if (!page.isDestroyed()) actionsOf(page, close, owner)[action]()
    },
  }
}
