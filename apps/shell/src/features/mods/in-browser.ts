/*
 * Connects the mods to the rest of the browser. `modsOf` passes on the shared services and wraps
 * the others in small functions, so that the mods themselves know nothing of tabs, overlays or
 * extension buttons. Opening an extension is the one action with steps of its own, and those live
 * here.
 */
import type { ExtensionProvider } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { live, urlOf } from "../../core/tabs/browser-model.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import { makeMods } from "./mods.ts"

type Around = Pick<Cores, "overlays" | "profiles" | "runFork" | "storage" | "tabs" | "uiHost" | "window" | "windows">

/** Opens an extension the way that its button does, unless the user is still setting it up. */
const openExtension = (browser: Around, { id, setupPage, helpUrl }: ExtensionProvider) => {
  const profile = browser.profiles.shown
  browser.overlays.close()
  const tabs = profile.order.flatMap(({ id }) => browser.tabs.get(id) ?? [])
  // The query is cut off before comparing, so a set-up page with `?step=2` behind its address
  // still counts.
  const settingUp = tabs.find((tab) => urlOf(tab).split("?", 1)[0] === setupPage)
  // The set-up tab is brought up in place of a click on the button.
  if (settingUp) return browser.tabs.select(settingUp.id)
  const shown = browser.tabs.active()
  // The help page gives the user a tab when none is shown or the shown one isn't live.
  if (!shown || !live(shown)) browser.tabs.open(profile, helpUrl, true, "Today")
  const failed = browser.window.ask({
    kind: "Info",
    message: "Could not open the extension",
    detail: "Try opening it from the Extensions menu.",
    buttons: ["OK"],
    defaultButton: 0,
    cancelButton: 0,
  })
  browser.runFork(Effect.catch(browser.profiles.clickExtensionButton(id), () => failed))
}

export const modsOf = (browser: Around, changedPages: (profile: ProfileRecord) => void) => {
  const { storage, windows, uiHost, runFork } = browser
  const { publish } = browser.window
  return makeMods({
    storage,
    windows,
    uiHost,
    runFork,
    publish,
    openOverlay: (next) => browser.overlays.open(next),
    closeOverlay: () => browser.overlays.close(),
    changedPages,
    // Read at each call, because the shown profile and overlay change while the mods live on.
    shownProfile: () => browser.profiles.shown,
    overlay: () => browser.overlays.shown,
    present: (window) => presentWindow(window, browser.window.mode),
    openTab: (url) => void browser.tabs.open(browser.profiles.shown, url, true, "Today"),
    useExtension: (extension, action) =>
      action === "Open" ? openExtension(browser, extension) : browser.profiles.installExtension(extension.id),
  })
}
