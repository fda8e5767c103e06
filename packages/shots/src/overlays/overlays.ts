import { type CastScene, type Ground, SCENES } from "./scenes.ts"

export type OverlayKind = "none" | keyof typeof SCENES | "spotlight" | "vignette"

interface Cast extends Ground {
  readonly kind: OverlayKind
  /** Darkens what lies in shadow, or brightens what the sun reaches. */
  readonly mode: "shade" | "light"
  readonly strength: number
  /** CSS pixels for each design unit. */
  readonly unit: number
}

const SHADE = "#0b1026"
const SUN = "#fff8ea"
const WARMTH = 0.26

type Blend = "multiply" | "screen" | "soft-light"

const styleOf = (blend: Blend, opacity: number) =>
  `mix-blend-mode:${blend};opacity:${Number(Math.min(1, opacity).toFixed(3))}`

const wash = (blend: Blend, opacity: number, gradient: string) =>
  `<div class="cast" style="${styleOf(blend, opacity)};background:${gradient}"></div>`

/** Paints one part of a scene: the shapes themselves, or everything but them. */
const paint = ({ drawn, depths }: CastScene, part: CastScene["drawn"], color: string, cast: Cast): string => {
  const { width, height, unit } = cast
  const isDrawn = part === drawn
  const whole = `x="0" y="0" width="${width}" height="${height}"`
  const groups = depths.map(({ body, blur, weight }, index) => {
    const id = `${part}${index}`
    const filter = `<filter id="${id}" x="-40%" y="-40%" width="180%" height="180%"><feGaussianBlur stdDeviation="${(blur * unit).toFixed(1)}"/></filter>`
    const ink = isDrawn ? "#fff" : "#000"
    return `${filter}<g fill="${ink}" color="${ink}" opacity="${weight}" filter="url(#${id})">${body}</g>`
  })
  const mask = `<mask id="${part}" maskUnits="userSpaceOnUse" ${whole}><rect ${whole} fill="${isDrawn ? "#000" : "#fff"}"/>${groups.join("")}</mask>`
  return `${mask}<rect ${whole} fill="${color}" mask="url(#${part})"/>`
}

const layer = (blend: Blend, opacity: number, body: string, { width, height }: Ground) =>
  `<svg class="cast" viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" style="${styleOf(blend, opacity)}">${body}</svg>`

const drawnCast = (scene: CastScene, cast: Cast): string => {
  const { mode, strength } = cast
  if (mode === "light") return layer("screen", scene.light * strength, paint(scene, "sun", SUN, cast), cast)
  const shade = layer("multiply", scene.shade * strength, paint(scene, "shadow", SHADE, cast), cast)
  if (scene.drawn === "shadow") return shade
  return shade + layer("soft-light", WARMTH * strength, paint(scene, "sun", SUN, cast), cast)
}

const spotlight = ({ mode, strength }: Cast) =>
  wash("soft-light", 0.6 * strength, "radial-gradient(circle at 14% 0,#fff,transparent 62%)") +
  (mode === "shade"
    ? wash("multiply", 0.22 * strength, `radial-gradient(circle at 96% 104%,${SHADE},transparent 68%)`)
    : "")

const vignette = ({ mode, strength }: Cast) =>
  mode === "shade"
    ? wash("multiply", 0.55 * strength, "radial-gradient(75% 75% at 50% 50%,transparent 52%,#05060f 130%)")
    : wash("screen", 0.3 * strength, `radial-gradient(70% 70% at 50% 50%,${SUN},transparent 75%)`)

/** Light and shadow over the whole shot, as if it stood near something. */
export const overlayOf = (cast: Cast): string => {
  if (cast.strength <= 0 || cast.kind === "none") return ""
  if (cast.kind === "spotlight") return spotlight(cast)
  if (cast.kind === "vignette") return vignette(cast)
  return drawnCast(SCENES[cast.kind](cast), cast)
}

interface Noise {
  readonly id: string
  readonly frequency: number
  readonly seed?: number
  readonly slope: number
  readonly intercept: number
}

/** Grey noise over everything, as of film or a sensor. */
export const noiseLayer = (amount: number, { id, frequency, seed, slope, intercept }: Noise): string => {
  if (amount <= 0) return ""
  const curve = ["R", "G", "B"].map(
    (channel) => `<feFunc${channel} type="linear" slope="${slope}" intercept="${intercept}"/>`,
  )
  return `<svg class="cast" style="mix-blend-mode:overlay;opacity:${Number(Math.min(1, amount).toFixed(3))}"><filter id="${id}" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB"><feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="2"${seed === undefined ? "" : ` seed="${seed}"`} stitchTiles="stitch"/><feColorMatrix type="saturate" values="0"/><feComponentTransfer>${curve.join("")}<feFuncA type="linear" slope="0" intercept="1"/></feComponentTransfer></filter><rect width="100%" height="100%" filter="url(#${id})"/></svg>`
}

export const grainOf = (amount: number): string =>
  noiseLayer(amount, { id: "grain", frequency: 0.8, slope: 1.8, intercept: -0.4 })
