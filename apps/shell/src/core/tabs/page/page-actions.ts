import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../../context.ts"
import type { FindOperations, PageAction } from "../../operations.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { markdownLink } from "../link-sites.ts"

/** The actions that run on any page, in a tab or not. */
const PAGE_ACTIONS: ReadonlySet<string> = new Set<PageAction>([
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
])

export const isPageAction = (action: string): action is PageAction => PAGE_ACTIONS.has(action)

export const makePageActions = (browser: BrowserContext): Pick<FindOperations, "runPageAction" | "clearCache"> => {
  const clear = Effect.fn("Browser.clearCache")(
    function* (owner: ProfileRecord, reload?: Page) {
      yield* owner.session.clearCache
      if (reload) reload.reloadIgnoringCache()
      else browser.overlays.showToast("ClearedCache")
    },
    Effect.catch((cause) => Effect.logWarning("Could not clear the cache", cause)),
  )

  const clearCache: FindOperations["clearCache"] = (owner, reload) => void browser.runFork(clear(owner, reload))

  const actionsOf = (page: Page, close: () => void, owner: ProfileRecord): Record<PageAction, () => void> => ({
    CloseTab: close,
    CopyUrl: () => browser.desktop.writeText(page.url()),
    CopyMarkdownUrl: () => browser.desktop.writeText(markdownLink(page.title(), page.url())),
    Reload: page.reload,
    ReloadWithoutCache: page.reloadIgnoringCache,
    ClearCacheAndReload: () => clearCache(owner, page),
    GoBack: () => page.canGoBack() && page.goBack(),
    GoForward: () => page.canGoForward() && page.goForward(),
    ZoomIn: () => browser.zoomSite("In", page),
    ZoomOut: () => browser.zoomSite("Out", page),
    ActualSize: () => browser.zoomSite("Reset", page),
    Print: page.print,
    OpenDevTools: () => page.openDevTools(false),
  })

  return {
    clearCache,
    runPageAction: (page, action, close, owner = browser.profile) => {
      if (!page.isDestroyed()) actionsOf(page, close, owner)[action]()
    },
  }
}
