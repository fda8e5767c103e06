import { expect, test } from "vitest"
import { fuzzyScore, rankByScore } from "./index.ts"

const rank = (query: string, texts: ReadonlyArray<string>) =>
  rankByScore(texts, (text) => fuzzyScore(query, text)).map(({ item }) => item)

test.each([
  // Two starts of words, and a pair inside a word.
  ["nt", "New Tab", 18 - 0.007],
  ["ew", "New Tab", 11 - 0.007],
  ["new t", "New Tab", 9 + 10 + 10 + 9 + 12 - 0.007],
  ["hb", "GitHub", 9 + 1 - 0.006],
  ["e", "New Tab", null],
  ["tn", "New Tab", null],
  ["", "anything", 0],
])("%j in %j is worth %j", (query, text, score) => {
  if (score === null) expect(fuzzyScore(query, text)).toBeNull()
  else expect(fuzzyScore(query, text)).toBeCloseTo(score, 6)
})

test("beginnings win, then starts of words, then the shorter text", () => {
  expect(rank("ma", ["Roadmap", "The Maps of Marseille", "The Maps", "Maps and more", "Atlas"])).toEqual([
    "Maps and more",
    "The Maps",
    "The Maps of Marseille",
    "Roadmap",
  ])
})

test("long texts don't leave anything behind for the next one", () => {
  const long = `${"ab ".repeat(400)}zebra`
  expect(fuzzyScore("zebra", long)).toBeCloseTo(9 + 4 * 10 - long.length / 1000, 6)
  expect(fuzzyScore("zb", "a zinc bar")).toBeCloseTo(18 - 0.01, 6)
})
