import type { StageSpec } from "@ferrune/shots"

type Lens = Pick<StageSpec, "width" | "height" | "ratio" | "origin" | "eye" | "focus" | "aperture">
export type Offset = readonly [x: number, y: number]

const MAX_PIXELS = 9_000_000
const FEWEST_PASSES = 20
const MOST_PASSES = 360
const PASS_STEP = 2.1
const PASS_SHARE = 0.8
const APERTURE_EXPONENT = 0.7
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))

/** Drawn pixels for each canvas pixel. */
export const drawingScale = ({ width, height, ratio }: Lens): number =>
  Math.min(ratio, Math.sqrt(MAX_PIXELS / (width * height)))

/** How far a point at that depth spreads on the page. */
const blurAt = ({ aperture, focus, eye }: Lens, z: number) =>
  (aperture * Math.abs(focus - z) * eye) / (Math.max(1, eye - z) * Math.max(1, eye - focus))

export const passCount = (lens: Lens, nearest: number, farthest: number): number => {
  const blur = Math.max(blurAt(lens, nearest), blurAt(lens, farthest)) * drawingScale(lens)
  return Math.round(Math.min(MOST_PASSES, Math.max(FEWEST_PASSES, ((2 * blur) / PASS_STEP) ** 2 * PASS_SHARE)))
}

/** Points of the lens's opening, from its middle to its rim. */
export const apertureSamples = (count: number, aperture: number): ReadonlyArray<Offset> =>
  Array.from({ length: count }, (_, index) => {
    const radius = aperture * (index / Math.max(1, count - 1)) ** APERTURE_EXPONENT
    return [radius * Math.cos(index * GOLDEN_ANGLE), radius * Math.sin(index * GOLDEN_ANGLE)]
  })

const radicalInverse = (index: number, base: number) => {
  let [left, share, value] = [index, 1, 0]
  while (left > 0) {
    share /= base
    value += share * (left % base)
    left = Math.floor(left / base)
  }
  return value
}

/** Moves each pass by less than a pixel, which smooths the edges of their mean. */
export const jitterOf = (pass: number, scale: number): Offset => [
  (radicalInverse(pass + 1, 2) - 0.5) / scale,
  (radicalInverse(pass + 1, 3) - 0.5) / scale,
]

/** The window onto the page as seen from a point of the opening; the plane in focus stays where it is. */
export const frustumOf = ({ width, height, origin, eye, focus }: Lens, [x, y]: Offset, [right, up]: Offset) => {
  const distance = Math.max(0.05 * eye, eye - focus)
  const near = 0.02 * eye
  const edge = (at: number, shift: number) => (((at * distance) / eye - shift) * near) / distance
  return {
    left: edge(-origin.x + right, x),
    right: edge(width - origin.x + right, x),
    top: edge(origin.y + up, y),
    bottom: edge(origin.y - height + up, y),
    near,
    far: 6 * eye,
  }
}
