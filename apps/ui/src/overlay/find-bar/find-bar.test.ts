/*
 * Runs the find bar through browser states and messages, and checks the model or the commands that
 * come out. `closed` builds a state without an overlay of its own, and `finding` lays a Find
 * overlay with a request number over it. `after` gives the model that a sequence leads to, from
 * which `ran` takes one more step to show what that step alone runs. The count text is checked
 * apart from the layer, as a plain function of four values.
 */
import { focusElement, selectElementText } from "@ferrune/interface/runtime"
import { type BrowserState, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someProfile, someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { findCountText } from "./find-count-text.ts"
import { FindBar } from "./index.ts"

const secret = ProfileId.make("secret")
const profiles = [someProfile(), someProfile({ id: secret, private: true })]
const closed = (over: Partial<BrowserState> = {}) => changed(someState({ profiles, ...over }))
/**
 * `over` is spread last, so it can set the active profile and would also replace the overlay if it
 * held one. A higher `request` stands for the bar being asked for again.
 */
const finding = (request: number, searched = false, over: Partial<BrowserState> = {}) =>
  closed({ overlay: { _tag: "Find", request, searched, matches: 0, active: 0 }, ...over })

const typed = { _tag: "UpdatedQuery", value: "rime" } as const
const find = (text: string, forward = true) => sendCommand({ _tag: "FindInPage", text, forward })
const focus = [focusElement("FindBar.query"), selectElementText("FindBar.query")]

// Only the first case searches: its request 2 is unanswered and "rime" was kept. In the second,
// `searched` is true. In the third, the query is empty, so there is nothing to send even though no
// answer exists.
test("the last query comes back selected, and is searched unless the page has already answered it", () => {
  const closedAgain = after(FindBar, finding(1), typed, closed(), { _tag: "CompletedWaitForExit" })
  expect(ran(FindBar, closedAgain, finding(2))).toEqual([...focus, find("rime")])
  const open = after(FindBar, finding(1), typed, finding(1, true))
  expect(ran(FindBar, open, finding(2, true))).toEqual(focus)
  expect(ran(FindBar, FindBar.initial, finding(1))).toEqual(focus)
})

test("what was sought in a private profile is never seen in another", () => {
  const inPrivate = { activeProfileId: secret }
  // The query survives closing and reopening within the private profile. It is lost on closing
  // into another profile, on passing through one while closed, and on moving straight from the
  // open bar to request 2 elsewhere.
  const sought = [finding(1, false, inPrivate), typed] as const
  expect(after(FindBar, ...sought, closed(inPrivate), finding(2, false, inPrivate)).query).toBe("rime")
  expect(after(FindBar, ...sought, closed()).query).toBe("")
  expect(after(FindBar, ...sought, closed(inPrivate), closed(), finding(2)).query).toBe("")
  expect(after(FindBar, ...sought, finding(2)).query).toBe("")
})

test("it steps both ways, and not at all without a query", () => {
  const open = after(FindBar, finding(1), typed)
  expect(ran(FindBar, open, { _tag: "PressedEnter", shift: true })).toEqual([find("rime", false)])
  // A click also brings the focus back to the field but doesn't select its text, so just the first
  // of the two `focus` commands is expected.
  expect(ran(FindBar, open, { _tag: "ClickedNext" })).toEqual([find("rime"), focus[0]])
  const empty = after(FindBar, finding(1))
  expect(ran(FindBar, empty, { _tag: "PressedEnter", shift: false })).toEqual([])
  // Emptying the field still sends a search for "", whereas stepping with an empty query sends
  // nothing.
  expect(ran(FindBar, open, { _tag: "UpdatedQuery", value: "" })).toEqual([find("")])
})

test.each([
  ["", true, 3, 1, ""],
  ["rime", false, 0, 0, ""],
  ["rime", true, 0, 0, "No matches"],
  ["rime", true, 1, 0, "1 match"],
  ["rime", true, 12, 0, "12 matches"],
  ["rime", true, 12, 3, "3 of 12"],
])("searching %o (answered: %s, %i matches, number %i) counts %o", (query, searched, matches, active, text) => {
  expect(findCountText(query, searched, matches, active)).toBe(text)
})
