import type { ExtensionProvider } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../../core/context.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { live, urlOf } from "../../core/tabs/browser-model.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import { makeMods } from "./mods.ts"

/** Opens an extension the way that its button does, unless the user is still setting it up. */
const openExtension = (browser: BrowserContext, { id, setupPage, helpUrl }: ExtensionProvider) => {
  const { profile, desktop, window } = browser
  browser.overlays.close()
  const tabs = profile.order.flatMap(({ id }) => browser.tabs.get(id) ?? [])
  const settingUp = tabs.find((tab) => urlOf(tab).split("?", 1)[0] === setupPage)
  if (settingUp) return browser.select(settingUp.id)
  const shown = browser.shownTab()
  if (!shown || !live(shown)) browser.openTab(profile, helpUrl, true, "Today")
  const failed = desktop.ask(window, {
    kind: "Info",
    message: "Could not open the extension",
    detail: "Try opening it from the Extensions menu.",
    buttons: ["OK"],
    defaultButton: 0,
    cancelButton: 0,
  })
  browser.runFork(Effect.catch(browser.clickExtensionButton(id), () => failed))
}

export const modsOf = (browser: BrowserContext, changedPages: (profile: ProfileRecord) => void) => {
  const { storage, windows, uiHost, runFork, publish, overlays } = browser
  return makeMods({
    storage,
    windows,
    uiHost,
    runFork,
    publish,
    openOverlay: overlays.open,
    closeOverlay: overlays.close,
    changedPages,
    shownProfile: () => browser.profile,
    overlay: () => browser.overlays.shown,
    present: (window) => presentWindow(window, browser.windowMode),
    openTab: (url) => void browser.openTab(browser.profile, url, true, "Today"),
    useExtension: (extension, action) =>
      action === "Open" ? openExtension(browser, extension) : browser.installExtensionFromSettings(extension.id),
  })
}
