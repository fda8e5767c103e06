import { activeTab, Dialog, glyphIcon, IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { type BrowserState, type Overlay, siteSecurityOf, type Tab } from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { siteSecurityLabel } from "./labels.ts"
import type { Own, SiteControlsMessage } from "./message.ts"
import { QuickActions } from "./quick-actions.tsx"
import { SettingsRows } from "./settings-rows.tsx"
import { followed, update } from "./update.ts"

const controlsIn = ({ overlay }: BrowserState): Extract<Overlay, { readonly _tag: "SiteControls" }> | null =>
  overlay?._tag === "SiteControls" ? overlay : null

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
  if (site === null || tab === null) return null
  return (
    <>
      <div class="arrow" />
      <Dialog label="Site Controls" class="hanging site-controls" leaving={!open}>
        <QuickActions feedback={model.feedback} send={send} />
        <div class="scroll">
          <SettingsRows site={site} send={send} />
        </div>
        {footer(tab, send)}
      </Dialog>
    </>
  )
}

export const SiteControls = defineLayer<Own, SiteControlsMessage>({
  name: "SiteControls",
  shows: (state) => controlsIn(state) && "site-controls",
  exitMillis: 150,
  initial: { feedback: null },
  followed,
  update,
  style: (shown) => {
    const { x = 0, y = 0, width = 0, height = 0 } = controlsIn(shown)?.anchor ?? {}
    return { "--anchor-x": `${x + width / 2}px`, "--anchor-bottom": `${y + height}px` }
  },
  view,
})
