import type { BrowserContext } from "../../core/context.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { makeOfflinePages } from "./offline-pages.ts"
import { PAGE_DIGESTS } from "./page-digests.ts"
import { PAGES_FOLDER } from "./pages-folder.ts"

export const offlinePagesOf = (browser: BrowserContext, windows: TitledWindows) =>
  makeOfflinePages(
    {
      engine: browser.engine,
      windows,
      uiHost: browser.uiHost,
      present: (window) => presentWindow(window, browser.windowMode),
    },
    { folder: PAGES_FOLDER, digests: PAGE_DIGESTS },
  )
