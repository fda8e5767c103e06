import type { SidebarGroup } from "@ferrune/engine"
import { movedRows } from "../moved-rows.ts"
import type { PartitionContext } from "../partition-context.ts"
import { MAIN_WINDOW } from "../tabs.ts"
import type { ApiFunctions } from "./api.ts"
import { checkPlace, checkWindow } from "./tabs.ts"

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

const colorOf = (name: string): string => Object.entries(COLORS).find(([, own]) => own === name)?.[0] ?? "grey"

const without = (groups: ReadonlyMap<string, SidebarGroup>, others: ReadonlyMap<string, SidebarGroup>) =>
  [...groups.values()].filter(({ id }) => !others.has(id))

export const makeTabGroups = ({ tabs, profile, all }: PartitionContext) => {
  const { groups } = profile
  const describe = ({ id, name, color, collapsed }: SidebarGroup) => ({
    id: tabs.groupIdOf(id),
    windowId: MAIN_WINDOW,
    title: name,
    color: colorOf(color),
    collapsed,
    shared: false,
  })
  const find = (id: number): SidebarGroup => {
    const group = groups.list().find((one) => tabs.groupIdOf(one.id) === id)
    if (group === undefined) throw new Error(`No group with id: ${id}.`)
    return group
  }
  const rowsOf = (ids: number | ReadonlyArray<number>) =>
    [ids].flat().map((id) => {
      const tab = tabs.known(id)
      const { row } = tab
      checkPlace(tabs, tab)
      if (row === undefined) throw new Error(`No tab with id: ${id}.`)
      return row.id
    })

  const api: ApiFunctions = {
    "tabs.group": (_, { tabIds, groupId, createProperties }: Grouping) => {
      checkWindow(createProperties?.windowId)
      const rows = rowsOf(tabIds)
      if (rows.length === 0) throw new Error("At least one tab is needed for a group.")
      return tabs.groupIdOf(groups.add(rows, typeof groupId === "number" ? find(groupId).id : undefined))
    },
    "tabs.ungroup": (_, ids: number | ReadonlyArray<number>) => groups.leave(rowsOf(ids)),
    "tabGroups.get": (_, id: number) => describe(find(id)),
    "tabGroups.query": (_, { windowId, ...query }: Query = {}) => {
      checkWindow(windowId)
      const wanted = Object.entries(query).filter(([, value]) => value !== undefined && value !== null)
      return groups
        .list()
        .map(describe)
        .filter((group) => wanted.every(([name, value]) => (group as Record<string, unknown>)[name] === value))
    },
    "tabGroups.update": (_, id: number, { title, color, collapsed }: Patch) => {
      const group = find(id)
      if (color !== undefined && !Object.hasOwn(COLORS, color)) throw new Error(`Invalid value for color: ${color}.`)
      groups.change(group.id, {
        ...(title === undefined ? {} : { name: title }),
        ...(color === undefined ? {} : { color: COLORS[color] ?? "Gray" }),
        ...(collapsed === undefined ? {} : { collapsed }),
      })
      return describe(find(id))
    },
    "tabGroups.move": (_, id: number, { index, windowId }: { index: number; windowId?: number }) => {
      checkWindow(windowId)
      groups.move(find(id).id, index === -1 ? Number.POSITIVE_INFINITY : index)
      return describe(find(id))
    },
  }

  const read = () => new Map(groups.list().map((group) => [group.id, group]))
  /** Where the groups lie among the tabs that are in none. */
  const readPlaces = () => [...new Set(tabs.listed.map(({ row }) => row?.group ?? row?.id ?? ""))]
  let told: ReadonlyMap<string, SidebarGroup> | undefined
  let places: ReadonlyArray<string> = []

  /** Tells the extensions what has changed since the last time. */
  const refresh = () => {
    const listeners = all().filter((extension) => extension.has("tabGroups"))
    const now = listeners.length > 0 ? read() : undefined
    const before = told ?? now
    told = now
    if (before === undefined || now === undefined) return
    const placesBefore = places
    places = now.size > 0 ? readPlaces() : []
    const tell = (name: string, group: SidebarGroup) => {
      for (const extension of listeners) extension.tell(`tabGroups.${name}`, describe(group))
    }
    for (const group of without(now, before)) tell("onCreated", group)
    for (const group of without(before, now)) tell("onRemoved", group)
    for (const group of now.values()) {
      const known = before.get(group.id)
      if (known && JSON.stringify(describe(known)) !== JSON.stringify(describe(group))) tell("onUpdated", group)
    }
    for (const { id } of movedRows(placesBefore, places)) {
      const group = before.has(id) ? now.get(id) : undefined
      if (group) tell("onMoved", group)
    }
  }

  return { api, refresh }
}
