/*
 * Tests the command bar's search by what it lists. Completion and the maker's apps are called
 * directly; the other tests run paletteResults on one shared state and history, and compare
 * section titles with short names of the rows. Titles, addresses and visit counts in these
 * fixtures are chosen against each other, so changing one can shift the outcome of several tests.
 */
import { type BrowserState, type HistoryEntry, TabId } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someState, someTab } from "../../../../../packages/protocol/src/testing.ts"
import { inlineCompletion } from "./completion.ts"
import { asksForMaker, searchMakerApps } from "./maker-apps.ts"
import type { PaletteResult } from "./result.ts"
import { paletteResults } from "./results.ts"

const visit = (url: string, over: Partial<HistoryEntry> = {}): HistoryEntry => ({
  url,
  title: "",
  favicon: null,
  lastVisit: 1,
  visits: 1,
  ...over,
})

describe("the rest of an address", () => {
  // The ftp address has by far the most visits and also starts with "at", so expecting atlas there
  // shows that it isn't offered. The atlas host has 9 and 1 visits on two addresses, against 4
  // each for atelier and atom.
  const history = [
    visit("https://www.atlas.example/maps/alps?scale=2", { visits: 9 }),
    visit("https://atelier.example/", { visits: 4, lastVisit: 5 }),
    visit("http://atom.example/Docs/Start", { visits: 4, lastVisit: 7 }),
    visit("https://www.atlas.example/", { visits: 1 }),
    visit("ftp://attic.example/", { visits: 99 }),
  ]
  // Each row holds the typed text, the completed text and the address it leads to. The last one,
  // "op", matches no visit and can only come from the open tab passed in below.
  test.each([
    ["at", "atlas.example", "https://www.atlas.example/"],
    ["AT", "ATlas.example", "https://www.atlas.example/"],
    ["www.at", "www.atlas.example", "https://www.atlas.example/"],
    ["ate", "atelier.example", "https://atelier.example/"],
    ["atom.example/d", "atom.example/docs/Start", "http://atom.example/Docs/Start"],
    ["atlas.example/m", "atlas.example/maps/alps?scale=2", "https://www.atlas.example/maps/alps?scale=2"],
    ["atom.example/", "atom.example/Docs/Start", "http://atom.example/Docs/Start"],
    ["op", "open.example", "https://open.example/"],
  ])("after %j", (typed, text, url) => {
    // The typed part keeps its own case and only the rest is added: "AT" becomes "ATlas.example",
    // and "atom.example/d" goes on as "docs" although the address has "Docs".
    expect(inlineCompletion(history, [{ url: "https://open.example/page" }], typed)).toEqual({
      text: typed + text.slice(typed.length),
      url,
    })
  })

  // Covers empty text, spaces, a typed scheme and a host already complete. "att" fits only the ftp
  // address, and "x" fits nothing.
  test.each(["", "at ", "at las", "https://at", "atlas.example", "atlas.example/", "att", "x"])(
    "not after %j",
    (typed) => {
      expect(inlineCompletion(history, [], typed)).toBeNull()
    },
  )

  test("the host visited last wins when two were visited as often", () => {
    // The slice keeps atelier and atom, with 4 visits each, so the last visit decides: 7 against
    // 5.
    expect(inlineCompletion(history.slice(1, 3), [], "at")?.text).toBe("atom.example")
  })
})

const nameOf = (result: PaletteResult): string => {
  switch (result._tag) {
    case "Go":
      return `${result.input} → ${result.url}`
    case "Search":
      return result.input
    case "OpenHistory":
      return result.entry.title
    case "SwitchTab":
    case "RestoreTab":
      return result.tab.title
    default:
      return result.title
  }
}

const tab = (id: string, title: string) => someTab(id, { title, url: `https://${id}.example/` })
/**
 * The cast turns off type checking for these tabs, so a field added to the archive's type won't be
 * reported here.
 */
const archived = (id: string, title: string) =>
  ({ id, title, url: `https://${id}.example/`, favicon: null, archivedAt: 1, reason: "Archived" }) as never

/**
 * The relay address is open, archived and visited, and reef is archived and visited, each under a
 * different title, so a row's name tells which source it came from. The active tab and the
 * favorite are there to be left out in some modes.
 */
const state = someState({
  tabs: [
    tab("news", "Morning News"),
    tab("recipes", "Recipes"),
    { ...tab("mail", "Mail"), zone: "Favorite" },
    tab("relay", "Relay race"),
  ],
  activeTabId: TabId.make("news"),
  archive: { after: "12Hours", tabs: [archived("relay", "Relay, put away"), archived("reef", "Reef")] },
  overlay: { _tag: "Palette", mode: "NewTab" },
})
const history = [
  visit("https://relay.example/", { title: "Relay, visited" }),
  visit("https://reef.example/", { title: "Reef, visited" }),
  visit("https://relish.example/", { title: "Relish" }),
]

/**
 * At most three rows of each section are compared, so longer sections still pass. The spread makes
 * a new state object for each call, which keeps results remembered for one call from being reused
 * in another.
 */
