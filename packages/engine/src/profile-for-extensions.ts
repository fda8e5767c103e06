import type { PageId } from "./page.ts"

type TabZone = "Favorite" | "Pinned" | "Today"

/** A tab of the sidebar. */
export interface SidebarTab {
  readonly id: string
  /** Absent while the tab sleeps. */
  readonly page: PageId | undefined
  readonly url: string
  readonly title: string
  readonly favicon: string | null
  readonly group: string | null
  readonly opener: string | null
  /** Milliseconds since 1970, as all times here. */
  readonly lastShown: number
}

export interface TabsForExtensions {
  /** As the sidebar shows them; the same list until it changes. */
  readonly order: () => ReadonlyArray<{ readonly id: string; readonly zone: TabZone }>
  readonly active: () => string | null
  readonly find: (id: string) => SidebarTab | undefined
  readonly ofPage: (page: PageId) => string | undefined
  readonly select: (id: string) => void
  readonly close: (id: string) => void
  /** The place among all tabs; one that lies in another zone leads to the nearest end of the tab's own. */
  readonly move: (id: string, index: number) => void
  readonly pin: (id: string, isPinned: boolean) => void
  readonly sleep: (id: string) => void
  /** Loads the address, or what the tab has shown last, also in a tab that sleeps. */
  readonly load: (id: string, url?: string) => void
  readonly duplicate: (id: string) => string
  readonly setOpener: (id: string, opener: string) => void
}

export interface SidebarGroup {
  readonly id: string
  readonly name: string
  readonly color: string
  readonly collapsed: boolean
  readonly tabs: ReadonlyArray<string>
}

export interface GroupsForExtensions {
  readonly list: () => ReadonlyArray<SidebarGroup>
  /** Without a group the tabs get a new one. */
  readonly add: (tabs: ReadonlyArray<string>, group?: string) => string
  readonly leave: (tabs: ReadonlyArray<string>) => void
  readonly change: (id: string, patch: Partial<Pick<SidebarGroup, "name" | "color" | "collapsed">>) => void
  /** The place among all tabs that aren't in the group. */
  readonly move: (id: string, index: number) => void
}

/** What extensions may see and do of one profile beside its pages. */
export interface ProfileForExtensions {
  readonly tabs: TabsForExtensions
  readonly groups: GroupsForExtensions
  /** Hears of every change, shortly after it; the answer ends that. */
  readonly onChange: (listener: () => void) => () => void
}
