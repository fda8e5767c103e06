/*
 * Shows extensions the tab groups of one profile and lets them change these. Tabs of other
 * profiles are filtered out of requests, and a group counts as the profile's own by its first tab.
 */
import type { GroupsForExtensions } from "@ferrune/engine"
import { GroupColor, type TabGroup, type TabId } from "@ferrune/protocol"
import { Schema } from "effect"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

const isColor = Schema.is(GroupColor)

export const groupsFor = (browser: Cores, owner: () => ProfileRecord): GroupsForExtensions => {
  const isOwn = (id: string): id is TabId => browser.tabs.get(id as TabId)?.profile === owner()
  const list = () => browser.tabs.groupsShown().filter(({ tabs: [first = ""] }) => isOwn(first))
  const find = (id: string): TabGroup => {
    const group = list().find((one) => one.id === id)
    if (group === undefined) throw new Error("The group is gone")
    return group
  }

  /** Among all tabs that aren't in the group. */
  const move = (id: string, index: number) => {
    const { tabs } = find(id)
    const [first, ...rest] = tabs
    if (first === undefined) return
    const others = owner().order.filter((row) => !tabs.includes(row.id))
    // The index counts rows outside the group, while the move needs a place among the Today rows
    // without the first tab. In A, g1, g2, B, C, index 2 means C, which stands at 3 in A, g2, B,
    // C.
    const next = others[index]
    const today = owner().order.filter((row) => row.zone === "Today" && row.id !== first)
    const at = next === undefined ? today.length : today.findIndex((row) => row.id === next.id)
    // A next row outside Today is not found and gives -1, which becomes the top of the zone. The
    // other members then join the first tab.
    browser.tabs.move(first, "Today", Math.max(0, at))
    browser.tabs.arrange(owner(), { _tag: "Group", joining: rest, members: [first] })
    browser.window.publish()
  }

  /** Where the first of the tabs stands, or after those that it leaves behind in its group. */
  const createInPlace = (tabs: ReadonlyArray<TabId>): string => {
    const order = owner().order.map(({ id }) => id)
    // Takes the tabs in sidebar order, whatever order they were given in.
    const joining = order.filter((id) => tabs.includes(id))
    const [first] = joining
    if (first === undefined) return browser.tabs.createGroup("", "Gray", [])
    const left = browser.tabs.groupOf(first)?.tabs ?? []
    const others = order.filter((id) => !tabs.includes(id))
    let index = order.indexOf(first)
    // Steps over the tabs that stay in the old group, so that the new one doesn't split it. Taking
    // y out of the group x, y, z in A, x, y, z, B starts at z and ends before B.
    while (left.some((id) => id === others[index])) index++
    const group = browser.tabs.createGroup("", "Gray", joining)
    move(group, index)
    return group
  }

  return {
    list,
    add: (tabs, group) => {
      const own = tabs.filter(isOwn)
      if (group === undefined) return createInPlace(own)
      browser.tabs.addToGroup(find(group).id, own)
      return group
    },
    leave: (tabs) => browser.tabs.ungroup(tabs.filter(isOwn)),
    // A colour that the schema doesn't know is left out, and the group keeps the one it has.
    change: (id, { color, ...patch }) =>
      browser.tabs.changeGroup(find(id).id, { ...patch, ...(isColor(color) ? { color } : {}) }),
    move,
  }
}
