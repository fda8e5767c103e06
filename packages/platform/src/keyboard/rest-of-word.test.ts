/*
 * Checks how long typed letters still count as the rest of a cut-off word, with times in
 * milliseconds after a frozen START.
 */
import { beforeEach, expect, test, vi } from "vitest"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"
import { RestOfWord } from "./rest-of-word.ts"

const START = 1_000_000
const letterAt = (after: number) => ({ key: "a", time: START + after }) as HeldKey

let rest: RestOfWord
beforeEach(() => {
  vi.useFakeTimers({ now: START })
  rest = new RestOfWord()
  rest.end(START - 100)
  rest.cut(START)
  return () => vi.useRealTimers()
})

test("the rest of a word goes on from key to key, until a pause", () => {
  expect([400, 800, 1_200].map((after) => rest.has(letterAt(after)))).toEqual([true, true, true])
  expect(rest.has(letterAt(1_800))).toBe(false)
})

test("while a page takes no input, no pause ends a word", () => {
  vi.setSystemTime(START + 900)
  rest.missed(START + 200)
  expect(rest.has(letterAt(1_000))).toBe(true)
  rest.end(START + 50)
  expect(rest.has(letterAt(1_000))).toBe(false)
  // It is told later that a field is gone.
  rest.cut(START + 100)
  // Calling end resets the word but not the deaf stretch from 200 to 900, so a cut at 100 is
  // carried on to 900 plus the pause.
  expect(rest.has(letterAt(1_000))).toBe(true)
})
