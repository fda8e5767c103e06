import type { Page, PageHistory } from "@ferrune/engine"
import { expect, it } from "vitest"
import type { TabRecord } from "../state/records.ts"
import { historyOf, nameOf, titleOf, urlOf } from "./browser-model.ts"

const historyAt = (...urls: ReadonlyArray<string>): PageHistory => ({
  entries: urls.map((url) => ({ url, title: "" })),
  index: urls.length - 1,
})

const page = (url: string, history: PageHistory, destroyed = false, title = "Live") =>
  ({ url: () => url, title: () => title, history: () => history, isDestroyed: () => destroyed }) as Page

const saved = historyAt("https://saved/")
const committed = historyAt("https://committed/")
const shown = historyAt("https://live/")

it.each([
  ["asleep", null, "https://kept/", "Kept", saved],
  ["with a destroyed page", page("https://live/", shown, true), "https://kept/", "Kept", saved],
  ["waking, its page without an address", page("", historyAt()), "https://kept/", "Kept", committed],
  ["waking, its page on the way", page("https://live/", historyAt(), false, ""), "https://live/", "Kept", null],
  ["awake", page("https://live/", shown), "https://live/", "Live", shown],
  ["awake, without history", page("https://live/", historyAt()), "https://live/", "Live", null],
])("reads a tab %s", (_, contents, url, title, history) => {
  const tab = { contents, url: "https://kept/", title: "Kept", name: "Mail", history: saved, committed } as TabRecord
  expect([urlOf(tab), titleOf(tab), historyOf(tab)]).toEqual([url, title, history])
  expect([nameOf(tab, "Pinned"), nameOf(tab, "Today")]).toEqual(["Mail", null])
})
