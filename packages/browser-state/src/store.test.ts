/*
 * Drives a real store through dispatch and checks the sidebar as a line of text, the splits, the
 * selection and the changes that the listener hears. The sidebar helper inserts the rows, restores
 * tree, splits and active tab, and then empties the change log, so that only the action under test
 * is recorded. The tables pair a start with an action and what should come of it. A new store is
 * made for each case, so cases can't affect each other.
 */
import { FolderId, folderNode, type PinnedTree, SplitId, TabId, type TabZone, tabNode, tabsOf } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import type { StoreAction } from "./action.ts"
import { MAX_CLOSED_TABS } from "./closed-tabs.ts"
import { type BrowserStoreState, shownIdsOf } from "./state.ts"
import { makeBrowserStore, type StoreChange } from "./store.ts"

const tab = (id: string) => TabId.make(id)
const tabs = (text: string) => text.split(" ").map(tab)
const nodes = (text: string) => tabs(text).map(tabNode)
const work = FolderId.make("Work")
const split = SplitId.make("split")

/**
 * The Pinned indexes in the tests count tabs and leave the folder out: p1 is 0, and p2, p3 and p4
 * are 1, 2 and 3. Index 2 therefore falls between p2 and p3, inside Work.
 */
const pinnedTree: PinnedTree = [...nodes("p1"), folderNode(work, "Work", nodes("p2 p3 p4"))]

/** Favorite f; pinned p1 and the folder Work of p2, p3 and p4; Today's a, b, c and d. */
const sidebar = ({ active = "a", panes = "" } = {}) => {
  const changes: Array<StoreChange> = []
  const store = makeBrowserStore((change) => changes.push(change))
  // An infinite index stands for the end of the zone, so the tabs land in the order in which the
  // text names them.
  const insert = (zone: TabZone) => (id: TabId) =>
    store.dispatch({ _tag: "Insert", id, zone, index: Number.POSITIVE_INFINITY })
  tabs("f").forEach(insert("Favorite"))
  tabsOf(pinnedTree).forEach(insert("Pinned"))
  tabs("a b c d").forEach(insert("Today"))
  // Sizes run 1, 2, 3 and so on, which makes each pane recognisable by its share. With panes a, b
  // and c, closing a leaves 2 and 3, so b and c end up with 2/5 and 3/5.
  const splits = panes === "" ? [] : [{ id: split, tabs: tabs(panes), sizes: tabs(panes).map((_, at) => at + 1) }]
  // The restored state carries no order, so the rows have to be inserted before this.
  store.dispatch({ _tag: "Restore", state: { pinnedTree, splits, activeTabId: active === "" ? null : tab(active) } })
  // Emptied in place, because the listener keeps pushing to this same array.
  changes.length = 0
  return { store, changes }
}

const drawnTree = (tree: PinnedTree): string =>
  tree.map((node) => (node._tag === "Tab" ? node.id : `${node.name}(${drawnTree(node.children)})`)).join(" ")

/**
 * Favorites and Today come from the order, but the middle part comes from the pinned tree, with a
 * folder's tabs in brackets after its name. Without favorites the text starts with the separator,
 * as in the last case of the first table.
 */
const drawn = (state: BrowserStoreState): string => {
  const zone = (name: TabZone) => state.order.filter((row) => row.zone === name).map((row) => row.id)
  return [zone("Favorite").join(" "), drawnTree(state.pinnedTree), zone("Today").join(" ")].join(" | ")
}

const move = (id: string, zone: TabZone, index: number): StoreAction => ({ _tag: "Move", id: tab(id), zone, index })
const join = (id: string, side: "Left" | "Right"): StoreAction => ({ _tag: "Split", id: tab(id), side, splitId: split })
const close = (id: string, keep = false): StoreAction => ({ _tag: "Close", id: tab(id), keep })
const end = Number.POSITIVE_INFINITY

