/*
 * Checks where a text is cut when the limit falls inside an address, a key or plain words.
 */
import { expect, test } from "vitest"
import { cutBetweenWords } from "./cut-between-words.ts"

// "a1b2c3d4" has no earlier place to cut, so the limit itself holds.
test.each([
  ["write to claire@quai.example", 12, "write to "],
  ["key a1b2-c3d4", 8, "key "],
  ["小麦粉と水だけで焼く", 5, "小麦粉と水"],
  ["水claire@quai.example", 6, "水"],
  ["a1b2c3d4", 4, "a1b2"],
  ["short", 5, "short"],
])("%j is cut after %i characters to %j", (text, longest, start) => {
  expect(cutBetweenWords(text, longest)).toBe(start)
})
