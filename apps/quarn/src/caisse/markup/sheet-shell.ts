import { html, type Markup } from "./html.ts"
import { icon } from "./icons.ts"

export interface SheetShell {
  readonly title: string
  readonly subtitle?: string
  readonly body: Markup
  readonly footer?: Markup | null
  readonly wide?: boolean
  readonly className?: string
}

const CLOSE = "M18 6 6 18|M6 6l12 12"

/** The frame that all sheets share. */
export const sheetShell = ({ title, subtitle, body, footer, wide, className = "" }: SheetShell): Markup => html`
  <section class="sheet${wide ? " wide" : ""} ${className}" role="dialog" aria-modal="true" aria-label="${title}">
    <header class="sheet-h">
      <div><h2>${title}</h2>${subtitle ? html`<p>${subtitle}</p>` : null}</div>
      <button type="button" class="ink icon-button" aria-label="Fermer" data-act="sheet:close">${icon(CLOSE)}</button>
    </header>
    <div class="sheet-b">${body}</div>
    ${footer ? html`<footer class="sheet-f">${footer}</footer>` : null}
  </section>
`
