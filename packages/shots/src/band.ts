import { px } from "./color.ts"
import type { ShotPalette } from "./palette.ts"
import { boxShadow, type ShadeLayer } from "./shadows.ts"
import type { BorderKind, ShotStyle } from "./style.ts"

/** The width of the band around the card, in design units. */
export const BAND: Readonly<Record<BorderKind, number>> = { none: 0, glass: 12, solid: 10 }

const shadowOf = (shades: ReadonlyArray<ShadeLayer>, ...inset: ReadonlyArray<string>) =>
  `box-shadow:${[...(shades.length > 0 ? [boxShadow(shades)] : []), ...inset].join(",")}`

/** How the band around the card looks. */
export const bandLook = (
  border: BorderKind,
  theme: ShotStyle["theme"],
  palette: ShotPalette,
  shades: ReadonlyArray<ShadeLayer>,
  unit: number,
  hairline: number,
): string => {
  const isDark = theme === "dark" || (theme === "auto" && border === "solid" && palette.dark)
  const ring = (color: string) => `inset 0 0 0 ${px(hairline)} ${color}`
  if (border === "none") return ""
  if (border === "solid") {
    const edge = ring(isDark ? "rgb(255 255 255 / 0.1)" : "rgb(0 0 0 / 0.06)")
    return `background:${isDark ? "#131315" : "#ffffff"};${shadowOf(shades, edge)}`
  }
  const edge = ring(isDark ? "rgb(255 255 255 / 0.14)" : "rgb(255 255 255 / 0.42)")
  const light = `inset 0 ${px(unit)} 0 ${isDark ? "rgb(255 255 255 / 0.1)" : "rgb(255 255 255 / 0.35)"}`
  return [
    `background:${isDark ? "rgb(0 0 0 / 0.3)" : "rgb(255 255 255 / 0.22)"}`,
    `backdrop-filter:blur(${px(24 * unit)}) saturate(1.5)`,
    shadowOf(shades, edge, light),
  ].join(";")
}
