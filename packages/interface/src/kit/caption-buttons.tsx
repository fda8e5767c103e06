import type { WindowButton } from "@ferrune/protocol"
import { IconButton } from "./buttons.tsx"

/** The buttons of a window whose frame the system doesn't draw. */
export const CaptionButtons = ({ press }: { readonly press: (button: WindowButton) => void }) => (
  <span class="caption-buttons">
    <IconButton icon="minus" label="Minimize" onClick={() => press("Minimize")} />
    <IconButton icon="maximize" label="Maximize" onClick={() => press("Zoom")} />
    <IconButton icon="close" label="Close" onClick={() => press("Close")} />
  </span>
)
