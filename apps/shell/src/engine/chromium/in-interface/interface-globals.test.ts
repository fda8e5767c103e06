/*
 * Runs the interface globals against a fake port, whose incoming messages the tests send by hand
 * through `arrive`. The tests cover what waits for a late listener, how removers treat newer
 * handlers, and how buttons of one partition share their requests.
 */
import type { Port } from "@ferrune/platform"
import { Channel } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { makeInterfaceGlobals } from "./interface-globals.ts"

/**
 * Tab 7 overrides the text and the icon's time but has no title or color, so those come from the
 * action itself.
 */
const STATES = {
  activeTabId: 7,
  actions: [
    {
      id: "abc",
      title: "Reader",
      text: "",
      color: "#000",
      iconModified: 1,
      tabs: { 7: { text: "3", iconModified: 5 } },
    },
  ],
}

/** A document's port, with its other end in the test's hands. */
const openGlobals = () => {
  // Holds one listener for a channel: another `on` replaces it, and a remover deletes whichever is
  // there.
  const listeners = new Map<string, (payload: never) => void>()
  // Only the question for states gets an answer with content; adding and removing an observer
  // resolve to undefined.
  const invoke = vi.fn(async (_channel: string, payload: unknown): Promise<unknown> => {
    return (payload as { method: string }).method === "browserAction.getState" ? STATES : undefined
  })
  const port: Port = {
    send: () => {},
    invoke,
    on: (channel, listener) => {
      listeners.set(channel, listener)
      return () => listeners.delete(channel)
    },
  }
  return {
    ...makeInterfaceGlobals(port),
    arrive: (channel: string, payload?: unknown) => listeners.get(channel)?.(payload as never),
    // Takes the name behind the dot, so "browserAction.getState" becomes "getState".
    asked: () => invoke.mock.calls.map(([, payload]) => (payload as { method: string }).method.split(".")[1]),
  }
}

// 1 and 2 were kept and reach the first listener before 3. 4 comes when nobody listens and is
// lost, since keeping stopped with the first listener.
test("states that come before the document listens wait for the first listener alone", () => {
  const { vesk, arrive } = openGlobals()
  const [first, second] = [vi.fn(), vi.fn()]
  arrive(Channel.state, 1)
  arrive(Channel.state, 2)
  const remove = vesk.onState(first)
  arrive(Channel.state, 3)
  remove()
  arrive(Channel.state, 4)
  vesk.onState(second)
  expect([first.mock.calls.flat(), second.mock.calls]).toEqual([[1, 2, 3], []])
})

test("visits and the services' answers come to those who listen for them, until they stop", () => {
  const { vesk, arrive } = openGlobals()
  const heard: Array<string> = []
  const hear = (what: string) => (value: unknown) => void heard.push(`${what}: ${value}`)
  const stops = [vesk.onHistory(hear("visits")), vesk.onAgency(hear("agency")), vesk.onWorkspace(hear("workspace"))]
  const tell = () => {
    for (const channel of [Channel.history, Channel.agencyReply, Channel.workspaceReply]) arrive(channel, channel)
  }
  tell()
  for (const stop of stops) stop()
  tell()
  expect(heard).toEqual(["visits: vesk:history", "agency: ferrune:agency-reply", "workspace: ferrune:workspace-reply"])
})

// "second" overwrites "first" while both wait. The first handler uses it up, so registering again
// hands over nothing, and the mock is called once.
test("a pilot that comes too early waits for its handler, and only the last one does", () => {
  const { vesk, arrive } = openGlobals()
  arrive(Channel.pilot, "first")
  arrive(Channel.pilot, "second")
  const opened = vi.fn()
  const removeOld = vesk.onPilot(opened)
  vesk.onPilot(opened)
  removeOld()
  expect(opened.mock.calls).toEqual([["second"]])
})

// The remover clears the handler only if it is still its own.
test("an old pilot handler's remover leaves the newer one", () => {
  const { vesk, arrive } = openGlobals()
  const removeOld = vesk.onPilot(() => {})
  const opened = vi.fn()
  vesk.onPilot(opened)
  removeOld()
  arrive(Channel.pilot, "third")
  expect(opened).toHaveBeenCalledWith("third")
})

// Two registrations and one update happen before the microtask runs, so three refreshes lead to a
// single getState. The space in "vesk-x y" becomes a plus sign in the query, and t=5 is the icon
// time of tab 7.
test("buttons of one partition share an observer, which is asked once for several changes", async () => {
  const { vesk, arrive, asked } = openGlobals()
  const updated = vi.fn()
  const stops = [vesk.observeAction("x y", true, "abc", updated), vesk.observeAction("x y", true, "abc", () => {})]
  arrive("browserAction.update")
  await vi.waitFor(() => expect(updated).toHaveBeenCalledOnce())
  expect(updated).toHaveBeenCalledWith({
    icon: "crx://extension-icon/abc/32/2?partition=vesk-x+y&tabId=7&t=5",
    title: "Reader",
    badge: "3",
    color: "#000",
  })
  // The first stop leaves one listener in place; the second empties the set and sends the one
  // removeObserver.
  for (const stop of stops) stop()
  expect(asked()).toEqual(["addObserver", "getState", "removeObserver"])
})
