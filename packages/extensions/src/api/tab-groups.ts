/*
 * Lets extensions read, change, move and fill the profile's tab groups. The groups carry ids and
 * colour names of their own, so `find` turns an extension's number into a group through
 * `groupIdOf`, and `describeGroup` turns a group back into what extensions expect. Window ids go
 * through `windowOf` for its error alone, since groups are told as part of the main window.
 */
import type { SidebarGroup } from "@ferrune/engine"
import { MAIN_WINDOW } from "../extension/window-id.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"
import { windowOf } from "./tabs.ts"

interface Patch {
  readonly title?: string
  readonly color?: string
  readonly collapsed?: boolean
}

interface Query extends Patch {
  readonly windowId?: number
}

interface Grouping {
  readonly tabIds: number | ReadonlyArray<number>
  readonly groupId?: number
  readonly createProperties?: { readonly windowId?: number }
}

/** As the sidebar names them, by the names that extensions use. */
const COLORS: Readonly<Record<string, string>> = {
  grey: "Gray",
  blue: "Blue",
  red: "Red",
  yellow: "Yellow",
  green: "Green",
  pink: "Pink",
  purple: "Purple",
  cyan: "Cyan",
  orange: "Orange",
}

/**
 * Reads COLORS backwards: `Gray` gives `grey`. A name that isn't listed gives `grey` too.
 */
const colorOf = (name: string): string => Object.entries(COLORS).find(([, own]) => own === name)?.[0] ?? "grey"

export const describeGroup = ({ name, color, collapsed }: SidebarGroup, id: number) => ({
  id,
  windowId: MAIN_WINDOW,
  title: name,
  color: colorOf(color),
  collapsed,
  shared: false,
})

export const tabGroupsApi = ({ profile, groupIdOf }: PartitionContext): ApiFunctions => {
  const { groups } = profile
  const describe = (group: SidebarGroup) => describeGroup(group, groupIdOf(group.id))
  const find = (id: number): SidebarGroup => {
    const group = groups.list().find((one) => groupIdOf(one.id) === id)
    if (group === undefined) throw new Error(`No group with id: ${id}.`)
    return group
  }

  return {
    "tabs.group": (caller, { tabIds, groupId, createProperties }: Grouping) => {
      windowOf(caller, createProperties?.windowId)
      // One number and a list both become a list: 5 gives [5].
      const ids = [tabIds].flat()
      if (ids.length === 0) throw new Error("At least one tab is needed for a group.")
      return caller.tabs.group(ids, typeof groupId === "number" ? find(groupId).id : undefined)
    },
    "tabs.ungroup": ({ tabs }, ids: number | ReadonlyArray<number>) => tabs.ungroup([ids].flat()),
    "tabGroups.get": (_, id: number) => describe(find(id)),
    "tabGroups.query": (caller, { windowId, ...query }: Query = {}) => {
      windowOf(caller, windowId)
      // Fields left undefined or null don't narrow the result. The rest must be strictly equal, so
      // a title is no pattern here.
      const wanted = Object.entries(query).filter(([, value]) => value !== undefined && value !== null)
      return groups
        .list()
        .map(describe)
        .filter((group) => wanted.every(([name, value]) => (group as Record<string, unknown>)[name] === value))
    },
    "tabGroups.update": (_, id: number, { title, color, collapsed }: Patch) => {
      const group = find(id)
      // Own keys only, so an inherited name such as `toString` is refused before anything changes.
      if (color !== undefined && !Object.hasOwn(COLORS, color)) throw new Error(`Invalid value for color: ${color}.`)
      groups.change(group.id, {
        ...(title === undefined ? {} : { name: title }),
        ...(color === undefined ? {} : { color: COLORS[color] ?? "Gray" }),
        ...(collapsed === undefined ? {} : { collapsed }),
      })
      // Found afresh, so the answer tells the group as it stands after the change.
      return describe(find(id))
    },
    "tabGroups.move": (caller, id: number, { index, windowId }: { index: number; windowId?: number }) => {
      windowOf(caller, windowId)
      // Minus one means the end, which infinity expresses as a place beyond every other.
      groups.move(find(id).id, index === -1 ? Number.POSITIVE_INFINITY : index)
      return describe(find(id))
    },
  }
}
