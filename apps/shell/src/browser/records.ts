import type { BrowserStore, BrowserStoreState } from "@ferrune/browser-state"
import type { HostWindow, Page, PageHistory, Session, View } from "@ferrune/engine"
import type {
  Boost,
  ExtensionInstall,
  History,
  LiveFolder,
  MediaReport,
  ModManifest,
  ModSurface,
  ModView,
  PageProblem,
  ProfileIcon,
  ProfileId,
  RazaziVavId,
  SitePermission,
  TabId,
  ThemeId,
  Toast,
} from "@ferrune/protocol"
import type { Fiber, Scope } from "effect"

/** A task that runs until its owner stops it. */
export type BackgroundTask = Fiber.Fiber<unknown, unknown>

/** The main process's record of one open tab, changed in place. */
export interface TabRecord {
  readonly id: TabId
  readonly profile: ProfileRecord
  /** Null while the tab sleeps. */
  view: View | null
  contents: Page | null
  /** Follows the page's events. */
  watcher: BackgroundTask | null
  /** The last known address, kept while asleep. */
  url: string
  title: string
  favicon: string | null
  /** The user's name for a favourite or pinned tab. */
  name: string | null
  /** What the tab's next page restores. */
  history: PageHistory | null
  /** The last history of a page that had an address, for while there is none. */
  committed: PageHistory | null
  /** The address of the last recorded visit, which an in-page navigation rewrites. */
  visited: string | null
  /** Wall-clock milliseconds. */
  lastShown: number
  /** Monotonic milliseconds. */
  heardAt: number | null
  media: MediaReport | null
  problem: PageProblem | null
  /** From the moment a sleeping tab gets a page until that page is ready; the snapshot stands in for it. */
  waking: { readonly snapshot: string | null } | null
  /** The page's colour at its top edge. */
  color: string | null
  /** The tab's identity among synced devices. */
  syncId?: string | undefined
}

export interface SitePermissionDecision {
  readonly origin: string
  readonly permission: SitePermission
  readonly setting: "Allow" | "Block"
}

/** The installed mods of one profile. */
export interface ModHost {
  readonly start: () => void
  /** Writes what is not saved yet before it returns. */
  readonly flush: () => void
  readonly views: () => ReadonlyArray<ModView>
  readonly show: (id: string, surface: ModSurface, visible: boolean) => void
  readonly share: (id: string, instance: string, value: string) => void
  readonly find: (id: string) => ModView | undefined
  readonly save: (manifest: ModManifest, enabled?: boolean) => void
  readonly enable: (id: string, enabled: boolean) => void
  readonly remove: (id: string) => void
  readonly refresh: (id: string) => void
}

/** The main process's record of one profile. Its sidebar changes through `dispatch` alone. */
export interface ProfileRecord extends Readonly<BrowserStoreState> {
  readonly dispatch: BrowserStore["dispatch"]
  readonly id: ProfileId
  readonly private: boolean
  name: string
  themeId: ThemeId
  icon: ProfileIcon
  readonly dir: string
  readonly session: Session
  extensionInstall: ExtensionInstall | null
  /** Closing it stops every task of the profile. */
  readonly scope: Scope.Closeable
  liveFolders: ReadonlyArray<LiveFolder>
  history: History
  /** The extensions shown beside the address bar. */
  pinned: ReadonlySet<string>
  decisions: ReadonlyArray<SitePermissionDecision>
  readonly mods: ModHost | null
  boosts: ReadonlyArray<Boost>
  /** The tab being announced to the session's extensions, whose selection of it is ignored. */
  adding: TabId | null
}

export interface RazaziVavRecord {
  readonly id: RazaziVavId
  readonly owner: ProfileRecord
  readonly window: HostWindow
  readonly toolbar: View
  readonly view: View
  favicon: string | null
  toast: Toast | null
  toastWait: BackgroundTask | null
  growth: BackgroundTask | null
  watcher: BackgroundTask | null
}
