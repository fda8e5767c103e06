/*
 * Puts the site controls together as a layer, drawn from the browser's state and a small model
 * that holds feedback and code being edited. The dialog has two faces: the code editor while an
 * edit fits the site's boost, otherwise the quick actions, the scrolling rows and the footer. Its
 * parts only send messages, and the update answers them.
 */
import { activeTab, Dialog, glyphIcon, IconButton } from "@ferrune/interface/kit"
import { named, type Send } from "@ferrune/interface/runtime"
import { type BrowserState, type Overlay, siteSecurityOf, type Tab } from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { BoostCode } from "./boost-code.tsx"
import { BoostRows } from "./boost-rows.tsx"
import { ExtensionTiles } from "./extension-tiles.tsx"
import { siteSecurityLabel } from "./labels.ts"
import type { Own, SiteControlsMessage } from "./message.ts"
import { QuickActions } from "./quick-actions.tsx"
import { SettingsRows } from "./settings-rows.tsx"
import { followed, MORE, update } from "./update.ts"
import { codeEditOf } from "./update-boost.ts"

/**
 * Narrows the overlay to the kind that has an anchor, and gives null for another overlay or none.
 * Showing and placing the layer both rely on it.
 */
const controlsIn = ({ overlay }: BrowserState): Extract<Overlay, { readonly _tag: "SiteControls" }> | null =>
  overlay?._tag === "SiteControls" ? overlay : null

/**
 * Anything but "Secure" gets the blocked look, a certificate error included.
 */
const footer = (tab: Tab, send: Send<SiteControlsMessage>) => {
  const security = siteSecurityOf(tab)
  const { label, title, glyph } = siteSecurityLabel(security)
  return (
    <footer>
      <span class={security === "Secure" ? "security" : "security blocked"} title={title}>
        {glyphIcon(glyph)}
        {label}
      </span>
      <IconButton
        {...named(MORE)}
        small
        icon="more"
        label="More Site Controls"
        title="More"
        onClick={({ clientX, clientY }) => send({ _tag: "ClickedMore", x: clientX, y: clientY })}
      />
    </footer>
  )
}

const view = ({ model, shown, open, send }: LayerProps<Own, SiteControlsMessage>) => {
  const { site } = shown
  const tab = activeTab(shown)
  // The parts below need both a site and a tab, so without either one nothing is drawn, not even
  // the arrow.
  if (site === null || tab === null) return null
  // Checks the remembered code against the boost the site has now, so an edit left over from
  // another site doesn't open the editor here. The test for the boost further down also lets its
  // host be read.
  const edit = codeEditOf(model.code, site.boost)
  return (
    <>
      <div class="arrow" />
      <Dialog label="Site Controls" class="hanging site-controls" leaving={!open}>
        {edit && site.boost ? (
          <BoostCode edit={edit} host={site.boost.host} send={send} />
        ) : (
          <>
            <QuickActions feedback={model.feedback} send={send} />
            <div class="scroll">
              {site.boostHost === null ? null : <BoostRows host={site.boostHost} boost={site.boost} send={send} />}
              {shown.supportsExtensions ? <ExtensionTiles shown={shown} send={send} /> : null}
              <SettingsRows site={site} send={send} />
            </div>
            {footer(tab, send)}
          </>
        )}
      </Dialog>
    </>
  )
}

export const SiteControls = defineLayer<Own, SiteControlsMessage>({
  name: "SiteControls",
  // Gives null, not false, when the controls aren't the overlay, because the helper returns null.
  shows: (state) => controlsIn(state) && "site-controls",
  exitMillis: 150,
  initial: { feedback: null, code: null },
  // Code that was typed is there again when the controls are.
  opened: (_, { code }) => [{ feedback: null, code }],
  // Hands on both fields, but opening clears the feedback, so only the typed code outlasts a
  // closing.
  remembers: ({ feedback, code }) => ({ feedback, code }),
  followed,
  update,
  // Turns the anchor's rectangle into the middle of its lower edge: x 100 and width 40 give 120px,
  // y 10 and height 30 give 40px. When the overlay is gone from the state, the zeros keep both
  // values valid lengths.
  style: (shown) => {
    const { x = 0, y = 0, width = 0, height = 0 } = controlsIn(shown)?.anchor ?? {}
    return { "--anchor-x": `${x + width / 2}px`, "--anchor-bottom": `${y + height}px` }
  },
  view,
})
