import type {
  DownloadHandle,
  DownloadsForExtensions,
  MenuItem,
  Page,
  PermissionCheck,
  PermissionRequest,
  SessionHandlers,
  View,
  WebAnswer,
} from "@ferrune/engine"
import type {
  ActionId,
  MenuId,
  OpenMenu,
  Overlay,
  PaletteMode,
  ProfileId,
  PromptAnswer,
  PromptId,
  Rect,
  ShellCommand,
  SiteCapture,
  TabId,
  ThemeColor,
  Toast,
  ToastKind,
} from "@ferrune/protocol"
import type { Effect } from "effect"
import type { ActionSource } from "./commands/actions/handlers.ts"
import type { Feature } from "./feature.ts"
import type { ProfileRecord, SitePermissionDecision, TabRecord } from "./state/records.ts"
import type { Snapshots } from "./storage/snapshots.ts"

export type OverlayFit = "Window" | "FindBar" | "Toast"

/** What the overlay document shows over the window. */
export interface Overlays {
  readonly shown: Overlay | null
  /** A closed overlay keeps its view on top until the document reports that its exit has played, or a deadline. */
  readonly exiting: boolean
  /** The shape that the overlay view takes. */
  readonly fits: OverlayFit
  readonly toast: Toast | null
  readonly toastInCorner: boolean
  /** The popup menu that the interface draws. */
  readonly menu: OpenMenu | null
  readonly open: (next: Overlay, focus?: boolean) => void
  readonly close: () => void
  readonly closeIfShowing: (...tags: ReadonlyArray<Overlay["_tag"]>) => void
  readonly toggle: (next: Overlay) => void
  /** What is shown changes in place, or is gone without an exit. */
  readonly replace: (next: Overlay | null) => void
  readonly finishExit: () => void
  readonly openPalette: (mode: PaletteMode) => void
  readonly openSiteControls: (anchor: Rect) => void
  readonly openDownloads: (anchor: Rect | null, expanded: boolean) => void
  readonly showMenu: (label: string, items: ReadonlyArray<MenuItem>, x: number, y: number) => void
  readonly chooseMenuItem: (menu: MenuId, item: number) => void
  readonly dismissMenu: (menu: MenuId) => void
  readonly showToast: (kind: ToastKind) => void
  readonly showZoom: (zoom: number) => void
}

/** What pages ask of the user, and what was answered. */
export interface Permissions
  extends Pick<SessionHandlers, "chooseDisplay" | "chooseDevice" | "confirmPairing" | "signIn"> {
  readonly request: (owner: ProfileRecord, request: PermissionRequest) => Effect.Effect<boolean>
  readonly check: (owner: ProfileRecord, check: PermissionCheck) => boolean
  readonly answer: (id: PromptId, answer: PromptAnswer) => void
  readonly save: (decisions: ReadonlyArray<SitePermissionDecision>, owner: ProfileRecord) => void
  /** Brings up what the shown tab's page asks, and takes away what it doesn't ask any more. */
  readonly showNext: () => void
  readonly dropLeftFrames: (tab: TabId) => void
  readonly prompts: {
    readonly first: (tab: TabId) => { readonly id: PromptId } | undefined
    readonly forget: (tab: TabId) => void
  }
  readonly signIns: { readonly forget: (tab: TabId) => void }
  /** Sites whose certificate no authority vouches for. */
  readonly untrustedHosts: ReadonlySet<string>
}

