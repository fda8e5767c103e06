/**
 * Finds y on a cubic Bézier curve for a given time: x only grows along this curve, so halving
 * closes in on the right point, then y is read there.
 */
const HALVINGS = 24

const coordinate = (at: number, first: number, second: number): number =>
  3 * first * at * (1 - at) ** 2 + 3 * second * at ** 2 * (1 - at) + at ** 3

/** The curve by which colour comes: `cubic-bezier(0.32, 0.72, 0, 1)`. */
export const introEase = (time: number): number => {
  if (time <= 0) return 0
  if (time >= 1) return 1
  let [low, high] = [0, 1]
  let middle = 0.5
  for (let step = 0; step < HALVINGS; step++) {
    middle = (low + high) / 2
    if (coordinate(middle, 0.32, 0) < time) low = middle
    else high = middle
  }
  return coordinate(middle, 0.72, 1)
}
