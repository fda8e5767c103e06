/*
 * Lists the extensions in the browser's state as tiles, each with a button to use it and a smaller
 * one to pin it. Both buttons send the extension's id and change nothing themselves; the pin's
 * look follows the state. Outside a private profile a last tile offers to add an extension.
 */
import { glyphIcon, IconButton } from "@ferrune/interface/kit"
import { type Send, WithMounts } from "@ferrune/interface/runtime"
import { type BrowserState, privateOnScreen } from "@ferrune/protocol"
import { ExtensionButton } from "../../extensions/index.ts"
import type { SiteControlsMessage } from "./message.ts"

type Props = { readonly shown: BrowserState; readonly send: Send<SiteControlsMessage> }

/** The profile's extensions, whether or not their buttons are in the address bar. */
export const ExtensionTiles = ({ shown, send }: Props) => {
  // Used twice: it goes into each mounted extension button, and it hides the tile for adding.
  const ephemeral = privateOnScreen(shown)
  // The part of the mount's settings that is the same for each tile; the id is added in the loop.
  // The image inside a tile is written without a source and with an empty alternative text, so the
  // name has to stand on the button around it.
  const around = { profile: shown.activeProfileId, ephemeral, sidebar: shown.addressBar === "Sidebar", toolbar: false }
  return (
    <>
      <h3>Extensions</h3>
      <div class="extension-tiles">
        {shown.extensions.map(({ id, name, pinned }) => (
          <div key={id}>
            <WithMounts mounts={[ExtensionButton({ ...around, id })]}>
              <button
                type="button"
                class="ink extension-tile"
                aria-label={name}
                title={name}
                onClick={() => send({ _tag: "ClickedExtension", id })}
              >
                <img alt="" draggable={false} />
              </button>
            </WithMounts>
            <IconButton
              small
              class="extension-pin"
              icon="pin"
              label={`Show ${name} in the Address Bar`}
              title={pinned ? "Unpin from Address Bar" : "Pin to Address Bar"}
              aria-pressed={pinned}
              onClick={() => send({ _tag: "ClickedPinExtension", id })}
            />
          </div>
        ))}
        {ephemeral ? null : (
          <div>
            <button
              type="button"
              class="ink extension-tile"
              aria-label="Add Extension"
              title="Add Extension"
              onClick={() => send({ _tag: "ClickedAddExtension" })}
            >
              {glyphIcon("plus")}
            </button>
          </div>
        )}
      </div>
    </>
  )
}
