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
]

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
] as const)("%o means %s", ([key, expected]) => {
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
  expect(shortcuts.run(key)).toBe(expected !== undefined)
  expect(ran).toBe(expected)
})
