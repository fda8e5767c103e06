/*
 * Shows a decorative sphere on a canvas in the theme's accent colour and follows the browser
 * state. The model is just the look: each new state is reduced to a colour and a scheme, and the
 * mount passes a changed look on to the orb already attached to the canvas.
 */
import { component, mount, WithMounts } from "@ferrune/interface/runtime"
import { accentColor, currentTheme } from "@ferrune/interface/theme"
import { type BrowserState, hexOfHsl } from "@ferrune/protocol"
import { browserStates } from "../../bridge/index.ts"
import { attachOrb } from "./attach-orb.ts"
import { type OrbLook, orbLookKey } from "./palette.ts"

const DrawAgentOrb = mount<OrbLook>("DrawAgentOrb", (element, look) => {
  const { restyle, release } = attachOrb(element as HTMLCanvasElement, look)
  return { follow: restyle, end: release }
})

const lookOf = (browser: BrowserState | null): OrbLook => {
  const { backdrop } = currentTheme(browser)
  return { color: hexOfHsl(accentColor(backdrop)), light: backdrop.scheme === "Light" }
}

type Message = { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }

/** Marks what an agent does, in the theme's colour. */
export const AgentOrb = component<{}, OrbLook, Message>({
  name: "AgentOrb",
  init: () => [lookOf(null)],
  update: (look, { state }) => {
    const next = lookOf(state)
    // Keeps the old object when the keys match, so a browser state that differs in other ways
    // leaves the model as it was.
    return [orbLookKey(next) === orbLookKey(look) ? look : next]
  },
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view: (look) => (
    <span class="agent-orb" aria-hidden="true">
      <WithMounts mounts={[DrawAgentOrb(look)]}>
        <canvas class="agent-orb-canvas" />
      </WithMounts>
    </span>
  ),
})
