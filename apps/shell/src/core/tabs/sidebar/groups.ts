/*
 * Keeps the tab groups in one list, browser.tabs.groups, that all profiles share. A group holds no
 * profile: its owner is found through its tabs, so a group without tabs belongs to nobody. Changes
 * replace the list and its groups instead of altering them. A tab is in one group at most, because
 * joining a group takes it out of the others.
 */
import { randomUUID } from "node:crypto"
import { type GroupColor, GroupId, type TabGroup, type TabId } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

/**
 * A group that loses nothing is returned as the same object.
 */
const without = (group: TabGroup, tabs: ReadonlyArray<TabId>): TabGroup =>
  group.tabs.some((id) => tabs.includes(id)) ? { ...group, tabs: group.tabs.filter((id) => !tabs.includes(id)) } : group

export const makeGroups = (browser: Cores) => {
  const find = (id: GroupId) => browser.tabs.groups.find((group) => group.id === id)
  const groupOf = (tab: TabId): TabGroup | undefined => browser.tabs.groups.find((group) => group.tabs.includes(tab))

  /** The profile of the first of the tabs that exists. */
  const ownerOf = (tabs: ReadonlyArray<TabId>): ProfileRecord | undefined =>
    tabs.flatMap((id) => browser.tabs.get(id) ?? [])[0]?.profile

  // The stored list is in order of joining, and this puts it in the order of the sidebar. Tabs
  // missing from the owner's order drop out.
  const inSidebarOrder = (group: TabGroup): TabGroup => {
    const order = ownerOf(group.tabs)?.order ?? []
    return { ...group, tabs: order.map(({ id }) => id).filter((id) => group.tabs.includes(id)) }
  }

  const addToGroup = (id: GroupId, tabs: ReadonlyArray<TabId>) => {
    const group = find(id)
    // Present members decide the profile before the newcomers do, so a new, empty group takes the
    // profile of its first existing tab. Tabs of other profiles are then filtered out.
    const owner = group && ownerOf([...group.tabs, ...tabs])
    if (!group || !owner) return
    const joining = tabs.filter((tab) => browser.tabs.get(tab)?.profile === owner && !group.tabs.includes(tab))
    browser.tabs.arrange(owner, { _tag: "Group", joining, members: group.tabs })
    browser.tabs.groups = browser.tabs.groups.map((other) =>
      other.id === id ? { ...other, tabs: [...group.tabs, ...joining] } : without(other, joining),
    )
    browser.persistence.changed(owner)
    // Joining can move tabs to another zone, so the shown profile's tabs are laid out again.
    if (owner === browser.profiles.shown) browser.window.showTabs()
    browser.window.publish()
  }

  const changeGroup = (id: GroupId, patch: Partial<Pick<TabGroup, "name" | "color" | "collapsed">>) => {
    const owner = ownerOf(find(id)?.tabs ?? [])
    browser.tabs.groups = browser.tabs.groups.map((group) => (group.id === id ? { ...group, ...patch } : group))
    if (owner) browser.persistence.changed(owner)
    browser.window.publish()
  }

  return {
    groupOf,
    groupsShown: (): ReadonlyArray<TabGroup> =>
      browser.tabs.groups.map(inSidebarOrder).filter(({ tabs }) => tabs.length > 0),
    addToGroup,

    createGroup: (name: string, color: GroupColor, tabs: ReadonlyArray<TabId>): GroupId => {
      const id = GroupId.make(randomUUID())
      // The group starts empty and gets its tabs through addToGroup, which also removes them from
      // their former groups. Were they listed here already, they would count as members and not as
      // joining.
      browser.tabs.groups = [...browser.tabs.groups, { id, name, color, collapsed: false, tabs: [] }]
      addToGroup(id, tabs)
      browser.window.publish()
      return id
    },

    ungroup: (tabs: ReadonlyArray<TabId>) => {
      browser.tabs.groups = browser.tabs.groups.map((group) => without(group, tabs))
      for (const id of tabs) {
        const owner = ownerOf([id])
        if (owner) browser.persistence.changed(owner)
      }
      browser.window.publish()
    },

    /** A tab that closes leaves its group; a group without tabs goes. */
    leaveGroup: (tab: TabId) => {
      const group = groupOf(tab)
      if (group === undefined) return
      // Works on the shared list alone, without saving or publishing. The group is matched by
      // identity, so rest takes its place in the list or nothing does.
      const rest = without(group, [tab])
      browser.tabs.groups = browser.tabs.groups.flatMap((other) =>
        other !== group ? [other] : rest.tabs.length > 0 ? [rest] : [],
      )
    },

    changeGroup,
    toggleGroupCollapsed: (id: GroupId) => changeGroup(id, { collapsed: !find(id)?.collapsed }),

    closeGroup: (id: GroupId, reopenable: boolean) => {
      const group = find(id)
      if (group === undefined) return
      // The group goes before its tabs do, so that leaveGroup finds no group for them while they
      // close.
      browser.tabs.groups = browser.tabs.groups.filter((other) => other !== group)
      browser.tabs.removeTogether(group.tabs, reopenable)
      browser.window.publish()
    },
  }
}
