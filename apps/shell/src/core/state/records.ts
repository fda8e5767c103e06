import type { BrowserStoreState, StoreAction } from "@ferrune/browser-state"
import type { HostWindow, PageHistory, Session, View } from "@ferrune/engine"
import type {
  Boost,
  ExtensionInstall,
  Finding,
  History,
  LiveFolder,
  MediaReport,
  PageProblem,
  ProfileIcon,
  ProfileId,
  RazaziVavId,
  SitePermission,
  TabId,
  ThemeColor,
  ThemeId,
  Toast,
} from "@ferrune/protocol"
import type { Fiber, Scope } from "effect"

/** What is kept of a page. */
export interface TabPlace {
  readonly url: string
  readonly title: string
  readonly favicon: string | null
  readonly history: PageHistory | null
}

/** The main process's record of one open tab, changed in place. */
export interface TabRecord {
  readonly id: TabId
  profile: ProfileRecord
  /** Null while the tab sleeps, like `watcher`. */
  view: View | null
  watcher: Fiber.Fiber<unknown, unknown> | null
  url: string
  title: string
  favicon: string | null
  /**
   * Where a favourite or pinned tab comes back to once its page is gone: an extension led that page away, and the user hasn't gone
   * on from there.
   */
  ledFrom?: TabPlace | undefined
  /** What an extension loads is on its way. */
  isLed?: boolean
  /** The address that the user typed there without saying whether it is an https one. */
  unsaid?: string | undefined
  /** The sites that the page came to since its user last did something. Each counts once, wherever it leads itself. */
  reached?: Set<string> | undefined
  /** The user's name for a favourite or pinned tab. */
  name: string | null
  /** Restored when the tab next wakes. */
  history: PageHistory | null
  /** The last committed history, for a tab whose page has no address yet or is asleep. */
  committed: PageHistory | null
  /** The address of the last recorded visit, which an in-page rewrite replaces. */
  visited: string | null
  lastShown: number
  heardAt: number | null
  media: MediaReport | null
  problem: PageProblem | null
  /**
   * From the moment a sleeping tab gets a page until that page is ready. The page of a small window stays there until the
   * main window shows its picture.
   */
  waking: { readonly snapshot: string | null; readonly isElsewhere?: boolean } | null
  /** Sampled from the page's top edge. */
  color: ThemeColor | null
  /** The tab whose page opened it. */
  opener?: TabId | undefined
  /** The tab's identity among synced devices. */
  syncId?: string | undefined
  /** Where it was when it was pinned. Devices share that address, wherever the page has gone since. */
  pinnedUrl?: string | undefined
}

/** The user's answer for one site. "Ask" is never stored. */
export interface SitePermissionDecision {
  readonly origin: string
  readonly permission: SitePermission
  readonly setting: "Allow" | "Block"
}

export interface ProfileRecord extends Readonly<BrowserStoreState> {
  readonly dispatch: (action: StoreAction) => boolean
  readonly id: ProfileId
  readonly private: boolean
  name: string
  themeId: ThemeId
  icon: ProfileIcon
  readonly dir: string
  readonly session: Session
  extensionInstall: ExtensionInstall | null
  readonly scope: Scope.Closeable
  liveFolders: ReadonlyArray<LiveFolder>
  history: History
  pinned: ReadonlySet<string>
  decisions: ReadonlyArray<SitePermissionDecision>
  boosts: ReadonlyArray<Boost>
  /** The tab being announced to the session's extensions, whose echo is ignored. */
  adding: TabId | null
}

/** What the bar above a page searches it for. */
interface OwnSearch {
  readonly text: string
  readonly answer: number | null
  readonly finding: Finding
}

/** A small window of its own for a link handed over by the system. */
export interface LittleWindow {
  readonly id: RazaziVavId
  /** What it was opened with, until the page has an address of its own. */
  readonly url: string
  readonly owner: ProfileRecord
  readonly window: HostWindow
  readonly toolbar: View
  readonly view: View
  favicon: string | null
  /** The page's own; empty while it has none. */
  title: string
  toast: Toast | null
  search: OwnSearch | null
  toastWait: Fiber.Fiber<unknown, unknown> | null
  growth: Fiber.Fiber<unknown, unknown> | null
  watcher: Fiber.Fiber<unknown, unknown> | null
}

export interface PeekRecord {
  readonly owner: ProfileRecord
  /** What it was opened with, until the page has an address of its own. */
  readonly url: string
  readonly view: View
  readonly opener: TabId
  /** For the tab that it may become: a page names its icon only once. */
  favicon: string | null
  search: OwnSearch | null
  readonly watcher: Fiber.Fiber<unknown, unknown>
}
