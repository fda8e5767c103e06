import type { Overlay } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { FindOperations } from "../operations.ts"
import { live } from "./browser-model.ts"

type Find = Omit<FindOperations, "runPageAction" | "clearCache">
type FindOverlay = Extract<Overlay, { readonly _tag: "Find" }>

const unsearched = (request: number): FindOverlay => ({ _tag: "Find", request, searched: false, matches: 0, active: 0 })

export const makeFind = (browser: BrowserContext): Find => {
  let requests = 0

  const bar = (): FindOverlay | undefined =>
    browser.overlays.shown?._tag === "Find" ? browser.overlays.shown : undefined

  const searchedPage = () => {
    const tab = browser.finding && browser.tabs.get(browser.finding.tab)
    return tab ? live(tab) : undefined
  }

  const openFind = () => {
    const tab = browser.profile.activeTabId
    if (tab === null) return
    const request = ++requests
    const open = bar()
    if (open) {
      browser.overlays.replace({ ...open, request })
      browser.overlayView.page.focus()
      browser.publish()
      return
    }
    browser.overlays.open(unsearched(request))
    browser.finding = { tab, text: "", request: null }
  }

  const findInPage: Find["findInPage"] = (text, forward) => {
    const { finding } = browser
    const open = bar()
    const page = searchedPage()
    if (!finding || !open || !page) return
    if (text !== "") {
      browser.finding = { ...finding, text, request: page.find(text, forward, text === finding.text) }
      return
    }
    page.stopFinding("Clear")
    browser.finding = { ...finding, text, request: null }
    browser.overlays.replace(unsearched(open.request))
    browser.publish()
  }

  return {
    openFind,
    findInPage,

    findAgain: (forward) => {
      if (bar() && browser.finding?.text) findInPage(browser.finding.text, forward)
      else openFind()
    },

    foundInPage: (id, { requestId, matches, active }) => {
      const open = bar()
      if (!open || browser.finding?.tab !== id || browser.finding.request !== requestId) return
      browser.overlays.replace({ ...open, searched: true, matches, active })
      browser.publish()
    },

    stopFinding: () => {
      searchedPage()?.stopFinding("Keep")
      browser.finding = null
    },

    closeFindUnless: (id) => {
      if (browser.finding?.tab !== id) browser.overlays.closeIfShowing("Find")
    },
  }
}
