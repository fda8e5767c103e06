/*
 * Passes decisions about the shown site to `browser.tabs`, and those about extensions to the
 * profiles or to the extensions of the shown profile's session. Only activation is an effect that
 * is forked here.
 */
import type { ExtensionAction } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { Handlers } from "./handlers.ts"

/** What the user decides about the shown site, its media and its extensions. */
export const siteCommands = (browser: Cores) => {
  // Builds the effect without running it. A failure ends in a logged warning, so the forked task
  // does not fail by it.
  const activate = (action: ExtensionAction) =>
    browser.profiles.shown.session.extensions
      .activate(browser.window.ui.page, action)
      .pipe(Effect.catch((cause) => Effect.logWarning("Extension activation failed", cause)))

  return {
    ShareSite: ({ x, y }) => browser.tabs.shareSite(x, y),
    SetSitePermission: ({ permission, setting }) => browser.tabs.setSitePermission(permission, setting),
    ToggleSiteMuted: () => browser.tabs.toggleSiteMuted(),
    ToggleTabMuted: ({ id }) => browser.tabs.toggleMuted(id),
    ZoomSite: ({ direction }) => browser.tabs.zoomSite(direction),
    ActivateExtension: ({ profile, ...action }) => {
      // The command names the profile it was meant for: if another one is shown by now, or the
      // extension is gone from its session, nothing happens.
      if (profile !== browser.profiles.shown.id || !browser.profiles.shown.session.extensions.has(action.id)) return
      browser.overlays.closeIfShowing("SiteControls")
      browser.runFork(activate(action))
    },
    ToggleExtensionPinned: ({ id }) => browser.profiles.toggleExtensionPinned(id),
    InstallExtension: ({ id }) => browser.profiles.installExtension(id),
    UninstallExtension: ({ id }) => browser.profiles.shown.session.extensions.uninstall(id),
  } satisfies Partial<Handlers>
}
