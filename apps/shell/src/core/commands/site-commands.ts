import type { ExtensionAction } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** What the user decides about the shown site, its media and its extensions. */
export const siteCommands = (browser: BrowserContext) => {
  const activate = (action: ExtensionAction) =>
    browser.profile.session.extensions
      .activate(browser.ui.page, action)
      .pipe(Effect.catch((cause) => Effect.logWarning("Extension activation failed", cause)))

  return {
    ShareSite: ({ x, y }) => browser.shareSite(x, y),
    SetSitePermission: ({ permission, setting }) => browser.setSitePermission(permission, setting),
    ToggleSiteMuted: () => browser.toggleSiteMuted(),
    ToggleTabMuted: ({ id }) => browser.toggleTabMuted(id),
    ZoomSite: ({ direction }) => browser.zoomSite(direction),
    ActivateExtension: ({ profile, ...action }) => {
      if (profile !== browser.profile.id || !browser.profile.session.extensions.has(action.id)) return
      browser.overlays.closeIfShowing("SiteControls")
      browser.runFork(activate(action))
    },
    ToggleExtensionPinned: ({ id }) => browser.toggleExtensionPinned(id),
    InstallExtension: ({ id }) => browser.installExtensionFromSettings(id),
    UninstallExtension: ({ id }) => browser.profile.session.extensions.uninstall(id),
  } satisfies Partial<Handlers>
}
