import type { MenuItem } from "@ferrune/engine"

export const SEPARATOR: MenuItem = { _tag: "Separator" }

export const action = (label: string, run: () => void, enabled = true): Extract<MenuItem, { _tag: "Action" }> => ({
  _tag: "Action",
  label,
  run,
  enabled,
})

/** One menu of several groups, with a line between those that have any items. */
export const inGroups = (...groups: ReadonlyArray<ReadonlyArray<MenuItem>>): ReadonlyArray<MenuItem> =>
  groups.filter((group) => group.length > 0).flatMap((group, index) => (index === 0 ? group : [SEPARATOR, ...group]))
