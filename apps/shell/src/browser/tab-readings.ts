/*
 * Reads a tab's address, title and history from its live page if that has an address, and else
 * from what the tab's record keeps.
 */
import type { Page, PageHistory } from "@ferrune/engine"
import type { TabZone } from "@ferrune/protocol"
import type { TabRecord } from "./records.ts"

type Readings = Pick<TabRecord, "contents" | "url" | "title" | "history" | "committed">

export const live = (tab: Pick<TabRecord, "contents">): Page | undefined =>
  tab.contents === null || tab.contents.isDestroyed() ? undefined : tab.contents

export const urlOf = (tab: Readings): string => live(tab)?.url() || tab.url

export const titleOf = (tab: Readings): string => {
  const page = live(tab)
  return page?.url() ? page.title() : tab.title
}

export const nameOf = (tab: Pick<TabRecord, "name">, zone: TabZone): string | null =>
  zone === "Today" ? null : tab.name

export const historyOf = (tab: Readings): PageHistory | null => {
  const page = live(tab)
  // A sleeping tab prefers the history that its next page restores; the last committed one stands
  // in when there is none.
  if (page === undefined) return tab.history ?? tab.committed
  if (page.url() === "") return tab.committed
  const history = page.history()
  return history.entries.length === 0 ? null : history
}
