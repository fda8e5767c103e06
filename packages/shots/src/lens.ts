import { black, round } from "./color.ts"
import { noiseLayer } from "./overlays/overlays.ts"

export type LensKind = "none" | "portrait" | "macro" | "wide" | "tele"

export interface Lens {
  /** Multiplies the distance that the shot is seen from. */
  readonly distance: number
  readonly aperture: number
  readonly vignette: number
  readonly bloom: number
  readonly grain: number
  readonly haze: number
  readonly fringe: number
}

export const LENSES: Readonly<Record<LensKind, Lens>> = {
  none: { distance: 1, aperture: 0, vignette: 0, bloom: 0, grain: 0, haze: 0, fringe: 0 },
  portrait: { distance: 1.1, aperture: 0.022, vignette: 0.22, bloom: 0.5, grain: 0.16, haze: 0.18, fringe: 0.3 },
  macro: { distance: 0.72, aperture: 0.036, vignette: 0.3, bloom: 0.6, grain: 0.2, haze: 0.42, fringe: 0.55 },
  wide: { distance: 0.5, aperture: 0.008, vignette: 0.4, bloom: 0.4, grain: 0.2, haze: 0.12, fringe: 0.8 },
  tele: { distance: 2.4, aperture: 0.07, vignette: 0.16, bloom: 0.5, grain: 0.16, haze: 0.26, fringe: 0.2 },
}

const SENSOR = { id: "sensor", frequency: 1.1, seed: 7, slope: 1.6, intercept: -0.3 }

/** What a lens and its sensor leave on a picture. */
export const finishOf = (lens: LensKind, strength: number): string => {
  const share = (value: number) => round(Math.min(1, value * strength), 3)
  const vignette = share(LENSES[lens].vignette)
  const grain = share(LENSES[lens].grain)
  const corners =
    vignette === 0
      ? ""
      : `<div class="cast" style="background:radial-gradient(72% 72% at 50% 50%,${black(0)} 55%,${black(vignette)} 140%)"></div>`
  return corners + noiseLayer(grain, SENSOR)
}
