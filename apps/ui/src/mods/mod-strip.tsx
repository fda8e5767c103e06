/*
 * Draws a row of compact mod widgets for one surface, each with a button for the mod's first
 * command where it has one. The state's mods are filtered by showsOn, and modWidget gives each
 * that passes its content. The button only reports the mod's id and the command's id through
 * expand, so the caller decides what opens. With no mod to show, nothing is rendered, not even the
 * empty section.
 */
import { IconButton, kitStyle } from "@ferrune/interface/kit"
import { type BrowserState, hasModSurface, type ModView } from "@ferrune/protocol"
import { modWidget } from "./mod-widget.tsx"

const NARROWEST = 28
const COMPACT = kitStyle({ layout: "row", expand: false, radius: 7, background: "key" })

type StripProps = {
  readonly state: BrowserState
  readonly surface: "toolbar" | "razaziVav"
  readonly expand: (mod: string, command: string) => void
}

export const showsOn = ({ enabled, hidden = [], manifest }: ModView, surface: Parameters<typeof hasModSurface>[1]) =>
  enabled && !hidden.includes(surface) && hasModSurface(manifest, surface)

/**
 * Asks nothing of the manifest, unlike showsOn, so a mod that declares no commands passes too.
 */
export const showsCommands = ({ enabled, hidden = [] }: ModView) => enabled && !hidden.includes("commands")

/** The small controls of mods beside the address. */
export const ModStrip = ({ state, surface, expand }: StripProps) => {
  const mods = state.mods.filter((mod) => showsOn(mod, surface))
  if (mods.length === 0) return null
  return (
    <section class="mod-strip" aria-label="Vesk mods">
      {mods.map((mod) => {
        const { id, name, ui } = mod.manifest
        // A mod with "commands" among its hidden surfaces keeps its widget here but loses the
        // button.
        const command = showsOn(mod, "commands") ? ui?.commands?.[0] : undefined
        // Without a width of its own, a mod gets a square of 28 by 28 px.
        const width = `${ui?.[surface]?.width ?? NARROWEST}px`
        return (
          <div key={id} class="mod-compact" style={COMPACT} title={name}>
            {modWidget(state.activeProfileId, mod, surface, { width, height: `${NARROWEST}px` })}
            {command === undefined ? null : (
              <IconButton
                small
                class="mod-expand"
                icon={surface === "razaziVav" ? "expand" : "chevron-down"}
                label={`${surface === "razaziVav" ? "Pop out" : "Open"} ${command.title}`}
                onClick={() => expand(id, command.id)}
              />
            )}
          </div>
        )
      })}
    </section>
  )
}
