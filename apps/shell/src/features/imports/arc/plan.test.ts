/*
 * Checks how spaceHomes shares three profiles out among spaces, with the second profile as the
 * current one.
 */
import type { ArcSpace } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { spaceHomes } from "./plan.ts"

/**
 * The title doubles as the id, so titles within a case must differ: the result is keyed by id.
 */
const space = (title: string): ArcSpace => ({ id: title, title, icon: null, colors: [], pinned: [] })
const [work, mine, third] = [{ name: "work" }, { name: "Personnel" }, { name: "Ada" }]

// Homes are listed in the order of the titles. In the second case " PERSONNEL " matches
// "Personnel" once trimmed and lowered, so Home gets null instead of the current profile.
test.each([
  ["the shown profile takes the first space without a namesake", ["Work", "Home", "Travel"], [work, mine, null]],
  ["a space of the shown profile's name takes it from the others", ["Home", " PERSONNEL "], [null, mine]],
  ["every space finds its namesake", ["Ada", "Work"], [third, work]],
])("%s", (_, titles, homes) => {
  expect([...spaceHomes(titles.map(space), [work, mine, third], mine).values()]).toEqual(homes)
})
