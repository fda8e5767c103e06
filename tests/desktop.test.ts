/*
 * Drives questions, menus and text editing in a headless Chromium window through real key, mouse
 * and touch events. What is on screen is read from the accessibility tree, and the answers come
 * from the promises that questions and menus return. The tests share one window with one text
 * field, so text and focus carry over from one to the next.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import {
  askInWindow,
  type BoxContent,
  type Chromium,
  editText,
  type HostDocument,
  type NativeWindow,
  openMenu,
  startChromium,
  Windows,
  writeText,
} from "@ferrune/platform"
import { expect, test, vi } from "vitest"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

const DEAF_MS = 600
const KEYS: Record<string, number> = { Enter: 13, Escape: 27, Tab: 9, ArrowDown: 40, ArrowRight: 39, ArrowLeft: 37 }

let folder: string
let chromium: Chromium
let windows: Windows
let window: NativeWindow
let host: HostDocument

const soon = (check: () => unknown) => vi.waitFor(check, PATIENCE)

const press = async (key: string, modifiers = 0, timestamp?: number) => {
  const text = { Enter: "\r", " ": " " }[key]
  // Keys outside the table use the code of their capital letter: "t" becomes "T", which is 84.
  // Space gives 32 in the same way.
  const event = { key, code: key, windowsVirtualKeyCode: KEYS[key] ?? key.toUpperCase().charCodeAt(0), modifiers, text }
  for (const type of ["keyDown", "keyUp"] as const)
    await host.session.send("Input.dispatchKeyEvent", { type, ...event, timestamp })
}

/** The names of what a screen reader finds of a kind. */
const named = async (role: string): Promise<ReadonlyArray<string>> => {
  const { nodes } = await host.session.send("Accessibility.getFullAXTree")
  // Ignored nodes are left out, since a screen reader would not come across them.
  return nodes.filter((node) => !node.ignored && node.role?.value === role).map((node) => String(node.name?.value))
}

/**
 * Unless overridden, Enter should give button 0 and Escape button 1, the numbers that the tests
 * expect.
 */
const box = (message: string, over: Partial<BoxContent> = {}): BoxContent => ({
  message,
  detail: "",
  buttons: ["Go on", "Cancel"],
  defaultButton: 0,
  cancelButton: 1,
  ...over,
})

const untilShown = (message: string) => soon(async () => expect(await named("alertdialog")).toEqual([message]))

const fieldText = async () => {
  // The interface lies in a frame within the host document, so the field has to be reached through
  // that frame.
  const expression = 'document.querySelector("iframe").contentDocument.querySelector("textarea").value'
  return (await host.session.send("Runtime.evaluate", { expression })).result.value
}

const setUp = async () => {
  folder = mkdtempSync(join(tmpdir(), "desktop-"))
  writeFileSync(join(folder, "index.html"), "<!doctype html><textarea autofocus></textarea>")
  chromium = await startChromium({ profileFolder: join(folder, "profile"), interfaceFiles: folder, headless: true })
  windows = new Windows(chromium)
  window = windows.createWindow({ width: 900, height: 600 })
  const ui = windows.createInterfaceView()
  window.addView(ui.view)
  ui.view.setBounds({ x: 0, y: 0, width: 900, height: 600 })
  ui.load("/index.html")
  window.show()
  await new Promise((resolve) => ui.on("loaded", resolve))
  host = window.host!
  for (const type of ["mousePressed", "mouseReleased"] as const) {
    // The click lands in the text field and gives it the keyboard, which later tests expect to
    // return there.
    await host.session.send("Input.dispatchMouseEvent", { type, x: 20, y: 20, button: "left", clickCount: 1 })
  }
}

