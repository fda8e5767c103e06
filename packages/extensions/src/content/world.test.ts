/*
 * Asks `mayCall` for the same four calls from each of four kinds of place, and compares which of
 * them pass with a fixed list.
 */
import { expect, test } from "vitest"
import { mayCall, type World } from "./world.ts"

const places = {
  "content script": { user: undefined, isMute: false, isOwnPage: false },
  "script of the user": { user: "", isMute: false, isOwnPage: false },
  "script of the user without messaging": { user: "", isMute: true, isOwnPage: false },
  "page of the extension": { user: undefined, isMute: false, isOwnPage: true },
} as const

test.each([
  ["content script", ["runtime.sendMessage", "storage.run"]],
  ["script of the user", ["runtime.sendMessage"]],
  ["script of the user without messaging", []],
  ["page of the extension", ["runtime.sendMessage", "storage.run", "tabs.create", "history.search"]],
] as const)("a %s may call %j and no more", (place, allowed) => {
  // The last two names stand in neither list of `mayCall`, so they pass only where `isOwnPage`
  // skips the lists.
  const asked = ["runtime.sendMessage", "storage.run", "tabs.create", "history.search"]
  expect(asked.filter((name) => mayCall(places[place] as World, name))).toEqual(allowed)
})
