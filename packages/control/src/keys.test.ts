/*
 * Pins down how chords are read, in two passes. The table runs as "linux" and expects either the
 * five event fields in the order given below or the sentence that refuses the chord. The second
 * test runs as "darwin", since only there do chords carry editing commands. Both name the
 * platform, so the result doesn't depend on the machine.
 */
import { expect, test } from "vitest"
import { parseChord } from "./keys.ts"

/** Key, code, key code, modifiers, text. */
test.each([
  ["return", ["Enter", "Enter", 13, 0, "\r"]],
  ["Tab", ["Tab", "Tab", 9, 0, undefined]],
  ["Space", [" ", "Space", 32, 0, " "]],
  [" ", [" ", "Space", 32, 0, " "]],
  ["f12", ["F12", "F12", 123, 0, undefined]],
  ["A", ["a", "KeyA", 65, 0, "a"]],
  ["shift+a", ["A", "KeyA", 65, 8, "A"]],
  ["Control+a", ["a", "KeyA", 65, 2, undefined]],
  ["7", ["7", "Digit7", 55, 0, "7"]],
  ["é", ["é", "", 0, 0, "é"]],
  ["+", ["+", "", 0, 0, "+"]],
  ["Control++", ["+", "", 0, 2, undefined]],
  ["Hyper+a", "Unknown modifier: Hyper"],
  ["Meta+", "Unknown key: "],
  ["F13", "Unknown key: F13"],
  ["", "Unknown key: "],
])("%s", (chord, expected) => {
  const parsed = parseChord(chord, "linux")
  // A refused chord comes back as a string, so its row expects a sentence instead of a list.
  if (typeof parsed === "string") return expect(parsed).toBe(expected)
  const { key, code, windowsVirtualKeyCode, modifiers, text, commands } = parsed
  expect([[key, code, windowsVirtualKeyCode, modifiers, text], commands]).toEqual([expected, []])
})

// Modifier order and spelling make no difference, but an extra Alt does: no command is listed for
// it.
test("macOS needs the command that a chord stands for", () => {
  const commands = (chord: string) => (parseChord(chord, "darwin") as { commands: unknown }).commands
  expect(["Cmd+a", "Shift+Meta+z", "Command+Shift+Z", "Meta+Alt+a"].map(commands)).toEqual([
    ["selectAll"],
    ["redo"],
    ["redo"],
    [],
  ])
})
