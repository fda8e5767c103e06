/*
 * Runs random sequences of actions against a store and checks after each one that its state still
 * holds together. The generators give unknown tabs, odd indexes, broken sizes and overlapping
 * splits on purpose, so refusing and repairing are tested as much as plain use. Beside the store,
 * the test keeps a small model: which tabs exist, which folders, and whether the last change
 * settled the state. Some rules hold after every action, others only while the model says that the
 * state is settled.
 */
import {
  FolderId,
  foldersOf,
  MAX_SPLIT_TABS,
  type PinnedTree,
  RANK,
  SplitId,
  TabId,
  TabZone,
  tabsOf,
  treeOfSaved,
} from "@ferrune/protocol"
import fc from "fast-check"
import { expect, test } from "vitest"
import type { StoreAction } from "./action.ts"
import { MAX_CLOSED_TABS } from "./closed-tabs.ts"
import { siblingsInTree } from "./settle.ts"
import { type BrowserStoreState, pinCount } from "./state.ts"
import { makeBrowserStore, type StoreChange } from "./store.ts"

/**
 * The test opens only the first seven at the start, so actions also meet tabs that don't exist.
 */
const ids = ["1", "2", "3", "4", "5", "6", "7", "8", "9"].map((text) => TabId.make(text))
const id = fc.constantFrom(...ids)
const folder = fc.constantFrom("f1", "f2", "f3").map((name) => FolderId.make(name))
const split = fc.constantFrom("s1", "s2", "s3").map((name) => SplitId.make(name))
const zone = fc.constantFrom(...TabZone.literals)
/**
 * A negative index, one past the end, infinity and NaN all have to leave each tab in the list
 * once.
 */
const index = fc.constantFrom(-1, 0, 1, 2, 5, Number.POSITIVE_INFINITY, Number.NaN)
/**
 * The length often differs from the number of tabs in the split, and zero and NaN can't be shares
 * of a width.
 */
const sizes = fc.array(fc.constantFrom(0.2, 0.5, 1, 3, 0, Number.NaN), { maxLength: 4 })

/** Any shape, with tabs that are not pinned, or stand in it twice. */
const tree: fc.Arbitrary<PinnedTree> = fc
  .array(
    fc.oneof(
      fc.record({ kind: fc.constant("Folder" as const), id: folder, name: fc.string(), collapsed: fc.boolean() }),
      fc.record({ kind: fc.constant("Tab" as const), id, zone: fc.constant("Pinned" as const) }),
    ),
    { maxLength: 14 },
  )
  .chain((entries) =>
    fc.tuple(...entries.map((entry) => fc.option(folder).map((f) => ({ ...entry, folder: f ?? undefined })))),
  )
  .map((entries) => treeOfSaved(entries as Parameters<typeof treeOfSaved>[0]))

const closed = fc.record({
  zone,
  index: fc.nat(4),
  url: fc.webUrl(),
  title: fc.string(),
  favicon: fc.constant(null),
  history: fc.constant(null),
})
/**
 * Split ids are unique here, but one tab may stand in several splits and a split may have fewer
 * than two tabs. Restore has to sort that out.
 */
const splits = fc.uniqueArray(fc.record({ id: split, tabs: fc.uniqueArray(id, { maxLength: 4 }), sizes }), {
  selector: (entry) => entry.id,
})

/**
 * Entries without a weight count as 1. The heavier ones build splits and move them about, which
 * the rules for splits need in order to be tested at all.
 */
