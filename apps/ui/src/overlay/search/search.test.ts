/*
 * Checks scores by their exact worth, the order that they lead to, and that the shortcut in
 * `bestEntries` changes no result. Expected scores are written as sums: 9 for a character that
 * starts a word, 10 for one inside a word right behind the one before, 12 for a beginning, less a
 * thousandth per character of the text.
 */
import { expect, test } from "vitest"
import { bareUrl, bestEntries, bestScore, fuzzyScore, rankByScore } from "./index.ts"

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

// The scorer's two rows are shared between calls, so ends near 1200 left by the first text must
// not count in the ten characters of the second.
test("long texts don't leave anything behind for the next one", () => {
  const long = `${"ab ".repeat(400)}zebra`
  expect(fuzzyScore("zebra", long)).toBeCloseTo(9 + 4 * 10 - long.length / 1000, 6)
  expect(fuzzyScore("zb", "a zinc bar")).toBeCloseTo(18 - 0.01, 6)
})

test("the best few are those that scoring everything finds, equals in their order", () => {
  const pieces = ["git", "Hub", "hub", "aB", "ab", "a", "b", "-", " ", "/", "É", "é", "7", "😀", "GIT"]
  // A fixed seed makes the same entries and queries on each run, so a failure can be repeated.
  let seed = 1
  const words = (most: number) =>
    Array.from({ length: 1 + (seed % most) }, () => {
      seed = (seed * 48_271) % 2_147_483_647
      return pieces[seed % pieces.length]
    }).join("")
  const entries = Array.from({ length: 300 }, () => ({ title: `${words(7)}x`, url: `https://${words(7)}` }))
  for (const query of Array.from({ length: 300 }, () => words(3))) {
    const all = rankByScore(entries, ({ title, url }) =>
      bestScore(fuzzyScore(query, title), fuzzyScore(query, bareUrl(url))),
    )
    expect(bestEntries(query, entries, 4), query).toEqual(all.slice(0, 4))
  }
})
