import { command } from "@ferrune/interface/runtime"
import type { PanelName } from "./panel/model.ts"
import type { Place } from "./place.ts"

/** What the home page asks of the panel in the sidebar. */
export type PanelWish = Pick<Place, "profile" | "scope"> & { readonly name: PanelName; readonly text?: string }

declare global {
  interface WindowEventMap {
    readonly "raded-panel": CustomEvent<PanelWish>
    readonly "raded-signed-out": Event
  }
}

export const wishForPanel = (
  { profile, scope }: Pick<Place, "profile" | "scope">,
  name: PanelName,
  text = "",
): void => {
  dispatchEvent(new CustomEvent("raded-panel", { detail: { profile, scope, name, text } }))
}

const TellSignedOut = command("workspace/TellSignedOut", {
  run: () => void dispatchEvent(new Event("raded-signed-out")),
})
export const tellSignedOut = TellSignedOut({})
