/*
 * Checks what interface documents are sent, using fake pages that record each message. `setup`
 * sends a first state and returns `push`, which sends the next one, takes the message off the page
 * and applies it to a received copy as a document would. A pushed update is thus checked both for
 * its shape and for leading to the right state. Tests with several pages or damaged values call
 * `updates.send` themselves and read the recorded messages.
 */
import { applyBrowserUpdate, type BrowserState, type BrowserUpdate, type ReceivedState } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { someState, someTab } from "../../../../../packages/protocol/src/testing.ts"
import { FakePage } from "../tabs/fake-page.ts"
import { makeUiUpdates } from "./ui-updates.ts"

const tabs = ["1", "2", "3"].map((id) => someTab(id))
const [one, two, three] = tabs as [BrowserState["tabs"][0], BrowserState["tabs"][0], BrowserState["tabs"][0]]

const setup = (state: BrowserState) => {
  const page = new FakePage()
  const damaged = vi.fn()
  const updates = makeUiUpdates(damaged)
  let received: ReceivedState | undefined
  const push = (next: BrowserState): BrowserUpdate | undefined => {
    updates.send([page], next)
    // Taking the message off the page keeps the record empty between pushes, so undefined means
    // that this push sent nothing.
    const [channel, update] = page.sent.pop() ?? []
    if (update === undefined) return undefined
    expect(channel).toBe("vesk:state")
    received = applyBrowserUpdate(received, update as BrowserUpdate)
    expect(received?.state).toEqual(next)
    return update as BrowserUpdate
  }
  expect(push(state)).toEqual({ _tag: "Snapshot", revision: 1, state })
  return { page, updates, push, damaged }
}

test("a document is told the fields and rows that changed, and the order only when it did", () => {
  const state = someState({ tabs })
  const { push } = setup(state)
  const renamed = { ...two, title: "Renamed" }

  // The second row is a new object with equal contents. Rows are compared by value, so nothing is
  // sent.
  expect(push({ ...state, tabs: [one, { ...two }, three] })).toBeUndefined()
  expect(push({ ...state, closedTabs: 2, tabs: [one, renamed, three] })).toEqual({
    _tag: "Changes",
    revision: 2,
    fields: { closedTabs: 2 },
    tabs: [renamed],
  })
  // Only places change here, so no row is sent again, just the ids in their new order.
  expect(push({ ...state, closedTabs: 2, tabs: [three, one, renamed] })).toEqual({
    _tag: "Changes",
    revision: 3,
    fields: {},
    tabs: [],
    order: ["3", "1", "2"],
  })
  // A removed row is told through the order alone: the document drops "2" because its id is no
  // longer listed.
  expect(push({ ...state, closedTabs: 2, tabs: [three, one] })).toMatchObject({ tabs: [], order: ["3", "1"] })
})

test("a field that disappears takes a whole new snapshot", () => {
  const state = someState({ sync: { connected: false, busy: false, lastSync: null, problem: null } })
  const { push } = setup(state)
  const { sync: _, ...withoutSync } = state
  expect(push(withoutSync)).toEqual({ _tag: "Snapshot", revision: 2, state: withoutSync })
})

test("documents in step share one update; a new one, or one that asks anew, starts over", () => {
  const state = someState()
  const { page, updates } = setup(state)
  const [follower, late] = [new FakePage(), new FakePage()]
  // The follower gets its snapshot in a send of its own, so it has a record apart from the page's,
  // though both are at revision 1.
  updates.send([follower], state)
  // One call serves three records: the page and the follower each move to revision 2 with equal
  // changes, while the late page has no record and starts at revision 1.
  updates.send([page, late, follower], { ...state, closedTabs: 1 })
  expect(late.sent).toEqual([["vesk:state", { _tag: "Snapshot", revision: 1, state: { ...state, closedTabs: 1 } }]])
  expect(page.sent.at(-1)).toEqual(["vesk:state", expect.objectContaining({ _tag: "Changes", revision: 2 })])
  expect(follower.sent.at(-1)).toEqual(page.sent.at(-1))

  updates.reset(page)
  // The state is the same as before, so the follower is sent nothing and stays at two messages.
  // The reset page gets a snapshot, numbered from 1 again.
  updates.send([page, follower], { ...state, closedTabs: 1 })
  expect(page.sent.at(-1)).toEqual(["vesk:state", expect.objectContaining({ _tag: "Snapshot", revision: 1 })])
  expect(follower.sent).toHaveLength(2)
})

test("what no document could read keeps nothing else back", () => {
  const state = someState({ tabs })
  const { page, updates, damaged } = setup(state)
  const group = { id: "g", name: "Work", color: "Red", collapsed: false, tabs: [] }
  // The number as a name makes the first group unreadable. Encoding throws, the list keeps its
  // sound entry, and `sidebarWidth` falls back to its earlier value, which is no change and so
  // isn't sent.
  const groups = [{ ...group, name: 2026 }, group] as unknown as BrowserState["groups"]
  const next = { ...state, groups, sidebarWidth: "wide" as never, closedTabs: 1 }
  updates.send([page], next)
  const told = { revision: 2, fields: { groups: [group], closedTabs: 1 }, tabs: [] }
  expect(page.sent).toEqual([["vesk:state", { _tag: "Changes", ...told }]])
  expect(damaged).toHaveBeenCalledOnce()

  // The damage is still there, but the record holds the mended state, so the kept group counts as
  // known.
  updates.send([page], { ...next, closedTabs: 2 })
  expect(page.sent.at(-1)).toMatchObject(["vesk:state", { revision: 3, fields: { closedTabs: 2 } }])
  const late = new FakePage()
  // The width is sound here because a new document has no earlier value to fall back on: null
  // would take its place.
  updates.send([late], { ...next, sidebarWidth: 260 })
  expect(late.sent).toMatchObject([["vesk:state", { _tag: "Snapshot", state: { groups: [group] } }]])
})
