/*
 * Starts, reads and stops the recording of a page's console, with one recording at a time.
 * Starting goes through onPage, and a change of the window ends the recording once another tab is
 * active.
 */
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { done, type Operation, refused } from "./outcome.ts"
import type { PageOperation } from "./shown-page.ts"

/** Records the console of one tab, for as long as that is the active one. */
export const makeConsoleOperation = (
  { tabs, window }: Pick<Cores, "tabs" | "window">,
  onPage: (operation: PageOperation) => Operation,
) => {
  let recorded: { readonly tab: TabId; readonly page: Page } | undefined

  // Tells the page that was recorded, whichever is shown now, and does nothing without a
  // recording.
  const stop = () => {
    recorded?.page.agencyConsole?.("stop")
    recorded = undefined
  }
  window.changeListeners.add(() => {
    if (recorded && recorded.tab !== tabs.active()?.id) stop()
  })

  const listen = onPage(({ text }, { tab, page }) =>
    Effect.sync(() => {
      if (page.agencyConsole === undefined) return refused("Console indisponible.")
      // Any text but "start" and "stop" reads.
      if (text !== "start") return done(page.agencyConsole("read"))
      // Must come before the new page is noted, or the earlier one would never be told to stop.
      stop()
      recorded = { tab: tab.id, page }
      return done(page.agencyConsole("start"))
    }),
  )

  const Console: Operation = (request) => {
    // Stopping bypasses onPage, so it doesn't depend on the page being shown.
    if (request.text !== "stop") return listen(request)
    return Effect.sync(() => {
      if (recorded?.tab === request.tab) stop()
      return done()
    })
  }
  return { Console, stop }
}
