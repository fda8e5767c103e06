import type { DownloadHandle, Page, SessionHandlers } from "@ferrune/engine"
import { TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { live, mayLose, urlOf } from "../tabs/browser-model.ts"
import { profileForExtensions } from "./extensions/profile.ts"
import { withSetting } from "./site-permissions.ts"

/** A tab that leads to a file shows nothing. It closes, or rests when it is pinned; then it downloads only when it is asked for. */
const receive = (browser: Cores, owner: ProfileRecord, download: DownloadHandle) => {
  const { page } = download
  const tab = page?.history().entries.length === 0 ? browser.tabs.idOf(page) : undefined
  const isPinned = tab !== undefined && browser.tabs.keepsPlace(tab)
  const isUnasked = isPinned && page !== undefined && browser.tabs.unasked.has(page)
  if (!isUnasked) browser.downloads.track(download, owner.id, owner.private ? owner.id : null)
  // The next tab may lead to a file too, and hand on to this one again.
  else if (owner.activeTabId === tab) owner.dispatch({ _tag: "Home" })
  if (isPinned) browser.tabs.closeAsking(tab, false)
  else if (tab !== undefined) browser.tabs.close(tab, false)
}

/** It loads anew there. So one in which the user did anything stays in its place, and comes to the front. */
const moveToWindow = (browser: Cores, tab: TabRecord) => {
  const page = live(tab)
  if (page && mayLose(page)) {
    if (tab.profile === browser.profiles.shown) browser.tabs.select(tab.id)
    return page
  }
  const moved = browser.window.openLittleWindow(urlOf(tab), tab)
  if (moved) browser.tabs.close(tab.id, true)
  return moved
}

const littleWindowOf = (browser: Cores, page: Page) =>
  [...browser.window.littleWindows.values()].find(({ view }) => view.page === page)

const extensionHandlers = (browser: Cores, owner: () => ProfileRecord): SessionHandlers["extensions"] => ({
  profile: profileForExtensions(browser, owner),
  createTab: (url, active) => {
    const tab = browser.tabs.open(owner(), url, active, "Today", browser.pageEngines.keepInChromium)
    return live(tab) ?? browser.tabs.wake(tab).page
  },
  selectTab: (page) => {
    const tab = browser.tabs.idOf(page)
    if (tab !== undefined && tab !== owner().adding && owner() === browser.profiles.shown) browser.tabs.select(tab)
  },
  removeTab: (page) => {
    const tab = browser.tabs.idOf(page)
    if (tab === undefined) return littleWindowOf(browser, page)?.window.close()
    if (browser.tabs.isUnloading(tab)) browser.tabs.finishClosing(tab)
    else browser.tabs.remove([tab], true)
  },
  createWindow: (urls, moved) => {
    const tab = moved === undefined ? undefined : browser.tabs.get(TabId.make(moved))
    const page = tab && moveToWindow(browser, tab)
    // Each comes at the top, and the first is the one to show.
    for (const url of urls.toReversed()) browser.tabs.open(owner(), url, true, "Today")
    return page
  },
  takeFromWindow: (page) => {
    const little = littleWindowOf(browser, page)
    return little !== undefined && browser.window.takeLittleWindowIn(little)
  },
  isShown: () => owner() === browser.profiles.shown,
  approveInstall: browser.profiles.approveExtensionInstall,
  approvePermissions: browser.profiles.approveExtensionPermissions,
  showPopupMenu: (extension, request) => browser.commands.popupMenu(owner(), extension, request),
  showMenu: (items, x, y) => browser.desktop.popup(items, browser.window.host, x, y),
})

/** What a profile answers its session. The record exists before any page of the session opens. */
export const sessionHandlers = (browser: Cores, owner: () => ProfileRecord): SessionHandlers => ({
  requestPermission: (request) => browser.permissions.request(owner(), request),
  checkPermission: (check) => browser.permissions.check(owner(), check),
  allowedOrigins: (wanted) =>
    owner()
      .decisions.filter(({ permission, setting }) => permission === wanted && setting === "Allow")
      .map(({ origin }) => origin),
  blockNotifications: (origin) =>
    browser.permissions.save(withSetting(owner().decisions, origin, "Notifications", "Block"), owner()),
  chooseDisplay: browser.permissions.chooseDisplay,
  chooseDevice: browser.permissions.chooseDevice,
  confirmPairing: browser.permissions.confirmPairing,
  signIn: browser.permissions.signIn,
  download: (download) => receive(browser, owner(), download),
  extensions: extensionHandlers(browser, owner),
})
