/*
 * Checks the kit's small helpers by example: how sites, tabs and shortcuts are written, when a
 * dial is felt, and where arrow keys lead in a radio group.
 */
import { describe, expect, test } from "vitest"
import { hapticStep } from "./haptic-step.ts"
import { hostLabel, initialOf, ownerDirection, tabLabel } from "./labels.ts"
import { radioStep } from "./radio.tsx"
import { shortcutCaps, shortcutText } from "./shortcuts.tsx"

// The addresses in the inner list merely mention a bank further on, so they have to be shown whole
// and from their beginning.
test.each([
  ["https://www.example.com:8443/path", "example.com:8443", "rtl"],
  ["https://bank.example.evil.example/", "bank.example.evil.example", "rtl"],
  ["about:blank", "", "ltr"],
  ...[
    "file:///tmp/notes.html?a#/https://bank.example/",
    "chrome-extension://abc/blocked.html#https://bank.example/",
    "blob:https://www.example.com/0f3a#/https://bank.example/",
    "data:text/html,https://bank.example/",
    "about:blank#https://bank.example/",
    "no address",
  ].map((address) => [address, address, "ltr"]),
])("the host of %s is %j, with its telling end in sight", (address, label, direction) => {
  expect([hostLabel(address), ownerDirection(address)]).toEqual([label, direction])
})

describe("a tab's label", () => {
  const url = "https://www.example.com/"
  test.each([
    [{ name: "Mine", title: "Theirs", url }, "Mine"],
    [{ name: null, title: "Theirs", url }, "Theirs"],
    [{ title: "", url }, "example.com"],
    [{ name: null, title: "", url: "about:blank" }, "New Tab"],
  ])("%j", (entry, label) => {
    expect(tabLabel(entry)).toBe(label)
  })

  // An emoji can take several code units that mustn't be split. The empty title falls back to the
  // host, "example.com", hence "E".
  test.each([
    ["🏔️ Refuge", "🏔️"],
    ["👩‍🚀 Orbit", "👩‍🚀"],
    ["élan", "É"],
    ["", "E"],
  ])("%j begins with the whole character %s", (title, initial) => {
    expect(initialOf({ title, url, favicon: null })).toBe(initial)
  })
})

test("shortcuts are written the way of the system", () => {
  // "⌃⌘F" has a key of its own, F11, and "⌘⌃K" shows that two modifiers which both become Ctrl are
  // written once.
  expect(["⇧⌘T", "⌃⇥", "⌃⌘F", "⌘⌃K"].map((shortcut) => shortcutText(shortcut, false))).toEqual([
    "Ctrl+Shift+T",
    "Ctrl+Tab",
    "F11",
    "Ctrl+K",
  ])
  expect(shortcutCaps("⇧⌘⌫", false)).toEqual(["Ctrl", "Shift", "Backspace"])
  expect(shortcutText("⌃⌘F", true)).toBe("⌃⌘F")
})

test("a dial is felt at each twentieth, and firmer at its ends", () => {
  // In twentieths: 0.52 is 10.4 and rounds to 10 like 0.5, so nothing is felt; 0.53 is 10.6 and
  // reaches 11. The last value, 1.4, is clamped to 1.
  const steps = [
    [0.5, 0.52],
    [0.5, 0.53],
    [0.04, 0],
    [0.97, 1.4],
  ] as const
  expect(steps.map(([from, to]) => hapticStep(from, to))).toEqual([null, "LevelChange", "Alignment", "Alignment"])
})

test("arrow keys go round a radio group", () => {
  // From "c", the last option, right wraps round to "a"; Tab isn't an arrow and gives undefined.
  const keys = ["ArrowRight", "ArrowLeft", "Tab"]
  expect(keys.map((key) => radioStep(["a", "b", "c"], "c", key))).toEqual(["a", "b", undefined])
})
