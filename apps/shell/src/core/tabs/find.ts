/*
 * Runs the find bar for the tab that was active when it opened. The bar's state is split in two:
 * the overlay holds what the user sees, and `browser.tabs.finding` holds the tab, the text and the
 * id of the latest search. A search stores the id that the page returns, and `foundInPage` later
 * lets through just the result that carries it.
 */
import type { Overlay, TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { live } from "./browser-model.ts"

type FindOverlay = Extract<Overlay, { readonly _tag: "Find" }>

const unsearched = (request: number): FindOverlay => ({ _tag: "Find", request, searched: false, matches: 0, active: 0 })

export const makeFind = (browser: Cores) => {
  // Grows with each opening, so that opening an open bar again still changes the overlay.
  let requests = 0

  const bar = (): FindOverlay | undefined =>
    browser.overlays.shown?._tag === "Find" ? browser.overlays.shown : undefined

  // Undefined if nothing is being searched, the tab is gone or it has no live page.
  const searchedPage = () => {
    const tab = browser.tabs.finding && browser.tabs.get(browser.tabs.finding.tab)
    return tab ? live(tab) : undefined
  }

  const openFind = () => {
    const tab = browser.profiles.shown.activeTabId
    if (tab === null) return
    const request = ++requests
    const open = bar()
    // An open bar keeps its text, matches and tab. It gets a new request number and the keyboard.
    if (open) {
      browser.overlays.replace({ ...open, request })
      browser.window.overlayView.page.focus()
      browser.window.publish()
      return
    }
    browser.overlays.open(unsearched(request))
    browser.tabs.finding = { tab, text: "", request: null }
  }

  const findInPage = (text: string, forward: boolean) => {
    const { finding } = browser.tabs
    const open = bar()
    const page = searchedPage()
    if (!finding || !open || !page) return
    if (text !== "") {
      // The last argument asks for the next match when the text is unchanged: "a" then "ab" starts
      // afresh, "ab" again steps on.
      browser.tabs.finding = { ...finding, text, request: page.find(text, forward, text === finding.text) }
      return
    }
    page.stopFinding("Clear")
    // With no request id, a result still on its way matches nothing and cannot bring old counts
    // back.
    browser.tabs.finding = { ...finding, text, request: null }
    browser.overlays.replace(unsearched(open.request))
    browser.window.publish()
  }

  return {
    openFind,
    findInPage,

    findAgain: (forward: boolean) => {
      if (bar() && browser.tabs.finding?.text) findInPage(browser.tabs.finding.text, forward)
      else openFind()
    },

    foundInPage: (
      id: TabId,
      { requestId, matches, active }: { requestId: number; matches: number; active: number },
    ) => {
      const open = bar()
      if (!open || browser.tabs.finding?.tab !== id || browser.tabs.finding.request !== requestId) return
      browser.overlays.replace({ ...open, searched: true, matches, active })
      browser.window.publish()
    },

    stopFinding: () => {
      // Must come before the reset, because the page is looked up through `finding`.
      searchedPage()?.stopFinding("Keep")
      browser.tabs.finding = null
    },

    /** Closes the find bar unless it searches this tab. */
    closeFindUnless: (id: TabId) => {
      if (browser.tabs.finding?.tab !== id) browser.overlays.closeIfShowing("Find")
    },
  }
}
