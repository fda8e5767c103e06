/*
 * Checks which menu accelerator a key press resolves to on keyboards of many languages. Each press
 * goes through meaningOf, which registers the whole accelerator list in a fresh Shortcuts and
 * reports the one whose callback ran, or undefined. The first table leaves out the key code; the
 * second packs key, code, key code, Shift and the expected accelerator into strings.
 */
import { expect, test } from "vitest"
import type { KeyPress } from "../shared/keyboard/pressed-key.ts"
import { Shortcuts } from "./shortcuts.ts"

const press = (key: string, code: string, ...held: ReadonlyArray<"control" | "shift" | "alt" | "meta">): KeyPress => ({
  key,
  code,
  control: held.includes("control"),
  shift: held.includes("shift"),
  alt: held.includes("alt"),
  meta: held.includes("meta"),
})

/**
 * All are registered together, so a press with several candidate meanings has to pick the right
 * one. The order of modifiers is free: "Shift+Ctrl+T" is stored as "control shift t".
 */
const ACCELERATORS = [
  "Ctrl+T",
  "Ctrl+Q",
  "Ctrl+[",
  "Ctrl+1",
  "Ctrl+Alt+=",
  "Shift+Ctrl+T",
  "Ctrl+Plus",
  "Ctrl+=",
  "Ctrl+Shift+2",
  "Ctrl+/",
  "Alt+Ctrl+Left",
  "F11",
  "Ctrl+-",
  "Ctrl+0",
  "Ctrl+6",
  "Ctrl+Shift+C",
]

const meaningOf = (key: KeyPress): string | undefined => {
  const shortcuts = new Shortcuts()
  let ran: string | undefined
  shortcuts.set(
    ACCELERATORS.map((accelerator) => ({
      accelerator,
      run: () => {
        ran = accelerator
      },
    })),
  )
  // The returned boolean has to agree with whether a callback really ran.
  expect(shortcuts.run(key)).toBe(ran !== undefined)
  return ran
}

// With no key code, a letter's place counts only for other scripts: Cyrillic е on KeyT also stands
// for t, while Latin y there stays y and matches nothing.
test.for([
  [press("t", "KeyT", "control"), "Ctrl+T"],
  [press("T", "KeyT", "control", "shift"), "Shift+Ctrl+T"],
  // A Russian keyboard has no t.
  [press("е", "KeyT", "control"), "Ctrl+T"],
  [press("х", "BracketLeft", "control"), "Ctrl+["],
  // On a Dvorak keyboard other letters and signs lie where t and q are on most.
  [press("y", "KeyT", "control"), undefined],
  [press("'", "KeyQ", "control"), undefined],
  [press("&", "Digit1", "control"), "Ctrl+1"],
  [press("+", "NumpadAdd", "control"), "Ctrl+Plus"],
  [press("=", "Equal", "control"), "Ctrl+="],
  [press('"', "Digit2", "control", "shift"), "Ctrl+Shift+2"],
  // On an American keyboard the plus sign needs Shift, on a French one the slash.
  [press("+", "Equal", "control", "shift"), "Ctrl+Plus"],
  [press("/", "Period", "control", "shift"), "Ctrl+/"],
  [press("ArrowLeft", "ArrowLeft", "control", "alt"), "Alt+Ctrl+Left"],
  [press("F11", "F11"), "F11"],
  [press("t", "KeyT"), undefined],
  [press("t", "KeyT", "control", "alt"), undefined],
] as const)("%o means %s", ([key, expected]) => expect(meaningOf(key)).toBe(expected))

/** As Chromium tells the keys of these keyboards. A capital S stands for Shift. */
test.for([
  ["French", "& Digit1 49 = Ctrl+1, - Digit6 54 = Ctrl+6, à Digit0 48 = Ctrl+0, a KeyQ 65 = , / Period 191 S = Ctrl+/"],
  ["German", "= Digit0 48 S = Ctrl+=, + BracketRight 187 = Ctrl+Plus, - Slash 189 = Ctrl+-, / Digit7 55 S = Ctrl+/"],
  ["Czech", "+ Digit1 49 = Ctrl+1, ž Digit6 54 = Ctrl+6, = Minus 187 = Ctrl+=, / BracketLeft 219 S = Ctrl+/"],
  ["Hungarian", "0 Backquote 48 = Ctrl+0, + Digit3 51 S = Ctrl+Plus, / Digit6 54 S = Ctrl+/, - Slash 189 = Ctrl+-"],
  ["Polish", "- Minus 189 = Ctrl+-, + Equal 187 S = Ctrl+Plus, [ BracketLeft 219 = Ctrl+["],
  ["Spanish", '" Digit2 50 S = Ctrl+Shift+2, + BracketRight 187 = Ctrl+Plus, / Digit7 55 S = Ctrl+/'],
  ["Swedish", "+ Minus 187 = Ctrl+Plus, - Slash 189 = Ctrl+-, = Digit0 48 S = Ctrl+=, / Digit7 55 S = Ctrl+/"],
  ["Dvorak", "' KeyQ 222 = , t KeyK 84 = Ctrl+T, [ Minus 219 = Ctrl+[, / BracketLeft 191 = Ctrl+/"],
  ["Russian", "е KeyT 84 = Ctrl+T, х BracketLeft 219 = Ctrl+[, / Backslash 220 S = Ctrl+/, Е KeyT 84 S = Shift+Ctrl+T"],
  ["Greek", "τ KeyT 84 = Ctrl+T, / Slash 191 = Ctrl+/, ; KeyQ 186 = "],
  ["Hebrew", "א KeyT 84 = Ctrl+T, / KeyQ 81 = Ctrl+Q, - Minus 189 = Ctrl+-"],
  ["Arabic", "ف KeyT 84 = Ctrl+T, ظ Slash 191 = Ctrl+/, ﻹ KeyT 84 S = Shift+Ctrl+T, } KeyC 67 S = Ctrl+Shift+C"],
] as const)("on a %s keyboard each shortcut is where its key says so", ([, keys]) => {
  for (const line of keys.split(", ")) {
    // Nothing after "= " means that no shortcut may run; the pattern needs that last space even
    // there.
    const [, key = "", code = "", number, shift, expected] = /^(\S+) (\w+) (\d+)( S)? = (.*)$/.exec(line) ?? []
    // The key code can decide: for Hebrew "/ KeyQ 81" it gives q, which is tried before the typed
    // sign, so Ctrl+Q runs and not Ctrl+/.
    const pressed = { ...press(key, code, "control", ...(shift ? (["shift"] as const) : [])), keyCode: Number(number) }
    // The line is compared along with the result so that a failure shows which key it was.
    expect([line, meaningOf(pressed)]).toEqual([line, expected || undefined])
  }
})
