import type { BrowserState } from "@ferrune/protocol"
import { afterAll, beforeAll, expect, test } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"

const MODIFIERS: Record<string, number> = { Alt: 1, Ctrl: 2, Shift: 8 }
const CODES: Record<string, string> = { ",": "Comma", "/": "Slash", "=": "Equal", "-": "Minus" }
const NUMBERS: Record<string, number> = { Comma: 188, Slash: 191, Equal: 187, Minus: 189, Tab: 9, Escape: 27 }
const ARROWS: Record<string, number> = { ArrowLeft: 37, ArrowRight: 39 }

const folder = freshFolder()
let browser: DrivenBrowser
let site: Awaited<ReturnType<typeof startSite>>

/** Presses keys as a person does: "Ctrl+Shift+T". */
const press = async (keys: string) => {
  const names = keys.split("+")
  const name = names.at(-1) ?? ""
  const modifiers = names.slice(0, -1).reduce((sum, modifier) => sum + (MODIFIERS[modifier] ?? 0), 0)
  const code = /^[A-Z]$/.test(name) ? `Key${name}` : /^\d$/.test(name) ? `Digit${name}` : (CODES[name] ?? name)
  const key = /^[A-Z]$/.test(name) && !keys.includes("Shift") ? name.toLowerCase() : name
  const functionKey = /^F(\d+)$/.exec(name)
  const windowsVirtualKeyCode = functionKey
    ? 111 + Number(functionKey[1])
    : (NUMBERS[code] ?? ARROWS[code] ?? name.charCodeAt(0))
  for (const type of ["rawKeyDown", "keyUp"]) {
    const parameters = { type, key, code, modifiers, windowsVirtualKeyCode }
    await browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters })
  }
}

const click = async (x: number, y: number) => {
  for (const type of ["mousePressed", "mouseReleased"]) {
    const parameters = { type, x, y, button: "left", clickCount: 1 }
    await browser.ask({ _tag: "Input", method: "Input.dispatchMouseEvent", parameters })
  }
}

const windows = async () => {
  const { targetInfos } = (await browser.ask({ _tag: "Input", method: "Target.getTargets", parameters: {} })) as {
    targetInfos: ReadonlyArray<{ type: string; url: string }>
  }
  return targetInfos.filter(({ type }) => type === "page").map(({ url }) => url)
}

beforeAll(async () => {
  site = await startSite()
  browser = await DrivenBrowser.start(folder.path)
  for (const path of ["one", "two", "three"]) {
    await browser.send({ _tag: "OpenTab", input: site.url(path) })
    await browser.until(path, ({ tabs }) => tabs.some(({ title }) => title === `Page ${path}`))
  }
})
afterAll(async () => {
  await browser.quit()
  site.close()
  folder.remove()
})

const active = ({ tabs, activeTabId }: BrowserState) => tabs.find(({ id }) => id === activeTabId)
const shows = (overlay: string) => (state: BrowserState) => state.overlay?._tag === overlay
const showsNothing = ({ overlay }: BrowserState) => overlay === null

/** In this order each starts from what the one before left. */
const SHORTCUTS: ReadonlyArray<readonly [keys: string, effect: (state: BrowserState) => boolean]> = [
  ["Ctrl+1", (state) => active(state)?.title === "Page three"],
  ["Ctrl+9", (state) => active(state)?.title === "Page one"],
  ["Ctrl+Tab", (state) => active(state)?.title === "Page three"],
  ["Ctrl+Shift+Tab", (state) => active(state)?.title === "Page one"],
  ["Ctrl+=", ({ site }) => site?.zoom === 110],
  ["Ctrl+0", ({ site }) => site?.zoom === 100],
  ["Ctrl+D", (state) => active(state)?.zone === "Pinned"],
  ["Ctrl+D", (state) => active(state)?.zone === "Today"],
  ["Ctrl+S", ({ sidebarVisible }) => !sidebarVisible],
  ["Ctrl+S", ({ sidebarVisible }) => sidebarVisible],
  ["Ctrl+Alt+N", ({ folders }) => folders.length === 1],
  ["Ctrl+,", shows("Settings")],
  ["Ctrl+/", shows("Shortcuts")],
  ["Ctrl+Shift+J", shows("Downloads")],
  ["Ctrl+T", shows("Palette")],
  ["Ctrl+L", (state) => state.overlay?._tag === "Palette" && state.overlay.mode === "CurrentTab"],
  ["Ctrl+L", showsNothing],
]

test.each([
  ["a page", () => click(900, 500)],
  ["the sidebar", () => click(120, 600)],
])("every shortcut works while %s has the keyboard", async (_, takeKeyboard) => {
  for (const [keys, effect] of SHORTCUTS) {
    await takeKeyboard()
    await press(keys)
    await browser.until(keys, effect)
  }
  const { folders } = await browser.state()
  for (const { id } of folders) await browser.send({ _tag: "RenameFolder", id, name: "" })
})

test("nothing that Chromium does by itself for a key comes through", async () => {
  const before = await windows()
  const own = ["Ctrl+N", "Ctrl+H", "Ctrl+J", "Ctrl+U", "Ctrl+Shift+O", "F1", "F3", "F7", "Ctrl+Shift+W", "Shift+Escape"]
  for (const [x, y] of [
    [900, 500],
    [120, 600],
  ] as const) {
    for (const keys of own) {
      await click(x, y)
      await press(keys)
    }
  }
  expect(await windows()).toEqual(before)
  expect(active(await browser.state())?.problem).toBeNull()
})
