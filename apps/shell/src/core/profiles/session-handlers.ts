import type { Page, SessionHandlers } from "@ferrune/engine"
import type { BrowserContext } from "../context.ts"
import type { ProfileRecord } from "../state/records.ts"
import { live } from "../tabs/browser-model.ts"
import { profileForExtensions } from "./extensions/profile.ts"

/** A tab that was opened for a file shows nothing, and would download it again whenever it wakes. */
const closeEmptyTab = (browser: BrowserContext, page: Page) => {
  const tab = browser.tabIdOf(page)
  if (tab !== undefined && page.history().entries.length === 0 && !browser.keepsPlace(tab)) browser.close(tab, false)
}

const extensionHandlers = (browser: BrowserContext, owner: () => ProfileRecord): SessionHandlers["extensions"] => ({
  profile: profileForExtensions(browser, owner),
  createTab: (url, active) => {
    const tab = browser.openTab(owner(), url, active, "Today", browser.pageEngines.keepInChromium)
    return live(tab) ?? browser.wake(tab).page
  },
  selectTab: (page) => {
    const tab = browser.tabIdOf(page)
    if (tab !== undefined && tab !== owner().adding && owner() === browser.profile) browser.select(tab)
  },
  removeTab: (page) => {
    const tab = browser.tabIdOf(page)
    if (tab === undefined) return
    if (browser.isUnloading(tab)) browser.finishClosing(tab)
    else browser.close(tab, true)
  },
  createWindow: (urls) => {
    for (const url of urls) browser.openTab(owner(), url, true, "Today")
  },
  isShown: () => owner() === browser.profile,
  approveInstall: browser.approveExtensionInstall,
  approvePermissions: browser.approveExtensionPermissions,
  showMenu: (items, x, y) => browser.desktop.popup(items, browser.window, x, y),
})

/** What a profile answers its session. The record exists before any page of the session opens. */
export const sessionHandlers = (browser: BrowserContext, owner: () => ProfileRecord): SessionHandlers => ({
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
