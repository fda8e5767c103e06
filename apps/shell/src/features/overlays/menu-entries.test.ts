import type { MenuItem } from "@ferrune/engine"
import { expect, it } from "vitest"
import { buildMenu } from "./menu-entries.ts"

it("numbers the items of the whole tree in reading order and leaves out the editing items", () => {
  const chosen: Array<string> = []
  const action = (label: string): MenuItem => ({ _tag: "Action", label, run: () => void chosen.push(label) })
  const { entries, runs } = buildMenu([
    action("a"),
    { _tag: "Submenu", label: "More", items: [action("b"), { _tag: "Edit", role: "Copy" }, { _tag: "Separator" }] },
    { _tag: "Action", label: "c", run: () => void chosen.push("c"), enabled: false, checked: true },
  ])
  expect(entries).toEqual([
    { _tag: "Action", id: 0, label: "a", enabled: true, checked: null },
    {
      _tag: "Submenu",
      label: "More",
      enabled: true,
      items: [{ _tag: "Action", id: 1, label: "b", enabled: true, checked: null }, { _tag: "Separator" }],
    },
    { _tag: "Action", id: 2, label: "c", enabled: false, checked: true },
  ])
  for (const id of [2, 1, 0]) runs.get(id)?.()
  expect(chosen).toEqual(["c", "b", "a"])
})
