/*
 * Checks what becomes of keys typed while the keyboard of a window changes hands: for a program's
 * click, a shortcut or another page. A fake host records what its session is sent, while the real
 * Keyboard, its waiting keys and its probes run against it. Some tests hold one answer back with a
 * promise of their own and let the key or shortcut come in that gap. Each test makes a new host,
 * and keyboardOf keeps one Keyboard per host, so no waiting keys are shared.
 */
import { expect, test, vi } from "vitest"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { KeyboardOwner } from "../shared/host-events.ts"
import type { TypedKey } from "../shared/keyboard/kept-keys.ts"
import { MARK, PROBES, TO_INTERFACE, TO_PAGE } from "../shared/keyboard/signs.ts"
import { keyboardOf } from "./keyboard.ts"
import { hearProbe } from "./keyboard-place.ts"
import { pressMouse } from "./program-input.ts"
import type { Shortcuts } from "./shortcuts.ts"

/** A window whose keyboard is nowhere in particular, and what is sent to the document that has it. */
const makeWindow = (calls: Record<string, () => unknown> = {}) => {
  const sent: Array<string> = []
  const send = async (_: string, { type, key }: { type: string; key: string }) => {
    // Besides key-downs this keeps events whose key sorts at or after the TO_INTERFACE character,
    // so a test can see the sign that goes ahead of a key.
    if (type === "keyDown" || key >= String.fromCodePoint(TO_INTERFACE)) sent.push(key)
  }
  // A name without an entry gives undefined, which the keyboard takes for a no. A test that
  // reaches typing.release has to supply it, or it is asked again without end.
  const call = async (name: string) => calls[name]?.()
  const events = new Emitter<{ "keyboard.typed": TypedKey; "keyboard.given": KeyboardOwner }>()
  // The emitter itself becomes the host, so emitted events reach the listeners that Keyboard's
  // constructor adds.
  const host = Object.assign(events, { session: { send }, call, tell: () => {} }) as unknown as HostDocument
  return { host, events, sent, keyboard: keyboardOf(host) }
}

const pageIn = (host: HostDocument, ask: () => Promise<unknown>): NativePage => {
  // With no frames in `all`, no document is asked to lend or take back. The name counts: hasLeft
  // compares it with the frame in keyboard.given.
  const frame = { host, name: "page", tree: { all: [], ask } }
  return { frame, opened: async () => frame, gaps: { ended: undefined }, url: "" } as unknown as NativePage
}

/** The user typed it while a program had the keyboard. */
const stray = {
  key: "a",
  code: "KeyA",
  keyCode: MARK,
  time: Date.now(),
  age: 0,
  isStray: true,
  isUp: false,
} as TypedKey

test("what the user types just as a program gets the keyboard isn't lost", async () => {
  const { host, events, sent } = makeWindow({
    "pages.keepKeyboard": () => {
      // This comes before lend() is called, so the key waits. When the loan ends, take() gets it
      // again, finds it late and sends it on at once.
      events.emit("keyboard.typed", stray)
      return true
    },
  })
  await pressMouse(
    pageIn(host, async () => true),
    async () => {},
  )
  await vi.waitFor(() => expect(sent).toEqual(["a"]))
})

test("a page that asks for its own keys meanwhile gets none that were typed elsewhere", async () => {
  const { host, sent, keyboard } = makeWindow({ "typing.cutAt": () => 0 })
  const hasAll = Promise.withResolvers<boolean>()
  const ask = vi.fn(async () => true).mockReturnValueOnce(hasAll.promise)
  keyboard.giveToPage(pageIn(host, ask), {} as PageFrame, 1)
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())

  // The loan stays open: the page's give() finds it as its decision, takes no keys and waits,
  // which leaves the key for the interface.
  keyboard.lend()
  keyboard.take(stray)
  hasAll.resolve(false)
  await new Promise(setImmediate)
  await keyboard.give("Interface", async (isLast) => isLast)
  expect(sent).toEqual([String.fromCodePoint(TO_INTERFACE), "a"])
})

