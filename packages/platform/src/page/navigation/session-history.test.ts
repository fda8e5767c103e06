/*
 * Checks how the entries that Chromium holds and the restored ones around them form a single list.
 * One-letter addresses let `read` show that list as a word, next to the current index.
 */
import { expect, test } from "vitest"
import { SessionHistory } from "./session-history.ts"

const entry = (url: string) => ({ url, title: url })
const live = (index: number, ...entries: ReadonlyArray<readonly [number, string]>) => ({
  entries: entries.map(([id, url]) => ({ id, url, title: url })),
  index,
})
const read = ({ all }: SessionHistory) => [all.entries.map(({ url }) => url).join(""), all.index]

/** Restored at "b" of "abc", loaded by Chromium as its only entry. */
const restored = (): SessionHistory => {
  const history = new SessionHistory()
  history.restore({ entries: [..."abc"].map(entry), index: 1 })
  // The restored entry has the id 0, then counts as a guess, and gets Chromium's number 7 with the
  // update.
  history.replaceLive("b")
  history.update(live(0, [7, "b"]))
  return history
}

test("a restored history keeps its entries around the one that is loaded", () => {
  expect(read(restored())).toEqual(["abc", 1])
})

test("a new document drops what lay ahead, a replaced one doesn't", () => {
  const replaced = restored()
  // The id 8 is new, but 7 isn't among the entries before it, so this counts as a replacement and
  // "c" stays.
  replaced.update(live(0, [8, "B"]))
  expect(read(replaced)).toEqual(["aBc", 1])

  const left = restored()
  left.arrive("x", true)
  expect(read(left)).toEqual(["abx", 2])
  // The guess already dropped "c", so confirming it changes only ids: "a" is kept, "b" and "x" are
  // live.
  left.update(live(1, [7, "b"], [8, "x"]))
  expect(read(left)).toEqual(["abx", 2])
})

test("steps go through Chromium's entries first, then through the kept ones", () => {
  const history = restored()
  // `step` only looks and doesn't move, so both calls start from "b".
  expect([history.step(-1), history.step(1)]).toEqual([
    { _tag: "Kept", entry: entry("a") },
    { _tag: "Kept", entry: entry("c") },
  ])
  history.reach(-1)
  history.replaceLive("a")
  expect(read(history)).toEqual(["abc", 0])
  expect(history.step(-1)).toBeUndefined()
  history.update(live(1, [7, "a"], [9, "x"]))
  expect(history.step(-1)).toMatchObject({ _tag: "Live", entry: { id: 7 } })
})

test("leaving a restored page before it loaded keeps it as the entry behind", () => {
  const history = new SessionHistory()
  history.restore({ entries: [..."abc"].map(entry), index: 1 })
  history.leaveUnloaded()
  history.replaceLive("x")
  expect(read(history)).toEqual(["abx", 2])
})

test("where a page was scrolled to before Chromium confirmed its entry is kept", () => {
  const history = new SessionHistory()
  history.replaceLive("https://example.com/")
  history.describe({ state: "[0,1234]" })
  // The guess had no number to match 7 with, so its state is found by the address.
  history.update({ entries: [{ id: 7, url: "https://example.com/", title: "" }], index: 0 })
  expect(history.current).toMatchObject({ id: 7, state: "[0,1234]" })
})
