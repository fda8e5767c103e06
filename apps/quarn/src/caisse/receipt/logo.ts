import { html, type Markup, NOTHING } from "../markup/html.ts"
import type { PrintDocument } from "../records/sale.ts"

type Logo = NonNullable<PrintDocument["logo"]>

const isSized = ({ w, h }: Logo): boolean =>
  w >= 8 && w <= 384 && w % 8 === 0 && Number.isInteger(h) && h >= 1 && h <= 160

const bytesOf = ({ d }: Logo): string => {
  if (typeof d !== "string" || !/^[A-Za-z0-9+/]*={0,2}$/.test(d)) return ""
  try {
    return atob(d)
  } catch {
    return ""
  }
}

/** One piece of path for each run of black dots in a row; the highest bit of a byte is its leftmost dot. */
const runsOf = ({ w, h }: Logo, bytes: string): string => {
  const isBlack = (x: number, y: number) => (bytes.charCodeAt((y * w + x) >> 3) & (0x80 >> (x & 7))) !== 0
  let path = ""
  for (let y = 0; y < h; y += 1) {
    for (let x = 0; x < w; x += 1) {
      const start = x
      while (x < w && isBlack(x, y)) x += 1
      if (x > start) path += `M${start} ${y}h${x - start}v1h${start - x}z`
    }
  }
  return path
}

/** The logo of a printed document, dot by dot. A damaged one is left out. */
export const logoBitmapToSvg = (logo: PrintDocument["logo"]): Markup => {
  if (!logo || !isSized(logo)) return NOTHING
  const bytes = bytesOf(logo)
  const path = bytes.length === (logo.w / 8) * logo.h ? runsOf(logo, bytes) : ""
  if (path === "") return NOTHING
  const { w, h, align } = logo
  return html`
    <div class="rc-logo ${align === "left" || align === "right" ? align : "center"}">
      <svg role="img" aria-label="Logo" viewBox="0 0 ${w} ${h}" width="${Math.ceil(w / 2)}" height="${Math.ceil(h / 2)}"
        shape-rendering="crispEdges"><path fill="#000" d="${path}"></path></svg>
    </div>
  `
}
