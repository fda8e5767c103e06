import type { Cores } from "../../core/cores.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { makeOfflinePages } from "./offline-pages.ts"
import { PAGE_DIGESTS } from "./page-digests.ts"
import { PAGES_FOLDER } from "./pages-folder.ts"

export const offlinePagesOf = (browser: Pick<Cores, "engine" | "tabs" | "uiHost" | "window">, windows: TitledWindows) =>
  makeOfflinePages(
    {
      engine: browser.engine,
      windows,
      uiHost: browser.uiHost,
      askToLeave: browser.tabs.askToLeave,
      present: (window) => presentWindow(window, browser.window.mode),
    },
    { folder: PAGES_FOLDER, digests: PAGE_DIGESTS },
  )
