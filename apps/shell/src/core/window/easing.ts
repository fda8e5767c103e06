const CLOSE_ENOUGH = 0.000001

/** One coordinate of a curve from 0 to 1 with the two control values. */
const curve =
  (a: number, b: number) =>
  (t: number): number =>
    3 * a * t * (1 - t) ** 2 + 3 * b * t ** 2 * (1 - t) + t ** 3

const slopeOf =
  (a: number, b: number) =>
  (t: number): number =>
    3 * a * (1 - t) ** 2 + 6 * (b - a) * t * (1 - t) + 3 * (1 - b) * t ** 2

/** Newton's steps find it at once, except where the curve is all but level. */
const solve = (value: number, at: (t: number) => number, slopeAt: (t: number) => number): number => {
  let t = value
  for (let step = 0; step < 8; step++) {
    const error = at(t) - value
    if (Math.abs(error) < CLOSE_ENOUGH) return t
    const slope = slopeAt(t)
    if (Math.abs(slope) < CLOSE_ENOUGH) break
    t -= error / slope
  }
  return bisect(value, at)
}

const bisect = (value: number, at: (t: number) => number): number => {
  let [low, high, t] = [0, 1, value]
  for (let step = 0; step < 30 && Math.abs(at(t) - value) >= CLOSE_ENOUGH; step++) {
    if (at(t) < value) low = t
    else high = t
    t = (low + high) / 2
  }
  return t
}

/** The easing curve with the control points (x1, y1) and (x2, y2), from progress in time to progress on the way. */
const cubicBezier = (x1: number, y1: number, x2: number, y2: number) => {
  const x = curve(x1, x2)
  const y = curve(y1, y2)
  const slope = slopeOf(x1, x2)
  return (time: number): number => {
    if (time <= 0) return 0
    if (time >= 1) return 1
    return y(solve(time, x, slope))
  }
}

export const sidebarEasing = cubicBezier(0.32, 0.72, 0, 1)
