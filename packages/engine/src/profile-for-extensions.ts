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
  /** For good, but for a pin that was led away: that comes back to its place. */
  readonly close: (id: string) => void
  /** Closes the page of a favourite or pinned tab, which keeps its place. */
  readonly rest: (id: string) => void
  /** Wherever the page of a favourite or pinned tab goes now, the tab comes back to where it was, until the user goes on there. */
  readonly holdPlace: (id: string) => void
  /** The place among all tabs; one that lies in another zone leads to the nearest end of the tab's own. */
  readonly move: (id: string, index: number) => void
  readonly pin: (id: string, isPinned: boolean) => void
  readonly sleep: (id: string) => void
  /** Also in a tab that sleeps. */
  readonly load: (id: string, url: string) => void
  readonly reload: (id: string, ignoringCache?: boolean) => void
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

export interface VisitedPage {
  readonly url: string
  readonly title: string
  readonly lastVisit: number
  readonly visits?: number
}

export interface HistoryForExtensions {
  /** The newest first; the same list until it changes. */
  readonly list: () => ReadonlyArray<VisitedPage>
  readonly visit: (url: string, title: string) => void
  readonly forget: (isGone: (page: VisitedPage) => boolean) => void
}

export interface ClosedPage {
  readonly url: string
  readonly title: string
  readonly favicon: string | null
}

export interface ClosedTabsForExtensions {
  /** The newest last; each tab is the same object for as long as it is remembered. */
  readonly list: () => ReadonlyArray<ClosedPage>
  /** Gives the id of the tab. */
  readonly reopen: (tab: ClosedPage) => string | undefined
}

export interface ProfileDownload {
  readonly id: string
  readonly url: string
  readonly path: string
  readonly state: "Progressing" | "Paused" | "Completed" | "Cancelled" | "Interrupted"
  readonly receivedBytes: number
  readonly totalBytes: number
  readonly startedAt: number
}

export interface WantedDownload {
  readonly url: string
  /** What to save, when the address can't be fetched. */
  readonly bytes?: Uint8Array
  /** Below the folder of all downloads. */
  readonly path?: string | undefined
}

export interface DownloadsForExtensions {
  /** The newest first; a download is another object after each change. */
  readonly list: () => ReadonlyArray<ProfileDownload>
  /** Settles with the id once the download is listed. */
  readonly start: (wanted: WantedDownload) => Promise<string>
  readonly isThere: (id: string) => boolean
  readonly pause: (id: string) => void
  readonly resume: (id: string) => void
  readonly cancel: (id: string) => void
  /** Asks first when the file may run programs. */
  readonly open: (id: string) => void
  readonly reveal: (id: string) => void
  readonly openFolder: () => void
  readonly forget: (id: string) => void
  readonly deleteFile: (id: string) => Promise<void>
}

/** A pinned tab, or a folder of them. */
export interface PinnedRow {
  readonly id: string
  readonly title: string
  readonly url?: string
  readonly children?: ReadonlyArray<PinnedRow>
}

export interface ClearedData {
  readonly history?: boolean
  readonly cache?: boolean
  readonly downloads?: boolean
}

/** What extensions may see and do of one profile beside its pages. */
export interface ProfileForExtensions {
  readonly tabs: TabsForExtensions
  readonly groups: GroupsForExtensions
  readonly history: HistoryForExtensions
  readonly closedTabs: ClosedTabsForExtensions
  readonly downloads: DownloadsForExtensions
  readonly pinned: () => { readonly favorites: ReadonlyArray<PinnedRow>; readonly pinned: ReadonlyArray<PinnedRow> }
  /** The icon of a page, in whatever format its site has it. */
  readonly favicon: (url: string) => Promise<Uint8Array | undefined>
  /** Where the user's search engine answers the text. */
  readonly searchUrl: (text: string) => string
  /** History and downloads go back to that time, and the cache goes as a whole. */
  readonly clear: (data: ClearedData, since: number) => Promise<void>
  /** Hears of every change, shortly after it; the answer ends that. */
  readonly onChange: (listener: () => void) => () => void
}
