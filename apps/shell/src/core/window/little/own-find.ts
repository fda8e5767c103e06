import type { Finding } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { LittleWindow } from "../../state/records.ts"

type Answer = Pick<Finding, "matches" | "active"> & { readonly requestId: number }

const unsearched = (request: number) => ({
  text: "",
  answer: null,
  finding: { request, searched: false, matches: 0, active: 0 },
})

/** The toolbar of a little window searches that window's page. */
export const makeLittleWindowFind = (browser: Cores) => {
  let requests = 0

  const show = (little: LittleWindow, search: LittleWindow["search"]) => {
    little.search = search
    browser.window.publish()
  }

  const openLittleFind = (little: LittleWindow) => {
    const search = little.search ?? unsearched(0)
    little.toolbar.page.focus()
    show(little, { ...search, finding: { ...search.finding, request: ++requests } })
  }

  const findInLittleWindow = (little: LittleWindow, text: string, forward: boolean) => {
    const { search, view } = little
    if (search === null || view.page.isDestroyed()) return
    if (text !== "") {
      little.search = { ...search, text, answer: view.page.find(text, forward, text === search.text) }
      return
    }
    view.page.stopFinding("Clear")
    show(little, unsearched(search.finding.request))
  }

  return {
    openLittleFind,
    findInLittleWindow,

    findAgainInLittleWindow: (little: LittleWindow, forward: boolean) => {
      if (little.search?.text) findInLittleWindow(little, little.search.text, forward)
      else openLittleFind(little)
    },

    foundInLittleWindow: (little: LittleWindow, { requestId, matches, active }: Answer) => {
      const { search } = little
      if (search?.answer !== requestId) return
      show(little, { ...search, finding: { ...search.finding, searched: true, matches, active } })
    },

    closeLittleFind: (little: LittleWindow) => {
      const { search, view } = little
      if (search === null || view.page.isDestroyed()) return
      view.page.stopFinding("Keep")
      view.page.focus()
      show(little, null)
    },
  }
}
