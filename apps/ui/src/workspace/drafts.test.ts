import { TabId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { pageDraftsOf } from "./drafts.ts"

test("what was begun about a page comes up in its own tab only, and goes with that", () => {
  const drafts = pageDraftsOf<string>("Test")
  const at = (tab: string, ...tabs: ReadonlyArray<string>) => ({
    profile: "default",
    scope: "",
    tab,
    url: "",
    tabs: tabs.map((id) => ({ id: TabId.make(id), title: "", url: "", asleep: false })),
  })
  const keep = (tab: string, draft: string | undefined, ...tabs: ReadonlyArray<string>) =>
    drafts.keep(at(tab, ...tabs), draft).run(new AbortController().signal)
  const found = (...tabs: ReadonlyArray<string>) => tabs.map((tab) => drafts.find(at(tab, ...tabs)))

  keep("a", "A", "a", "b", "c")
  keep("b", "B", "a", "b", "c")
  expect(found("a", "b", "c")).toEqual(["A", "B", undefined])
  expect(found("b", "c")).toEqual(["B", undefined])
  keep("c", "C", "b", "c")
  keep("b", undefined, "b", "c")
  expect(found("a", "b", "c")).toEqual([undefined, undefined, "C"])
})
