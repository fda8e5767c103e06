import { randomUUID } from "node:crypto"
import { GroupId, type TabGroup, type TabId } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { SidebarOperations } from "../../operations.ts"
import type { ProfileRecord } from "../../state/records.ts"

type Groups = Pick<
  SidebarOperations,
  | "groupOf"
  | "groupsShown"
  | "addToGroup"
  | "createGroup"
  | "ungroup"
  | "leaveGroup"
  | "changeGroup"
  | "toggleGroupCollapsed"
  | "closeGroup"
>

const without = (group: TabGroup, tabs: ReadonlyArray<TabId>): TabGroup =>
  group.tabs.some((id) => tabs.includes(id)) ? { ...group, tabs: group.tabs.filter((id) => !tabs.includes(id)) } : group

export const makeGroups = (browser: BrowserContext): Groups => {
  const find = (id: GroupId) => browser.groups.find((group) => group.id === id)
  const groupOf = (tab: TabId) => browser.groups.find((group) => group.tabs.includes(tab))

  /** The profile of the first of the tabs that exists. */
  const ownerOf = (tabs: ReadonlyArray<TabId>): ProfileRecord | undefined =>
    tabs.flatMap((id) => browser.tabs.get(id) ?? [])[0]?.profile

  const inSidebarOrder = (group: TabGroup): TabGroup => {
    const order = ownerOf(group.tabs)?.order ?? []
    return { ...group, tabs: order.map(({ id }) => id).filter((id) => group.tabs.includes(id)) }
  }

  const addToGroup: Groups["addToGroup"] = (id, tabs) => {
    const group = find(id)
    const owner = group && ownerOf([...group.tabs, ...tabs])
    if (!group || !owner) return
    const joining = tabs.filter((tab) => browser.tabs.get(tab)?.profile === owner && !group.tabs.includes(tab))
    browser.arrange(owner, { _tag: "Group", joining, members: group.tabs })
    browser.groups = browser.groups.map((other) =>
      other.id === id ? { ...other, tabs: [...group.tabs, ...joining] } : without(other, joining),
    )
    browser.persistence.changed(owner)
    if (owner === browser.profile) browser.showTabs()
    browser.publish()
  }

  const changeGroup: Groups["changeGroup"] = (id, patch) => {
    const owner = ownerOf(find(id)?.tabs ?? [])
    browser.groups = browser.groups.map((group) => (group.id === id ? { ...group, ...patch } : group))
    if (owner) browser.persistence.changed(owner)
    browser.publish()
  }

  return {
    groupOf,
    groupsShown: () => browser.groups.map(inSidebarOrder).filter(({ tabs }) => tabs.length > 0),
    addToGroup,

    createGroup: (name, color, tabs) => {
      const id = GroupId.make(randomUUID())
      browser.groups = [...browser.groups, { id, name, color, collapsed: false, tabs: [] }]
      addToGroup(id, tabs)
      browser.publish()
      return id
    },

    ungroup: (tabs) => {
      browser.groups = browser.groups.map((group) => without(group, tabs))
      for (const id of tabs) {
        const owner = ownerOf([id])
        if (owner) browser.persistence.changed(owner)
      }
      browser.publish()
    },

    leaveGroup: (tab) => {
      const group = groupOf(tab)
      if (group === undefined) return
      const rest = without(group, [tab])
      browser.groups = browser.groups.flatMap((other) =>
        other !== group ? [other] : rest.tabs.length > 0 ? [rest] : [],
      )
    },

    changeGroup,
    toggleGroupCollapsed: (id) => changeGroup(id, { collapsed: !find(id)?.collapsed }),

    closeGroup: (id, reopenable) => {
      const group = find(id)
      if (group === undefined) return
      browser.groups = browser.groups.filter((other) => other !== group)
      browser.remove(group.tabs, reopenable)
      browser.publish()
    },
  }
}
