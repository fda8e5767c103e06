/*
 * Pins down how argumentsOf checks what an extension passes to a call and puts it in its proper
 * places. The tables cover values of a wrong kind, unknown conditions, texts that are too long,
 * and arguments that were left out.
 */
import { expect, test } from "vitest"
import { argumentsOf, type FunctionName } from "./arguments.ts"

// The third entry is the path to the offending value, counted from 0: "[0][1]" is the second
// element of the first argument. A required property that is missing is named in the same way, as
// with the id of a menu.
test.each<[FunctionName, ReadonlyArray<unknown>, string]>([
  ["tabGroups.update", [1, { title: 2026 }], "[1].title"],
  ["tabGroups.update", ["1", { title: "Work" }], "[0]"],
  ["history.addUrl", [{ url: "https://a.test/", title: {} }], "[0].title"],
  ["history.addUrl", [null], "[0]"],
  ["contextMenus.create", [{ title: "No id" }], "[0].id"],
  ["tabs.remove", [[1, null]], "[0][1]"],
  ["tabs.setZoom", [1, "2"], "[1]"],
  ["userScripts.register", [[{ id: "a", includeGlobs: [7] }]], "[0][0].includeGlobs[0]"],
  ["declarativeNetRequest.updateDynamicRules", [{ addRules: [{ id: 1 }] }], "[0].addRules[0].condition"],
])("%s doesn't take %j", (name, given, place) => {
  expect(() => argumentsOf(name, given)).toThrow(
    new TypeError(`Error in invocation of ${name}: Invalid value for 'arguments${place}'.`),
  )
})

test.each<[FunctionName, object]>([
  ["tabs.query", { later: 1 }],
  ["cookies.getAll", { partitionKey: { site: "https://a.test" } }],
  ["downloads.erase", { olderThan: 1 }],
  ["browsingData.removeCookies", { until: 1 }],
  ["scripting.unregisterContentScripts", { id: ["a"] }],
])("%s takes no condition that nobody knows, as %j: more would be meant than was asked", (name, wanted) => {
  expect(() => argumentsOf(name, [wanted])).toThrow("Unexpected property")
})

test("an address has an end, and what is saved as a file needs none", () => {
  // Just over three million characters, given to both calls, so that only the function makes the
  // difference.
  const long = `data:,${"a".repeat(3e6)}`
  expect(() => argumentsOf("tabs.create", [{ url: long }])).toThrow("The value for 'arguments[0].url' is too long.")
  expect(argumentsOf("downloads.download", [{ url: long }])).toEqual([{ url: long }])
})

// An optional argument left out in front becomes undefined, so the others keep their positions: a
// zoom of 2 alone turns into [undefined, 2]. Null counts as left out too, except as the message of
// tabs.sendMessage, where it is a value to be sent.
test.each<[FunctionName, ReadonlyArray<unknown>, ReadonlyArray<unknown>]>([
  ["tabs.query", [], [undefined]],
  ["tabs.query", [{ active: true, title: null }, null], [{ active: true }]],
  ["tabs.update", [{ url: "a" }, null], [undefined, { url: "a" }]],
  ["tabs.update", [null, { url: "a" }], [undefined, { url: "a" }]],
  ["tabs.setZoom", [2], [undefined, 2]],
  ["tabs.reload", [{ bypassCache: true }], [undefined, { bypassCache: true }]],
  ["alarms.create", [{ when: 1.5 }], [undefined, { when: 1.5 }]],
  ["tabs.sendMessage", [1, null], [1, null, undefined]],
  ["events.listen", ["a", "b"], ["a", "b"]],
])("%s takes %j", (name, given, taken) => {
  expect(argumentsOf(name, given)).toEqual(taken)
})