test("a page gets what was typed once none of its documents hands the keyboard on any more", async () => {
  const { host, keyboard } = makeWindow({ "typing.cutAt": () => 0 })
  const frame = {} as PageFrame
  const page = pageIn(host, vi.fn(async () => true).mockResolvedValueOnce(false))
  const steps: Array<string> = []
  vi.spyOn(host.session, "send").mockImplementation(async (_, event) => {
    const { type, key = "" } = event as { type: string; key?: string }
    if (type === "keyDown") steps.push(key)
    if (key < String.fromCodePoint(PROBES) || key >= String.fromCodePoint(TO_PAGE)) return
    // find() registers its listener only after sendProbe returns; an earlier answer would be lost.
    await null
    // push returns the new length: 1 and 2 count as passing, 3 doesn't, so the key follows the
    // third probe.
    const isPassing = steps.push("asked") < 3
    hearProbe({ key, since: 0, isComposing: false, isPassing }, { page, frame })
  })
  keyboard.take({ ...stray, isStray: false }, page)
  keyboard.giveToPage(page, frame, 1)
  await vi.waitFor(() => expect(steps).toEqual(["asked", "asked", "asked", "a"]))
})

test("what is typed after a shortcut that a page uses itself isn't lost as the field of the last one closes", async () => {
  const closes = Promise.withResolvers<boolean>()
  const release = vi.fn<() => unknown>(() => true).mockReturnValueOnce(closes.promise)
  const calls = { "typing.open": () => "Field", "typing.release": release, "typing.cutAt": () => 0 }
  const { host, sent, keyboard } = makeWindow(calls)
  const page = pageIn(host, vi.fn(async () => true).mockResolvedValueOnce(false))
  const time = Date.now()
  const shortcuts = { run: () => true } as unknown as Shortcuts
  keyboard.run(shortcuts, { ...stray, key: "l", control: true, time: time - 50 }, false)
  await vi.waitFor(() => expect(release).toHaveBeenCalled())

  // This is 50 ms after the first shortcut, so expect() raises the turn. The old #giveToField then
  // skips its final drop, which would take the key typed next.
  keyboard.expect(time)
  keyboard.take({ ...stray, isStray: false, time: time + 1 }, page)
  closes.resolve(true)
  await new Promise(setImmediate)
  keyboard.leaveToPage()
  keyboard.giveToPage(page, {} as PageFrame, 1)
  await vi.waitFor(() => expect(sent).toContain("a"))
})

test("what is typed after a shortcut is no rest of the word before, though that is told of later", async () => {
  const cut = Promise.withResolvers<number>()
  const cutAt = vi.fn<() => unknown>(() => 0).mockReturnValueOnce(cut.promise)
  const { host, events, sent, keyboard } = makeWindow({ "typing.cutAt": cutAt, "typing.release": () => true })
  const page = pageIn(host, vi.fn(async () => true).mockResolvedValueOnce(false))
  keyboard.giveToPage(page, {} as PageFrame, 1)
  await vi.waitFor(() => expect(cutAt).toHaveBeenCalled())

  const time = Date.now()
  const run = () => {
    // #givenByShortcut listens only until the next setImmediate, so this has to come while the
    // shortcut runs.
    events.emit("keyboard.given", { frame: "page" })
    return true
  }
  keyboard.run({ run } as unknown as Shortcuts, { ...stray, key: "t", control: true, time }, false)
  keyboard.take({ ...stray, isStray: false, time: time + 1 }, page)
  // The cut lies 50 ms before the shortcut, the key 1 ms after it. run() has already ended the
  // word in between.
  cut.resolve(time - 50)
  await vi.waitFor(() => expect(sent).toContain("a"))
})

test.each([
  ["Escape", []],
  ["BrowserForward", ["a", "b"]],
])("what is typed in a page after %s is for the next page only if that key may have brought it", async (key, heard) => {
  const { host, events, sent, keyboard } = makeWindow({ "typing.cutAt": () => 0 })
  const ask = vi.fn(async () => true).mockResolvedValueOnce(false)
  const [before, next] = [pageIn(host, ask), pageIn(host, ask)]
  // Only Date is faked, as the waits need real timers.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - 100 })
  keyboard.holder.cameTo(before)
  vi.advanceTimersByTime(10)
  keyboard.run({ run: () => true } as unknown as Shortcuts, { ...stray, key }, true)
  keyboard.take({ ...stray, isStray: false, time: Date.now() }, before)
  // The interface hears some of it.
  keyboard.take({ ...stray, isStray: false, key: "b", time: Date.now() })
  vi.advanceTimersByTime(10)
  // Counted from cameTo at 0 ms, both keys have 10 and this has 20, so their time alone doesn't
  // make them the next page's. BrowserForward set ranAt to 10, which is after 0, and isFor accepts
  // them; Escape leaves ranAt unset, and they are dropped.
  events.emit("keyboard.given", { frame: "page" })
  vi.useRealTimers()
  keyboard.giveToPage(next, {} as PageFrame, 1)
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2))
  expect(sent).toEqual(heard)
})
