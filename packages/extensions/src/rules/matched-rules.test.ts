/*
 * Takes one page through two changes of document, with events that differ in their request id and
 * in whether they bring a document.
 */
import type { NativePage, RuleApplied } from "@ferrune/platform"
import { expect, test } from "vitest"
import { MatchedRules } from "./matched-rules.ts"

const page = { id: 1, tabId: 1 } as NativePage

const applied = (requestId: string, bringsDocument: boolean): RuleApplied => ({
  page,
  extension: "",
  set: "",
  rule: 1,
  isAction: true,
  blocks: true,
  bringsDocument,
  request: { url: "", method: "get", type: "", requestId },
})

test("what changed the request for a document counts for that document, and nothing of the one before", () => {
  const matched = new MatchedRules()
  matched.add(applied("script", false))
  matched.add(applied("given up", true))
  // The new id starts the count again at 1 and its second event makes it 2, so "given up" no
  // longer counts.
  for (const _ of ["address", "headers"]) matched.add(applied("document", true))
  expect(matched.badge(1)).toBe("1")
  matched.leave(page)
  expect(matched.badge(1)).toBe("2")
  // No document was awaited this time, so the count is cleared.
  matched.leave(page)
  expect(matched.badge(1)).toBe("")
})
