import {
  type Disposition,
  forEachEvent,
  type HostWindow,
  type Page,
  type PageEvent,
  type Verdict,
} from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { isWebLink } from "../../process/web-link.ts"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { heldPage } from "../window/leaving-guard.ts"
import { opensFromPage, sameSite } from "./link-sites.ts"

export const makeOpenedWindows = (browser: Cores) => {
  /**
   * Answers a page that wants another window: popups may open, anything else becomes a Today tab of the profile.
   * `byAgent` is `isPrograms` of the asking page.
   */
  const openWindowFrom = (
    owner: ProfileRecord,
    url: string,
    disposition: Disposition,
    byAgent: boolean,
    opener?: TabId,
  ): Verdict => {
    if (!opensFromPage(url)) return "Deny"
    // Agents reach tabs alone, and have nothing to bring before the user.
    if (disposition === "NewWindow" && !byAgent) return "Allow"
    const isBehind = byAgent && opener !== undefined && !browser.tabs.isShown(opener)
    browser.tabs.open(owner, url, disposition !== "BackgroundTab" && !isBehind, "Today", (tab) => {
      tab.opener = opener
    })
    return "Deny"
  }

  /** It loads anew there, unless the user stays. What only its opener could give it is gone: a page that it wrote remains. */
  const becomeTab = async (owner: ProfileRecord, popup: Page, window?: HostWindow) => {
    if (!isWebLink(popup.url())) return
    for (const { objects, ask } of heldPage(popup, () => browser.tabs.askToLeave(window)))
      if ((await objects()) && !(await ask())) return
    if (popup.isDestroyed()) return
    const { view } = browser.tabs.open(owner, popup.url(), false, "Today", (tab) => {
      tab.history = popup.history()
    })
    if (popup.isPrograms?.()) view?.page.noteProgram?.()
    popup.close()
  }

  /**
   * Answers a new popup window's own requests for windows. It lies in the main window or the one
   * given, over its opener: over the page of another site, the user could take it for a part of that.
   */
  const followPopup = (owner: ProfileRecord, opener: Page, popup: Page, window?: HostWindow) => {
    const openedAt = opener.url()
    browser.runFork(browser.features.followPage(popup, owner))
    popup.handle({
      openWindow: (url, disposition) => openWindowFrom(owner, url, disposition, popup.isPrograms?.() === true),
      beforeUnload: () => browser.tabs.askToLeave(window),
    })
    const handle = (event: PageEvent) => {
      if (event._tag === "OpenedWindow") followPopup(owner, popup, event.popup, window)
      if (event._tag === "ContextMenu") browser.commands.contextMenu(popup, event.request, owner, window)
    }
    let isMoving = false
    const followOpener = async (event: PageEvent) => {
      if (event._tag !== "Navigated" || sameSite(openedAt, event.url) || isMoving) return
      isMoving = true
      await becomeTab(owner, popup, window)
      isMoving = false
    }
    browser.runFork(
      Effect.raceFirst(
        forEachEvent(popup.events, (event) => Effect.sync(() => handle(event)), "A popup's event"),
        forEachEvent(
          opener.events,
          (event) => Effect.sync(() => void followOpener(event)),
          "An event of a popup's opener",
        ),
      ),
    )
  }

  return { openWindowFrom, followPopup }
}
