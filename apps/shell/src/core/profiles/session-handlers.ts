import type { Page, SessionHandlers } from "@ferrune/engine"
import { TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { live, urlOf } from "../tabs/browser-model.ts"
import { profileForExtensions } from "./extensions/profile.ts"

/** A tab that was opened for a file shows nothing, and would download it again at the next start. One that is pinned rests. */
const closeEmptyTab = (browser: Cores, page: Page) => {
  const tab = browser.tabs.idOf(page)
  if (tab === undefined || page.history().entries.length > 0) return
  if (browser.tabs.keepsPlace(tab)) browser.tabs.closeAsking(tab, false)
  else browser.tabs.close(tab, false)
}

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
    const little = [...browser.window.littleWindows.values()].find(({ view }) => view.page === page)
    if (tab === undefined) return little?.window.close()
    if (browser.tabs.isUnloading(tab)) browser.tabs.finishClosing(tab)
    else browser.tabs.close(tab, true)
  },
  createWindow: (urls, moved) => {
    const tab = moved === undefined ? undefined : browser.tabs.get(TabId.make(moved))
    const page = tab && browser.window.openLittleWindow(urlOf(tab), tab)
    if (tab && page) browser.tabs.close(tab.id, true)
    for (const url of urls) browser.tabs.open(owner(), url, true, "Today")
    return page
  },
  isShown: () => owner() === browser.profiles.shown,
  approveInstall: browser.profiles.approveExtensionInstall,
  approvePermissions: browser.profiles.approveExtensionPermissions,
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
  chooseDisplay: browser.permissions.chooseDisplay,
  chooseDevice: browser.permissions.chooseDevice,
  confirmPairing: browser.permissions.confirmPairing,
  signIn: browser.permissions.signIn,
  download: (download) => {
    browser.downloads.track(download, owner().id, owner().private ? owner().id : null)
    if (download.page) closeEmptyTab(browser, download.page)
  },
  extensions: extensionHandlers(browser, owner),
})
