/*
 * Draws the colours of a backdrop as handles on a pad, with the buttons for the mode above them
 * and those that remove, add or shuffle colours below. It keeps no state: everything comes in
 * through the props, and each click or key leaves as a message. Pointer moves are heard by
 * TrackPad, which is mounted on the pad and reports through the same send.
 */
import { type Glyph, IconButton } from "@ferrune/interface/kit"
import { type Send, WithMounts } from "@ferrune/interface/runtime"
import { padPoint } from "@ferrune/interface/theme"
import { type Backdrop, MAX_THEME_COLORS, type ThemeColor, type ThemeMode } from "@ferrune/protocol"
import type { ThemeEditorMessage } from "./message.ts"
import { TrackPad } from "./track-pad.ts"

const THEME_MODES: ReadonlyArray<{ readonly mode: ThemeMode; readonly glyph: Glyph; readonly label: string }> = [
  { mode: "Auto", glyph: "sparkle", label: "Auto: follow the system" },
  { mode: "Light", glyph: "sun", label: "Light" },
  { mode: "Dark", glyph: "moon", label: "Dark" },
]

/** How far an arrow key moves a colour on the pad. */
const NUDGE = 0.02
/**
 * Places are measured from the top left corner, so up is a negative y. A key that is not listed
 * gives undefined.
 */
const NUDGES: Readonly<Partial<Record<string, readonly [x: number, y: number]>>> = {
  ArrowLeft: [-NUDGE, 0],
  ArrowRight: [NUDGE, 0],
  ArrowUp: [0, -NUDGE],
  ArrowDown: [0, NUDGE],
}

type PadProps = {
  readonly backdrop: Backdrop
  readonly mode: ThemeMode
  /**
   * The index of the colour in hand, or null when none is.
   */
  readonly dragging: number | null
  readonly send: Send<ThemeEditorMessage>
}

/**
 * Draws one colour where padPoint puts it: an x of 0.6 becomes 60% from the left. The first colour
 * and the one in hand get the large handle.
 */
const handle = (color: ThemeColor, index: number, { dragging, send }: PadProps) => {
  const { x, y } = padPoint(color)
  const pressed = (event: KeyboardEvent) => {
    const nudge = NUDGES[event.key]
    // Other keys, Tab among them, keep what they do in the browser.
    if (nudge === undefined) return
    event.preventDefault()
    // The message carries the new place, not the distance: from an x of 0.5, ArrowRight sends 0.52
    // with y unchanged. The start is the colour as drawn, so a second press builds on the first
    // only once that has been drawn.
    send({ _tag: "NudgedColor", index, x: x + nudge[0], y: y + nudge[1] })
  }
  return (
    <button
      key={`color-${index}`}
      type="button"
      class={index === 0 || index === dragging ? "handle large" : "handle"}
      style={{ left: `${x * 100}%`, top: `${y * 100}%`, background: color }}
      title={color}
      aria-label={`Color ${index + 1}, ${color}. Move it with the arrow keys`}
      onKeyDown={pressed}
    />
  )
}

/** The theme's colours on a wheel of hues, and what changes them all at once. */
export const ColorPad = (props: PadProps) => {
  const { backdrop, mode, send } = props
  const { colors, scheme } = backdrop
  return (
    <WithMounts mounts={[TrackPad({}, send)]}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame of its own */}
      <div class={`color-pad ${scheme.toLowerCase()}`} role="group" aria-label="Colors">
        <div class="modes">
          {THEME_MODES.map(({ mode: value, glyph, label }) => (
            <IconButton
              key={value}
              icon={glyph}
              label={label}
              aria-pressed={value === mode}
              onClick={() => send({ _tag: "ClickedMode", mode: value })}
            />
          ))}
        </div>
        {colors.map((color, index) => handle(color, index, props))}
        <div class="tools">
          <IconButton
            icon="minus"
            label="Remove a color"
            disabled={colors.length === 1}
            onClick={() => send({ _tag: "ClickedRemoveColor" })}
          />
          <IconButton
            icon="plus"
            label="Add a color"
            disabled={colors.length === MAX_THEME_COLORS}
            onClick={() => send({ _tag: "ClickedAddColor" })}
          />
          <IconButton icon="shuffle" label="Shuffle colors" onClick={() => send({ _tag: "ClickedShuffle" })} />
        </div>
      </div>
    </WithMounts>
  )
}
