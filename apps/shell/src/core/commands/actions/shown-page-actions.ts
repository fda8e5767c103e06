import type { Page } from "@ferrune/engine"
import type { ToastKind } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../../context.ts"
import type { PageAction } from "../../operations.ts"
import { markdownLink } from "../../tabs/link-sites.ts"
import { type Handlers, onPage } from "./handlers.ts"

export const tellingCapture = <Refusal>(
  { overlays }: BrowserContext,
  capture: Effect.Effect<{ readonly copied: boolean }, Refusal>,
): Effect.Effect<void, Refusal> =>
  Effect.map(capture, ({ copied }) => {
    if (copied) overlays.showToast("CopiedScreenshot")
  })

/** What acts on the page of the shown tab. */
export const shownPageActions = (browser: BrowserContext) => {
  const run = (action: PageAction) => onPage((page) => browser.runPageAction(page, action, () => {}))

  const copy = (textOf: (page: Page) => string, toast: ToastKind) =>
    onPage((page) => {
      void browser.desktop.writeText(textOf(page)).then((isCopied) => isCopied && browser.overlays.showToast(toast))
    })

  return {
    CopyUrl: copy((page) => page.url(), "CopiedUrl"),
    CopyMarkdownUrl: copy((page) => markdownLink(page.title(), page.url()), "CopiedMarkdownUrl"),
    Reload: run("Reload"),
    ReloadWithoutCache: run("ReloadWithoutCache"),
    ClearCache: () => browser.clearCache(browser.profile),
    ClearCacheAndReload: (page) => {
      const tab = browser.shownTab()
      if (tab) browser.clearCache(browser.profile, page ?? browser.wake(tab).page)
    },
    GoBack: run("GoBack"),
    GoForward: run("GoForward"),
    ZoomIn: () => browser.zoomShown("In"),
    ZoomOut: () => browser.zoomShown("Out"),
    ActualSize: () => browser.zoomShown("Reset"),
    Print: run("Print"),
    TakeScreenshot: () => void browser.runFork(tellingCapture(browser, browser.pictures.capture)),
    OpenDevTools: run("OpenDevTools"),
    FindInPage: () => browser.openFind(),
    FindNext: () => browser.findAgain(true),
    FindPrevious: () => browser.findAgain(false),
  } satisfies Partial<Handlers>
}
