/*
 * Reduces raw pixels of four bytes to one colour. For icons the strongest vivid hue wins, with the
 * prevailing tone as the fallback; for a page's edge one narrow range of colour must hold half of
 * the pixels. Both paths skip pixels of low alpha, add the others up in buckets and average the
 * winning bucket.
 */
import { hexOf, hslOf, type Rgb, type ThemeColor } from "@ferrune/protocol"

type ChannelOrder = "rgba" | "bgra"

/** The rows of a page's top edge that are looked at. */
export const PAGE_EDGE_HEIGHT = 2
/** For icons of two tones, and for those that follow the colour scheme. */
export const NEUTRAL: ThemeColor = "#808080"

const HUES = 24
const MIN_CHROMATIC_SHARE = 0.08
const MIN_TWO_TONE_SHARE = 0.1
const MIN_EDGE_SHARE = 0.5
const MIN_ALPHA = 128

interface Sums extends Rgb {
  readonly count: number
  readonly weight: number
}

/**
 * Many buckets can start from this one object, because plus returns a new one.
 */
const NOTHING: Sums = { r: 0, g: 0, b: 0, count: 0, weight: 0 }

const plus = (sums: Sums, { r, g, b }: Rgb, weight = 0): Sums => ({
  r: sums.r + r,
  g: sums.g + g,
  b: sums.b + b,
  count: sums.count + 1,
  weight: sums.weight + weight,
})

const meanOf = ({ r, g, b, count }: Sums) => hexOf({ r: r / count, g: g / count, b: b / count })

function* opaquePixels(bitmap: Uint8Array, order: ChannelOrder): Generator<Rgb> {
  const [red, blue] = order === "rgba" ? [0, 2] : [2, 0]
  for (let at = 0; at + 3 < bitmap.length; at += 4) {
    if (bitmap[at + 3]! >= MIN_ALPHA) yield { r: bitmap[at + red]!, g: bitmap[at + 1]!, b: bitmap[at + blue]! }
  }
}

/** Neither grey nor nearly black or white. */
export const isVivid = (color: Rgb): boolean => {
  const { s, l } = hslOf(color)
  return s >= 0.25 && l >= 0.12 && l <= 0.92
}

const strongest = (buckets: Iterable<Sums>, strength: "weight" | "count") => {
  let best = NOTHING
  // Strictly greater, so the earlier bucket wins a tie.
  for (const bucket of buckets) if (bucket[strength] > best[strength]) best = bucket
  return best
}

const hueColorOf = (pixels: ReadonlyArray<Rgb>) => {
  const hues = Array.from({ length: HUES }, () => NOTHING)
  const vivid = pixels.filter(isVivid)
  // With 5 vivid pixels of 100 the share is 0.05 and the tone decides; 10 of 100 pass. The caller
  // has ruled out an empty list.
  if (vivid.length / pixels.length < MIN_CHROMATIC_SHARE) return null
  for (const pixel of vivid) {
    const { h, s } = hslOf(pixel)
    // Each bucket spans 15 degrees: hue 120 falls into bucket 8, and 360 wraps round to 0.
    const hue = Math.floor((h * HUES) / 360) % HUES
    // Saturation helps to choose the bucket, but meanOf divides by the plain count.
    hues[hue] = plus(hues[hue]!, pixel, s)
  }
  return meanOf(strongest(hues, "weight"))
}

const toneOf = (pixels: ReadonlyArray<Rgb>) => {
  let [dark, light] = [NOTHING, NOTHING]
  for (const pixel of pixels) {
    if (hslOf(pixel).l < 0.5) dark = plus(dark, pixel)
    else light = plus(light, pixel)
  }
  if (Math.min(dark.count, light.count) / pixels.length >= MIN_TWO_TONE_SHARE) return NEUTRAL
  return meanOf(dark.count >= light.count ? dark : light)
}

/** The colour that an icon is remembered by. */
export const mainColorOf = (bitmap: Uint8Array, order: ChannelOrder): ThemeColor | null => {
  const pixels = [...opaquePixels(bitmap, order)]
  return pixels.length === 0 ? null : (hueColorOf(pixels) ?? toneOf(pixels))
}

/** The colour that fills at least half of a page's edge. */
export const edgeColorOf = (bitmap: Uint8Array, order: ChannelOrder): ThemeColor | null => {
  const buckets = new Map<number, Sums>()
  let opaque = 0
  for (const pixel of opaquePixels(bitmap, order)) {
    // Keeps the upper four bits of each channel: 0x10 and 0x1f share a bucket, 0x1f and 0x20 do
    // not.
    const key = ((pixel.r >> 4) << 8) | ((pixel.g >> 4) << 4) | (pixel.b >> 4)
    buckets.set(key, plus(buckets.get(key) ?? NOTHING, pixel))
    opaque++
  }
  const best = strongest(buckets.values(), "count")
  return opaque === 0 || best.count / opaque < MIN_EDGE_SHARE ? null : meanOf(best)
}
