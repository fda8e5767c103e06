import type { PaletteMode, Rect } from "@ferrune/protocol"
import type { Around, OverlayBasics, OverlaysState } from "./overlays.ts"

export const makeOverlayOpeners = (state: OverlaysState, { tabs }: Around, { open, close, toggle }: OverlayBasics) => ({
  openPalette: (mode: PaletteMode) => {
    if (state.shown?._tag === "Palette" && state.shown.mode === mode) close()
    else open({ _tag: "Palette", mode })
  },

  openSiteControls: (anchor: Rect) => {
    if (tabs.activePage()) toggle({ _tag: "SiteControls", anchor })
    else close()
  },

  openDownloads: (anchor: Rect | null, expanded: boolean) => {
    const list = state.shown?._tag === "Downloads" ? state.shown : undefined
    if (!expanded) {
      // It opens on hover, so it neither replaces anything nor takes the keyboard.
      if (state.shown === null) open({ _tag: "Downloads", anchor, expanded }, false)
    } else if (list?.expanded) close()
    else open({ _tag: "Downloads", anchor: anchor ?? list?.anchor ?? null, expanded })
  },
})
