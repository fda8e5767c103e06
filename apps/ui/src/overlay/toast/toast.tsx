/*
 * Draws the toast held in the shared state as a layer that gives way to an open overlay. The layer
 * keeps no model of its own; what it shows follows from the state it is handed.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import type { Toast as ToastRecord } from "@ferrune/protocol"
import { defineLayer } from "../layer/index.ts"
import { toastContent } from "./toast-content.ts"

const DIGITS = "0123456789".split("").join("\n")

/** A number whose digits roll; keyed by their place, they stay the same wheels when it grows longer. */
const digitWheels = (value: number) => {
  // Places count from the right: when 90 becomes 110, the 9 and the new middle 1 share `place-2`,
  // and just `place-3` is added.
  const digits = String(value)
  return (
    <span class="wheel" aria-hidden="true">
      {digits.split("").map((digit, at) => (
        <span key={`place-${digits.length - at}`} style={{ "--digit": digit }}>
          {DIGITS}
        </span>
      ))}
      %
    </span>
  )
}

const toastView = (toast: ToastRecord) => {
  const { glyph, text } = toastContent(toast)
  const zoomed = toast.kind === "Zoomed"
  return (
    <div
      class={zoomed ? "toast zoom" : "toast"}
      role="status"
      aria-live="polite"
      aria-label={zoomed ? `Zoom ${text}` : undefined}
    >
      <div key={toast.id} class="float">
        {glyphIcon(glyph)}
        {zoomed ? null : glyphIcon("check")}
        {zoomed ? digitWheels(toast.zoom ?? 100) : text}
      </div>
    </div>
  )
}

export const Toast = defineLayer<{}>({
  name: "Toast",
  class: "toast-layer",
  // The key is the same for each toast, so a new one replaces the old inside the open layer, where
  // `toast.id` redraws the floating part.
  shows: ({ toast }) => (toast === null ? null : "toast"),
  exitMillis: 160,
  givesWayTo: ({ overlay }) => overlay !== null,
  reportsExit: () => false,
  backdrop: false,
  closesOnEscape: false,
  initial: {},
  update: (model) => [model],
  view: ({ shown }) => (shown.toast === null ? null : toastView(shown.toast)),
})
