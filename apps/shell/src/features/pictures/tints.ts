/*
 * Finds one colour to stand for a page's icon. The fetched answer is read as bytes; SVG text is
 * searched for colours by pattern, and anything else is decoded to pixels by a function the caller
 * supplies, with the ICO reader as second try. Vivid colours win over dull ones in a drawing. A
 * failure or a missed deadline on the way gives null, so callers have no error to handle.
 */
import type { Desktop, WebAnswer } from "@ferrune/engine"
import { hexOf, hexOfHsl, rgbOf, type ThemeColor } from "@ferrune/protocol"
import { Effect } from "effect"
import { isVivid, mainColorOf, NEUTRAL } from "./colours.ts"
import { largestIcoImage } from "./icon-files.ts"

const SAMPLE_SIDE = 32
const START_LENGTH = 256
const FETCH_DEADLINE = "30 seconds"

/**
 * The closing word boundary refuses other lengths: "#fc0" and "#ffcc00" match, while "#ffcc0080"
 * gives nothing rather than its first digits.
 */
const HEX = /#([0-9a-f]{6}|[0-9a-f]{3})\b/gi
const TONE = /\b(?:fill|stroke|stop-color)\s*[=:]\s*["']?\s*(white|black)(?![\w-])/gi
const FUNCTION = /\b(rgb|hsl)a?\(\s*(-?[\d.]+%?)(?:deg)?[\s,]+([\d.]+%?)[\s,]+([\d.]+%?)/gi
/**
 * Without the g flag, since a global pattern would carry its position from one test to the next.
 */
const FOLLOWS_SCHEME = /prefers-color-scheme\s*:/i

/**
 * One spelling for each colour, so that "#FC0" and "#ffcc00" are counted together.
 */
const sixDigits = (digits: string) => `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`.toLowerCase()

/**
 * A percentage is a share of whole: "50%" gives 127.5 of 255, or 0.5 by default.
 */
const numberOf = (text: string, whole = 1): number =>
  text.endsWith("%") ? (Number.parseFloat(text) / 100) * whole : Number.parseFloat(text)

const colorOfFunction = ([, kind = "", ...parts]: ReadonlyArray<string>): ThemeColor => {
  const [first = "", second = "", third = ""] = parts
  return kind.toLowerCase() === "rgb"
    ? hexOf({ r: numberOf(first, 255), g: numberOf(second, 255), b: numberOf(third, 255) })
    : hexOfHsl({ h: numberOf(first), s: numberOf(second), l: numberOf(third) })
}

/**
 * On a tie the colour met first stays, as only a higher count replaces it; an empty list gives
 * null.
 */
const mostFrequent = (colors: ReadonlyArray<ThemeColor>) => {
  const counts = new Map<ThemeColor, number>()
  for (const color of colors) counts.set(color, (counts.get(color) ?? 0) + 1)
  return [...counts].reduce<[ThemeColor | null, number]>(
    (best, next) => (next[1] > best[1] ? next : best),
    [null, 0],
  )[0]
}

const paintsOf = (svg: string): ReadonlyArray<ThemeColor> => [
  ...Array.from(svg.matchAll(HEX), ([, digits]) => sixDigits(digits!)),
  ...Array.from(svg.matchAll(TONE), ([, tone]) => (tone!.toLowerCase() === "white" ? "#ffffff" : "#000000")),
]

/** The colour that a drawing uses most, without drawing it. */
export const svgColorOf = (svg: string): ThemeColor | null => {
  const paints = paintsOf(svg)
  // Colour functions count only when the drawing has no hex, white or black paint.
  const colors = paints.length > 0 ? paints : Array.from(svg.matchAll(FUNCTION), colorOfFunction)
  const vivid = colors.filter((color) => isVivid(rgbOf(color)))
  if (vivid.length > 0) return mostFrequent(vivid)
  return colors.length > 0 && FOLLOWS_SCHEME.test(svg) ? NEUTRAL : mostFrequent(colors)
}

type PixelsOf<Failure> = (image: Uint8Array) => Effect.Effect<Uint8Array | undefined, Failure>

export const colorOfBytes = Effect.fnUntraced(function* <Failure>(
  pixelsOf: PixelsOf<Failure>,
  bytes: Uint8Array,
  contentType: string,
) {
  const decode = new TextDecoder()
  const start = decode.decode(bytes.subarray(0, START_LENGTH)).trimStart()
  if (contentType.includes("svg") || start.startsWith("<")) return svgColorOf(decode.decode(bytes))
  const pixels = yield* pixelsOf(bytes)
  // Undefined pixels mean that the decoder could not use the bytes, so they are tried as an ICO,
  // whose chosen image may hold pixels or a file to decode in turn.
  if (pixels !== undefined) return mainColorOf(pixels, "bgra")
  const image = largestIcoImage(bytes)
  if (image === null) return null
  if (image._tag === "Pixels") return mainColorOf(image.rgba, "rgba")
  const decoded = yield* pixelsOf(image.bytes)
  return decoded === undefined ? null : mainColorOf(decoded, "bgra")
})

/** The main colour of a page's icon; null when there is none to be had. */
export const tintOfIcon = (
  fetched: Effect.Effect<WebAnswer, unknown>,
  pixels: Desktop["Service"]["pixels"],
): Effect.Effect<ThemeColor | null> =>
  Effect.gen(function* () {
    const answer = yield* fetched
    if (!answer.ok) return null
    const bytes = yield* Effect.tryPromise(() => answer.bytes())
    const pixelsOf = (image: Uint8Array) => pixels(image, SAMPLE_SIDE)
    return yield* colorOfBytes(pixelsOf, bytes, answer.headers.get("content-type") ?? "")
  }).pipe(
    Effect.timeout(FETCH_DEADLINE),
    Effect.catchCause(() => Effect.succeed(null)),
  )
