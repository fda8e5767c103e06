/*
 * Checks which tab addresses count as showing an item of a live folder.
 */
import { expect, test } from "vitest"
import { isItemTab } from "./live-folder.ts"

test("a tab shows an item when it is on the item's page or below it", () => {
  const item = "https://git.example/me/app/pull/12/?from=list"
  const shows = (tab: string) => isItemTab(item, tab)
  // Each list keeps only the addresses that came out wrong, so a failure names them.
  expect(
    ["", "//", "#note", "?a=b", "/files#diff"].filter((end) => !shows(`https://git.example/me/app/pull/12${end}`)),
  ).toEqual([])
  expect(["https://git.example/me/app/pull/123", "https://git.example/me/app"].filter(shows)).toEqual([])
})
