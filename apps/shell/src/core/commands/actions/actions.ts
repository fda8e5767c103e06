import { type ActionId, actionAvailable } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { CommandOperations } from "../../operations.ts"
import type { RazaziVavRecord } from "../../state/records.ts"
import { live } from "../../tabs/browser-model.ts"
import { isPageAction } from "../../tabs/page/page-actions.ts"
import { presentWindow } from "../../window/present-window.ts"
import type { Handlers } from "./handlers.ts"
import { overlayActions } from "./overlay-actions.ts"
import { shownPageActions } from "./shown-page-actions.ts"
import { tabActions } from "./tab-actions.ts"
import { windowActions } from "./window-actions.ts"

/** The command bar stays open for what it does itself. */
const KEEPS_PALETTE: ReadonlySet<ActionId> = new Set(["NewTab", "OpenLocation", "SplitView"])

/** Runs the named actions of the user, wherever they come from, in the window that has the keyboard. */
export const makeActions = (browser: BrowserContext): Pick<CommandOperations, "runUserAction" | "runAction"> => {
  const core: Partial<Handlers> = {
    ...tabActions(browser),
    ...shownPageActions(browser),
    ...overlayActions(browser),
    ...windowActions(browser),
  }

  const runAction = (id: ActionId, reopenable: boolean) => {
    if (!actionAvailable(id, browser.state())) return
    if (!KEEPS_PALETTE.has(id)) browser.overlays.closeIfShowing("Palette")
    const tab = browser.shownTab()
    const handler = browser.features.actions[id] ?? core[id]
    handler?.(tab && live(tab), reopenable)
  }

  /** False for what concerns the main window after all. */
  const runInLittleWindow = (little: RazaziVavRecord, id: ActionId): boolean => {
    if (id === "OpenInTab") browser.openRazaziVavInWindow(little.id)
    else if (id === "CopyUrl") browser.copyRazaziVavUrl(little, "CopiedUrl")
    else if (id === "CopyMarkdownUrl") browser.copyRazaziVavUrl(little, "CopiedMarkdownUrl")
    else if (isPageAction(id)) browser.runPageAction(little.view.page, id, little.window.close, little.owner)
    else return false
    return true
  }

  const runInPeek = (id: ActionId): boolean => {
    const peek = browser.overlays.shown?._tag === "Peek" ? browser.peek : null
    if (peek === null || !isPageAction(id)) return false
    browser.runPageAction(peek.view.page, id, browser.overlays.close, peek.owner)
    return true
  }

  /** A window of a feature has no page that an action could mean. */
  const runInOwnWindow = (id: ActionId): boolean => {
    const focused = browser.windows.focusedWindow()
    const own = focused && browser.features.documents().find(({ window }) => window === focused)
    if (own === undefined) return false
    if (id === "CloseTab") own.window.close()
    else if (!isPageAction(id)) {
      presentWindow(browser.window, browser.windowMode)
      return false
    }
    return true
  }

  return {
    runAction,
    runUserAction: (id, from, reopenable = true) => {
      browser.usage.ranAction(id, from)
      if (runInOwnWindow(id)) return
      const little = browser.focusedRazaziVav()
      if (little) {
        if (runInLittleWindow(little, id)) return
        presentWindow(browser.window, browser.windowMode)
      } else if (runInPeek(id)) return
      runAction(id, reopenable)
    },
  }
}
