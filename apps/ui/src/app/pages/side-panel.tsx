/*
 * Draws the border and header of an extension's side panel at the rectangle the state gives, in
 * pixels. The close button only sends an order; the panel goes when the state no longer holds it.
 */
import { IconButton, ownAddress } from "@ferrune/interface/kit"
import type { SidePanel } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"

type Props = { readonly panel: SidePanel }

/** The main process lays the extension's page into it, below the header. */
export const SidePanelFrame = ({ panel: { name, icon, frame } }: Props) => (
  <aside
    class="side-panel"
    aria-label={name}
    style={{ left: `${frame.x}px`, top: `${frame.y}px`, width: `${frame.width}px`, height: `${frame.height}px` }}
  >
    <header class="title-row">
      {icon === "" ? null : <img class="favicon" src={ownAddress(icon)} alt="" draggable={false} />}
      <span class="label">{name}</span>
      <IconButton icon="close" label="Close side panel" onClick={() => order({ _tag: "CloseSidePanel" })} />
    </header>
  </aside>
)
