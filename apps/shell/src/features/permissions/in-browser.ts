/*
 * Builds what `makePermissions` works with from the browser's parts. The shown profile and the
 * shown overlay are passed as functions, so that each call reads the present one.
 */
import type { Cores } from "../../core/cores.ts"
import { makePermissions } from "./permissions.ts"

export const permissionsOf = (
  browser: Pick<Cores, "desktop" | "overlays" | "profiles" | "runFork" | "tabs" | "window" | "write">,
) =>
  makePermissions({
    ...{ tabs: browser.tabs.all, desktop: browser.desktop, window: browser.window.host },
    // A page that no tab holds has no id and so gives undefined.
    tabOf: (page) => {
      const id = browser.tabs.idOf(page)
      return id === undefined ? undefined : browser.tabs.get(id)
    },
    profile: () => browser.profiles.shown,
    overlay: () => browser.overlays.shown?._tag,
    openOverlay: (next, focus) => browser.overlays.open(next, focus),
    closeOverlay: () => browser.overlays.close(),
    write: (path, text) => browser.write(path, text),
    publish: () => browser.window.publish(),
    tearingDown: () => browser.window.tearingDown(),
    runFork: browser.runFork,
  })
