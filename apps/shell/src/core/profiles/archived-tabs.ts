/*
 * Brings a tab back from the archive of the current profile into the Today zone and selects it.
 * The tab appears at once, while the archive's entry goes later, after a checkpoint.
 */
import type { ArchivedTabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { ProfileKeeping } from "./operations.ts"

export const makeArchivedTabs = (browser: BrowserContext): Pick<ProfileKeeping, "restoreArchived"> => {
  // The archive still lists a tab while its checkpoint runs, so without this set a second call for
  // the same id would add the tab twice.
  const restoring = new Set<ArchivedTabId>()

  return {
    restoreArchived: (id) => {
      const owner = browser.profile
      browser.overlays.closeIfShowing("Archive")
      if (browser.tearingDown()) return
      const archived = browser.archives.of(owner.id).tabs.find((tab) => tab.id === id)
      if (archived === undefined || restoring.has(id)) return browser.publish()
      restoring.add(id)
      browser.select(browser.addTab(owner, "Today", archived).id)
      // The archive lets go of the tab once the sidebar's file holds it.
      browser.runFork(
        Effect.gen(function* () {
          if (yield* browser.persistence.checkpoint) yield* browser.archives.forget(owner.id, id)
          restoring.delete(id)
          browser.publish()
        }),
      )
    },
  }
}
