/*
 * Finds out which window an action is meant for and runs it there. runUserAction asks in turn a
 * feature's own window, then the focused little window or else the preview; each answers true when
 * it has dealt with the action. What nobody takes goes to runAction, which uses the handlers of
 * the main window.
 */
import { type ActionId, actionAvailable } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { LittleWindow, PeekRecord } from "../../state/records.ts"
import { isPageAction } from "../../tabs/page/page-actions.ts"
import { presentWindow } from "../../window/present-window.ts"
import type { ActionSource, Handlers } from "./handlers.ts"
import { overlayActions } from "./overlay-actions.ts"
import { shownPageActions } from "./shown-page-actions.ts"
import { tabActions } from "./tab-actions.ts"
import { windowActions } from "./window-actions.ts"

/** The command bar stays open for what it does itself. */
const KEEPS_PALETTE: ReadonlySet<ActionId> = new Set(["NewTab", "OpenLocation", "SplitView"])

const coreActions = (browser: Cores) => ({
  ...tabActions(browser),
  ...shownPageActions(browser),
  ...overlayActions(browser),
  ...windowActions(browser),
})

/** The actions that are left to the features. */
export type FeatureActions = Omit<Handlers, keyof ReturnType<typeof coreActions>>

/** Runs the named actions of the user, wherever they come from, in the window that has the keyboard. */
export const makeActions = (browser: Cores) => {
  // Widened to a partial record so that any action id can be looked up; the ids that belong to the
  // features give undefined.
  const core: Partial<Handlers> = coreActions(browser)

  const runAction = (id: ActionId, reopenable: boolean) => {
    // Comes before the command bar is closed, so an action that is not available leaves the bar as
    // it was.
    if (!actionAvailable(id, browser.window.state())) return
    if (!KEEPS_PALETTE.has(id)) browser.overlays.closeIfShowing("Palette")
    // A handler of a feature goes before a core one of the same name. With neither, nothing
    // happens.
    const handler = browser.features.actions[id] ?? core[id]
    handler?.(browser.tabs.activePage(), reopenable)
  }

  const findIn = (searched: LittleWindow | PeekRecord, id: ActionId): boolean => {
    if (id === "FindInPage") browser.window.openOwnFind(searched)
    else if (id === "FindNext" || id === "FindPrevious") browser.window.findAgainInOwnPage(searched, id === "FindNext")
    else return false
    return true
  }

  /** False for what concerns the main window after all. */
  const runInLittleWindow = (little: LittleWindow, id: ActionId): boolean => {
    if (id === "OpenInTab") browser.window.openLittleWindowAsTab(little.id)
    else if (id === "CopyUrl") browser.window.copyLittleWindowUrl(little, "CopiedUrl")
    else if (id === "CopyMarkdownUrl") browser.window.copyLittleWindowUrl(little, "CopiedMarkdownUrl")
    else if (isPageAction(id)) browser.tabs.runPageAction(little.view.page, id, little.window.close, little.owner)
    else return findIn(little, id)
    return true
  }

  const runInPeek = (id: ActionId): boolean => {
    // The preview counts only while it is the overlay on top; otherwise the action goes on to the
    // tab.
    const peek = browser.overlays.shown?._tag === "Peek" ? browser.window.peek : null
    if (peek === null) return false
    if (!isPageAction(id)) return findIn(peek, id)
    browser.tabs.runPageAction(peek.view.page, id, browser.overlays.close, peek.owner)
    return true
  }

  /** A window of a feature has no page that an action could mean. */
  const runInOwnWindow = (id: ActionId): boolean => {
    const focused = browser.windows.focusedWindow()
    const own = focused && browser.features.documents().find(({ window }) => window === focused)
    if (own === undefined) return false
    // Of the page actions only CloseTab has an effect here. The others, such as Reload, do nothing
    // but still count as dealt with, or they would hit the tab in the main window. Everything else
    // brings the main window up and goes on.
    if (id === "CloseTab") own.window.close()
    else if (!isPageAction(id)) {
      presentWindow(browser.window.host, browser.window.mode)
      return false
    }
    return true
  }

  return {
    runAction,
    // The usage is counted first, so it includes actions that turn out not to be available. With a
    // little window focused the preview is not asked: an action that the little window declines
    // brings the main window forward and runs there.
    runUserAction: (id: ActionId, from: ActionSource, reopenable: boolean = true) => {
      browser.usage.ranAction(id, from)
      if (runInOwnWindow(id)) return
      const little = browser.window.focusedLittleWindow()
      if (little) {
        if (runInLittleWindow(little, id)) return
        presentWindow(browser.window.host, browser.window.mode)
      } else if (runInPeek(id)) return
      runAction(id, reopenable)
    },
  }
}
