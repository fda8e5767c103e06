import type { Cores } from "../../core/cores.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import { makeTitledWindows } from "./titled-windows.ts"

export const titledWindowsOf = (
  browser: Pick<Cores, "profiles" | "runFork" | "scope" | "uiHost" | "window" | "windows">,
) =>
  makeTitledWindows({
    windows: browser.windows,
    uiHost: browser.uiHost,
    runFork: browser.runFork,
    present: (window) => presentWindow(window, browser.window.mode),
    owner: () => browser.profiles.publicProfile(),
    scope: browser.scope,
  })
