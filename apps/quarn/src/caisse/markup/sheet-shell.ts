import { html, type Markup, trusted } from "./html.ts"
import { glyph } from "./icons.ts"

interface SheetShell {
  readonly title: string
  readonly subtitle?: string
  readonly body: Markup
  readonly footer?: Markup | null
  readonly wide?: boolean
  readonly className?: string
  /** Enter confirms the sheet wherever the focus is, so Tab leads to nothing that says otherwise. */
  readonly byKeys?: boolean
}

export const UNREACHED = html`tabindex="-1"`

/** The frame that all sheets share. */
export const sheetShell = ({ title, subtitle, body, footer, wide, className = "", byKeys }: SheetShell): Markup => html`
  <section class="sheet${wide ? " wide" : ""} ${className}" role="dialog" aria-modal="true" aria-label="${title}" tabindex="-1">
    <header class="sheet-h">
      <div><h2>${title}</h2>${subtitle ? html`<p>${subtitle}</p>` : null}</div>
      <button type="button" class="ink icon-button" aria-label="Fermer" data-act="sheet:close" ${byKeys ? UNREACHED : null}>${glyph("close")}</button>
    </header>
    <div class="sheet-b">${body}</div>
    ${footer ? html`<footer class="sheet-f">${footer}</footer>` : null}
  </section>
`

/** The same for add-ons, which speak in texts of markup. */
export const shellText = (
  title: unknown,
  subtitle?: unknown,
  body?: unknown,
  footer?: unknown,
  wide?: unknown,
  className?: unknown,
): string =>
  sheetShell({
    title: String(title ?? ""),
    subtitle: String(subtitle ?? ""),
    body: trusted(String(body ?? "")),
    footer: footer ? trusted(String(footer)) : null,
    wide: Boolean(wide),
    className: String(className ?? ""),
  }).text
