import type { StoreAction } from "@ferrune/browser-state"
import type { ContextMenuRequest, Disposition, HostWindow, Page, ScriptFailed, Verdict, View } from "@ferrune/engine"
import type {
  ActionId,
  AddressBarPlace,
  AgentState,
  ArchiveAfter,
  ArchiveReason,
  BrowserState,
  FolderId,
  GroupColor,
  GroupId,
  History,
  LayoutPrefs,
  PermissionSetting,
  PinnedNode,
  PinnedTree,
  ProfileIcon,
  ProfileId,
  RazaziVav,
  RazaziVavId,
  RazaziVavNavigation,
  Rect,
  ShellCommand,
  SitePermission,
  SplitId,
  SplitSide,
  Tab,
  TabGroup,
  TabId,
  TabZone,
  ThemeId,
  ToastKind,
  ZoomDirection,
} from "@ferrune/protocol"
import type { Effect } from "effect"
import type { ProfileKeeping } from "./profiles/operations.ts"
import type { SavedThemes } from "./profiles/themes.ts"
import type { ProfileRecord, RazaziVavRecord, TabRecord } from "./state/records.ts"

/** Where an action came from, for usage events. */
export type ActionSource = "Menu" | "Ui"

export interface PublishingOperations {
  /** Asks for a push of the state, at most one every 16 ms. */
  readonly publish: () => void
  readonly sendState: () => void
  /** The document has lost its state, and gets the whole of it with the next push. */
  readonly resetDocument: (page: Page) => void
  readonly state: () => BrowserState
  readonly tabsOf: (profile: ProfileRecord) => ReadonlyArray<Tab>
  readonly changeLayout: (patch: Partial<LayoutPrefs>) => boolean
  readonly saveLayout: () => void
  /** A save that nobody waits for; its failure is only logged. */
  readonly write: (path: string, text: string) => void
  /** Saves what `write` has not put in place, or could not, before it returns. */
  readonly flushWrites: () => void
}

/** What a tab is opened with. */
export interface NewPage {
  readonly url: string
  readonly title?: string | undefined
  readonly favicon?: string | null | undefined
  readonly name?: string | null | undefined
  readonly importedAs?: string | undefined
}

export interface TabOperations {
  /** The address for what the user typed. */
  readonly resolve: (input: string) => string
  /** Whether the input is no page: a section of the settings, which is open then, or a link for another application. */
  readonly openedElsewhere: (input: string) => boolean
  readonly addTab: (owner: ProfileRecord, zone: TabZone, page: NewPage, index?: number) => TabRecord
  /** Adds sleeping tabs at the ends of their zones, however many; the answered tree has a place for the pinned ones. */
  readonly addTabs: (
    owner: ProfileRecord,
    pages: ReadonlyArray<NewPage & { readonly zone: TabZone }>,
    arranged: (tabs: ReadonlyArray<TabRecord>) => PinnedTree,
  ) => ReadonlyArray<TabRecord>
  /** `prepare` gets the tab before it has a page. */
  readonly openTab: (
    owner: ProfileRecord,
    url: string,
    activate: boolean,
    zone: TabZone,
    prepare?: (tab: TabRecord) => void,
  ) => TabRecord
  readonly addSleepingTab: (owner: ProfileRecord, zone: TabZone, page: NewPage) => TabId
  /** The tab that was closed last, of the shown profile without another one. */
  readonly reopenClosedTab: (owner?: ProfileRecord) => TabId | undefined
  readonly select: (id: TabId) => void
  readonly focusPane: (id: TabId) => void
  readonly shownTab: () => TabRecord | undefined
  readonly tabIdOf: (page: Page) => TabId | undefined
  readonly wake: (tab: TabRecord) => View
  readonly woke: (tab: TabRecord, view: View) => void
  /** The picture that the tab's page left shows through the view meanwhile. */
  readonly showPictureUntilWoken: (tab: TabRecord, view: View) => void
  readonly closePage: (tab: TabRecord) => void
  readonly showHook: (id: TabId) => void
  readonly hide: (id: TabId) => void
  readonly enterPageFullScreen: (tab: TabRecord, view: View) => void
  readonly leavePageFullScreen: (id: TabId) => void
  readonly remember: (tab: TabRecord, url: string, title: string, inPage: boolean) => void
  readonly changeHistory: (owner: ProfileRecord, history: History) => void
  readonly describePage: (owner: ProfileRecord, page: { url: string; title: string; favicon: string | null }) => void
  readonly attach: (tab: TabRecord, view: View) => void
  readonly isDriven: (id: TabId) => boolean
  readonly setAgent: (agent: Partial<Omit<AgentState, "enabled">>) => void
  readonly toggleAgentControl: () => void
  readonly stopAgents: () => void
  /** A page that an agent drives, or that a driven page led to. */
  readonly drivenOrOpenedByDriven: (page: Page) => boolean
  /**
   * Answers a page that wants another window: popups may open, anything else becomes a Today tab of the profile.
   * `byAgent` is `drivenOrOpenedByDriven` of the asking page.
   */
  readonly openWindowFrom: (
    owner: ProfileRecord,
    url: string,
    disposition: Disposition,
    byAgent: boolean,
    opener?: TabId,
  ) => Verdict
  /** Answers a new popup window's own requests for windows, and hands on the mark of agents' pages. It lies in the main window or the one given. */
  readonly followPopup: (owner: ProfileRecord, popup: Page, byAgent: boolean, window?: HostWindow) => void
}

