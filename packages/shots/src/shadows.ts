/*
 * Turns a named shadow, its strength and the canvas's unit into box shadow layers, which boxShadow
 * then writes as one CSS value. Lengths are kept in design units in the tables and multiplied by
 * the unit on the way out. Strength changes the opacity of the layers, except for the hard shadow,
 * where it changes the distance.
 */
import { black, oklch, px } from "./color.ts"
import type { ShotPalette } from "./palette.ts"

export type ShadowKind = "none" | "soft" | "hug" | "deep" | "hard" | "glow"

/** One layer of a box shadow, in CSS pixels. */
export interface ShadeLayer {
  readonly x: number
  readonly y: number
  readonly blur: number
  readonly spread: number
  readonly color: string
}

type Layer = readonly [y: number, blur: number, spread: number, alpha: number]

const DARK: Readonly<Record<"soft" | "hug" | "deep", ReadonlyArray<Layer>>> = {
  soft: [
    [1, 2, 0, 0.1],
    [8, 16, -2, 0.1],
    [24, 48, -6, 0.16],
    [56, 110, -14, 0.26],
  ],
  hug: [
    [1, 3, 0, 0.18],
    [6, 14, -3, 0.28],
    [14, 24, -10, 0.22],
  ],
  deep: [
    [2, 4, 0, 0.1],
    [28, 56, -12, 0.3],
    [90, 130, -28, 0.5],
  ],
}

/** For a shot in which no hue stands out. */
const NEUTRAL_GLOW = { hue: 265, chroma: 0.14 }
const ACCENT_CHROMA = 0.19

export const shadeOf = (
  shadow: ShadowKind,
  strength: number,
  unit: number,
  { accent }: ShotPalette,
): ReadonlyArray<ShadeLayer> => {
  // A share of 0.5 at strength 3 stops at 1, fully opaque.
  const alpha = (share: number) => Math.min(1, share * strength)
  const layer = ([y, blur, spread]: Layer, color: string): ShadeLayer => ({
    x: 0,
    y: y * unit,
    blur: blur * unit,
    spread: spread * unit,
    color,
  })
  const dark = (layers: ReadonlyArray<Layer>) => layers.map((one) => layer(one, black(alpha(one[3]))))

  switch (shadow) {
    case "none":
      return []
    case "hard": {
      // At strength 0.5 and unit 2 the shadow lies 14 pixels to the right and below.
      const offset = 14 * strength * unit
      return [{ x: offset, y: offset, blur: 0, spread: 0, color: "rgb(12 12 16)" }]
    }
    case "glow": {
      // Takes the hue alone from the accent: a fixed chroma makes the glow equally vivid for pale
      // and strong accents.
      const { hue, chroma } = accent ? { hue: accent.hue, chroma: ACCENT_CHROMA } : NEUTRAL_GLOW
      const lit = (one: Layer) => layer(one, oklch(0.72, chroma, hue, alpha(one[3])))
      return [lit([0, 36, 0, 0.55]), lit([0, 130, 12, 0.4]), ...dark([[22, 60, -10, 0.22]])]
    }
    default:
      // The cases above leave just the keys of DARK, so a new kind of shadow needs a table there
      // or a case of its own.
      return dark(DARK[shadow])
  }
}

export const boxShadow = (layers: ReadonlyArray<ShadeLayer>): string =>
  layers.map(({ x, y, blur, spread, color }) => `${px(x)} ${px(y)} ${px(blur)} ${px(spread)} ${color}`).join(",")
