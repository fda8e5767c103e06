import type { Desktop, Engine, HostWindow, Page, PageId, UiHost, View, WindowHost } from "@ferrune/engine"
import type {
  AgentState,
  ClearingState,
  FolderId,
  LayoutPrefs,
  ProfileId,
  RadedPreferences,
  RazaziVavId,
  SyncStatus,
  TabGroup,
  TabId,
  TabZone,
} from "@ferrune/protocol"
import type { Effect, Scope, Semaphore } from "effect"
import type { Boosts } from "../features/boosts/boosts.ts"
import type { Downloads } from "../features/downloads/downloads.ts"
import type { Feedback } from "../features/feedback/feedback.ts"
import type { Media } from "../features/media/media.ts"
import type { Mods } from "../features/mods/mods.ts"
import type { OfflinePages } from "../features/offline-pages/offline-pages.ts"
import type { Overlays } from "../features/overlays/overlays.ts"
import type { PageEngines } from "../features/page-engines/page-engines.ts"
import type { Permissions } from "../features/permissions/permissions.ts"
import type { Pictures } from "../features/pictures/pictures.ts"
import type { SidePanels } from "../features/side-panels/side-panels.ts"
import type { Updates } from "../features/updates/updater.ts"
import type { Usage } from "../features/usage/usage.ts"
import type { WindowMode } from "../process/environment.ts"
import type { RunFork } from "../process/run-fork.ts"
import type { Feature } from "./feature.ts"
import type { Operations } from "./operations.ts"
import type { PopupListener } from "./profiles/operations.ts"
import type { TabPersistence } from "./profiles/tab-persistence.ts"
import type { SavedThemes } from "./profiles/themes.ts"
import type { PeekRecord, ProfileRecord, RazaziVavRecord, TabRecord } from "./state/records.ts"
import type { ArchiveStore } from "./storage/archive-store.ts"
import type { Storage } from "./storage/storage.ts"

/** What the Browser knows at any moment. Every module reads it; each field has one owner that changes it. */
export interface Variables {
  readonly tabs: Map<TabId, TabRecord>
  readonly tabOfContents: Map<number, TabId>
  /** Every public profile in the saved order, the private one last. */
  profiles: ReadonlyArray<ProfileRecord>
  /** The shown profile. */
  profile: ProfileRecord
  lastPublic: ProfileId
  prefs: LayoutPrefs
  themes: SavedThemes
  /** What each profile shows on its home page. */
  readonly radedPreferences: Map<ProfileId, RadedPreferences>
  /** Null where the system offers no sync. */
  syncStatus: SyncStatus | null
  finding: { readonly tab: TabId; readonly text: string; readonly request: number | null } | null
  /** The left edge of the pages. */
  tabLeft: number
  /** Tabs whose page is shown narrower, as on a phone or a tablet. */
  readonly previewWidths: WeakMap<TabRecord, number>
  /** The tab whose capture is being edited in the interface. */
  editingCapture: TabId | null
  fullScreenTab: TabId | null
  fullScreenForPage: boolean
  appLeft: boolean
  agent: AgentState
  groups: ReadonlyArray<TabGroup>
  peek: PeekRecord | null
  readonly razaziVavs: Map<RazaziVavId, RazaziVavRecord>
  /** Popup windows that an agent's page opened, or that one of them opened. */
  readonly agentPopups: Set<PageId>
  /** Asked before a page of an agent may download. */
  admitDownload: DownloadGate | null
  /** Called after each push of the state. */
  readonly changeListeners: Set<() => void>
  /** Called with each extension popup of a public profile. */
  readonly popupListeners: Set<PopupListener>
  /** Called when the user stops the agents. */
  readonly stopListeners: Set<() => void>
  /** Where a tab stood before it was moved into the other zone by the active-zone toggle. */
  readonly leftPlaces: Map<TabId, LeftPlace>
  defaultBrowser: boolean
  clearing: ClearingState | null
  renamingFolder: FolderId | null
  renamingTab: TabId | null
  windowClosing: boolean
  windowShown: boolean
}

/** `url` is where the file comes from in the end. */
export type DownloadGate = (page: Page, url: string) => Effect.Effect<boolean>

export interface LeftPlace {
  readonly zone: TabZone
  readonly index: number
  readonly folder: FolderId | null
  /** Among the folder's children. */
  readonly child: number
}

export interface Surroundings {
  readonly engine: Engine["Service"]
  readonly windows: WindowHost["Service"]
  readonly uiHost: UiHost["Service"]
  readonly desktop: Desktop["Service"]
  readonly storage: Storage["Service"]
  readonly archives: ArchiveStore["Service"]
  readonly feedback: Feedback["Service"]
  readonly updater: Updates
  readonly usage: Usage
  readonly persistence: TabPersistence
  readonly userData: string
  readonly window: HostWindow
  readonly windowMode: WindowMode
  /** The interface draws the window's buttons, which allows the unified address bar. */
  readonly drawnButtons: boolean
  /** The main interface document and the overlay document. */
  readonly ui: View
  readonly overlayView: View
  readonly scope: Scope.Scope
  /** Profiles come into being one at a time. */
  readonly profileStarts: Semaphore.Semaphore
  readonly runFork: RunFork
  /** Wall-clock milliseconds. */
  readonly now: () => number
  readonly tearingDown: () => boolean
  readonly isUiPage: (page: Page) => boolean
}

/** Everything beside tabs, profiles and the window. */
interface Additions {
  readonly features: Required<Feature>
  readonly pageEngines: PageEngines
  readonly media: Media
  readonly sidePanels: SidePanels
  readonly permissions: Permissions
  readonly pictures: Pictures
  readonly overlays: Overlays
  readonly downloads: Downloads
  readonly mods: Mods
  readonly boosts: Boosts
  readonly offlinePages: OfflinePages
}

/** One context for all modules: `makeTabs(browser)` and its like each add the operations that they own. */
export interface BrowserContext extends Variables, Surroundings, Operations, Additions {}
