import type { Page, PageHistory } from "@ferrune/engine"
import { keptAddress, type TabZone } from "@ferrune/protocol"
import type { TabPlace, TabRecord } from "../state/records.ts"

export const live = ({ view }: TabRecord): Page | undefined => (view?.page.isDestroyed() ? undefined : view?.page)

/** What the user did there may be lost with the page, so it has a say before it closes. */
export const mayLose = (page: Page): boolean => page.isInUse?.() === true || page.isTouched?.() === true

export const urlOf = (tab: TabRecord): string => keptAddress(live(tab)?.url() || tab.url)

/** Chromium takes many sites from http to https by itself, before it reaches them. */
export const isSamePlace = (one: string, other: string): boolean =>
  one.replace(/^http:/i, "https:") === other.replace(/^http:/i, "https:")

export const nameOf = (tab: TabRecord, zone: TabZone): string | null => (zone === "Today" ? null : tab.name)

export const historyOf = (tab: TabRecord): PageHistory | null => {
  const page = live(tab)
  if (!page) return tab.history ?? tab.committed
  if (!page.url()) return tab.committed
  const history = page.history()
  return history.entries.length > 0 ? history : null
}

/** What is kept of the tab, whatever its page shows now. */
export const placeOf = (tab: TabRecord): TabPlace =>
  tab.ledFrom ?? { url: urlOf(tab), title: tab.title, favicon: tab.favicon, history: historyOf(tab) }

/** Keeps where the tab's page is, for when the page is gone. */
export const keepPlaceOfPage = (tab: TabRecord): void => {
  const [url, history] = [urlOf(tab), historyOf(tab)]
  Object.assign(tab, { url, history })
}
