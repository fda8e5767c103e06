/*
 * Turns a mod's state into a keyed element in which ShowMod runs the mod's frame. The source comes
 * from the manifest's ui, or else from its sidebar widget, and a mod that is disabled or has
 * neither renders nothing.
 */
import { WithMounts } from "@ferrune/interface/runtime"
import type { ModView, ProfileId } from "@ferrune/protocol"
import type { ShownSurface } from "./protocol.ts"
import { ShowMod } from "./show-mod.ts"

type Size = { readonly width?: string; readonly height: string }

/** A mod's own interface at one place. Another installation, place or command gets a frame of its own. */
export const modWidget = (profile: ProfileId, mod: ModView, surface: ShownSurface, size: Size, command = "") => {
  // Where instance is empty, the key below uses the source in its place, so a changed source then
  // gives a new frame.
  const { manifest, enabled, instance = "", rows, status, shared = null } = mod
  const { id, name } = manifest
  const source = manifest.ui?.source ?? manifest.sidebar?.widget?.source
  if (source === undefined || !enabled) return null
  const shown = { profile, id, instance, surface, command, name, source, rows, status, shared }
  return (
    <WithMounts key={JSON.stringify([profile, id, instance || source, surface, command])} mounts={[ShowMod(shown)]}>
      <div class={`mod-widget mod-widget-${surface}`} style={size} />
    </WithMounts>
  )
}