const action: fc.Arbitrary<StoreAction> = fc.oneof(
  { weight: 2, arbitrary: fc.record({ _tag: fc.constant("Insert"), id, zone, index }) },
  {
    weight: 5,
    arbitrary: fc.record({ _tag: fc.constant("Split"), id, side: fc.constantFrom("Left", "Right"), splitId: split }),
  },
  { weight: 4, arbitrary: fc.record({ _tag: fc.constant("Select"), id }) },
  { weight: 3, arbitrary: fc.record({ _tag: fc.constant("Move"), id, zone, index }) },
  fc.record({ _tag: fc.constant("InsertAll"), rows: fc.array(fc.record({ id, zone }), { maxLength: 4 }), tree }),
  fc.record({ _tag: fc.constant("Home") }),
  fc.record({
    _tag: fc.constant("SetPinned"),
    tree,
    pin: fc.option(fc.array(id, { maxLength: 3 }), { nil: undefined }),
  }),
  fc.record({
    _tag: fc.constant("SyncPins"),
    tree,
    removed: fc.array(id, { maxLength: 4 }).map((ids) => new Set(ids)),
  }),
  fc.record({ _tag: fc.constant("Separate"), id: split }),
  fc.record({ _tag: fc.constant("Resize"), id: split, sizes }),
  fc.record({
    _tag: fc.constant("Group"),
    joining: fc.array(id, { maxLength: 3 }),
    members: fc.array(id, { maxLength: 3 }),
  }),
  fc.record({ _tag: fc.constant("Close"), id, keep: fc.boolean(), closed: fc.option(closed, { nil: undefined }) }),
  fc.record({ _tag: fc.constant("Reopen"), id }),
  fc.record({ _tag: fc.constant("ForgetClosed") }),
  fc.record({
    _tag: fc.constant("Restore"),
    state: fc.record(
      { pinnedTree: tree, splits, closed: fc.array(closed, { maxLength: 3 }), activeTabId: fc.option(id) },
      { requiredKeys: [] },
    ),
  }),
) as fc.Arbitrary<StoreAction>

/**
 * Modules run in strict mode, so a reducer that writes to a frozen state or action throws instead
 * of changing it unnoticed. The entries of a Set aren't protected by this.
 */
const frozen = <T>(value: T): T => {
  if (typeof value === "object" && value !== null && !Object.isFrozen(value)) {
    // Freezing before going deeper makes the check above end the recursion on a value that is met
    // again.
    Object.freeze(value)
    Object.values(value).forEach(frozen)
  }
  return value
}

/** What agrees again only after the next action that settles order, tree and splits. */
const expectSettled = (state: BrowserStoreState) => {
  // The pinned rows have to come in the same order as the tabs of the tree.
  const rowIds = state.order.map((row) => row.id)
  expect(tabsOf(state.pinnedTree)).toEqual(state.order.filter((row) => row.zone === "Pinned").map((row) => row.id))
  for (const { tabs } of state.splits) {
    // Takes as many rows as the split has tabs, from its first tab on. They match only if the tabs
    // stand side by side in the order of their panes.
    const rows = state.order.slice(rowIds.indexOf(tabs[0]!)).slice(0, tabs.length)
    expect(rows.map((row) => row.id)).toEqual(tabs)
    expect(["Pinned", "Today"]).toContain(rows[0]?.zone)
    expect(new Set(rows.map((row) => row.zone)).size).toBe(1)
    if (rows[0]?.zone === "Pinned") expect(siblingsInTree(state, tabs)).toBe(true)
  }
}

const expectSound = (state: BrowserStoreState) => {
  const rowIds = state.order.map((row) => row.id)
  // The zones have to follow each other as blocks, in the order of their ranks.
  const ranks = state.order.map((row) => RANK[row.zone])
  expect(ranks).toEqual(ranks.toSorted())
  expect(state.activeTabId === null || rowIds.includes(state.activeTabId)).toBe(true)
  expect(state.closed.length).toBeLessThanOrEqual(MAX_CLOSED_TABS)

  // A tab that stood in two splits would make the set smaller than the list.
  const panes = state.splits.flatMap((entry) => entry.tabs)
  expect(new Set(panes).size).toBe(panes.length)
  for (const { tabs, sizes } of state.splits) {
    expect(tabs.length).toBeGreaterThanOrEqual(2)
    expect(tabs.length).toBeLessThanOrEqual(MAX_SPLIT_TABS)
    expect(tabs.every((tab) => rowIds.includes(tab))).toBe(true)
    expect(sizes).toHaveLength(tabs.length)
    expect(sizes.every((size) => size > 0)).toBe(true)
    // Compared loosely, since shares such as three thirds needn't add up to exactly 1.
    expect(sizes.reduce((sum, size) => sum + size)).toBeCloseTo(1)
  }
}