/** The icons, last pictures and colours of pages, and the screenshots that the user takes. */
export interface Pictures {
  /** From where the interface loads the icon of that page. Whatever page names it first gets it with its cookies alone. */
  readonly iconUrl: (favicon: string | null, owner: ProfileRecord, page?: string) => string | null
  readonly tintOf: (iconUrl: string | null) => ThemeColor | null
  readonly fetchIcon: (favicon: string, owner: ProfileRecord, page: string) => Effect.Effect<WebAnswer, unknown>
  /** A whole state is built, which uses the icons that are wanted. */
  readonly icons: { readonly settle: () => void }
  readonly snapshots: Pick<Snapshots, "url" | "found">
  readonly wantsSnapshot: (tab: TabRecord) => boolean
  readonly takeSnapshot: (tab: TabRecord) => Effect.Effect<void>
  /** For the next time that the page has to load. */
  readonly keepPicture: (owner: Pick<ProfileRecord, "dir">, page: Page) => Effect.Effect<void>
  /** Finds the colour that the page's top edge goes on in. */
  readonly sampleEdge: (tab: TabRecord) => Effect.Effect<void>
  /** The same for all shown tabs, if any can have changed. */
  readonly sampleEdges: Effect.Effect<void>
  /** What became of a picture of the shown page. */
  readonly capture: Effect.Effect<Omit<SiteCapture, "id">>
  /** The last one that the site controls took. */
  readonly lastCapture: () => SiteCapture | null
}

/** Sound and video of the tabs. */
export interface Media {
  /** The page comes out of sight, or back. */
  readonly float: (tab: TabId, page: Page) => void
  readonly land: (tab: TabId, page: Page) => void
  /** The same for all that are on screen, when the whole browser does. */
  readonly floatShown: () => void
  readonly landShown: () => void
  readonly isFloating: (tab: TabId) => boolean
  readonly letGo: (tab: TabId) => void
  readonly leaveFullScreen: (page: Page) => void
}

/** In which engine pages are shown. */
export interface PageEngines {
  /** A page for the tab that wakes, in the tab's engine. */
  readonly createView: (tab: TabRecord) => View
  /** A page for an address that is no tab's yet. */
  readonly createPeek: (owner: ProfileRecord, url: string) => View
  /** Runs the page's first load, which the cookies of the other engine may have to come before. */
  readonly whenSignedIn: (tab: TabRecord, page: Page, url: string, load: () => void) => void
  readonly whenPeekSignedIn: (owner: ProfileRecord, page: Page, url: string, load: () => void) => void
  /** The tab has this page from now on. */
  readonly attached: (tab: TabRecord, view: View) => void
  /** Extensions know the pages of Chromium alone. */
  readonly keepInChromium: (tab: TabRecord) => void
  /** Whether the address went to another browser instead of a tab here. */
  readonly openedOutside: (url: string) => boolean
  /** Whether the tab goes to the address by way of another engine. */
  readonly navigated: (tab: TabRecord, url: string) => boolean
  /** Whether the tab's page left only to come back in the other engine, which it does now. */
  readonly switched: (id: TabId) => boolean
  /** The page objected to being left. */
  readonly stayed: (id: TabId) => void
}

export interface Downloads {
  readonly track: (download: DownloadHandle, profile: ProfileId, privateTo: ProfileId | null) => void
  /** How many are under way. */
  readonly arriving: () => number
  /** Takes off the list what began since then and has ended. */
  readonly forgetSince: (time: number) => void
  readonly forgetPrivate: (profile: ProfileId) => void
  /** Lists a file that the browser wrote itself. */
  readonly addFile: (path: string, privateTo: ProfileId | null) => void
  readonly forExtensions: (owner: () => ProfileRecord) => DownloadsForExtensions
}

/** What is told of the browser's use. */
export interface Usage {
  readonly agentConnected: () => void
  readonly ranCommand: (command: ShellCommand) => void
  readonly ranAction: (id: ActionId, from: ActionSource) => void
}

/** What the cores ask of the features, which fit these. These are there as soon as the cores are. */
export interface Services {
  readonly overlays: Overlays
  readonly permissions: Permissions
  readonly pictures: Pictures
  readonly media: Media
  /** What an extension shows beside the tabs of the shown profile. */
  readonly sidePanels: { readonly view: () => View | undefined }
}

/** These are there once every feature is made. */
export interface Asked {
  /** All that any feature adds. */
  readonly features: Required<Feature>
  readonly pageEngines: PageEngines
  readonly downloads: Downloads
  readonly usage: Usage
}
