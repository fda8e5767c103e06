/*
 * Answers the calls with which an extension reads and changes its toolbar button. Setters turn
 * their details into a partial look and hand it to one shared helper, which stores it for a single
 * tab or for the extension in general and then reports the change. Getters pick one field out of a
 * whole look. Colours, popups and icon paths are brought into one form on their way in.
 */
import type { ActionPopups } from "../extension/action-popups.ts"
import type { ActionLook } from "../extension/action-state.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { innerFile } from "../files/inner-file.ts"
import type { Icon } from "../shared/manifest.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface OfTab {
  readonly tabId?: number
}

type Color = string | ReadonlyArray<number>

/**
 * Numbers become an rgb() text with the alpha as a fraction, opaque when it is left out: [255, 0,
 * 0, 51] gives "rgb(255 0 0 / 0.2)". Text passes through unchanged.
 */
const cssColor = (color: Color): string =>
  typeof color === "string" ? color : `rgb(${color.slice(0, 3).join(" ")} / ${(color[3] ?? 255) / 255})`

/** As extensions read it back; all zero when it is left to the browser. */
const channels = (color: string | undefined): ReadonlyArray<number> => {
  // Takes the numbers out of the text in their order, so "rgb(255 0 0 / 0.2)" comes back as [255,
  // 0, 0, 51], with the fraction scaled up to 255 again.
  const [red = 0, green = 0, blue = 0, alpha = 0] = (color?.match(/[\d.]+/g) ?? []).map(Number)
  return [red, green, blue, Math.round(alpha * 255)]
}

const popupOf = ({ origin }: LoadedExtension, path: string): string => {
  // An empty path means no popup and must stay empty: resolved, it would become the address of the
  // extension's root.
  if (path === "") return ""
  const url = URL.parse(path, `${origin}/`)?.href
  // The slash after the origin keeps out a longer host that merely begins with it. Full addresses
  // of the extension pass as they are, so getPopup can send a stored one through here again.
  if (url?.startsWith(`${origin}/`)) return url
  throw new Error("The specified popup path is invalid. Ensure it is a path to a file in this extension.")
}

/** As found from the calling document, or else from the extension's folder. */
const iconFile = async ({ extension, url }: Caller, path: string): Promise<string> => {
  const origin = `${extension.origin}/`
  // From a document at /pages/options.html, "icon.png" is looked for as /pages/icon.png and then
  // as /icon.png.
  for (const base of [url ?? origin, origin]) {
    // Only the path of the address counts. Its percent escapes are decoded because a file name is
    // wanted.
    const file = decodeURIComponent(new URL(path, base).pathname)
    if (await innerFile(extension.folder, file)) return file
  }
  throw new Error(`Failed to set icon '${path}': Failed to fetch`)
}

const filesOf = async (caller: Caller, icon: Icon): Promise<Icon> => {
  if (typeof icon === "string") return iconFile(caller, icon)
  // The sizes are looked up side by side, and one file that isn't found fails the whole set.
  const sizes = Object.entries(icon).map(async ([size, path]) => [size, await iconFile(caller, path)] as const)
  return Object.fromEntries(await Promise.all(sizes))
}

export const actionApi = (popups: ActionPopups, changed: () => void): ApiFunctions => {
  const set = ({ extension, tabs }: Caller, { tabId }: OfTab, look: ActionLook) => {
    if (typeof tabId === "number") tabs.get(tabId).setButton(look)
    else extension.action.change(undefined, look)
    changed()
  }
  const read = ({ extension, tabs }: Caller, details: OfTab | undefined) =>
    typeof details?.tabId === "number" ? tabs.get(details.tabId).button() : extension.action.set()
  return {
    "action.setBadgeText": (caller, details: OfTab & { text?: string }) =>
      set(caller, details, { badge: details.text ?? "" }),
    "action.getBadgeText": (caller, details?: OfTab) => read(caller, details).badge,
    "action.setBadgeBackgroundColor": (caller, details: OfTab & { color: Color }) =>
      set(caller, details, { badgeColor: cssColor(details.color) }),
    "action.getBadgeBackgroundColor": (caller, details?: OfTab) => channels(read(caller, details).badgeColor),
    "action.setBadgeTextColor": (caller, details: OfTab & { color: Color }) =>
      set(caller, details, { textColor: cssColor(details.color) }),
    "action.getBadgeTextColor": (caller, details?: OfTab) => channels(read(caller, details).textColor),
    "action.setTitle": (caller, details: OfTab & { title?: string }) =>
      set(caller, details, { title: details.title ?? "" }),
    "action.getTitle": (caller, details?: OfTab) => read(caller, details).title,
    "action.setPopup": (caller, details: OfTab & { popup?: string }) =>
      set(caller, details, { popup: popupOf(caller.extension, details.popup ?? "") }),
    "action.getPopup": (caller, details?: OfTab) => popupOf(caller.extension, read(caller, details).popup ?? ""),
    "action.enable": (caller, tabId?: number) =>
      set(caller, { ...(tabId === undefined ? {} : { tabId }) }, { isEnabled: true }),
    "action.disable": (caller, tabId?: number) =>
      set(caller, { ...(tabId === undefined ? {} : { tabId }) }, { isEnabled: false }),
    "action.isEnabled": (caller, tabId?: number) =>
      read(caller, { ...(tabId === undefined ? {} : { tabId }) }).isEnabled,
    "action.getUserSettings": () => ({ isOnToolbar: true }),
    "action.openPopup": ({ extension, tabs }) => {
      const { popup } = tabs.active()?.button() ?? extension.action.set()
      // An empty popup counts as none, the same as a missing one.
      if (!popup) throw new Error("Extension does not have a popup on the active tab.")
      popups.openAgain(extension, popup)
    },
    "action.setIcon": async (caller, details: OfTab & { path?: Icon; picture?: string }) => {
      const { path, picture } = details
      // A picture wins when both are given, and needs no search for files.
      if (picture !== undefined) return set(caller, details, { icon: { picture } })
      if (path === undefined) throw new Error("Either the path or imageData property must be specified.")
      // The files are found before anything is set, so a missing one leaves the old icon in place.
      set(caller, details, { icon: { path: await filesOf(caller, path) } })
    },
  }
}
