/*
 * Sends an address from outside one of two ways: a recognised pilot is handed to the interface by
 * its id, and other addresses open directly.
 */
import { Channel, quarnPilot } from "@ferrune/protocol"
import type { BrowserContext } from "./context.ts"

/** Opens what the system and the command line hand over. */
export const openArrivingLink =
  (browser: BrowserContext) =>
  (address: string): void => {
    const pilot = quarnPilot(address)
    if (pilot === undefined) browser.openRazaziVav(address)
    else if (!browser.profile.private && browser.overlays.shown === null && browser.editingCapture === null) {
      // The window comes forward and is told to show its home before the interface hears which
      // pilot to open.
      browser.showWindow()
      browser.window.activate()
      browser.run({ _tag: "ShowFerruneHome" })
      browser.ui.page.send(Channel.pilot, pilot.id)
    }
  }
