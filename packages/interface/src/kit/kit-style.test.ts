/*
 * Holds `kitStyle` to the exact CSS it gives for known words, and to throwing for the rest.
 */
import { expect, test } from "vitest"
import { type KitStyle, kitStyle } from "./kit-style.ts"

test.each<[KitStyle, object]>([
  [{ font: "heading" }, { fontSize: "13px", fontWeight: "600", letterSpacing: "-0.13px" }],
  [
    { foreground: "muted", background: "key" },
    { color: "var(--text-muted)", backgroundColor: "var(--key)" },
  ],
  [
    { layout: "column", gap: 0, padding: "lg" },
    { display: "flex", flexDirection: "column", gap: "0px", padding: "12px" },
  ],
  [
    { expand: false, width: 52 },
    { flex: "none", width: "52px" },
  ],
])("%j becomes a style", (tokens, style) => {
  expect(kitStyle(tokens)).toEqual(style)
})

// Five ways to fail: an unknown word, a negative length, a name found only on the object
// prototype, an unknown layout, and a number in place of a boolean.
test.each([{ margin: 4 }, { gap: -1 }, { font: "toString" }, { layout: "grid" }, { expand: 1 }])(
  "%j is no style",
  (tokens) => {
    expect(() => kitStyle(tokens as KitStyle)).toThrow("There is no style")
  },
)
