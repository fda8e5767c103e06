import { BOOST_FAMILIES, BOOST_TINT_COLORS, type Boost, type BoostColors } from "@ferrune/protocol"

/** Code stays readable, and fonts that draw icons go on drawing them. */
const KEEPS_FONT = 'code, pre, kbd, samp, i, svg, svg *, [class*="icon" i], [class*="symbol" i]'

const INVERT = "invert(1) hue-rotate(180deg)"

const COLORS: Readonly<Record<Exclude<BoostColors, "Original">, string>> = {
  Dark: `:root { filter: ${INVERT} contrast(0.92) !important; color-scheme: light !important }
img, video, canvas, iframe, embed, object { filter: ${INVERT} !important }`,
  Grayscale: ":root { filter: grayscale(1) !important }",
  Sepia: ":root { filter: sepia(0.65) !important }",
}

/** The white that Chromium lays under a page isn't turned around with it. Multiplied, this one shows only where nothing else does. */
const PAPER = `:root::before { content: ""; position: fixed; inset: 0; pointer-events: none; z-index: -2147483648; \
background: white; mix-blend-mode: multiply }`

const fontCss = ({ font }: Boost) =>
  font === "Original"
    ? ""
    : `:where(body, body *):not(:where(${KEEPS_FONT})) { font-family: ${BOOST_FAMILIES[font]} !important }`

const tintCss = ({ tint, colors }: Boost) => {
  if (tint === "None") return ""
  // A dark page is turned around together with its tint: only so does that multiply what is seen in the end.
  const blend = colors === "Dark" ? `screen; filter: ${INVERT}` : "multiply"
  return `:root::after { content: ""; position: fixed; inset: 0; pointer-events: none; z-index: 2147483647; \
background: ${BOOST_TINT_COLORS[tint]}; mix-blend-mode: ${blend} }`
}

export const boostCss = (boost: Boost | undefined, isMain: boolean): string => {
  if (!boost?.enabled) return ""
  const colors = boost.colors === "Original" ? "" : COLORS[boost.colors]
  // Frames may be meant to let through what is behind them.
  const paper = boost.colors === "Dark" && isMain ? PAPER : ""
  // A selector that doesn't read takes only its own rule with it.
  const zaps = boost.zaps.map((selector) => `${selector} { display: none !important }`)
  return [fontCss(boost), colors, paper, tintCss(boost), ...zaps, boost.css].filter((part) => part !== "").join("\n")
}
