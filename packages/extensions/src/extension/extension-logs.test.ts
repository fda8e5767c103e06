/*
 * Checks both limits of `ExtensionLogs`, a message's length and the number of entries, and that
 * one counter numbers the entries of all extensions.
 */
import { expect, test } from "vitest"
import { ExtensionLogs } from "./extension-logs.ts"

const entry = (message: string) => ({ level: "info", context: "worker", source: "", line: 1, message }) as const

test("keeps the newest 2,000 entries of each extension, long ones cut, under numbers that they share", () => {
  const logs = new ExtensionLogs()
  logs.add("one", entry("x".repeat(4_000)))
  logs.add("two", entry("y".repeat(4_001)))
  const [whole, cut] = [logs.since("one", 0)[0], logs.since("two", 0)[0]]
  expect([whole?.message, cut?.message]).toEqual(["x".repeat(4_000), `${"y".repeat(4_000)}…`])
  for (let count = 0; count < 2_000; count++) logs.add("one", entry(String(count)))
  const kept = logs.since("one", 0)
  // The long messages took the numbers 1 and 2, so "0" got 3. It is the oldest left, since the
  // 2,001st entry pushed out the first.
  expect([kept.length, kept[0]?.message, kept[0]?.sequence]).toEqual([2_000, "0", 3])
  expect(logs.since("two", 0)).toHaveLength(1)
  expect(logs.since("one", kept.at(-1)?.sequence ?? 0)).toEqual([])
})
