import { plainName } from "@ferrune/platform/shared/foreign-text.ts"
import type { SitePermission } from "@ferrune/protocol"

/** What a permission of the page engine means to the user. */
export type Asked =
  | { readonly _tag: "Site"; readonly permissions: ReadonlyArray<SitePermission> }
  | { readonly _tag: "Granted" }
  | { readonly _tag: "Refused" }

interface AskedDetails {
  readonly mediaTypes?: ReadonlyArray<string> | undefined
  /** The address that a page wants another application to open. */
  readonly externalUrl?: string | undefined
  /** What the manifest of the asking extension lists. */
  readonly extensionPermissions?: ReadonlyArray<string> | undefined
}

/** For the devices and screens among them the user still chooses one. */
const GRANTED = new Set([
  "fullscreen",
  "pointerLock",
  "keyboardLock",
  "clipboard-sanitized-write",
  "mediaKeySystem",
  "display-capture",
  "hid",
  "usb",
  "serial",
  "bluetooth",
  "fileSystem",
])

/** Schemes that a page may never hand to another application: the browser's own, and those that run programs. */
const NEVER_OPENED = new Set([
  "about",
  "blob",
  "chrome",
  "chrome-extension",
  "data",
  "devtools",
  "file",
  "filesystem",
  "hcp",
  "http",
  "https",
  "javascript",
  "ms-appinstaller",
  "ms-cxh",
  "ms-cxh-full",
  "ms-msdt",
  "ms-officecmd",
  "search",
  "search-ms",
  "shell",
  "vbscript",
  "view-source",
])

const OWN_SCHEME = /^(vesk|ferrune)-|^isolated-app$/

/** The scheme of an address that another application may open. */
export const appSchemeOf = (url: string | undefined): string | null => {
  const scheme = url === undefined ? undefined : URL.parse(url)?.protocol.slice(0, -1)
  return scheme === undefined || NEVER_OPENED.has(scheme) || OWN_SCHEME.test(scheme) ? null : scheme
}

/** An application's name without what its file name adds. */
export const appNameOf = (name: string): string | null =>
  plainName(name)
    .replace(/\.(app|exe|desktop)$/i, "")
    .trim() || null

const site = (...permissions: ReadonlyArray<SitePermission>): Asked => ({ _tag: "Site", permissions })
const granted = (yes: boolean): Asked => ({ _tag: yes ? "Granted" : "Refused" })

const mediaAsked = (types: ReadonlyArray<string> = []) => {
  const asked: Array<SitePermission> = []
  if (types.includes("video")) asked.push("Camera")
  if (types.includes("audio")) asked.push("Microphone")
  return site(...asked)
}

export const askedFor = (permission: string, details: AskedDetails = {}): Asked => {
  switch (permission) {
    case "geolocation":
    case "geolocation-approximate":
      return site("Location")
    case "notifications":
      return site("Notifications")
    case "media":
      return mediaAsked(details.mediaTypes)
    case "openExternal":
      return appSchemeOf(details.externalUrl) === null ? granted(false) : site("Apps")
    case "clipboard-read":
      return granted(details.extensionPermissions?.includes("clipboardRead") ?? false)
    default:
      return granted(GRANTED.has(permission))
  }
}
