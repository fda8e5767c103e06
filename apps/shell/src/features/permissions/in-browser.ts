import type { BrowserContext } from "../../core/context.ts"
import { makePermissions } from "./permissions.ts"

export const permissionsOf = (browser: BrowserContext) =>
  makePermissions({
    ...{ tabs: browser.tabs, desktop: browser.desktop, window: browser.window },
    tabOf: (page) => {
      const id = browser.tabIdOf(page)
      return id === undefined ? undefined : browser.tabs.get(id)
    },
    profile: () => browser.profile,
    overlay: () => browser.overlays.shown?._tag,
    openOverlay: (next, focus) => browser.overlays.open(next, focus),
    closeOverlay: () => browser.overlays.close(),
    write: (path, text) => browser.write(path, text),
    publish: () => browser.publish(),
    tearingDown: () => browser.tearingDown(),
    runFork: browser.runFork,
  })
