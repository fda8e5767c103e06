/*
 * Checks how updates are applied to the last accepted state, and that a state passes through its
 * schema unchanged. The cases start from `last`, at revision 3 with three tabs, and `changes`
 * builds an update that fits it unless a case overrides something. The last test covers the small
 * queries on a state.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { ProfileId, SplitId, TabId } from "../identifiers.ts"
import { ONE_PASSWORD_MOD } from "../mods/mod.ts"
import { someProfile, someState, someTab } from "../testing.ts"
import { hasOverlay, privateOnScreen, splitTabsOf } from "./browser-state.ts"
import { applyBrowserUpdate, BrowserUpdate, type ReceivedState } from "./browser-update.ts"

const last: ReceivedState = { revision: 3, state: someState({ tabs: ["1", "2", "3"].map((id) => someTab(id)) }) }
const ids = (...names: Array<string>) => names.map((name) => TabId.make(name))
/**
 * Revision 4 is the only one that follows `last`. The spread comes last, so a case can break the
 * revision as well as add fields, rows or an order.
 */
const changes = (over: object): BrowserUpdate => ({ _tag: "Changes", revision: 4, fields: {}, tabs: [], ...over })
/**
 * Shows a tab as "id:title", so one list tells both the order and which rows were replaced. A
 * refused update gives undefined.
 */
const tabsAfter = (over: object) =>
  applyBrowserUpdate(last, changes(over))?.state.tabs.map((tab) => `${tab.id}:${tab.title}`)
const row = (id: string) => someTab(id, { title: "new" })

test("changed rows stay in place and the order adds, moves and removes tabs", () => {
  // An update without any change is still accepted and moves the revision on, or the next one
  // wouldn't fit.
  expect(applyBrowserUpdate(last, changes({}))).toEqual({ ...last, revision: 4 })
  expect(tabsAfter({ tabs: [row("2")] })).toEqual(["1:Page 1", "2:new", "3:Page 3"])
  // The order decides which tabs remain: "2" is left out and goes, "4" comes from the changed
  // rows, and "3" and "1" keep their old rows.
  expect(tabsAfter({ tabs: [row("4")], order: ids("3", "4", "1") })).toEqual(["3:Page 3", "4:new", "1:Page 1"])
})

test("changed fields replace their whole value and leave the others", () => {
  const profiles = [someProfile({ name: "Work" })]
  expect(applyBrowserUpdate(last, changes({ fields: { profiles } }))?.state).toEqual({ ...last.state, profiles })
})

// Each case breaks one rule. For the same row twice, the map by id holds one entry for two rows,
// which gives it away. For a tab twice in the order, the first use takes it from the candidates,
// so the second finds nothing.
test.each([
  ["a skipped revision", { revision: 5 }],
  ["a repeated revision", { revision: 3 }],
  ["an unknown row without an order", { tabs: [row("4")] }],
  ["the same row twice", { tabs: [row("2"), row("2")] }],
  ["an unknown tab in the order", { order: ids("1", "2", "4") }],
  ["a tab twice in the order", { order: ids("1", "1") }],
  ["a changed row that the order leaves out", { tabs: [row("2")], order: ids("1", "3") }],
])("an update with %s is refused", (_, over) => {
  expect(applyBrowserUpdate(last, changes(over))).toBeUndefined()
})

test("a snapshot is taken whatever came before, and nothing else without a last state", () => {
  const state = someState()
  const snapshot: BrowserUpdate = { _tag: "Snapshot", revision: 1, state }
  // Revision 1 is lower than the 3 before it: a snapshot starts the count anew instead of
  // continuing it.
  expect(applyBrowserUpdate(last, snapshot)).toEqual({ revision: 1, state })
  expect(applyBrowserUpdate(undefined, snapshot)).toEqual({ revision: 1, state })
  // The revision could pass for a first one, but changes need a state to be applied to.
  expect(applyBrowserUpdate(undefined, changes({ revision: 1 }))).toBeUndefined()
})

test("the state survives its channel, keeping null apart from absent", () => {
  const state = someState({
    tabs: [someTab("1", { problem: { _tag: "LoadFailed", code: -105, description: "ERR_NAME_NOT_RESOLVED" } })],
    mods: [{ manifest: ONE_PASSWORD_MOD, enabled: true, rows: [], status: "Ready" }],
    overlay: { _tag: "Palette", mode: "NewTab" },
    engineTrial: { current: "WebKit", sameWindow: true, origin: null, siteEngine: null },
  })
  const update: BrowserUpdate = { _tag: "Snapshot", revision: 1, state }
  // Cloning the encoded value fails if it holds something that structured cloning can't carry,
  // such as a function.
  const wire = structuredClone(Schema.encodeSync(BrowserUpdate)(update))
  // The strict comparison matters: `toEqual` would take a key set to undefined for a missing one.
  expect(Schema.decodeUnknownSync(BrowserUpdate)(wire)).toStrictEqual(update)
  const decoded = Schema.decodeUnknownExit(BrowserUpdate)
  // A changed field may be left out but not be undefined. Clearing the toast takes an explicit
  // null.
  expect(decoded(changes({ fields: { toast: undefined } }))._tag).toBe("Failure")
  expect(decoded({ ...update, state: { ...state, toast: undefined } })._tag).toBe("Failure")
})

test("the queries answer for states without the thing that they look for", () => {
  const split = { id: SplitId.make("s"), tabs: ids("1", "2"), sizes: [0.5, 0.5] }
  const state = someState({ splits: [split], overlay: { _tag: "Peek" }, profiles: [someProfile({ private: true })] })
  expect([hasOverlay(state, "Peek"), hasOverlay(state, "Find"), hasOverlay(undefined, "Peek")]).toEqual([
    true,
    false,
    false,
  ])
  expect([splitTabsOf(state, someTab("2")), splitTabsOf(state, someTab("3"))]).toEqual([split.tabs, []])
  expect(privateOnScreen(state)).toBe(true)
  // No profile has this id, so the private one in the list isn't on screen.
  expect(privateOnScreen({ ...state, activeProfileId: ProfileId.make("gone") })).toBe(false)
})
