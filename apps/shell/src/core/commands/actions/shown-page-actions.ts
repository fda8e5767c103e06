/*
 * Supplies the handlers that act on the shown tab's page: some go through runPageAction, others
 * through the tabs, the clipboard or the picture service. Those wrapped in onPage do nothing while
 * the tab sleeps.
 */
import type { Page } from "@ferrune/engine"
import type { ToastKind } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import { markdownLink } from "../../tabs/link-sites.ts"
import type { PageAction } from "../../tabs/page/page-actions.ts"
import { type Handlers, onPage } from "./handlers.ts"

/**
 * Adds the toast to a capture and passes a refusal on unchanged. It asks for the overlays alone,
 * so callers with a different context can use it too.
 */
export const tellingCapture = <Refusal>(
  { overlays }: Pick<Cores, "overlays">,
  capture: Effect.Effect<{ readonly copied: boolean }, Refusal>,
): Effect.Effect<void, Refusal> =>
  Effect.map(capture, ({ copied }) => {
    if (copied) overlays.showToast("CopiedScreenshot")
  })

/** What acts on the page of the shown tab. */
export const shownPageActions = (browser: Cores) => {
  // Closing is not among the actions run through here, so the callback for it is empty.
  const run = (action: PageAction) => onPage((page) => browser.tabs.runPageAction(page, action, () => {}))

  const copy = (textOf: (page: Page) => string, toast: ToastKind) =>
    onPage((page) => {
      // Title and address are read at once, before the writing is awaited, so a navigation in the
      // meantime does not change what is copied.
      void browser.desktop.writeText(textOf(page)).then((isCopied) => isCopied && browser.overlays.showToast(toast))
    })

  return {
    CopyUrl: copy((page) => page.url(), "CopiedUrl"),
    CopyMarkdownUrl: copy((page) => markdownLink(page.title(), page.url()), "CopiedMarkdownUrl"),
    Reload: run("Reload"),
    ReloadWithoutCache: run("ReloadWithoutCache"),
    ClearCache: () => browser.tabs.clearCache(browser.profiles.shown),
    // A sleeping tab has no page to pass in, so it is woken to get one. Without a shown tab
    // nothing is cleared.
    ClearCacheAndReload: (page) => {
      const tab = browser.tabs.active()
      if (tab) browser.tabs.clearCache(browser.profiles.shown, page ?? browser.tabs.wake(tab).page)
    },
    GoBack: run("GoBack"),
    GoForward: run("GoForward"),
    ZoomIn: () => browser.tabs.zoomShown("In"),
    ZoomOut: () => browser.tabs.zoomShown("Out"),
    ActualSize: () => browser.tabs.zoomShown("Reset"),
    Print: run("Print"),
    TakeScreenshot: () => void browser.runFork(tellingCapture(browser, browser.pictures.capture)),
    OpenDevTools: run("OpenDevTools"),
    FindInPage: () => browser.tabs.openFind(),
    FindNext: () => browser.tabs.findAgain(true),
    FindPrevious: () => browser.tabs.findAgain(false),
  } satisfies Partial<Handlers>
}
