import type { ProfileId, SitePermission } from "@ferrune/protocol"
import type { Effect } from "effect"
import type { WebAnswer } from "./answer.ts"
import type { Cookie } from "./cookie.ts"
import type { MenuItem } from "./desktop.ts"
import type { DownloadHandle } from "./download.ts"
import type { SessionFailed } from "./errors.ts"
import type { SessionExtensions } from "./extensions.ts"
import type { Page } from "./page.ts"
import type { ContextMenuRequest } from "./page-event.ts"
import type { ProfileForExtensions } from "./profile-for-extensions.ts"

export interface SessionOptions {
  readonly profile: ProfileId
  /** `Memory` leaves nothing on the disk. */
  readonly storage: "Memory" | "Persistent"
  readonly extensionsPath?: string | undefined
  /** Another profile's extensions, loaded without automatic updates. */
  readonly borrowedExtensionsPath?: string | undefined
  readonly preinstall: ReadonlyArray<string>
}

export interface PermissionRequest {
  readonly page: Page
  readonly requestingUrl: string
  readonly mainFrame: boolean
  readonly permissions: ReadonlyArray<SitePermission>
  /** Set when a page asks to open an outside application. */
  readonly link: { readonly scheme: string; readonly app: string | null } | null
}

export interface PermissionCheck {
  readonly page?: Page | undefined
  readonly requestingOrigin: string
  readonly permissions: ReadonlyArray<SitePermission>
}

export interface Labelled {
  readonly id: string
  readonly label: string
}

export interface DisplayRequest {
  readonly screens: ReadonlyArray<Labelled>
  readonly windows: ReadonlyArray<Labelled>
}

export interface DeviceRequest {
  readonly kind: "Hid" | "Usb" | "Serial" | "Bluetooth" | "Passkey"
  /** The host of the asking page, or "This page". */
  readonly asker: string
  readonly devices: ReadonlyArray<Labelled>
}

export interface SignInRequest {
  readonly page: Page
  readonly host: string
  readonly realm: string
  readonly proxy: boolean
}

export interface Credentials {
  readonly username: string
  readonly password: string
}

export interface ExtensionApproval {
  readonly id: string
  readonly name: string
  readonly manifest: unknown
}

/** The questions that a session asks its profile. One that fails is logged and gets the safe answer. */
export interface SessionHandlers {
  readonly requestPermission: (request: PermissionRequest) => Effect.Effect<boolean>
  readonly checkPermission: (check: PermissionCheck) => boolean
  /** The origins that hold the permission for good. */
  readonly allowedOrigins: (permission: SitePermission) => ReadonlyArray<string>
  /** The user blocked a site where its notifications are drawn. */
  readonly blockNotifications?: (origin: string) => void
  readonly chooseDisplay: (request: DisplayRequest) => Effect.Effect<string | undefined>
  readonly chooseDevice: (request: DeviceRequest) => Effect.Effect<string | undefined>
  readonly confirmPairing: (pin?: string) => Effect.Effect<boolean>
  readonly signIn: (request: SignInRequest) => Effect.Effect<Credentials | undefined>
  readonly download: (download: DownloadHandle) => void
  readonly extensions: {
    readonly profile: ProfileForExtensions
    readonly createTab: (url: string, active: boolean) => Page
    readonly selectTab: (page: Page) => void
    readonly removeTab: (page: Page) => void
    /** Gives the page of a tab that moves to a window of its own. */
    readonly createWindow: (urls: ReadonlyArray<string>, movedTab?: string) => Page | undefined
    /** Makes a tab of a page that has a window of its own. False for one in which the user did anything: it would load anew. */
    readonly takeFromWindow: (page: Page) => boolean
    /** The window shows this profile. */
    readonly isShown: () => boolean
    readonly approveInstall: (approval: ExtensionApproval) => Effect.Effect<boolean>
    /** An extension wants more than it was installed with: that alone stands in the manifest. */
    readonly approvePermissions: (approval: ExtensionApproval) => Effect.Effect<boolean>
    /** A right click in the small page of this extension, at that place of the window. */
    readonly showPopupMenu: (extension: string, request: ContextMenuRequest) => void
    /** At this place of the window. */
    readonly showMenu: (items: ReadonlyArray<MenuItem>, x: number, y: number) => void
  }
}

export interface DownloadRequest extends Pick<DownloadHandle, "folders" | "listed"> {
  /** In place of the name that the server suggests. */
  readonly name?: string | undefined
}

export interface Session {
  readonly profile: ProfileId
  readonly extensions: SessionExtensions
  readonly ready: Effect.Effect<void>
  readonly clearData: (origin?: string) => Effect.Effect<void, SessionFailed>
  /** Clears cookies and site storage, but keeps the extensions' own storage. */
  readonly clearSiteData: Effect.Effect<void, SessionFailed>
  readonly clearCache: Effect.Effect<void, SessionFailed>
  readonly setCookie: (cookie: Cookie) => Effect.Effect<void, SessionFailed>
  readonly cookiesFor: (url: string) => Effect.Effect<ReadonlyArray<Cookie>, SessionFailed>
  readonly download: (url: string, request?: DownloadRequest) => void
  /** Tells an engine that keeps what `checkPermission` said that it may say something else now. */
  readonly permissionsChanged?: () => void
  readonly fetch: (url: string, options?: SessionFetchOptions) => Effect.Effect<WebAnswer, SessionFailed>
}

/** What is about to be requested. */
export interface FetchStep {
  readonly url: string
  readonly method: string
  /** Go out as they are left. */
  readonly headers: Headers
}

export interface SessionFetchOptions {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string | Uint8Array
  /**
   * The address of the page that the answer is for. It gets what its own request would: no cookies of other sites, and nothing
   * of this machine or the local network that it may not reach. Without one, the request is the user's own.
   */
  readonly forPage?: string
  /** "error" fails the request at a redirect. */
  readonly redirect?: "follow" | "error"
  /** Is asked before each address is requested, also those that servers lead to. A refusal fails the request. */
  readonly mayRequest?: (step: FetchStep) => Promise<boolean>
  readonly signal?: AbortSignal
  /** Milliseconds in which the answer must begin; 30 seconds without it. */
  readonly answersWithin?: number
  /** Whether the session's cache may answer. */
  readonly cached?: boolean
  /** A longer answer fails the request with a `RangeError`. */
  readonly maxBytes?: number
}
