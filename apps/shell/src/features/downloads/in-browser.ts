import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { makeDownloads } from "./downloads.ts"
import { forExtensions } from "./for-extensions.ts"

export const downloadsOf = (browser: Pick<Cores, "overlays" | "profiles" | "tabs" | "window">) =>
  Effect.map(
    makeDownloads({
      window: browser.window.host,
      onChange: browser.window.publish,
      admission: (page, url) =>
        page && browser.tabs.drivenOrOpenedByDriven(page) ? browser.tabs.admitDownload?.(page, url) : undefined,
      closeOverlay: () => browser.overlays.close(),
      listPage: () => browser.window.overlayView.page,
      sessionOf: (id) => (id === undefined ? browser.profiles.shown : browser.profiles.get(id))?.session,
    }),
    (downloads) => ({ ...downloads, forExtensions: (owner: () => ProfileRecord) => forExtensions(downloads, owner) }),
  )
