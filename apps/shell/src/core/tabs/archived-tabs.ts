/*
 * Puts an archived tab back into the "Today" zone of the shown profile at once, and takes it out
 * of the archive later, in the background. Until that work ends its id stays in `restoring`, so
 * asking twice adds one tab.
 */
import type { ArchivedTabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"

export const makeArchivedTabs = (browser: Cores) => {
  const restoring = new Set<ArchivedTabId>()

  return {
    restoreArchived: (id: ArchivedTabId) => {
      const owner = browser.profiles.shown
      browser.overlays.closeIfShowing("Archive")
      if (browser.window.tearingDown()) return
      const archived = browser.archives.of(owner.id).tabs.find((tab) => tab.id === id)
      if (archived === undefined || restoring.has(id)) return browser.window.publish()
      restoring.add(id)
      browser.tabs.select(browser.tabs.add(owner, "Today", archived).id)
      // The archive lets go of the tab once the sidebar's file holds it.
      browser.runFork(
        Effect.gen(function* () {
          // When the checkpoint yields false, the tab stays in the archive too: held twice for a
          // while, but not lost.
          if (yield* browser.persistence.checkpoint) yield* browser.archives.forget(owner.id, id)
          restoring.delete(id)
          browser.window.publish()
        }),
      )
    },
  }
}