export interface ClosingOperations {
  readonly keepsPlace: (id: TabId) => boolean
  readonly closeAsking: (id: TabId, reopenable: boolean) => void
  readonly finishClosing: (id: TabId) => void
  readonly isUnloading: (id: TabId) => boolean
  /** Asks whether to leave a page that objects to it, in the main window or the one given. */
  readonly askToLeave: (page: Page, window?: HostWindow, signal?: AbortSignal) => Promise<boolean>
  /** The same for a tab's page, which is shown meanwhile; "Stay" also keeps a tab that was closing. */
  readonly mayUnload: (id: TabId, signal?: AbortSignal) => Promise<boolean>
  /** Closes tabs for good, wherever they stand; a page with unsaved input may object first. */
  readonly remove: (ids: ReadonlyArray<TabId>, reopenable: boolean) => void
  readonly rest: (tab: TabRecord) => void
  readonly close: (id: TabId, reopenable: boolean) => void
}

/** The question about a page that hangs, which is there whenever its tab is. */
export interface HangOperations {
  readonly askAboutHang: (id: TabId, page: Page) => void
  readonly stopAskingAboutHang: (id: TabId) => void
  readonly showHangQuestion: (id: TabId) => void
  readonly hideHangQuestion: (id: TabId) => void
}

export interface LifecycleOperations {
  readonly manageTabs: () => void
  readonly sleep: (tab: TabRecord) => void
  /** A page that would lose something if it went to sleep. */
  readonly inUse: (tab: TabRecord, page: Page) => boolean
  readonly archiveIdleTabs: () => void
  readonly archive: (
    owner: ProfileRecord,
    ids: ReadonlyArray<TabId>,
    reason: ArchiveReason,
    reopenable: boolean,
  ) => void
  readonly setArchiveAfter: (after: ArchiveAfter) => void
}

export interface FindOperations {
  readonly openFind: () => void
  readonly findInPage: (text: string, forward: boolean) => void
  readonly findAgain: (forward: boolean) => void
  readonly foundInPage: (id: TabId, found: { requestId: number; matches: number; active: number }) => void
  readonly stopFinding: () => void
  /** Closes the find bar unless it searches this tab. */
  readonly closeFindUnless: (id: TabId) => void
  readonly runPageAction: (page: Page, action: PageAction, close: () => void, owner?: ProfileRecord) => void
  readonly clearCache: (owner: ProfileRecord, reload?: Page) => void
}

export type PageAction = Extract<
  ActionId,
  | "CloseTab"
  | "CopyUrl"
  | "CopyMarkdownUrl"
  | "Reload"
  | "ReloadWithoutCache"
  | "ClearCacheAndReload"
  | "GoBack"
  | "GoForward"
  | "ZoomIn"
  | "ZoomOut"
  | "ActualSize"
  | "Print"
  | "OpenDevTools"
>

