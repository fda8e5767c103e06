import type { BrowserContext } from "../../core/context.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import { makeTitledWindows } from "./titled-windows.ts"

export const titledWindowsOf = (browser: BrowserContext) =>
  makeTitledWindows({
    windows: browser.windows,
    uiHost: browser.uiHost,
    runFork: browser.runFork,
    present: (window) => presentWindow(window, browser.windowMode),
    owner: () => browser.publicProfile(),
    scope: browser.scope,
  })
