/*
 * Plays a short chord with Web Audio and can fade it out early. One sound is current at a time:
 * playing holds its context and volume, a new start closes the one before, and each closing timer
 * checks that its own context is still the current one before it stops anything.
 */
import { command } from "@ferrune/interface/runtime"

/** A fifth, an octave and a third above it, each with the beat that it belongs to, in seconds from the first. */
const NOTES = [
  { pitch: 293.66, at: 0, length: 1.4, loudness: 0.16 },
  { pitch: 440, at: 0.42, length: 1.6, loudness: 0.13 },
  { pitch: 587.33, at: 0.85, length: 2, loudness: 0.12 },
  { pitch: 739.99, at: 1.27, length: 2.6, loudness: 0.1 },
  { pitch: 146.83, at: 1.27, length: 3, loudness: 0.14 },
]
/**
 * The last note ends at 1.27 + 3 = 4.27 seconds, so the context closes only after it.
 */
const LENGTH_SECONDS = 4.4
const FADE_SECONDS = 0.3
const START_DEADLINE_MS = 150

let playing: { readonly context: AudioContext; readonly volume: GainNode } | undefined

const strike = (context: AudioContext, output: AudioNode, { pitch, at, length, loudness }: (typeof NOTES)[number]) => {
  const start = context.currentTime + at
  const swell = new GainNode(context, { gain: 0 })
  swell.gain.setValueAtTime(0, start)
  swell.gain.linearRampToValueAtTime(loudness, start + 0.02)
  // An exponential ramp can't reach zero, so it ends at 0.0001, too quiet to hear.
  swell.gain.exponentialRampToValueAtTime(0.0001, start + length)
  swell.connect(output)
  const tone = new OscillatorNode(context, { type: "sine", frequency: pitch })
  tone.connect(swell)
  tone.start(start)
  tone.stop(start + length)
}

const stop = () => {
  playing?.context.close().catch(() => {})
  playing = undefined
}

/** Chromium may keep a document silent until the user touches it; the sound must not come later instead. */
const isAllowed = async (context: AudioContext): Promise<boolean> => {
  await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, START_DEADLINE_MS))])
  return context.state === "running"
}

export const PlayIntroSound = command("intro/PlayIntroSound", {
  run: async (_: {}) => {
    stop()
    const context = new AudioContext()
    const volume = new GainNode(context)
    playing = { context, volume }
    // Another start may have taken over during the wait; then this one must leave the newer sound
    // alone.
    if (!(await isAllowed(context))) return void (playing?.context === context && stop())
    volume.connect(context.destination)
    for (const note of NOTES) strike(context, volume, note)
    setTimeout(() => playing?.context === context && stop(), LENGTH_SECONDS * 1000)
  },
})

export const FadeIntroSound = command("intro/FadeIntroSound", {
  run: (_: {}) => {
    if (playing === undefined) return
    const { context, volume } = playing
    // The ear finds the square even.
    const curve = Float32Array.from({ length: 16 }, (_, step) => (1 - step / 15) ** 2)
    // The curve falls from 1 at step 0 to 0 at step 15, so closing the context afterwards cuts off
    // nothing that can be heard.
    volume.gain.setValueCurveAtTime(curve, context.currentTime, FADE_SECONDS)
    setTimeout(() => playing?.context === context && stop(), FADE_SECONDS * 1000)
  },
})
