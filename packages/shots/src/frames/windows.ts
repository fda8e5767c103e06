import { px } from "../color.ts"
import { barColor, barCss, barUnit, ICONS, isDark, LIGHTS } from "./bar.ts"
import type { CardFrame, FrameInput } from "./card-frame.ts"

const WINDOW_BAR = 40
const BROWSER_BAR = 52
/** Below this many bar units only the lights and the address have room. */
const ROOMY = 640

/** A flat frame, whose whole card is the face. */
const barred = (
  { theme, image, palette }: FrameInput,
  height: number,
  bar: string,
  rules: (unit: number, dark: boolean) => string,
): CardFrame => {
  const unit = barUnit(image.width)
  const color = barColor(theme, palette)
  const size = { width: image.width, height: image.height + height * unit }
  return {
    ...size,
    corner: null,
    dark: isDark(color),
    screen: { left: 0, top: 0, ...size, corner: 0 },
    body: null,
    markup: (picture) => `<div class="bar">${bar}</div>${picture}`,
    rules: `${barCss(unit, height, color)}${rules(unit, isDark(color))}`,
  }
}

const ONE_LINE = "overflow:hidden;white-space:nowrap;text-overflow:ellipsis"

export const appWindow = (input: FrameInput): CardFrame =>
  barred(
    input,
    WINDOW_BAR,
    `${LIGHTS}<b>${input.title}</b><span></span>`,
    () => `
.bar{grid-template-columns:1fr auto 1fr}
.bar b{font-weight:600;max-width:${px(0.6 * input.image.width)};${ONE_LINE}}`,
  )

export const browser = (input: FrameInput): CardFrame => {
  const { image, title } = input
  const isRoomy = image.width / barUnit(image.width) >= ROOMY
  const address = `<div class="address">${title === "" ? "" : `${ICONS.padlock}<span>${title}</span>`}</div>`
  const bar = isRoomy
    ? `<div class="side">${LIGHTS}<div class="icons">${ICONS.back}${ICONS.forward}</div></div>${address}<div class="side end"><div class="icons">${ICONS.share}${ICONS.plus}</div></div>`
    : `${LIGHTS}${address}`
  return barred(input, BROWSER_BAR, bar, (unit, dark) => {
    const size = (length: number) => px(length * unit)
    const columns = isRoomy ? `1fr minmax(0,${px(Math.min(0.44 * image.width, 620 * unit))}) 1fr` : "auto 1fr"
    return `
.bar{grid-template-columns:${columns};column-gap:${size(16)}}
.side{display:flex;align-items:center;gap:${size(22)}}
.end{justify-content:flex-end}
.icons{display:flex;gap:${size(14)};opacity:.55}
.address{display:flex;align-items:center;justify-content:center;gap:${size(6)};min-width:0;height:${size(30)};padding:0 ${size(12)};
border-radius:${size(8)};background:${dark ? "rgb(255 255 255 / 0.09)" : "rgb(0 0 0 / 0.055)"}}
.address span{${ONE_LINE};line-height:1.3}
.address svg{width:${size(12)};height:${size(12)};opacity:.6}`
  })
}

export const bare = ({ theme, image, palette }: FrameInput): CardFrame => ({
  ...image,
  corner: null,
  dark: theme === "dark" || (theme === "auto" && palette.dark),
  screen: { left: 0, top: 0, ...image, corner: 0 },
  body: null,
  markup: (picture) => picture,
  rules: `
.card{background:${palette.dark ? "#111113" : "#ffffff"}}
.shot{display:block}`,
})
