/*
 * Sends an address from outside one of two ways: one that `quarnPilot` recognises launches an
 * offline page by its id, and the others open in a little window.
 */
import { quarnPilot } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "./core/cores.ts"
import type { OfflinePages } from "./features/offline-pages/offline-pages.ts"

/** Opens what the system and the command line hand over. */
export const openArrivingLink =
  (browser: Pick<Cores, "overlays" | "profiles" | "runFork" | "tabs" | "window">, offlinePages: OfflinePages) =>
  (address: string): void => {
    const pilot = quarnPilot(address)
    if (pilot === undefined) browser.window.openLittleWindow(address)
    else if (
      !browser.profiles.shown.private &&
      browser.overlays.shown === null &&
      browser.tabs.editingCapture === null
    ) {
      // Whatever makes the launch fail is caught and logged, and the main window comes forward
      // instead, so that following the link still has a visible effect.
      browser.runFork(
        Effect.catchCause(offlinePages.launch(pilot.id), (cause) =>
          Effect.sync(() => {
            console.warn(`The offline page "${pilot.id}" can't be opened`, cause)
            browser.window.show()
            browser.window.host.activate()
          }),
        ),
      )
    }
  }
