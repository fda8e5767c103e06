/*
 * Decides what a request for the palette, the site controls or the downloads does when an overlay
 * may be open already: open, replace, close or leave alone. It reads browser.overlay and acts
 * through the general overlay operations of the context.
 */
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { OverlayOperations } from "./operations.ts"

type Openers = Pick<OverlayOperations, "openPalette" | "openSiteControls" | "openDownloads">

export const makeOverlayOpeners = (browser: BrowserContext): Openers => ({
  openPalette: (mode) => {
    // The same mode again closes the palette, while another mode replaces it.
    if (browser.overlay?._tag === "Palette" && browser.overlay.mode === mode) browser.closeOverlay()
    else browser.openOverlay({ _tag: "Palette", mode })
  },

  openSiteControls: (anchor) => {
    const tab = browser.shownTab()
    if (tab && live(tab)) browser.toggleOverlay({ _tag: "SiteControls", anchor })
    else browser.closeOverlay()
  },

  openDownloads: (anchor, expanded) => {
    // Kept so that a list that grows without an anchor of its own stays where the hover opened it.
    const open = browser.overlay?._tag === "Downloads" ? browser.overlay : undefined
    if (!expanded) {
      // It opens on hover, so it neither replaces anything nor takes the keyboard.
      if (browser.overlay === null) browser.openOverlay({ _tag: "Downloads", anchor, expanded }, false)
    } else if (open?.expanded) browser.closeOverlay()
    else browser.openOverlay({ _tag: "Downloads", anchor: anchor ?? open?.anchor ?? null, expanded })
  },
})
