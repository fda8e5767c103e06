/*
 * Describes the state that an interface document receives, as a schema that checks it at run time
 * and gives the static type. The browser update messages build on the same struct, either whole in
 * a snapshot or field by field in a change. The functions at the end answer common questions about
 * a state by looking up ids in its lists. They return undefined, false or an empty list when an id
 * matches nothing, so callers need no check beforehand.
 */
import { Schema } from "effect"
import { Download } from "../downloads/download.ts"
import { FolderId, ProfileId, TabId, ThemeId } from "../identifiers.ts"
import { ModView } from "../mods/mod-state.ts"
import { PermissionPrompt, SignInPrompt } from "../pages/permission.ts"
import { SearchEngine } from "../pages/search-engines.ts"
import { Site } from "../pages/site.ts"
import { ClearingState } from "../settings/browsing-data.ts"
import { ArcImport, ChromiumImport } from "../settings/import.ts"
import { MemorySaver } from "../settings/memory.ts"
import { SyncStatus } from "../settings/sync.ts"
import { UpdateState } from "../settings/update.ts"
import { Archive } from "../sidebar/archive.ts"
import { LiveFolder } from "../sidebar/live-folder.ts"
import {
  AgentState,
  Extension,
  ExtensionInstall,
  NowPlaying,
  PinnedFolder,
  Profile,
  Split,
  Tab,
  TabGroup,
} from "../sidebar/sidebar.ts"
import { splitOf } from "../sidebar/split-of.ts"
import { AppIcon } from "../themes/app-icon.ts"
import { Scheme, Theme, WindowTranslucency } from "../themes/theme.ts"
import { AddressBarPlace } from "../window/layout.ts"
import { Peek, RazaziVav, SidePanel } from "../window/window.ts"
import { WindowButtons } from "../window/window-buttons.ts"
import { OpenMenu } from "./menu.ts"
import { Overlay } from "./overlay.ts"
import { Toast } from "./toast.ts"

const PageEngine = Schema.Literals(["WebKit", "Chromium"])

/**
 * `origin` and `siteEngine` have to be present even when they are null. `actionTitle` treats a
 * null `siteEngine` like Chromium and offers WebKit, and the action tests expect no switch to the
 * other engine while `origin` is null.
 */
export const EngineTrial = Schema.Struct({
  current: PageEngine,
  sameWindow: Schema.Boolean,
  origin: Schema.NullOr(Schema.String),
  siteEngine: Schema.NullOr(PageEngine),
})
export type EngineTrial = typeof EngineTrial.Type

/** Whether the browser can make itself the default, or the user has to choose it in the system's settings. */
export const DefaultBrowserRoute = Schema.Literals(["Direct", "Settings"])
export type DefaultBrowserRoute = typeof DefaultBrowserRoute.Type

/** All that an interface document draws itself from. */
export const BrowserState = Schema.Struct({
  sync: Schema.optionalKey(SyncStatus),
  workspaceId: Schema.optionalKey(Schema.String),
  profiles: Schema.Array(Profile),
  activeProfileId: ProfileId,
  tabs: Schema.Array(Tab),
  activeTabId: Schema.NullOr(TabId),
  mods: Schema.Array(ModView),
  extensions: Schema.Array(Extension),
  extensionInstall: Schema.NullOr(ExtensionInstall),
  sidebarVisible: Schema.Boolean,
  sidebarWidth: Schema.Int,
  addressBar: AddressBarPlace,
  overlay: Schema.NullOr(Overlay),
  site: Schema.NullOr(Site),
  prompt: Schema.NullOr(PermissionPrompt),
  signIn: Schema.NullOr(SignInPrompt),
  supportsExtensions: Schema.Boolean,
  engineTrial: Schema.optionalKey(EngineTrial),
  themes: Schema.Array(Theme),
  themeId: ThemeId,
  appearance: Scheme,
  arcImport: Schema.NullOr(ArcImport),
  chromiumImport: Schema.NullOr(ChromiumImport),
  downloads: Schema.Array(Download),
  clearing: Schema.optionalKey(Schema.NullOr(ClearingState)),
  groups: Schema.Array(TabGroup),
  liveFolders: Schema.Array(LiveFolder),
  archive: Archive,
  closedTabs: Schema.Int,
  folders: Schema.Array(PinnedFolder),
  renamingFolder: Schema.NullOr(FolderId),
  renamingTab: Schema.NullOr(TabId),
  splits: Schema.Array(Split),
  agent: AgentState,
  nowPlaying: Schema.Array(NowPlaying),
  peek: Schema.NullOr(Peek),
  sidePanel: Schema.NullOr(SidePanel),
  menu: Schema.NullOr(OpenMenu),
  razaziVavs: Schema.Array(RazaziVav),
  defaultBrowser: Schema.Boolean,
  defaultBrowserRoute: DefaultBrowserRoute,
  update: UpdateState,
  betaUpdates: Schema.Boolean,
  usageSharing: Schema.Boolean,
  usageAsked: Schema.Boolean,
  toast: Schema.NullOr(Toast),
  windowButtons: WindowButtons,
  windowOpacity: Schema.Finite,
  windowTranslucency: WindowTranslucency,
  confirmQuit: Schema.Boolean,
  memorySaver: MemorySaver,
  searchEngine: SearchEngine,
  appIcon: AppIcon,
})
/**
 * A field under `NullOr` must be present and says "nothing" with null. One under `optionalKey` may
 * be missing, but must not be set to undefined. `clearing` combines both, so it can be missing,
 * null or a value. `Fields` in the update messages is derived from this struct, so a field added
 * here can be sent as a change without further work.
 */
export type BrowserState = typeof BrowserState.Type

/**
 * A missing state and a null overlay both end as undefined, which equals no tag, so the answer is
 * false.
 */
export const hasOverlay = (state: BrowserState | undefined, tag: Overlay["_tag"]): boolean =>
  state?.overlay?._tag === tag

/**
 * Gives undefined when `activeTabId` is null, and also when it names a tab that isn't in the list.
 */
export const activeTabOf = (state: BrowserState): Tab | undefined =>
  state.tabs.find((tab) => tab.id === state.activeTabId)

/**
 * The result includes the tab that was asked about: with tabs "1" and "2" in a split, asking for
 * "2" gives both ids. A tab outside any split gives an empty list. Only the id is read, so the
 * caller doesn't need a whole tab.
 */
export const splitTabsOf = (state: BrowserState, tab: Pick<Tab, "id">): ReadonlyArray<TabId> =>
  splitOf(state.splits, tab.id)?.tabs ?? []

/**
 * Both conditions have to hold for the same profile. A private profile that isn't active doesn't
 * count, and an active id without a profile gives false.
 */
export const privateOnScreen = (state: BrowserState): boolean =>
  state.profiles.some((profile) => profile.id === state.activeProfileId && profile.private)
