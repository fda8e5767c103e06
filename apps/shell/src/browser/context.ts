import type { Desktop, Engine, HostWindow, Page, UiHost, View, WindowHost } from "@ferrune/engine"
import type {
  AgentState,
  FolderId,
  LayoutPrefs,
  MenuId,
  Overlay,
  ProfileId,
  RazaziVavId,
  TabGroup,
  TabId,
  Theme,
  ThemeId,
  Toast,
} from "@ferrune/protocol"
import type { Effect, Fiber, Scope } from "effect"
import type { ArchiveStore } from "../storage/archive-store.ts"
import type { Storage } from "../storage/storage.ts"
import type { Operations } from "./operations.ts"
import type { PeekRecord, ProfileRecord, RazaziVavRecord, SidePanelRecord, TabRecord } from "./records.ts"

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
  themes: { readonly custom: ReadonlyArray<Theme>; readonly active: ThemeId }
  overlay: Overlay | null
  overlayExiting: boolean
  overlayFits: "Window" | "Page" | "Find" | "Toast" | "ZoomToast"
  toast: Toast | null
  toastInCorner: boolean
  finding: { readonly tab: TabId; readonly text: string; readonly request: number | null } | null
  /** The left edge of the pages. */
  tabLeft: number
  fullScreenTab: TabId | null
  fullScreenForPage: boolean
  readonly autoPictured: Set<TabId>
  appLeft: boolean
  agent: AgentState
  groups: ReadonlyArray<TabGroup>
  peek: PeekRecord | null
  readonly sidePanels: Map<ProfileId, SidePanelRecord>
  readonly razaziVavs: Map<RazaziVavId, RazaziVavRecord>
  readonly openers: Map<TabId, TabId>
  readonly windowOpeners: Map<number, TabId>
  menu: { readonly id: MenuId; readonly label: string } | null
  defaultBrowser: boolean
  renamingFolder: FolderId | null
  renamingTab: TabId | null
  readonly untrustedHosts: Set<string>
  windowClosing: boolean
  windowShown: boolean
}

export interface Surroundings {
  readonly engine: Engine["Service"]
  readonly windows: WindowHost["Service"]
  readonly uiHost: UiHost["Service"]
  readonly desktop: Desktop["Service"]
  readonly storage: Storage["Service"]
  readonly archives: ArchiveStore["Service"]
  readonly userData: string
  readonly window: HostWindow
  /** The main interface document and the overlay document. */
  readonly ui: View
  readonly overlayView: View
  readonly scope: Scope.Scope
  /** Starts background work that ends with the Browser. */
  readonly runFork: <Value, Failure>(task: Effect.Effect<Value, Failure>) => Fiber.Fiber<Value, Failure>
  /** Wall-clock milliseconds. */
  readonly now: () => number
  readonly tearingDown: () => boolean
  readonly isUiPage: (page: Page) => boolean
}

/** One context for all modules: `makeTabs(browser)` and its like each add the operations that they own. */
export interface BrowserContext extends Variables, Surroundings, Operations {}
