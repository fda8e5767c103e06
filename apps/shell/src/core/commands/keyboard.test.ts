import { ACTIONS } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser } from "../browser-fixture.ts"
import { shortcutsOf } from "./keyboard.ts"

const SYMBOLS: Record<string, string> = { "⌘": "CmdOrCtrl", "⌃": "Ctrl", "⌥": "Alt", "⇧": "Shift", "⇥": "Tab" }
const KEYS: Record<string, string> = { "←": "Left", "→": "Right", "+": "Plus", "⌫": "Backspace" }
/** The same keys, written another way. */
const ON_MAC: Record<string, string> = { "⌃⇧=": "Ctrl+Plus" }
const OFF_MAC: Record<string, string> = { "⌃⌘F": "F11", "⌃⇧=": "Ctrl+Alt+=" }

it.for([true, false])("the keys that an action is listed with run it, and no keys mean two things (macOS: %s)", (mac) =>
  inBrowser(function* (browser) {
    const chord = (accelerator: string) =>
      accelerator
        .replace("CmdOrCtrl", mac ? "Cmd" : "Ctrl")
        .split("+")
        .sort()
        .join()
    const shortcuts = shortcutsOf(browser, mac)
    const runs = new Map(shortcuts.map(({ accelerator, run }) => [chord(accelerator), run]))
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