describe("where tabs land", () => {
  test.each<[string, Parameters<typeof sidebar>[0], StoreAction, string]>([
    [
      "a tab pinned at the end stands outside the last folder",
      {},
      { _tag: "Insert", id: tab("n"), zone: "Pinned", index: end },
      "f | p1 Work(p2 p3 p4) n | a b c d",
    ],
    ["a tab pinned between two of a folder joins it", {}, move("a", "Pinned", 2), "f | p1 Work(p2 a p3 p4) | b c d"],
    ["the first pinned tab stands at the top", {}, move("p3", "Pinned", 0), "f | p3 p1 Work(p2 p4) | a b c d"],
    ["a split is pinned as a whole", { panes: "b c d" }, move("c", "Pinned", 2), "f | p1 Work(p2 b c d p3 p4) | a"],
    [
      "a favorite leaves its split behind",
      { panes: "a b c" },
      move("b", "Favorite", 0),
      "b f | p1 Work(p2 p3 p4) | a c d",
    ],
    [
      "a new group starts at the top of Today",
      { panes: "a b" },
      { _tag: "Group", joining: tabs("c p2"), members: [] },
      "f | p1 Work(p3 p4) | c p2 a b d",
    ],
    [
      "a tab joins its group after the last member",
      {},
      { _tag: "Group", joining: tabs("d"), members: tabs("b a") },
      "f | p1 Work(p2 p3 p4) | a b d c",
    ],
    [
      "a tree can pin tabs, and holds no others",
      {},
      { _tag: "SetPinned", tree: [folderNode(work, "Work", nodes("b p1 a")), ...nodes("p3 p2 p4")], pin: tabs("b") },
      "f | Work(b p1) p3 p2 p4 | a c d",
    ],
    [
      "a pin removed elsewhere becomes one of Today's tabs, even from a split",
      { panes: "p2 p3 p4" },
      { _tag: "SyncPins", tree: [folderNode(work, "Work", nodes("p2 p4"))], removed: new Set(tabs("p1 p3 f")) },
      " | Work(p2 p4) | f p1 p3 a b c d",
    ],
  ])("%s", (_, start, action, expected) => {
    const { store } = sidebar(start)
    expect(store.dispatch(action)).toBe(true)
    expect(drawn(store.state)).toBe(expected)
  })

  test("a closed tab comes back where it was", () => {
    const { store } = sidebar()
    const entry = { url: "https://example.com/", title: "", favicon: null, history: null }
    // Among the Pinned rows p1, p2, p3 and p4 the closed tab stood at index 2, and the entry
    // records just that. The folder isn't recorded: the tab gets back into Work because index 2
    // now lies between p2 and p4.
    store.dispatch({ ...close("p3"), closed: { ...entry, zone: "Pinned", index: 2 } } as StoreAction)
    // Reopen works on a tab that already has a row, so n is put into Today first and then moves to
    // the place of the closed tab.
    store.dispatch({ _tag: "Insert", id: tab("n"), zone: "Today", index: 0 })
    expect(store.dispatch({ _tag: "Reopen", id: tab("n") })).toBe(true)
    expect(drawn(store.state)).toBe("f | p1 Work(p2 n p4) | a b c d")
    expect(store.state.closed).toEqual([])
  })
})

describe("splits", () => {
  test.each<[string, Parameters<typeof sidebar>[0], StoreAction, string, ReadonlyArray<number>]>([
    ["a tab joins the active one in its folder", { active: "p3" }, join("b", "Left"), "b p3", [1 / 2, 1 / 2]],
    ["a joining tab makes all panes even", { panes: "a b" }, join("p2", "Right"), "a b p2", [1 / 3, 1 / 3, 1 / 3]],
    ["a pane moves to the end with its share", { panes: "a b c" }, join("a", "Right"), "b c a", [2 / 6, 3 / 6, 1 / 6]],
    ["closing a pane leaves its room to the others", { panes: "a b c" }, close("a"), "b c", [2 / 5, 3 / 5]],
    [
      "panes take the sizes given",
      { panes: "a b" },
      { _tag: "Resize", id: split, sizes: [1, 3] },
      "a b",
      [1 / 4, 3 / 4],
    ],
  ])("%s", (_, start, action, panes, sizes) => {
    const { store } = sidebar(start)
    expect(store.dispatch(action)).toBe(true)
    expect(store.state.splits.map((entry) => entry.tabs.join(" "))).toEqual([panes])
    // Shares are fractions, so they are compared with a tolerance. The check above has already
    // shown that there is one split, so the optional access can't skip this one unnoticed.
    store.state.splits[0]?.sizes.forEach((size, at) => expect(size).toBeCloseTo(sizes[at]!))
    // The active tab has to be one of the panes for this to hold. When a is closed while active,
    // the selection must therefore move within the split.
    expect(shownIdsOf(store.state)).toEqual(tabs(panes))
  })
})

