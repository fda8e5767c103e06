/*
 * Launches an offline page for an address in which `quarnPilot` finds one, and hands all others to
 * `openRazaziVav`. In a private profile, under an overlay or while a capture is edited, a launch
 * is dropped without a message.
 */
import { quarnPilot } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"

/** Opens what the system and the command line hand over. */
export const openArrivingLink =
  (browser: BrowserContext) =>
  (address: string): void => {
    const pilot = quarnPilot(address)
    if (pilot === undefined) browser.openRazaziVav(address)
    else if (!browser.profile.private && browser.overlays.shown === null && browser.editingCapture === null) {
      browser.runFork(
        Effect.catchCause(browser.offlinePages.launch(pilot.id), (cause) =>
          Effect.sync(() => {
            // Defects end up here as well as failures, and the window still comes forward.
            console.warn(`The offline page "${pilot.id}" can't be opened`, cause)
            browser.showWindow()
            browser.window.activate()
          }),
        ),
      )
    }
  }
