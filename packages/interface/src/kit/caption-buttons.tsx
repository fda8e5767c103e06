import type { WindowButton } from "@ferrune/protocol"
import { IconButton } from "./buttons.tsx"

/** The buttons of a window whose frame the system doesn't draw. As there, a press leaves the keyboard where it is. */
export const CaptionButtons = ({ press }: { readonly press: (button: WindowButton) => void }) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it are what is pressed
  <span class="caption-buttons" onMouseDown={(event) => event.preventDefault()}>
    <IconButton icon="minus" label="Minimize" onClick={() => press("Minimize")} />
    <IconButton icon="maximize" label="Maximize" onClick={() => press("Zoom")} />
    <IconButton icon="close" label="Close" onClick={() => press("Close")} />
  </span>
)