test.each<[string, Parameters<typeof sidebar>[0], StoreAction]>([
  ["a split with a favorite", {}, join("f", "Left")],
  ["a split while a favorite is active", { active: "f" }, join("a", "Left")],
  ["a split without an active tab", { active: "" }, join("a", "Left")],
  ["a split of one tab with itself", {}, join("a", "Left")],
  ["a fifth pane", { panes: "a b c d" }, join("p1", "Left")],
  ["sizes for other panes than there are", { panes: "a b" }, { _tag: "Resize", id: split, sizes: [1] }],
  ["a second row for a tab", {}, { _tag: "Insert", id: tab("a"), zone: "Pinned", index: 0 }],
  ["reopening without a closed tab", {}, { _tag: "Reopen", id: tab("a") }],
  ["a group of tabs that are gone", {}, { _tag: "Group", joining: tabs("x"), members: tabs("a") }],
  ["the rest of a tab that is neither shown nor in a split", {}, close("p1", true)],
])("%s changes nothing", (_, start, action) => {
  const { store, changes } = sidebar(start)
  const before = store.state
  expect(store.dispatch(action)).toBe(false)
  // Compared by identity, not by content. The store tells changes by reference, so a reducer that
  // rebuilt an equal order or tree would make dispatch return true and call the listener.
  expect(store.state).toBe(before)
  expect(changes).toEqual([])
})

test.each([
  ["the next pane of its split", "b", "a b c", "c"],
  ["the last pane that is left", "c", "a b c", "b"],
  ["the next row, across zones", "p4", "", "a"],
  ["the last row that is left", "d", "", "c"],
])("closing or resting the active tab selects %s", (_, active, panes, next) => {
  // Closing and resting must select the same tab, so each case runs both ways on a store of its
  // own.
  for (const keep of [false, true]) {
    const { store, changes } = sidebar({ active, panes })
    store.dispatch(close(active, keep))
    expect(store.state.activeTabId).toBe(next)
    // One dispatch gives one change, though tab and selection change together. The closed flag
    // stays false because the action brings no entry for the list of closed tabs.
    expect(changes).toMatchObject([{ tabs: true, selection: true, closed: false }])
  }
})

test("pins from elsewhere take the place of the home page", () => {
  const { store } = sidebar({ active: "" })
  // The tree is the one already there and nothing is removed, so the selection is all that this
  // can alter. It goes to f, the first row of the order.
  store.dispatch({ _tag: "SyncPins", tree: pinnedTree, removed: new Set() })
  expect(store.state.activeTabId).toBe("f")
})

test("only the newest closed tabs are remembered", () => {
  const { store } = sidebar()
  // Two more than the limit are closed, so the entries numbered 0 and 1 have to drop out.
  for (let at = 0; at < MAX_CLOSED_TABS + 2; at++) {
    const closed = {
      zone: "Today",
      index: 0,
      url: `https://example.com/${at}`,
      title: "",
      favicon: null,
      history: null,
    } as const
    store.dispatch({ _tag: "Insert", id: tab("n"), zone: "Today", index: 0 })
    // Closing n frees its id for the next round; an Insert for a tab that still has a row would
    // change nothing.
    store.dispatch({ _tag: "Close", id: tab("n"), keep: false, closed })
  }
  expect(store.state.closed).toHaveLength(MAX_CLOSED_TABS)
  // The list runs from oldest to newest, so its first entry is the oldest one that was kept.
  expect(store.state.closed[0]?.url).toBe("https://example.com/2")
})