const listed = (query: string, over: Partial<BrowserState> = {}, completing = false) => {
  const { sections } = paletteResults({ ...state, ...over }, { query, history, completing })
  return sections.map(({ title, items }) => [title, ...items.slice(0, 3).map(nameOf)])
}

describe("the sections", () => {
  test("of an empty field are the other tabs and what one may want to do", () => {
    // A lone space counts as empty. Morning News is missing because it is the active tab.
    expect(listed(" ")).toEqual([
      ["Open Tabs", "Recipes", "Mail", "Relay race"],
      ["Suggestions", "Copy URL", "Pin Tab", "Add to Favorites"],
    ])
  })

  test("list each address once, under the first that has it", () => {
    // The open relay tab hides its archived and visited copies, and the archived reef hides its
    // visit. Commands are filtered out because some match "re" as well.
    expect(listed("re").filter(([title]) => title !== "Commands")).toEqual([
      ["Search", "re"],
      ["Open Tabs", "Recipes", "Relay race"],
      ["Archive", "Reef"],
      ["History", "Relish"],
    ])
  })

  test("begin with the completed address, then with what was typed", () => {
    // With completing on, the typed "rel" stays as a second row under the same title, so that it
    // can still be searched for.
    expect(listed("rel", {}, true)[0]).toEqual(["Go to", "relay.example → https://relay.example/", "rel"])
    expect(listed("localhost:3000")[0]).toEqual(["Go to", "localhost:3000 → http://localhost:3000"])
  })

  test("begin with the shown address when it is typed again", () => {
    const [first, second] = listed("https://news.example/")
    // Only the title of the second section is checked: its being Open Tabs shows that the usual
    // sections follow and not a search.
    expect([first, second?.[0]]).toEqual([["Go to", "https://news.example/ → https://news.example/"], "Open Tabs"])
  })

  test("of a split hold only what can join it", () => {
    const splitting: Partial<BrowserState> = { overlay: { _tag: "Palette", mode: "Split" } }
    expect(listed("", splitting)).toEqual([["Open Tabs", "Recipes", "Relay race"]])
    // A split leaves out the favorite Mail and the whole archive. Reef then no longer counts as
    // listed, so its visit appears under History.
    expect(listed("re", splitting)).toEqual([
      ["Search", "re"],
      ["Open Tabs", "Recipes", "Relay race"],
      ["History", "Relish", "Reef, visited"],
    ])
  })
})

describe("actions", () => {
  // Only the active tab is kept and the history is empty, so no relay or relish host is left to
  // complete "rel", which would keep an action from coming first.
  const first = (query: string) =>
    paletteResults({ ...state, tabs: state.tabs.slice(0, 1) }, { query, history: [], completing: false }).sections[0]
  test.each([
    ["reload", "Reload"],
    ["rel", "Reload"],
    ["toggle side", "Toggle Sidebar"],
  ])("come first when %j can mean nothing else", (query, title) => {
    expect(first(query)?.items[0]).toMatchObject({ _tag: "RunAction", title })
  })

  test.each(["re", "close tab", "clear cache", "news"])("don't for %j", (query) => {
    // The section of the typed text standing first means that no action was moved ahead of it.
    expect(first(query)?.title).toBe("Search")
  })

  test("stand above weaker pages, and below stronger ones", () => {
    const order = (query: string) => listed(query).map(([title]) => title)
    // For "re" the open tabs score below the best command, so the commands go in before them; for
    // "rec" Recipes scores at least as high and stays ahead.
    expect(order("re")).toEqual(["Search", "Commands", "Open Tabs", "Archive", "History"])
    expect(order("rec")).toEqual(["Search", "Open Tabs", "Commands"])
  })

  test("are found by other words, and some never", () => {
    // A missing section gives an empty list, so finding nothing can be compared like any other
    // outcome.
    const commands = (query: string) =>
      listed(query)
        .find(([title]) => title === "Commands")
        ?.slice(1) ?? []
    expect(commands("preferences")).toEqual(["Settings…"])
    // The three lists are joined, so a match for any one of these words fails the test.
    expect([...commands("feedback"), ...commands("updates"), ...commands("intro")]).toEqual([])
  })
})

test("the maker's apps are found by every word of their title and address", () => {
  const catalogue = [
    { icon: "docs", title: "Docs", detail: "", url: "https://docs.maker.example/" },
    { icon: "pos", title: "Point of sale", detail: "", url: "https://pos.maker.example/" },
    {
      icon: "catalogue",
      glyph: "archive",
      title: "Invoices",
      detail: "",
      url: "https://manage.maker.example/invoices",
    },
  ] as const
  const titles = (query: string) => searchMakerApps(query, catalogue).map(({ title }) => title)
  // No title contains "maker", so it is found through the addresses alone; "maker docs" needs both
  // words but not in the order of the address.
  expect([titles("maker docs"), titles("maker"), titles("share")]).toEqual([
    ["Docs"],
    ["Docs", "Point of sale", "Invoices"],
    [],
  ])
  // The name has to be the whole first word: "ferrunedocs" runs on without a space, and "a
  // ferrune" starts with another word.
  expect(["Ferrune docs", "ferrune", "ferrunedocs", "a ferrune"].map(asksForMaker)).toEqual([true, true, false, false])
})
