/*
 * Runs each script before and after `inAscii` and compares the results, so an escape may change
 * the text but never the outcome.
 */
import { runInNewContext } from "node:vm"
import { expect, test } from "vitest"
import { inAscii } from "./ascii.ts"

// The last column tells whether the result is pure ASCII; where it is false, the script keeps its
// other characters.
test.each([
  ["a text", `"Pokémon \\\\é 😀"`, true],
  ["a pattern", `/[é😀]$/u.test("Pokémon 😀")`, true],
  ["a name and a comment", "/* für */ const größe = `1é`; größe", true],
  ["an escape that was none", `"\\é"`, false],
  ["a space between words", "1\u00a0+ 1", false],
  ["who reads the raw text", "String.raw`é`", false],
])("a script does the same in ASCII: %s", (_, code, isPlain) => {
  const plain = inAscii(code)
  expect(/^[\0-\x7f]*$/.test(plain)).toBe(isPlain)
  expect(runInNewContext(plain)).toEqual(runInNewContext(code))
})

test("a script full of backslashes holds up nothing", () => {
  const code = `"é" // ${"\\".repeat(1_000_000)}`
  expect(inAscii(code)).toBe(code.replace("é", "\\u00e9"))
})
