/*
 * Builds the offline pages from a browser's own parts and a fixed folder with its digests. The
 * window mode and the owner are read at each call, so later changes to them count.
 */
import type { BrowserContext } from "../browser/context.ts"
import { presentWindow } from "../browser/present-window.ts"
import { makeOfflinePages } from "./offline-pages.ts"
import { PAGE_DIGESTS } from "./page-digests.ts"
import { PAGES_FOLDER } from "./pages-folder.ts"

export const offlinePagesOf = (browser: BrowserContext) =>
  makeOfflinePages(
    {
      windows: browser.windows,
      uiHost: browser.uiHost,
      runFork: browser.runFork,
      present: (window) => presentWindow(window, browser.windowMode),
      owner: () => browser.publicProfile(),
    },
    { folder: PAGES_FOLDER, digests: PAGE_DIGESTS },
  )
