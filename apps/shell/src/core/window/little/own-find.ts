/*
 * Searches within the page of a little window or a preview, with the state in the record's search
 * field, where null means closed. findInOwnPage notes the id of the request that it starts, and
 * foundInOwnPage takes only the answer with that id. Starting a search publishes nothing; its
 * answer does.
 */
import type { Finding } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { LittleWindow, PeekRecord } from "../../state/records.ts"

type Searched = LittleWindow | PeekRecord

type Answer = Pick<Finding, "matches" | "active"> & { readonly requestId: number }

const unsearched = (request: number) => ({
  text: "",
  answer: null,
  finding: { request, searched: false, matches: 0, active: 0 },
})

/** A small window and a preview search their own page, from the bar above it. */
export const makeOwnFind = (browser: Cores) => {
  let requests = 0

  const show = (searched: Searched, search: Searched["search"]) => {
    searched.search = search
    browser.window.publish()
  }

  const openOwnFind = (searched: Searched) => {
    const search = searched.search ?? unsearched(0)
    // Only a little window has a toolbar of its own; a preview's bar is in the overlay.
    const bar = "toolbar" in searched ? searched.toolbar : browser.window.overlayView
    bar.page.focus()
    // Opening an open bar again keeps its text and counts, and raises only the request number.
    show(searched, { ...search, finding: { ...search.finding, request: ++requests } })
  }

  const findInOwnPage = (searched: Searched, text: string, forward: boolean) => {
    const { search, view } = searched
    if (search === null || view.page.isDestroyed()) return
    if (text !== "") {
      // The last argument is true when the text is the same: "cat" after "cat", but not "cats"
      // after "cat".
      searched.search = { ...search, text, answer: view.page.find(text, forward, text === search.text) }
      return
    }
    view.page.stopFinding("Clear")
    show(searched, unsearched(search.finding.request))
  }

  return {
    openOwnFind,
    findInOwnPage,

    findAgainInOwnPage: (searched: Searched, forward: boolean) => {
      if (searched.search?.text) findInOwnPage(searched, searched.search.text, forward)
      else openOwnFind(searched)
    },

    foundInOwnPage: (searched: Searched, { requestId, matches, active }: Answer) => {
      const { search } = searched
      // With request 7 awaited, a late answer to 6 is dropped, as is any answer after closing.
      if (search?.answer !== requestId) return
      show(searched, { ...search, finding: { ...search.finding, searched: true, matches, active } })
    },

    closeOwnFind: (searched: Searched) => {
      const { search, view } = searched
      if (search === null || view.page.isDestroyed()) return
      view.page.stopFinding("Keep")
      view.page.focus()
      show(searched, null)
    },
  }
}
