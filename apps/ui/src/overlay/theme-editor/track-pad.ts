/*
 * Follows one pointer over the pad and tells of its press, moves and release as points from 0 to
 * 1. The id in held ties them together: a press sets it, moves are told only while it matches, and
 * release clears it.
 */
import { mount } from "@ferrune/interface/runtime"
import type { PadPoint } from "@ferrune/interface/theme"
import type { ThemeEditorMessage } from "./message.ts"

type PadFact = Extract<ThemeEditorMessage, { readonly _tag: "PressedPad" | "DraggedPad" | "ReleasedPad" }>

const within = (value: number): number => Math.min(1, Math.max(0, value))

const pointIn = (element: HTMLElement, { clientX, clientY }: PointerEvent): PadPoint => {
  const { left, top, width, height } = element.getBoundingClientRect()
  // On a pad 200 wide, 50 from its left edge gives 0.25. Outside the pad the point stays on the
  // edge.
  return { x: within((clientX - left) / width), y: within((clientY - top) / height) }
}

/** Tells where on the pad the pointer is, from its press to its release. The pad's own buttons are left alone. */
export const TrackPad = mount("theme/TrackPad", (pad, _: {}, tell: (fact: PadFact) => void) => {
  const ending = new AbortController()
  let held: number | null = null
  const listen =
    (event: "pointerdown" | "pointermove" | "pointerup" | "lostpointercapture") =>
    (heard: (event: PointerEvent) => void) =>
      pad.addEventListener(event, heard, { signal: ending.signal })

  const release = () => {
    // Letting go brings both pointerup and lostpointercapture, but is told once.
    if (held === null) return
    held = null
    tell({ _tag: "ReleasedPad" })
  }
  listen("pointerdown")((event) => {
    if (event.button !== 0 || event.target !== pad) return
    held = event.pointerId
    // Moves keep coming to the pad after the pointer has left it.
    pad.setPointerCapture(event.pointerId)
    tell({ _tag: "PressedPad", ...pointIn(pad, event) })
  })
  listen("pointermove")((event) => {
    if (event.pointerId === held) tell({ _tag: "DraggedPad", ...pointIn(pad, event) })
  })
  listen("pointerup")(release)
  listen("lostpointercapture")(release)
  return { end: () => ending.abort() }
})