export interface SidebarOperations {
  /**
   * Sends the profile's store one action. A tab that comes into Today by it counts as just shown and loses its own
   * name; one that leaves Today leaves its group.
   */
  readonly arrange: (owner: ProfileRecord, action: StoreAction) => boolean
  readonly folderOwner: (folder: FolderId) => ProfileRecord | undefined
  readonly groupOf: (tab: TabId) => TabGroup | undefined
  readonly groupsShown: () => ReadonlyArray<TabGroup>
  readonly folderPath: (tree: ReadonlyArray<PinnedNode>, folder: FolderId) => string
  readonly move: (tab: TabId, zone: TabZone, index: number) => void
  readonly movePinnedTab: (tab: TabId, folder: FolderId | null, index: number) => void
  readonly moveFolder: (folder: FolderId, parent: FolderId | null, index: number) => void
  readonly renameFolderLater: (folder: FolderId | null) => void
  readonly renameTabLater: (tab: TabId) => void
  readonly renameTab: (tab: TabId, name: string) => void
  readonly splitWithTab: (tab: TabId, side: SplitSide) => void
  readonly splitWithNewTab: (input: string) => void
  readonly separateSplit: (profile: ProfileRecord, split: SplitId) => void
  readonly resizeSplit: (split: SplitId, sizes: ReadonlyArray<number>) => void
  readonly beginTabDrag: (tab: TabId) => void
  readonly endTabDrag: () => void
  readonly createFolder: (
    profile: ProfileRecord,
    parent: FolderId | null,
    index: number,
    tabs: ReadonlyArray<TabId>,
  ) => FolderId
  readonly createFolderAt: (target: TabId, dropped: TabId) => void
  readonly newFolder: () => void
  readonly renameFolder: (folder: FolderId, name: string) => void
  readonly toggleFolderCollapsed: (folder: FolderId) => void
  readonly removeFolder: (folder: FolderId, closeTabs: boolean) => void
  readonly addToGroup: (group: GroupId, tabs: ReadonlyArray<TabId>) => void
  readonly createGroup: (name: string, color: GroupColor, tabs: ReadonlyArray<TabId>) => GroupId
  readonly ungroup: (tabs: ReadonlyArray<TabId>) => void
  /** A tab that closes leaves its group; a group without tabs goes. */
  readonly leaveGroup: (tab: TabId) => void
  readonly changeGroup: (group: GroupId, patch: Partial<Pick<TabGroup, "name" | "color" | "collapsed">>) => void
  readonly toggleGroupCollapsed: (group: GroupId) => void
  readonly closeGroup: (group: GroupId, reopenable: boolean) => void
}

export interface SecondaryWindowOperations {
  readonly openPeek: (profile: ProfileRecord, url: string, opener: TabId) => void
  readonly dropPeek: () => void
  readonly peekToTab: () => TabRecord | undefined
  readonly openRazaziVav: (url: string) => void
  readonly openRazaziVavInWindow: (id: RazaziVavId) => void
  readonly moveRazaziVavIntoWindow: (little: RazaziVavRecord) => void
  readonly showRazaziVavToast: (little: RazaziVavRecord, kind: ToastKind) => void
  readonly copyRazaziVavUrl: (little: RazaziVavRecord, kind: "CopiedUrl" | "CopiedMarkdownUrl") => void
  readonly navigateRazaziVav: (id: RazaziVavId, navigation: RazaziVavNavigation) => void
  readonly focusedRazaziVav: () => RazaziVavRecord | undefined
  readonly razaziVavOf: (little: RazaziVavRecord) => RazaziVav
}

export interface LayoutOperations {
  readonly layout: () => void
  readonly slide: () => void
  readonly showTabs: () => void
  /** Keeps a view in the window while it is pictured; the answer releases it. */
  readonly capture: (view: View) => () => void
  readonly detach: (view: View) => void
  /** Where a page lies that is shown alone. */
  readonly pageArea: () => Rect
  readonly peekFrame: () => Rect
  /** Where an extension's panel lies beside the pages. */
  readonly panelFrame: () => Rect
  readonly toggleSidebar: () => void
  readonly beginResize: () => void
  readonly resize: (width: number) => void
  readonly endResize: () => void
  readonly setAddressBar: (place: AddressBarPlace) => void
  readonly switchAddressBar: () => void
  readonly stopAnimation: () => void
  readonly animateTabLeft: (target: number) => void
}

