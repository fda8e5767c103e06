/*
 * Draws a toolbar with one button for each pinned extension, or nothing when none is pinned. The
 * image and badge start out empty; the mount that ExtensionButton makes for a button gets the
 * extension's id and the context below.
 */
import { WithMounts } from "@ferrune/interface/runtime"
import { type BrowserState, privateOnScreen } from "@ferrune/protocol"
import { ExtensionButton } from "./extension-button.ts"

/** The toolbar buttons of the extensions that the user keeps in sight. */
export const PinnedExtensions = ({ state }: { readonly state: BrowserState }) => {
  const pinned = state.extensions.filter((extension) => extension.pinned)
  if (pinned.length === 0) return null
  // This context is the same for the whole row, so it is built once and only the id differs
  // between mounts.
  const around = {
    profile: state.activeProfileId,
    ephemeral: privateOnScreen(state),
    sidebar: state.addressBar === "Sidebar",
    toolbar: true,
  }
  return (
    <div class="extension-buttons" role="toolbar" aria-label="Extensions">
      {pinned.map(({ id, name }) => (
        <WithMounts key={id} mounts={[ExtensionButton({ ...around, id })]}>
          <button type="button" class="ink extension-button" aria-label={name}>
            <img alt="" draggable={false} />
            <span class="extension-badge" />
          </button>
        </WithMounts>
      ))}
    </div>
  )
}