/**
 * These don't settle anything, so the state stays as settled or unsettled as it was.
 */
const PLAIN: ReadonlyArray<StoreAction["_tag"]> = ["Home", "Select", "Separate", "Resize", "ForgetClosed"]

/**
 * Asked only about accepted actions. An insert outside the pinned tabs isn't settled afterwards:
 * with a split of 1 and 2 in Today, a new tab at index 1 comes to stand between them. A close that
 * keeps the row doesn't settle either.
 */
const settledAfter = (wasSettled: boolean, next: StoreAction): boolean => {
  if (next._tag === "Insert") return next.zone === "Pinned"
  if (next._tag === "Close") return !next.keep
  return wasSettled || !PLAIN.includes(next._tag)
}

/**
 * Predicts the tabs without asking the store. Inserting a known tab or closing an unknown one
 * leaves the set as it is, so the prediction also holds for refused actions.
 */
const tabsAfter = (tabs: ReadonlySet<TabId>, next: StoreAction): ReadonlySet<TabId> => {
  if (next._tag === "Insert") return tabs.union(new Set([next.id]))
  if (next._tag === "InsertAll") return tabs.union(new Set(next.rows.map((row) => row.id)))
  return next._tag === "Close" && !next.keep ? tabs.difference(new Set([next.id])) : tabs
}

const foldersAfter = (before: BrowserStoreState, next: StoreAction): ReadonlyArray<FolderId> => {
  // An action that brings a tree replaces the folders with those of its tree; after all others
  // they have to be the same as before, in the same order, even when empty.
  const given = next._tag === "Restore" ? next.state.pinnedTree : "tree" in next ? next.tree : undefined
  return foldersOf(given ?? before.pinnedTree).map((entry) => entry.id)
}

test("any sequence of actions keeps every tab once, and order, folders, splits and active tab in agreement", () => {
  fc.assert(
    fc.property(fc.array(action, { minLength: 1, maxLength: 40, size: "max" }), (actions) => {
      const changes: Array<StoreChange> = []
      const store = makeBrowserStore((change) => changes.push(change))
      const first = ids.slice(0, 7)
      first.forEach((tab, at) =>
        store.dispatch({ _tag: "Insert", id: tab, zone: TabZone.literals[at % 3]!, index: at }),
      )
      let tabs: ReadonlySet<TabId> = new Set(first)
      // There are no splits yet, and each insert of a pinned tab settles the tree.
      let isSettled = true
      for (const next of actions) {
        // Kept as the very object, so that a refused action can be told by identity below.
        const before = frozen(store.state)
        const heard = changes.length
        const changed = store.dispatch(frozen(next))
        tabs = tabsAfter(tabs, next)

        // A refused action changes nothing, so the earlier answer still holds.
        if (changed) isSettled = settledAfter(isSettled, next)
        expectSound(store.state)
        if (isSettled) expectSettled(store.state)
        expect(store.state.order.map((row) => row.id).toSorted()).toEqual([...tabs].toSorted())
        expect(foldersOf(store.state.pinnedTree).map((entry) => entry.id)).toEqual(foldersAfter(before, next))
        // An accepted action is reported exactly once, a refused one not at all.
        expect(changes.length).toBe(heard + (changed ? 1 : 0))
        if (!changed) expect(store.state).toBe(before)
        else {
          // The state before goes along only when the number of pins drops, and not for a restore,
          // which brings a state of its own.
          const loses = next._tag !== "Restore" && pinCount(store.state) < pinCount(before)
          // The revision has to equal the number of changes heard so far, including those from the
          // first inserts.
          expect(changes.at(-1)).toMatchObject({ revision: changes.length })
          expect(changes.at(-1)?.pinsBefore).toBe(loses ? before : undefined)
        }
      }
    }),
    { numRuns: 300 },
  )
})
