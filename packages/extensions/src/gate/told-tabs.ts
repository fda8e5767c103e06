import type { ClosedPage } from "@ferrune/engine"
import type { NativePage } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { MAIN_WINDOW } from "../extension/window-id.ts"
import type { AwakeTab, ExtensionTab, Tabs } from "./tabs.ts"

interface Whereabouts {
  readonly url: string
  readonly title: string
  readonly favicon: string | null | undefined
}

/** A page without an address or a frame is about to load its first document. */
const statusOf = (page: NativePage | undefined): "unloaded" | "loading" | "complete" => {
  if (page === undefined) return "unloaded"
  return page.isLoading || page.url === "" || page.frame === undefined ? "loading" : "complete"
}

/** Only extensions that may know where the user is are told. */
const whereabouts = (isOpen: boolean, { url, title, favicon }: Whereabouts): object =>
  isOpen ? { url, title, ...(favicon ? { favIconUrl: favicon } : {}) } : {}

export const maySee = (tabs: Tabs, tab: ExtensionTab, extension: LoadedExtension): boolean =>
  extension.has("tabs") || extension.reachesPage(tab.page?.id ?? -1, tabs.urlOf(tab))

/** A tab as this extension may know it. */
export const tellTab = (
  tabs: Tabs,
  tab: ExtensionTab,
  extension: LoadedExtension,
  isOpen = maySee(tabs, tab, extension),
): object => {
  const { id, page, row } = tab
  const { index, isPinned } = tabs.placeOf(tab)
  const isActive = tabs.isActive(tab)
  const bounds = page?.view.bounds
  const opener = tabs.openerOf(tab)
  const next = page?.navigation.destination
  const place = { url: tabs.urlOf(tab), title: tabs.titleOf(tab), favicon: tabs.faviconOf(tab) }
  return {
    id,
    index,
    windowId: extension.windows.of(id),
    active: isActive,
    highlighted: isActive,
    selected: isActive,
    pinned: isPinned,
    audible: page?.isAudible ?? false,
    mutedInfo: { muted: page?.isMuted ?? false },
    autoDiscardable: true,
    discarded: page === undefined,
    frozen: false,
    incognito: tabs.isPrivate,
    groupId: tabs.groupIdOf(row?.group),
    splitViewId: -1,
    status: statusOf(page),
    ...(bounds ? { width: bounds.width, height: bounds.height } : {}),
    lastAccessed: isActive ? Date.now() : (row?.lastShown ?? Date.now()),
    ...(opener ? { openerTabId: opener.id } : {}),
    ...whereabouts(isOpen, place),
    ...(next && (extension.has("tabs") || extension.reaches(next)) ? { pendingUrl: next } : {}),
  }
}

/** The extension finds the tab in another window than before. */
export const tellMovedTab = (extension: LoadedExtension, id: number, to: number, index: number): void => {
  const from = extension.windows.of(id)
  if (from === to) return
  const isLast = extension.windows.move(id, to)
  extension.tell("tabs.onDetached", id, { oldWindowId: from, oldPosition: 0 })
  extension.tell("tabs.onAttached", id, { newWindowId: to, newPosition: index })
  if (isLast) extension.tell("windows.onRemoved", from)
}

/** The user pressed something of the extension's there. Gives what that may know of the tab then. */
export const openTab = (tabs: Tabs, tab: AwakeTab, extension: LoadedExtension): object => {
  extension.call(tab.page.id, tab.page.here)
  return tellTab(tabs, tab, extension)
}

/** One that the user closed. */
export const tellClosedTab = (tabs: Tabs, closed: ClosedPage, extension: LoadedExtension): object => ({
  windowId: MAIN_WINDOW,
  active: false,
  highlighted: false,
  selected: false,
  pinned: false,
  incognito: tabs.isPrivate,
  groupId: -1,
  ...whereabouts(extension.has("tabs") || extension.reaches(closed.url), closed),
})
