import { oklch, px } from "./color.ts"
import type { ShotPalette } from "./palette.ts"

type Blob = readonly [color: string, reach?: number]
type Mesh = readonly [base: string, topLeft: Blob, topRight: Blob, bottomRight: Blob, bottomLeft: Blob]

const CORNERS = ["12% 10%", "90% 8%", "88% 92%", "8% 90%"]
const REACH = 58

const mesh = ([base, ...blobs]: Mesh): string => {
  const images = blobs.map(
    ([color, reach = REACH], at) => `radial-gradient(at ${CORNERS[at]},${color} 0,transparent ${reach}%)`,
  )
  return `background-color:${base};background-image:${images.join(",")}`
}

const glow = (color: string) => `radial-gradient(80% 60% at 50% 0,${color},transparent 70%)`

interface Pattern {
  readonly base: string
  readonly mark: string
  readonly glow: string
  readonly cell: number
}

const grid = (pattern: Pattern, unit: number): string => {
  const cell = px(pattern.cell * unit)
  const line = (towards: string) => `linear-gradient(${towards},${pattern.mark} 1px,transparent 1px)`
  return [
    `background-color:${pattern.base}`,
    `background-image:${glow(pattern.glow)},${line("to bottom")},${line("to right")}`,
    `background-size:100% 100%,${cell} ${cell},${cell} ${cell}`,
    "background-position:0 0,center,center",
  ].join(";")
}

const dots = (pattern: Pattern, unit: number): string => {
  const cell = pattern.cell * unit
  const radius = Math.max(1, cell / 16)
  return [
    `background-color:${pattern.base}`,
    `background-image:${glow(pattern.glow)},radial-gradient(circle,${pattern.mark} ${px(radius)},transparent ${px(radius + 0.5)})`,
    `background-size:100% 100%,${px(cell)} ${px(cell)}`,
    "background-position:0 0,center",
  ].join(";")
}

const MESHES: Readonly<Record<string, Mesh>> = {
  aurora: ["#3b3fa8", ["#22d3ee", 55], ["#a855f7", 60], ["#34d399", 55], ["#6366f1", 60]],
  sunset: ["#fb7185", ["#fdba74"], ["#f472b6"], ["#7c3aed", 62], ["#fb923c"]],
  ocean: ["#0ea5e9", ["#67e8f9"], ["#3b82f6"], ["#1e3a8a", 62], ["#22d3ee"]],
  candy: ["#f0abfc", ["#fbcfe8"], ["#c4b5fd"], ["#93c5fd", 62], ["#f9a8d4"]],
  peach: ["#fdc9a8", ["#fecdd3"], ["#fde68a"], ["#fda4af", 60], ["#fed7aa"]],
  mint: ["#86efac", ["#d9f99d"], ["#67e8f9"], ["#34d399", 60], ["#a5f3fc"]],
  lavender: ["#c4b5fd", ["#e9d5ff"], ["#f5d0fe"], ["#818cf8", 62], ["#bfdbfe"]],
  sky: ["#93c5fd", ["#e0f2fe"], ["#a5b4fc"], ["#60a5fa", 60], ["#bae6fd"]],
  ember: ["#9f1239", ["#fb923c", 55], ["#ef4444"], ["#450a0a", 65], ["#be123c"]],
  forest: ["#166534", ["#4ade80", 50], ["#0d9488"], ["#052e16", 65], ["#3f6212"]],
  midnight: ["#0b1020", ["#1d4ed8", 55], ["#6d28d9", 55], ["#020617", 65], ["#312e81", 55]],
  graphite: ["#18181b", ["#3f3f46", 60], ["#27272a"], ["#09090b", 65], ["#1f1f23"]],
  paper: ["#f1ede4", ["#fbf9f4"], ["#f5efe2"], ["#e2dccd", 62], ["#ece6d9"]],
  snow: ["#eef0f4", ["#ffffff"], ["#f1f3f8"], ["#dde1ea", 62], ["#e8ebf1"]],
  sand: ["#e3d3bd", ["#f1e7d6"], ["#e9d2b8"], ["#cdb79b", 62], ["#ead9c3"]],
}

const PATTERNS: Readonly<Record<string, (unit: number) => string>> = {
  ink: () => "background-color:#0a0a0b",
  grid: (unit) =>
    grid({ base: "#09090c", mark: "rgb(255 255 255 / 0.07)", glow: "rgb(99 102 241 / 0.28)", cell: 48 }, unit),
  "grid-light": (unit) =>
    grid({ base: "#f7f7f8", mark: "rgb(15 23 42 / 0.07)", glow: "rgb(99 102 241 / 0.14)", cell: 48 }, unit),
  dots: (unit) =>
    dots({ base: "#f7f7f8", mark: "rgb(15 23 42 / 0.2)", glow: "rgb(99 102 241 / 0.12)", cell: 26 }, unit),
  "dots-dark": (unit) =>
    dots({ base: "#09090c", mark: "rgb(255 255 255 / 0.2)", glow: "rgb(99 102 241 / 0.26)", cell: 26 }, unit),
}

const LIGHT_NEUTRAL: Mesh = ["#d5dbe6", ["#eef1f6"], ["#dedbec"], ["#bcc5d6", 62], ["#e3e8f0"]]
const DARK_NEUTRAL: Mesh = ["#1b1c22", ["#34363f", 60], ["#2a2733"], ["#0c0c10", 65], ["#22242c"]]

/** A mesh around the hue that stands out in the shot. */
const fromShot = ({ accent, dark }: ShotPalette): string => {
  if (accent === null) return mesh(dark ? DARK_NEUTRAL : LIGHT_NEUTRAL)
  const { hue } = accent
  return mesh(
    dark
      ? [
          oklch(0.38, 0.12, hue),
          [oklch(0.52, 0.15, hue + 24)],
          [oklch(0.44, 0.16, hue - 22)],
          [oklch(0.22, 0.08, hue + 8), 64],
          [oklch(0.56, 0.12, hue - 30), 55],
        ]
      : [
          oklch(0.74, 0.12, hue),
          [oklch(0.86, 0.09, hue + 28)],
          [oklch(0.7, 0.16, hue - 22)],
          [oklch(0.58, 0.18, hue + 10), 62],
          [oklch(0.88, 0.07, hue - 30), 55],
        ],
  )
}

const nameOf = (background: string) => background.trim().toLowerCase()

export const isNamedBackground = (background: string): boolean => {
  const name = nameOf(background)
  return name === "auto" || name === "transparent" || Object.hasOwn(MESHES, name) || Object.hasOwn(PATTERNS, name)
}

const PAINT = /^[\w#%(),.\s+/-]{1,600}$/
/** Whatever could load something, or read what isn't the agent's. */
const CALLS = /\b(?:url|image-set|image|element|paint|var|attr|env)\s*\(/i

const isBalanced = (text: string) => {
  let open = 0
  for (const sign of text) {
    if (sign === "(") open++
    else if (sign === ")" && --open < 0) return false
  }
  return open === 0
}

/** Whether the text can be nothing but a colour or a gradient. The page's CSS has the last word. */
export const isPaint = (text: string): boolean => PAINT.test(text) && isBalanced(text) && !CALLS.test(text)

/** The declarations of the element that lies behind everything. */
export const backgroundOf = (background: string, palette: ShotPalette, unit: number): string => {
  if (!isNamedBackground(background)) return `background:${background.trim()}`
  const name = nameOf(background)
  if (name === "transparent") return "background:transparent"
  if (name === "auto") return fromShot(palette)
  return PATTERNS[name]?.(unit) ?? mesh(MESHES[name]!)
}
