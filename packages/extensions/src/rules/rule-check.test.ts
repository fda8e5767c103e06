/*
 * Checks the words with which rules are refused, what is left of an extension's damaged file, how
 * an update replaces rules, and which regular expressions are too large. Most cases change one
 * part of the valid rule `block`, so that the named problem is the only one.
 */
import { expect, test } from "vitest"
import type { Rule } from "./rule.ts"
import { checkRegexes, updatedRules, usableRules } from "./rule-check.ts"

const block: Rule = { id: 1, condition: { urlFilter: "ads" }, action: { type: "block" } }
const redirect = (to: Rule["action"]["redirect"]): Rule["action"] => ({
  type: "redirect",
  ...(to ? { redirect: to } : {}),
})
const append = (header: string, value = "1"): Rule["action"] => ({
  type: "modifyHeaders",
  requestHeaders: [{ header, operation: "append", value }],
})

test.each<[string, Partial<Rule>]>([
  ["does not have a unique ID", { id: 7 }],
  ['"priority" key', { priority: 0 }],
  ['empty list as the value for the "resourceTypes" key', { condition: { resourceTypes: [] } }],
  [
    "includes and excludes the same request method",
    { condition: { requestMethods: ["get"], excludedRequestMethods: ["get"] } },
  ],
  ["Only session-scoped rules", { condition: { tabIds: [1] } }],
  ['one of "urlFilter" or "regexFilter"', { condition: { urlFilter: "a", regexFilter: "a" } }],
  ['"allowAllRequests" action can only', { action: { type: "allowAllRequests" } }],
  ["javascript urls", { action: redirect({ url: "javascript:1" }) }],
  ["without specifying", { action: redirect({ regexSubstitution: "\\1" }) }],
  ["At least one of these keys", { action: { type: "modifyHeaders" } }],
  ["invalid request header to be appended", { action: append("dnt") }],
  ["invalid header value", { action: append("via", "日本") }],
])("a rule is refused: %s", (problem, part) => {
  // The rule to be added has id 1 unless the case says otherwise, so only `{ id: 7 }` meets the
  // known one.
  const known = [{ ...block, id: 7 }]
  expect(() => updatedRules(known, { addRules: [{ ...block, ...part }] }, false)).toThrow(problem)
})

test("of an extension's files only those rules count that can be used", () => {
  const damaged = [
    null,
    { id: 2 },
    { ...block, action: { type: "redirect", redirect: null } },
    { ...block, priority: 0 },
  ]
  // Each damaged rule is left out by itself, and the valid one behind them still counts.
  expect(usableRules([...damaged, block])).toEqual([block])
  expect(usableRules({})).toEqual([])
  const without = (parameter: string) => ({
    ...block,
    action: redirect({ transform: { queryTransform: { removeParams: [parameter] } } }),
  })
  // Half of a surrogate pair is replaced by U+FFFD, and the rule stays in use.
  expect(usableRules([without("half a \ud800")])).toEqual([without("half a \ufffd")])
})

test("rules are replaced under their ids, up to a limit", () => {
  const known = [{ ...block, id: 7 }]
  // Removal comes first, so 7 is free to be added again, and the unknown 8 does no harm. `tabIds`
  // passes because these are session rules.
  const change = { removeRuleIds: [7, 8], addRules: [{ ...block, id: 7, condition: { tabIds: [1] } }] }
  expect(updatedRules(known, change, true)).toEqual(change.addRules)
  // The ids run from 1 to 5001 without a duplicate, so nothing but the limit of 5,000 can refuse
  // them.
  const many = Array.from({ length: 5001 }, (_, at) => ({ ...block, id: at + 1 }))
  expect(() => updatedRules([], { addRules: many }, true)).toThrow("Session rule count exceeded.")
})

// Lookahead and back references count as wrong syntax. The limit lies between 37 and 38 repeats of
// the hexadecimal class, and the long literal text before the 37 doesn't push it over. The run of
// open brackets is refused for its size, though its syntax is wrong too.
test.each([
  ["incorrect value", "a(?=b)"],
  ["incorrect value", "(a)\\1"],
  ["2KB", "[0-9a-f]{38}"],
  ["2KB", "x{1000}".repeat(200)],
  ["2KB", "[".repeat(100_000)],
  [undefined, "^https://a-very-long-name\\.that-is-compared-first\\.example/and-so-is-its-path/[0-9a-f]{37}(?i:a)"],
])("rules are refused for %s: %s", async (problem, regexFilter) => {
  const checked = checkRegexes([block, { ...block, condition: { regexFilter } }])
  if (problem) await expect(checked).rejects.toThrow(problem)
  else await checked
})
