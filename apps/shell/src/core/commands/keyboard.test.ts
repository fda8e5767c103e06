/*
 * Runs shortcuts against a browser fixture and looks at what they cause. The first test compares
 * the symbols that actions are listed with to the accelerators that are registered, on both kinds
 * of platform. The second presses single accelerators and follows the active tab, the profile, the
 * find bar and quitting.
 */
import { ACTIONS } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser } from "../browser-fixture.ts"
import { commanding } from "../state/state-fixture.ts"
import { shortcutsOf } from "./keyboard.ts"

const SYMBOLS: Record<string, string> = { "⌘": "CmdOrCtrl", "⌃": "Ctrl", "⌥": "Alt", "⇧": "Shift", "⇥": "Tab" }
const KEYS: Record<string, string> = { "←": "Left", "→": "Right", "+": "Plus", "⌫": "Backspace" }
/** The same keys, written another way. */
const ON_MAC: Record<string, string> = { "⌃⇧=": "Ctrl+Plus" }
const OFF_MAC: Record<string, string> = { "⌃⌘F": "F11", "⌃⇧=": "Ctrl+Alt+=" }

it.for([true, false])("the keys that an action is listed with run it, and no keys mean two things (macOS: %s)", (mac) =>
  inBrowser(function* (browser) {
    // Sorting the parts makes the order of modifiers irrelevant, so "Alt+Cmd+=" and "Cmd+Alt+="
    // count as the same keys.
    const chord = (accelerator: string) =>
      accelerator
        .replace("CmdOrCtrl", mac ? "Cmd" : "Ctrl")
        .split("+")
        .sort()
        .join()
    const shortcuts = shortcutsOf(browser, mac)
    const runs = new Map(shortcuts.map(({ accelerator, run }) => [chord(accelerator), run]))
    // Equal chords would overwrite each other in the map, so a smaller size means that two
    // shortcuts share their keys.
    expect(runs.size).toBe(shortcuts.length)

    const listed = ACTIONS.flatMap(({ id, shortcut }) => (shortcut ? { id, shortcut } : []))
    for (const { shortcut } of listed) {
      const keys = [...shortcut].map((symbol) => SYMBOLS[symbol] ?? KEYS[symbol] ?? symbol).join("+")
      runs.get(chord((mac ? ON_MAC : OFF_MAC)[shortcut] ?? keys))?.()
    }
    expect(browser.called("runUserAction").map(([, id]) => id)).toEqual(listed.map(({ id }) => id))
    yield* browser.pass()
  })(),
)

it(
  "chooses tabs and profiles by their numbers, closes the find bar, and quits",
  inBrowser(function* (browser) {
    const second = browser.addProfile("second")
    commanding(browser)
    const [one, two, three] = [1, 2, 3].map(() => browser.add("Today").id)
    const press = (accelerator: string) => {
      shortcutsOf(browser, false)
        .find((shortcut) => shortcut.accelerator === accelerator)
        ?.run()
      return browser.profiles.shown.activeTabId
    }
    // Digit 9 means the last tab, which is the third one here, not a ninth.
    expect(["CmdOrCtrl+2", "CmdOrCtrl+9", "CmdOrCtrl+1"].map(press)).toEqual([two, three, one])
    browser.tabs.openFind()
    press("Escape")
    expect(browser.overlays.shown).toBeNull()
    press("Ctrl+Alt+2")
    expect(browser.profiles.shown).toBe(second)
    // Turned off so that the quit goes through without a question to answer.
    browser.window.changeLayout({ confirmQuit: false })
    press("CmdOrCtrl+Q")
    expect(browser.called("quit")).toHaveLength(1)
    yield* browser.pass()
  }),
)
