/*
 * Drives the shell bridge through a fake page bridge and checks what passes in both directions.
 * The fake keeps the listeners it is given, so a test can push updates and histories in. Calls to
 * the fake and tellings of followers go into one log, which makes their order part of the
 * expectation.
 */
import { type BrowserState, type BrowserUpdate, TabId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState, someTab } from "../../../../packages/protocol/src/testing.ts"
import { makeShellBridge } from "./shell-bridge.ts"
import type { Vesk } from "./vesk.ts"

const connect = () => {
  const log: Array<unknown> = []
  let update: (payload: unknown) => void = () => {}
  let history: (payload: unknown) => void = () => {}
  const vesk: Vesk = {
    onState: (listener) => {
      update = listener
      log.push("listen")
      return () => log.push("stop")
    },
    onHistory: (listener) => {
      history = listener
      return () => {}
    },
    onPilot: () => () => {},
    ready: () => log.push("ready"),
    send: (command) => log.push(command),
    sync: () => {},
    workspace: () => {},
    onWorkspace: () => () => {},
    agency: () => {},
    onAgency: () => () => {},
    observeAction: () => () => {},
  }
  const bridge = makeShellBridge(vesk)
  const follow = (name: string) =>
    bridge.followStates(({ tabs }) => log.push(`${name}: ${tabs.map(({ title }) => title)}`))
  return {
    bridge,
    log,
    follow,
    // Looks up the listener at the time of the call. Returning update itself would hand out the
    // empty function from before anyone listened.
    update: (payload: unknown) => update(payload),
    history: (payload: unknown) => history(payload),
  }
}

/**
 * Snapshots here have revision 1, so changes with revision 2 follow on directly.
 */
const snapshot = (state: BrowserState): BrowserUpdate => ({ _tag: "Snapshot", revision: 1, state })
const renamed = (revision: number, title: string): BrowserUpdate => ({
  _tag: "Changes",
  revision,
  fields: {},
  tabs: [someTab("a", { title })],
})
const first = snapshot(someState({ tabs: [someTab("a", { title: "First" })] }))

test("the first drawing waits for a state, which its component then has without asking again", async () => {
  const { bridge, log, follow, update } = connect()
  const waited = bridge.firstState().then(() => log.push("draw"))
  // Without a page bridge there is no state to wait for, so this settles while the first bridge is
  // still waiting.
  await makeShellBridge().firstState()
  log.push("outside a view")
  update(first)
  await waited
  follow("one")
  expect(log).toEqual(["listen", "ready", "outside a view", "draw", "one: First"])
})

test("refused updates ask for a fresh start once, until one is accepted again", () => {
  const { log, follow, update } = connect()
  follow("one")
  // Changes without a snapshot before them are refused and bring the second ready; the nonsense
  // after them adds none. Later the repeated revision 2 is refused and drops the held state, so
  // revision 3 is refused as well, under the same question.
  update(renamed(2, "too early"))
  update({ _tag: "Nonsense" })
  update(first)
  update(renamed(2, "Second"))
  update(renamed(2, "again"))
  update(renamed(3, "after a refusal"))
  update(first)
  expect(log).toEqual(["listen", "ready", "ready", "one: First", "one: Second", "ready", "one: First"])
})

test("followers share one listener, a late one gets the state at once, and the last to leave ends it all", () => {
  const { log, follow, update } = connect()
  const leaveOne = follow("one")
  update(first)
  const leaveTwo = follow("two")
  leaveOne()
  update(renamed(2, "Second"))
  leaveTwo()
  // The last follower's leaving also forgot the state, so this one starts a new listening and is
  // told nothing yet.
  follow("three")
  expect(log).toEqual(["listen", "ready", "one: First", "two: First", "two: Second", "stop", "listen", "ready"])
})

test("an unchanged tab keeps its identity, which is what its row is drawn by", () => {
  const { bridge, update } = connect()
  const seen: Array<BrowserState> = []
  bridge.followStates((state) => seen.push(state))
  update(snapshot(someState({ tabs: [someTab("a"), someTab("b")] })))
  update(renamed(2, "New title"))
  // Rows can skip drawing by comparing identities, so the changed tab must be a new object and the
  // other the same one.
  expect(seen[1]?.tabs[0]).not.toBe(seen[0]?.tabs[0])
  expect(seen[1]?.tabs[1]).toBe(seen[0]?.tabs[1])
})

test("commands leave as plain records, and only readable histories arrive", () => {
  const { bridge, log, history } = connect()
  bridge.sendNow({ _tag: "SelectTab", id: TabId.make("a") })
  bridge.followHistories((entries) => log.push(entries.length))
  history([{ url: "https://example.com/", title: "", favicon: null, lastVisit: 1 }])
  // This entry lacks fields that a history needs, so the follower isn't called and the log gets no
  // second number.
  history([{ url: "https://example.com/" }])
  expect(log).toEqual([{ _tag: "SelectTab", id: "a" }, 1])
})

test("without a bridge nothing is sent and nothing fails", () => {
  const bridge = makeShellBridge(undefined)
  // The follower must never be called, and the function that ends the following must exist and be
  // callable.
  bridge.followStates(() => expect.unreachable())()
  bridge.sendNow({ _tag: "CloseOverlay" })
})
