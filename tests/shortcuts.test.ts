import type { BrowserState } from "@ferrune/protocol"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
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
]

/** The same keys close these again, while the overlay has the keyboard. */
const OVERLAYS: ReadonlyArray<readonly [keys: string, overlay: string]> = [
  ["Ctrl+,", "Settings"],
  ["Ctrl+/", "Shortcuts"],
  ["Ctrl+Shift+J", "Downloads"],
  ["Ctrl+T", "Palette"],
  ["Ctrl+L", "Palette"],
]

const HAS_KEYBOARD = "document.hasFocus()"

/** Clicks until it has the keyboard: an overlay that is leaving takes the first clicks. */
const clickInto = (x: number, y: number, hasKeyboard: () => Promise<unknown>) =>
  vi.waitUntil(() => click(x, y).then(hasKeyboard), { timeout: 10_000 })

const inShownPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)

test.each([
  ["a page", () => clickInto(900, 500, () => inShownPage(HAS_KEYBOARD))],
  ["the sidebar", () => clickInto(120, 600, () => browser.run(HAS_KEYBOARD))],
])("shortcuts work while %s has the keyboard", async (_, takeKeyboard) => {
  for (const [keys, effect] of SHORTCUTS) {
    await takeKeyboard()
    await press(keys)
    await browser.until(keys, effect)
  }
  for (const [keys, overlay] of OVERLAYS) {
    await takeKeyboard()
    await press(keys)
    await browser.until(keys, shows(overlay))
    await vi.waitUntil(() => browser.run(HAS_KEYBOARD, "Overlay"), { timeout: 10_000 })
    await press(keys)
    await browser.until(`${keys} again`, showsNothing)
  }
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