const tearDown = async () => {
  await chromium.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
share(setUp, tearDown)

test("questions come one at a time, an urgent one at once, and go when they are taken back", async () => {
  const takeBack = new AbortController()
  const first = askInWindow(window, box("First", { checkbox: "Don't ask again" }))
  const second = askInWindow(window, box("Second"), { signal: takeBack.signal })
  // Asked last but shown first: the urgent question overtakes both others, which then follow in
  // the order they were asked.
  const urgent = askInWindow(window, box("Urgent"), { isUrgent: true })
  await untilShown("Urgent")
  await press("Escape")
  expect(await urgent).toMatchObject({ button: 1 })
  await untilShown("First")
  // A question that has just come up does not take answers from Enter yet, so the keys wait until
  // that time is over.
  await wait(DEAF_MS)
  // Tab moves to the checkbox, space ticks it, and Enter answers with the default button, hence
  // button 0 and checked.
  for (const key of ["Tab", " ", "Enter"]) await press(key)
  expect(await first).toMatchObject({ button: 0, checked: true })
  await untilShown("Second")
  takeBack.abort()
  // A question that is taken back resolves to undefined, which tells it apart from a pressed
  // button.
  expect(await second).toBeUndefined()
  expect(await named("alertdialog")).toEqual([])
})

test("what somebody types as a question comes up answers nothing, neither yes nor no", async () => {
  // Key events carry their time in seconds, so the milliseconds are divided. It is taken before
  // the question exists, as if the key had been pressed earlier.
  const pressedAt = Date.now() / 1000
  const answer = askInWindow(window, box("Careful"))
  await untilShown("Careful")
  await press("Enter", 0, pressedAt)
  // The arrow moves from "Go on" to "Cancel" at once, but the Enter after it is ignored. That is
  // why the Enter after the wait answers 1 and not 0.
  await press("ArrowLeft")
  await press("Enter")
  await wait(DEAF_MS)
  expect(await named("alertdialog")).toHaveLength(1)
  await press("Enter")
  expect(await answer).toMatchObject({ button: 1 })
})

test("a question keeps the keyboard and the shortcuts to itself, then gives them back", async () => {
  const run = vi.fn()
  windows.shortcuts.set([{ accelerator: "Ctrl+T", run }])
  const control = 2
  await host.session.send("Input.insertText", { text: "a" })
  const answer = askInWindow(window, box("What is your name?", { field: "me" }))
  await untilShown("What is your name?")
  // Tries to take the keyboard away from the open question. The letters typed next must still
  // arrive in its field, where they replace "me".
  window.views[0]?.focus()
  await press("t", control)
  for (const letter of "Ada") await host.session.send("Input.insertText", { text: letter })
  await wait(DEAF_MS)
  await press("Enter")
  expect(await answer).toMatchObject({ button: 0, text: "Ada" })
  expect(run).not.toHaveBeenCalled()
  await press("t", control)
  await soon(() => expect(run).toHaveBeenCalledOnce())
  await host.session.send("Input.insertText", { text: "b" })
  // The "a" came before the question and the "b" after it, so "ab" shows that the field got its
  // keyboard back.
  expect(await fieldText()).toBe("ab")
})

test("a menu works by keyboard alone, and edits the text that had the keyboard", async () => {
  const item = (id: number, label: string, isEnabled = true) => ({ type: "item", id, label, isEnabled }) as const
  const rows = [
    item(1, "Not now", false),
    { type: "submenu", label: "More", isEnabled: true, rows: [item(2, "One"), item(3, "Two")] } as const,
  ]
  // The place is 10 pixels from the window's lower right corner, so the menu and its submenu have
  // little room there.
  const chosen = openMenu(window, { rows, at: { x: 890, y: 590 } })
  await soon(async () => expect(await named("menuitem")).toEqual(["Not now", "More"]))
  // Down passes over the disabled row to "More", right opens it on "One", down goes to "Two", and
  // Enter chooses its id, 3.
  for (const key of ["ArrowDown", "ArrowRight", "ArrowDown", "Enter"]) await press(key)
  expect(await chosen).toBe(3)

  const left = openMenu(window, { rows })
  await soon(async () => expect(await named("menuitem")).toHaveLength(2))
  await press("Escape")
  expect(await left).toBeUndefined()
  await writeText(windows, "pasted")
  // Selecting everything first makes the paste replace the text from the test before, so just
  // "pasted" is left.
  editText(window, "selectAll")
  editText(window, "paste")
  await soon(async () => expect(await fieldText()).toBe("pasted"))
})

const CORNER = { x: 300, y: 300 }

// The point 6 right and 8 down from the corner appears twice. When the menu opened at the pointer,
// a tap there closes it without a choice. When a button gave the place, the same tap chooses the
// item. The tap at height 295 is 5 pixels above the menu and chooses nothing either.
test.each([
  ["on an item", undefined, { x: 400, y: 320 }, 1],
  ["just above the menu", undefined, { x: 400, y: 295 }, undefined],
  ["where its long press opened the menu", undefined, { x: 306, y: 308 }, undefined],
  ["on the corner of a button's menu", CORNER, { x: 306, y: 308 }, 1],
])("a finger that taps %s chooses what it meant", async (_, at, point, choice) => {
  const rows = [{ type: "item", id: 1, label: "Reload", isEnabled: true }] as const
  // The right click puts the pointer at the corner, which is where a menu without a given place
  // opens.
  for (const type of ["mousePressed", "mouseReleased"] as const)
    await host.session.send("Input.dispatchMouseEvent", { type, ...CORNER, button: "right", clickCount: 1 })
  const chosen = openMenu(window, { rows, at })
  await soon(async () => expect(await named("menuitem")).toEqual(["Reload"]))
  await host.session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [point] })
  await host.session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] })
  expect(await chosen).toBe(choice)
})
