/*
 * Tells of groups that were made, removed, changed or moved, by comparing each reading with the
 * one that the last `refresh` kept. The first reading has nothing before it and tells nothing.
 */
import type { SidebarGroup } from "@ferrune/engine"
import { describeGroup } from "../api/tab-groups.ts"
import type { WholePartition } from "../gate/whole-partition.ts"
import { movedRows } from "./moved-rows.ts"

/**
 * Works both ways: what is now without what was gives the new groups, and the reverse gives the
 * removed ones.
 */
const without = (groups: ReadonlyMap<string, SidebarGroup>, others: ReadonlyMap<string, SidebarGroup>) =>
  [...groups.values()].filter(({ id }) => !others.has(id))

/** Tells the extensions of a profile what happens to its groups of tabs. */
export const makeGroupEvents = ({ tabs, profile, all }: Pick<WholePartition, "tabs" | "profile" | "all">) => {
  const { groups } = profile
  const describe = (group: SidebarGroup) => describeGroup(group, tabs.groupIdOf(group.id))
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
    // Without listeners this drops the reading, so changes made meanwhile aren't told later.
    told = now
    if (before === undefined || now === undefined) return
    const placesBefore = places
    // A group counts as one place, however many tabs it has: tab a followed by b and c of group g
    // gives a, g.
    places = now.size > 0 ? readPlaces() : []
    const tell = (name: string, group: SidebarGroup) => {
      for (const extension of listeners) extension.tell(`tabGroups.${name}`, describe(group))
    }
    for (const group of without(now, before)) tell("onCreated", group)
    for (const group of without(before, now)) tell("onRemoved", group)
    for (const group of now.values()) {
      const known = before.get(group.id)
      // Compared as extensions see them, so a change that the description doesn't show stays
      // untold.
      if (known && JSON.stringify(describe(known)) !== JSON.stringify(describe(group))) tell("onUpdated", group)
    }
    for (const { id } of movedRows(placesBefore, places)) {
      const group = before.has(id) ? now.get(id) : undefined
      if (group) tell("onMoved", group)
    }
  }

  return { refresh }
}
