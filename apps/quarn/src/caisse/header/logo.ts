/*
 * Draws the till's logo as inline SVG on a grid of 32 by 32, scaled to `size`, with two of its
 * colours depending on the brand mode.
 */
import { html, type Markup } from "../markup/html.ts"

/**
 * The white paper has to come after the background and before the lines of text, as SVG paints in
 * document order.
 */
const RECEIPT = html`<path d="M9 7h14v19l-2.3-1.6L18.3 26 16 24.4 13.7 26l-2.4-1.6L9 26z" fill="#fff"></path>`

/** The maker's mark where the page is the maker's, else the till's own. */
export const logo = (brandMode: boolean, size = 28): Markup => html`
  <svg class="pos-logo" viewBox="0 0 32 32" width="${size}" height="${size}" aria-hidden="true">
    <rect width="32" height="32" rx="8" fill="${brandMode ? "#146bff" : "#16294a"}"></rect>
    ${RECEIPT}
    <rect x="12" y="11" width="8" height="2" rx="1" fill="${brandMode ? "#146bff" : "#f2b632"}"></rect>
    <rect x="12" y="15" width="8" height="2" rx="1" fill="#16294a"></rect>
    <rect x="12" y="19" width="5" height="2" rx="1" fill="#16294a"></rect>
  </svg>
`
