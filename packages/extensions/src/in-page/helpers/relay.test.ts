/*
 * Floods the relay with calls of one extension under fake timers, and checks which get through
 * first and whether they still count as the user's. The globals that the relay works with are
 * stubs, and `passed` collects what it hands on.
 */
import { afterEach, expect, test, vi } from "vitest"

type Listener = (message: unknown, sender: { readonly id: string }, respond: (answer: unknown) => void) => boolean
type Told = readonly [isByUser: boolean, call: readonly [id: number, sender: object, name: string]]

afterEach(() => vi.useRealTimers())

test("what the user asked for passes an extension's other calls, and what had to wait isn't the user's any more", async () => {
  vi.useFakeTimers()
  const passed: Array<readonly [name: string, isByUser: boolean]> = []
  const addListener = vi.fn<(listener: Listener) => void>()
  let isClicked = false
  vi.stubGlobal("origin", "chrome-extension://helper")
  vi.stubGlobal("chrome", { runtime: { onMessageExternal: { addListener } } })
  vi.stubGlobal("ferruneExtensions", (text: string) => {
    for (const [isByUser, [, , name]] of JSON.parse(text) as ReadonlyArray<Told>) passed.push([name, isByUser])
  })
  // The relay takes a throw here for a call without a click, and asks once as each message
  // arrives.
  vi.stubGlobal("postMessage", () => {
    if (!isClicked) throw new Error("There is no click to hand on")
  })
  // Only now, since the relay reads `chrome` and `ferruneExtensions` as it loads.
  await import("./relay.ts")
  const call = (name: string, isByUser: boolean, times = 1) => {
    isClicked = isByUser
    for (let count = 0; count < times; count++) addListener.mock.lastCall?.[0]([name, []], { id: "flooding" }, () => {})
  }

  // About 1,250 of these pass in the first 500 ms, so the next call in that line waits far longer
  // than its 200 ms.
  call("tabs.query", false, 3_000)
  call("runtime.sendMessage", true)
  await vi.advanceTimersByTimeAsync(500)
  call("permissions.request", true)
  await vi.advanceTimersByTimeAsync(0)
  expect(passed.at(-1)).toEqual(["permissions.request", true])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(passed.at(-1)).toEqual(["runtime.sendMessage", false])

  // Calls of the user's own kind can keep their line long as well.
  call("sidePanel.open", true, 3_000)
  // Some 3,000 calls are ahead, of which 1,000 are saved up and the rest pass at 500 a second:
  // about four seconds.
  call("permissions.request", true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(passed.at(-1)).toEqual(["permissions.request", false])
})
