import type { MenuItem } from "@ferrune/engine"
import type { MenuEntry } from "@ferrune/protocol"

interface BuiltMenu {
  readonly entries: ReadonlyArray<MenuEntry>
  /** What each numbered `Action` entry runs. */
  readonly runs: ReadonlyMap<number, () => void>
}

/** Describes a menu to the interface, which answers with the number of the chosen entry. */
export const buildMenu = (menu: ReadonlyArray<MenuItem>): BuiltMenu => {
  const runs = new Map<number, () => void>()

  const entriesOf = (items: ReadonlyArray<MenuItem>): ReadonlyArray<MenuEntry> => items.flatMap(entryOf)

  const entryOf = (item: MenuItem): ReadonlyArray<MenuEntry> => {
    switch (item._tag) {
      case "Action": {
        const id = runs.size
        runs.set(id, item.run)
        return [{ _tag: "Action", id, label: item.label, enabled: item.enabled ?? true, checked: item.checked ?? null }]
      }
      case "Submenu":
        return [{ _tag: "Submenu", label: item.label, enabled: item.enabled ?? true, items: entriesOf(item.items) }]
      case "Header":
        return [{ _tag: "Header", label: item.label }]
      case "Separator":
        return [{ _tag: "Separator" }]
      case "Edit":
        return []
    }
  }

  return { entries: entriesOf(menu), runs }
}
