import { html, type Markup } from "./html.ts"

/** A line drawing on a square of 24, made of path data separated by "|". */
export const icon = (paths: string, size?: number): Markup => {
  const edge = size ? html` width="${size}" height="${size}"` : null
  const drawn = paths.split("|").map((path) => html`<path d="${path}"></path>`)
  return html`<svg class="icon" viewBox="0 0 24 24" aria-hidden="true"${edge}>${drawn}</svg>`
}
