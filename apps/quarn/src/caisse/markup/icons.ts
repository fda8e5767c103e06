import { html, type Markup } from "./html.ts"
import { SHAPES, type Shape } from "./shapes.ts"

/** A line drawing on a square of 24, made of path data separated by "|". */
export const icon = (paths: string, size?: number): Markup => {
  const edge = size ? html` width="${size}" height="${size}"` : null
  const drawn = paths.split("|").map((path) => html`<path d="${path}"></path>`)
  return html`<svg class="icon" viewBox="0 0 24 24" aria-hidden="true"${edge}>${drawn}</svg>`
}

const known = new Map<Shape, Markup>()

export const glyph = (shape: Shape): Markup => {
  const drawn = known.get(shape) ?? icon(SHAPES[shape])
  known.set(shape, drawn)
  return drawn
}
