import { isNamedBackground, isPaint } from "./backgrounds.ts"
import type { FrameKind } from "./frames/card-frame.ts"
import type { Size } from "./layout.ts"
import type { LensKind } from "./lens.ts"
import type { ShotStyle } from "./style.ts"

type Words = Pick<
  ShotStyle,
  "theme" | "border" | "shadow" | "fit" | "position" | "tilt" | "overlay" | "overlayMode" | "title" | "background"
>

/** What may be asked of a shot's look. Whatever is left out takes its default. */
export interface ShotLook extends Partial<Words>, Partial<Record<keyof typeof NUMBERS, number>> {
  readonly canvas?: string
  readonly frame?: FrameKind | "auto"
  readonly lens?: LensKind | "auto"
}

export type PictureKind = "page" | "piece" | "tablet" | "phone"

export interface Pictured {
  readonly kind: PictureKind
  /** Empty when the picture is not of a page. */
  readonly url: string
}

/** The sizes that a shot can be made in, by name. */
interface Canvases {
  readonly names: ReadonlyArray<string>
  readonly find: (name: string) => Size | "auto" | undefined
}

export type ResolvedLook =
  | { readonly ok: true; readonly style: ShotStyle; readonly scale: number; readonly quality: number }
  | { readonly ok: false; readonly problems: string }

type Range = readonly [fallback: number, low: number, high: number]

/** In the order in which their problems are told. */
const NUMBERS = {
  backgroundBlur: [0, 0, 100],
  noise: [0, 0, 100],
  radius: [0, 0, 400],
  shadowStrength: [100, 0, 200],
  padding: [8, 0, 45],
  zoom: [100, 10, 400],
  offsetX: [0, -100, 100],
  offsetY: [0, -100, 100],
  rotate: [0, -180, 180],
  overlayStrength: [100, 0, 200],
  focus: [50, 0, 100],
  lensStrength: [100, 0, 200],
  scale: [2, 1, 3],
  quality: [92, 0, 100],
} as const satisfies Record<string, Range>

const FRAME_FOR: Readonly<Record<PictureKind, FrameKind>> = {
  page: "browser",
  phone: "phone",
  tablet: "tablet",
  piece: "none",
}

const USUAL_CANVAS = "twitter"
const USUAL_SIZE: Size = { width: 1600, height: 900 }
const MAX_TITLE = 200
const MAX_QUOTED = 60

const hostOf = (url: string) => URL.parse(url)?.host.replace(/^www\./, "") ?? ""

const lensOf = (look: ShotLook, frame: FrameKind): LensKind => {
  if (look.lens !== undefined && look.lens !== "auto") return look.lens
  return (look.tilt ?? "none") !== "none" || frame === "laptop" ? "portrait" : "none"
}

const numbersOf = (look: ShotLook) => {
  const names = Object.keys(NUMBERS) as ReadonlyArray<keyof typeof NUMBERS>
  const problems = names.flatMap((name) => {
    const [value, [, low, high]] = [look[name], NUMBERS[name]]
    return value === undefined || (value >= low && value <= high) ? [] : [`${name} is ${low} to ${high}, not ${value}`]
  })
  const values = Object.fromEntries(names.map((name) => [name, look[name] ?? NUMBERS[name][0]])) as Record<
    keyof typeof NUMBERS,
    number
  >
  return { problems, values }
}

/** Checks a look, and settles what was left open by what is pictured. All problems are told at once. */
export const styleOf = (look: ShotLook, { kind, url }: Pictured, canvases: Canvases): ResolvedLook => {
  const canvasName = look.canvas ?? USUAL_CANVAS
  const canvas = canvases.find(canvasName)
  const background = look.background ?? "auto"
  const { problems, values } = numbersOf(look)
  const all = [
    ...(canvas === undefined
      ? [`No canvas ${canvasName}: use ${canvases.names.join(", ")}, auto, or WIDTHxHEIGHT (200 to 4096 a side)`]
      : []),
    ...(isNamedBackground(background) || isPaint(background)
      ? []
      : [`No background ${background.slice(0, MAX_QUOTED)}: use a name, or a CSS colour or gradient (no url())`]),
    ...problems,
  ]
  if (all.length > 0) return { ok: false, problems: all.join("; ") }

  const frame = look.frame === undefined || look.frame === "auto" ? FRAME_FOR[kind] : look.frame
  const style: ShotStyle = {
    canvas: canvas ?? USUAL_SIZE,
    background,
    backgroundBlur: values.backgroundBlur,
    noise: values.noise / 100,
    frame,
    theme: look.theme ?? "auto",
    page: url !== "",
    title: (look.title ?? (frame === "browser" ? hostOf(url) : "")).slice(0, MAX_TITLE),
    border: look.border ?? "none",
    radius: look.radius ?? null,
    shadow: look.shadow ?? "soft",
    shadowStrength: values.shadowStrength / 100,
    padding: values.padding,
    fit: look.fit ?? "contain",
    zoom: values.zoom / 100,
    position: look.position ?? "center",
    offsetX: values.offsetX,
    offsetY: values.offsetY,
    tilt: look.tilt ?? "none",
    rotate: values.rotate,
    overlay: look.overlay ?? "none",
    overlayMode: look.overlayMode ?? "shade",
    overlayStrength: values.overlayStrength / 100,
    lens: lensOf(look, frame),
    focus: values.focus / 100,
    lensStrength: values.lensStrength / 100,
  }
  return { ok: true, style, scale: values.scale, quality: values.quality }
}