export interface SiteOperations {
  readonly setSitePermission: (permission: SitePermission, setting: PermissionSetting, page?: Page) => void
  readonly zoomSite: (direction: ZoomDirection, page?: Page) => void
  readonly zoomShown: (direction: ZoomDirection) => void
  readonly setSiteMuted: (page: Page, muted: boolean) => void
  readonly toggleSiteMuted: () => void
  readonly toggleTabMuted: (id: TabId) => void
  readonly clearSiteData: (page: Page) => Effect.Effect<void>
  readonly shareSite: (x: number, y: number) => void
  readonly setExtensionPinned: (id: string, pin: boolean) => void
  readonly toggleExtensionPinned: (id: string) => void
  /** As a click on its button in the toolbar: it opens its popup there, or hears the click when it has none. */
  readonly clickExtensionButton: (id: string) => Effect.Effect<void, ScriptFailed>
  readonly installExtensionFromSettings: (id: string) => void
  readonly approveExtensionInstall: (approval: { name: string; manifest: unknown }) => Effect.Effect<boolean>
  readonly approveExtensionPermissions: (approval: { name: string; manifest: unknown }) => Effect.Effect<boolean>
  readonly contentsOf: (id: TabId) => Page | undefined
  readonly ownerOf: (page: Page) => ProfileRecord
}

/** What a new profile shows at first. */
export interface ProfileStart {
  readonly name: string
  readonly url: string
}

export interface ProfileOperations {
  /** Without a start it gets the next free name, and the user is asked what to open. */
  readonly newProfile: (start?: ProfileStart) => void
  readonly privateProfile: () => ProfileRecord | undefined
  readonly closePrivateProfile: Effect.Effect<void>
  readonly deleteProfile: (profile: ProfileRecord) => Effect.Effect<void>
  readonly editProfile: (id: ProfileId, x: number, y: number) => void
  readonly renameProfile: (id: ProfileId, name: string) => void
  readonly setProfileIcon: (id: ProfileId, icon: ProfileIcon) => void
  readonly profileOf: (id: ProfileId) => ProfileRecord | undefined
  readonly stepProfile: (step: 1 | -1) => void
  readonly selectProfile: (profile: ProfileRecord) => void
  readonly showProfile: (profile: ProfileRecord) => void
  readonly publicProfile: () => ProfileRecord
  readonly saveProfiles: () => void
  /** Takes the themes on, the active one for the shown profile too, which must be a public one. */
  readonly changeThemes: (next: SavedThemes) => void
  readonly saveThemes: () => void
  /** Writes the tabs and settings that wait to be saved before it returns, for when the browser is about to end. */
  readonly saveEverything: () => void
  readonly newThemeId: () => ThemeId
  readonly showAppIcon: () => void
}

export interface CommandOperations {
  readonly run: (command: ShellCommand) => void
  readonly runUserAction: (id: ActionId, from: ActionSource, reopenable?: boolean) => void
  readonly runAction: (id: ActionId, reopenable: boolean) => void
  /** In the shown profile's sidebar order; a negative index counts from the end. */
  readonly selectTabAt: (index: number) => void
  readonly selectProfileAt: (index: number) => void
  readonly contextMenu: (page: Page, request: ContextMenuRequest, owner?: ProfileRecord) => void
  readonly tabMenu: (id: TabId, x: number, y: number) => void
  readonly siteMenu: (x: number, y: number) => void
  readonly folderMenu: (id: FolderId, x: number, y: number) => void
  readonly requestQuit: Effect.Effect<void>
  readonly afterAskingAboutDownloads: (then: () => void) => void
  /** Whether the browser may end now. If not, the user is asked, and quits again by the answer. */
  readonly guardDownloads: () => boolean
  readonly showWindow: () => void
}

export type Operations = PublishingOperations &
  TabOperations &
  ClosingOperations &
  HangOperations &
  LifecycleOperations &
  FindOperations &
  SidebarOperations &
  SecondaryWindowOperations &
  LayoutOperations &
  SiteOperations &
  ProfileOperations &
  ProfileKeeping &
  CommandOperations
