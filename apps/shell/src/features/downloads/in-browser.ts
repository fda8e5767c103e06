import type { BrowserContext } from "../../core/context.ts"
import { makeDownloads } from "./downloads.ts"

export const downloadsOf = (browser: BrowserContext) =>
  makeDownloads({
    window: browser.window,
    onChange: browser.publish,
    admission: (page, url) =>
      page && browser.drivenOrOpenedByDriven(page) ? browser.admitDownload?.(page, url) : undefined,
    closeOverlay: browser.overlays.close,
    listPage: () => browser.overlayView.page,
    sessionOf: (id) => (id === undefined ? browser.profile : browser.profileOf(id))?.session,
  })
