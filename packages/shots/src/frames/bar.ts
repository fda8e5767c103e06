import { black, type Color, luminance, px, rgb, white } from "../color.ts"
import type { ShotPalette } from "../palette.ts"
import { FONT, type FrameTheme } from "./card-frame.ts"

const LIGHT_BAR: Color = { r: 245, g: 245, b: 246 }
const DARK_BAR: Color = { r: 38, g: 38, b: 42 }
const DARK_LUMINANCE = 0.3

export const isDark = (color: Color): boolean => luminance(color) < DARK_LUMINANCE

export const barUnit = (width: number): number => Math.min(2.25, Math.max(0.8, width / 1280))

/** A page whose top edge has one colour goes on in the bar. */
export const barColor = (theme: FrameTheme, { top, topUniform, dark }: ShotPalette): Color => {
  if (theme !== "auto") return theme === "dark" ? DARK_BAR : LIGHT_BAR
  return topUniform ? top : dark ? DARK_BAR : LIGHT_BAR
}

const inkOn =
  (color: Color) =>
  (alpha: number): string =>
    isDark(color) ? white(alpha) : black(alpha)

export const LIGHTS = `<div class="lights">${["#ff5f57", "#febc2e", "#28c840"]
  .map((color) => `<i style="background:${color}"></i>`)
  .join("")}</div>`

const icon = (path: string) => `<svg viewBox="0 0 16 16">${path}</svg>`

export const ICONS = {
  back: icon('<path d="M10 3 5 8l5 5"/>'),
  forward: icon('<path d="m6 3 5 5-5 5"/>'),
  padlock: icon('<rect x="3" y="7" width="10" height="7" rx="1.6"/><path d="M5.2 7V5.2a2.8 2.8 0 0 1 5.6 0V7"/>'),
  share: icon('<path d="M8 10V1.8M5 4.4 8 1.6l3 2.8M4.6 7H3.4v7.2h9.2V7h-1.2"/>'),
  plus: icon('<path d="M8 3v10M3 8h10"/>'),
}

/** What the title bar of a window and the toolbar of a browser share. */
export const barCss = (unit: number, height: number, color: Color): string => {
  const ink = inkOn(color)
  const size = (length: number) => px(length * unit)
  const line = Math.max(0.5, 0.75 * unit)
  return `
.card,.bar{background:${rgb(color)}}
.bar{position:relative;display:grid;align-items:center;height:${size(height)};padding:0 ${size(16)};color:${ink(0.72)};
box-shadow:inset 0 ${px(-line)} 0 ${ink(isDark(color) ? 0.1 : 0.08)};font:500 ${size(13)}/1 ${FONT};letter-spacing:-0.01em}
.lights{display:flex;gap:${size(8)}}
.lights i{flex:none;width:${size(12)};height:${size(12)};border-radius:50%;box-shadow:inset 0 0 0 ${size(0.5)} ${black(0.14)}}
.bar svg{flex:none;width:${size(16)};height:${size(16)};fill:none;stroke:currentColor;stroke-width:1.5;stroke-linecap:round;stroke-linejoin:round}
.shot{display:block}`
}
