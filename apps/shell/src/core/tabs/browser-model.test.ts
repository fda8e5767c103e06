/*
 * Checks which address, history and name are read from a tab in five states of its page, from
 * asleep to awake. The tab's own kept values are the same in each row, and just the page differs.
 */
import type { Page, PageHistory } from "@ferrune/engine"
import { expect, it } from "vitest"
import type { TabRecord } from "../state/records.ts"
import { historyOf, nameOf, urlOf } from "./browser-model.ts"

const historyAt = (...urls: ReadonlyArray<string>): PageHistory => ({
  entries: urls.map((url) => ({ url, title: "" })),
  index: urls.length - 1,
})

/**
 * The cast is enough because the functions under test call no more than these three methods.
 */
const page = (url: string, history: PageHistory, destroyed = false) =>
  ({ url: () => url, history: () => history, isDestroyed: () => destroyed }) as Page

/**
 * Each history has an address of its own, so a failed comparison shows which source was read.
 */
const saved = historyAt("https://saved/")
const committed = historyAt("https://committed/")
const shown = historyAt("https://live/")

it.each([
  ["asleep", null, "https://kept/", saved],
  ["with a destroyed page", page("https://live/", shown, true), "https://kept/", saved],
  ["waking, its page without an address", page("", historyAt()), "https://kept/", committed],
  ["waking, its page on the way", page("https://live/", historyAt()), "https://live/", null],
  ["awake", page("https://live/", shown), "https://live/", shown],
])("reads a tab %s", (_, shown, url, history) => {
  const tab = {
    view: shown && { page: shown },
    url: "https://kept/",
    name: "Mail",
    history: saved,
    committed,
  } as TabRecord
  expect([urlOf(tab), historyOf(tab)]).toEqual([url, history])
  // The tab holds a name in both cases, but in "Today" it is ignored.
  expect([nameOf(tab, "Pinned"), nameOf(tab, "Today")]).toEqual(["Mail", null])
})
