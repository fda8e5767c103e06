import { CaptionButtons } from "@ferrune/interface/kit"
import type { WindowButton } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import type { ModelProps } from "../rules.ts"

type Pressing = { readonly press: (button: WindowButton) => void }

/** In full screen the system takes its own buttons away. */
const TrafficLights = ({ press }: Pressing) => (
  <span class="traffic-lights">
    <button type="button" class="light-close" aria-label="Close" onClick={() => press("Close")} />
    <button type="button" class="light-minimize" aria-label="Minimize" disabled />
    <button type="button" class="light-zoom" aria-label="Exit Full Screen" onClick={() => press("Zoom")} />
  </span>
)

export const WindowCaptionButtons = () => (
  <CaptionButtons press={(button) => order({ _tag: "PressWindowButton", button })} />
)

/** The window's buttons in the sidebar's title bar, or the room for those of the system. */
export const TitleBarButtons = ({ model: { browser } }: ModelProps) => {
  switch (browser?.windowButtons ?? "System") {
    case "System":
      return <span class="traffic-lights" />
    case "FullScreen":
      return <TrafficLights press={(button) => order({ _tag: "PressWindowButton", button })} />
    case "Windows":
      return <WindowCaptionButtons />
    case "Hidden":
      return null
  }
}
