import { fail } from "@ferrune/control"
import { modProblem } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Handlers, Means } from "./handler.ts"
import { modReach, modSummary } from "./mod-summary.ts"

const CHANGED = fail("NotAvailable", "The profile or mod changed during approval. Try again.")

/** Requests about the mods of the profile on screen. */
export const modHandlers = ({ browser, approvals, road }: Means) => {
  /** The mods, and whether nothing about this one has changed since. */
  const noted = (id: string) => {
    const host = browser.mods()
    const mod = host?.find(id)
    const isSame = () => {
      const now = browser.mods()?.find(id)
      return browser.mods() === host && now?.manifest === mod?.manifest && now?.enabled === mod?.enabled
    }
    return { host, mod, isSame }
  }

  return {
    mod_list: Effect.fnUntraced(function* (_, client) {
      yield* road.enterBrowser(client, "mod_list")
      yield* road.outsidePrivate
      return (browser.mods()?.views() ?? []).map(({ manifest, enabled }) => ({ manifest, enabled }))
    }),

    mod_save: Effect.fnUntraced(function* ({ manifest, enabled: asked }, client) {
      yield* road.enterBrowser(client, "mod_save")
      yield* road.outsidePrivate
      const problem = modProblem(manifest)
      if (problem !== null) return yield* fail("Invalid", problem)
      const { host, mod, isSame } = noted(manifest.id)
      const enabled = asked ?? mod?.enabled ?? true
      if (manifest.content) yield* approvals.guardDomain(manifest.content.host)
      if (manifest.sidebar?.source) yield* approvals.guardSite(manifest.sidebar.source.url)
      yield* approvals.approve({
        kind: modReach(manifest),
        message: `Let an agent ${mod ? "replace" : "install"} Vesk mod “${manifest.id}”?`,
        detail: modSummary(manifest, enabled, mod?.manifest),
      })
      if (host === undefined || !isSame()) return yield* CHANGED
      host.save(manifest, enabled)
      return { manifest, enabled }
    }),

    mod_delete: Effect.fnUntraced(function* ({ id }, client) {
      yield* road.enterBrowser(client, "mod_delete")
      yield* road.outsidePrivate
      const { host, mod, isSame } = noted(id)
      if (mod === undefined) return yield* fail("NotAvailable", `No Vesk mod named ${id}`)
      const message = `Let an agent delete “${mod.manifest.name}”?`
      yield* approvals.approve({ kind: "extensions", message, detail: id, onceOnly: true })
      if (!isSame()) return yield* CHANGED
      host?.remove(id)
    }),
  } satisfies Partial<Handlers>
}
