import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { makeDownloads } from "./downloads.ts"
import { forExtensions } from "./for-extensions.ts"

/** Whether a page of an agent may download; `url` is where the file comes from in the end. */
type AgentGuard = (page: Page, url: string) => Effect.Effect<boolean>

export const downloadsOf = Effect.fnUntraced(function* (
  browser: Pick<Cores, "overlays" | "profiles" | "tabs" | "window">,
) {
  let mayAgent: AgentGuard | undefined
  const downloads = yield* makeDownloads({
    window: browser.window.host,
    onChange: browser.window.publish,
    admission: (page, url) => (page?.isPrograms?.() ? mayAgent?.(page, url) : undefined),
    closeOverlay: () => browser.overlays.close(),
    listPage: () => browser.window.overlayView.page,
    sessionOf: (id) => (id === undefined ? browser.profiles.shown : browser.profiles.get(id))?.session,
  })
  return {
    ...downloads,
    /** There is one guard at a time. */
    guardAgents: (guard: AgentGuard) => {
      mayAgent = guard
    },
    forExtensions: (owner: () => ProfileRecord) => forExtensions(downloads, owner),
  }
})
