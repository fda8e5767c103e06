/*
 * Draws the intensity dial's wave as an SVG path and wraps it in a CSS data URL.
 */
import { clamped } from "./color-rules.ts"

const WAVE_AMPLITUDE = 8.5

const rounded = (value: number): string => String(Math.round(value * 100) / 100)

/** One wave, flat at 0 and steep at 1, as a mask picture for the intensity dial. */
export const intensityWave = (value: number): string => {
  // At full height the line runs from y 2.5 to 19.5, which leaves room for half the stroke, 1.3,
  // inside the 22 high view box.
  const height = WAVE_AMPLITUDE * clamped(value)
  const curve = (points: ReadonlyArray<readonly [x: number, up: number]>) =>
    `C${points.map(([x, up]) => `${x} ${rounded(11 - up * height)}`).join(" ")}`
  const path = [
    "M0 11",
    curve([
      [3, 0.59],
      [6, 1],
      [9, 1],
    ]),
    curve([
      [12, 1],
      [15, 0.59],
      [18, 0],
    ]),
    curve([
      [21, -0.59],
      [24, -1],
      [27, -1],
    ]),
    curve([
      [30, -1],
      [33, -0.59],
      [36, 0],
    ]),
  ].join("")
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 36 22" fill="none" stroke="#000" stroke-width="2.6" stroke-linecap="round"><path d="${path}"/></svg>`
  // Encoding is needed because the markup holds quotes and a `#`, which would otherwise cut the
  // URL short.
  return `url("data:image/svg+xml,${encodeURIComponent(picture)}")`
}
