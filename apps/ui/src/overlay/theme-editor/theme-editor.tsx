/*
 * Puts the theme editor together as a layer: a preview behind, an area that hears presses outside,
 * and a dialog with the pad, the row of themes and the dials. What is drawn comes from the browser
 * state, while the model adds the colour in hand and the page of the row. Messages from all of
 * these go to update, and the layer's hooks keep the page valid as the state changes.
 */
import { Dialog } from "@ferrune/interface/kit"
import { backdropColors, currentTheme } from "@ferrune/interface/theme"
import { type Backdrop, type BrowserState, CONTENT_INSET, pageTopOf, themeModeOf } from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { ColorPad } from "./color-pad.tsx"
import { Dials } from "./dials.tsx"
import type { Own, ThemeEditorMessage } from "./message.ts"
import { activeThemePage, clampThemePage } from "./theme-pages.ts"
import { ThemeRow } from "./theme-row.tsx"
import { update } from "./update.ts"

const untouched: Own = { dragging: null, page: 0, intensity: null, grain: null }

/** A page of nothing but the theme, in place of the pages, where its colours are seen best. */
const preview = (backdrop: Backdrop) => (
  <div class="theme-preview grained">
    {backdropColors(backdrop).map((color, index) => (
      <span key={`glow-${index}`} style={{ color }} />
    ))}
  </div>
)

const view = ({ model, shown, open, send }: LayerProps<Own, ThemeEditorMessage>) => {
  const { theme, backdrop } = currentTheme(shown)
  return (
    <>
      {preview(backdrop)}
      <div class="outside" onPointerDown={() => send({ _tag: "PressedOutside" })} />
      <Dialog label={`Edit Theme: ${theme.name}`} class="theme-editor" leaving={!open}>
        <ColorPad backdrop={backdrop} mode={themeModeOf(theme)} dragging={model.dragging} send={send} />
        <ThemeRow shown={shown} page={model.page} send={send} />
        <Dials backdrop={backdrop} send={send} />
      </Dialog>
    </>
  )
}

/**
 * With the sidebar hidden, the pages begin at the inset from the window's edge.
 */
const pageLeftOf = ({ sidebarVisible, sidebarWidth }: BrowserState): number =>
  sidebarVisible ? sidebarWidth : CONTENT_INSET

export const ThemeEditor = defineLayer<Own, ThemeEditorMessage>({
  name: "ThemeEditor",
  class: "theme-editor-layer",
  // The same word whichever theme is chosen, so choosing another one does not change what the
  // layer shows.
  shows: ({ overlay }) => (overlay?._tag === "ThemeEditor" ? "theme-editor" : null),
  exitMillis: 150,
  backdrop: false,
  initial: untouched,
  // Starts afresh on the page that holds the chosen theme.
  opened: (state) => [{ ...untouched, page: activeThemePage(state) }],
  // A deleted theme can leave the row with fewer pages.
  followed: (model) => [model.browser === null ? model : { ...model, page: clampThemePage(model.browser, model.page) }],
  // The colour in hand is let go, else a drag could go on after the editor has closed without a
  // release.
  remembers: ({ page, intensity, grain }) => ({ dragging: null, page, intensity, grain }),
  update,
  style: (shown) => ({
    "--page-left": `${pageLeftOf(shown)}px`,
    "--page-top": `${pageTopOf(shown.addressBar)}px`,
    "--page-inset": `${CONTENT_INSET}px`,
  }),
  view,
})
