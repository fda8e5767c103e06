/*
 * Draws the two dials of a backdrop, intensity as a range input and grain as a knob that TurnDial
 * turns. Both show the value from the props and send a message for each change, as a share from 0
 * to 1.
 */
import { type Send, WithMounts } from "@ferrune/interface/runtime"
import { grainOpacity, intensityWave } from "@ferrune/interface/theme"
import type { Backdrop } from "@ferrune/protocol"
import type { ThemeEditorMessage } from "./message.ts"
import { TurnDial } from "./turn-dial.ts"

type DialsProps = { readonly backdrop: Backdrop; readonly send: Send<ThemeEditorMessage> }

/**
 * Whole percents for the input and for screen readers: 0.524 gives 52. The way back divides by
 * 100.
 */
const percent = (value: number): number => Math.round(value * 100)

const intensityDial = ({ backdrop: { intensity }, send }: DialsProps) => (
  <div class="wave" title="Intensity" style={{ "--at": String(intensity), "--wave": intensityWave(intensity) }}>
    <input
      type="range"
      min="0"
      max="100"
      step="1"
      value={percent(intensity)}
      aria-label="Intensity"
      onInput={(event) => send({ _tag: "ChangedIntensity", value: event.currentTarget.valueAsNumber / 100 })}
    />
  </div>
)

/**
 * TurnDial reads data-value when a gesture begins, so without it a turn would start from 0. The
 * grain is drawn as if it were at least 0.4: at 0.1 the knob stands at 0.1, but the texture looks
 * as it does at 0.4.
 */
const grainDial = ({ backdrop: { grain }, send }: DialsProps) => (
  <WithMounts mounts={[TurnDial({}, (value) => send({ _tag: "ChangedGrain", value }))]}>
    <div
      class="grain-dial"
      role="slider"
      tabIndex={0}
      title="Grain"
      aria-label="Grain"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent(grain)}
      data-value={grain.toFixed(3)}
      style={{ "--turned": String(grain), "--grain": grainOpacity(Math.max(grain, 0.4)).toFixed(3) }}
    >
      <span class="knob" />
    </div>
  </WithMounts>
)

export const Dials = (props: DialsProps) => (
  <div class="dials">
    {intensityDial(props)}
    {grainDial(props)}
  </div>
)
