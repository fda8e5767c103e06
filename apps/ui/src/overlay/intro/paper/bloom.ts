/*
 * Works out, for one moment of the bloom, how much colour to mix in, how large the fields are and
 * whether another frame has to follow.
 */
import { introBeats } from "../beats.ts"
import { introEase } from "./ease.ts"

/** How much colour is on the paper. */
export type PaperBloom = "Hidden" | "Blooming" | "Full"

const BLOOM_SECONDS = 1.7
const BLOOM_START_SCALE = 0.35
const REDUCED_BLOOM_SECONDS = 0.4

type BloomFrame = { readonly amount: number; readonly scale: number; readonly moving: boolean }

const growth = (seconds: number, from: number, length: number) => Math.min(1, Math.max(0, (seconds - from) / length))

/** `seconds` counts from the moment that the bloom began. */
export const bloomAt = (bloom: PaperBloom, seconds: number, reducedMotion: boolean): BloomFrame => {
  if (bloom !== "Blooming") return { amount: bloom === "Full" ? 1 : 0, scale: 1, moving: false }
  const part = reducedMotion
    ? growth(seconds, introBeats.dot, REDUCED_BLOOM_SECONDS)
    : growth(seconds, introBeats.bloom, BLOOM_SECONDS)
  const amount = introEase(part)
  // Eased halfway, 0.35 + 0.65 * 0.5 gives 0.675; at the end it is 1, as in Full, so changing to
  // Full then makes no jump.
  const scale = reducedMotion ? 1 : BLOOM_START_SCALE + (1 - BLOOM_START_SCALE) * amount
  return { amount, scale, moving: part < 1 }
}
