import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Course } from "../records/catalogue.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { elapsedLabel } from "../rules/elapsed.ts"
import { eur, ticketDiscount, ticketSubtotal, ticketTotal } from "../rules/money.ts"
import type { Till } from "../till.ts"
import { COURSES, waitsForKitchen } from "./kitchen.ts"
import { lineRow } from "./line-row.ts"
import { ticketActions } from "./ticket-actions.ts"

const coversStepper = ({ covers }: Ticket): Markup => html`
  <span class="stepper small">
    <button type="button" data-act="cov:-" aria-label="Un couvert de moins">−</button>
    <span class="tk-covers">${glyph("people")}${covers} couv.</span>
    <button type="button" data-act="cov:+" aria-label="Un couvert de plus">+</button>
  </span>
`

const head = (till: Till, ticket: Ticket): Markup => html`
  <header class="tk-head">
    <button type="button" class="ink icon-button" data-act="back" aria-label="Retour">${glyph("back")}</button>
    <div class="tk-title">
      <h2>${ticket.label}${ticket.no === null ? null : ` #${ticket.no}`}</h2>
      <div class="tk-sub">
        ${till.settings.features.covers ? coversStepper(ticket) : null}
        <span class="tk-since">${elapsedLabel(ticket.openedAt) || "ouvert"} · ${ticket.server}</span>
      </div>
    </div>
    ${till.slot("clientChip")}
    <button type="button" class="ink icon-button narrow-only" data-act="tomenu-mobile"
      aria-label="Ouvrir le menu des articles">${glyph("grid")}</button>
  </header>
`

const sendControl = (course: Course, lines: ReadonlyArray<Line>): Markup | null => {
  if (lines.some(waitsForKitchen)) {
    return html`<button type="button" class="ink tk-send" data-act="sendcourse:${course}">Envoyer</button>`
  }
  return lines.every(({ sent }) => sent) ? html`<span class="tk-sent">${glyph("check")}envoyé</span>` : null
}

const courseGroup = (till: Till, course: Course, heading: string, lines: ReadonlyArray<Line>): ReadonlyArray<Markup> =>
  lines.length === 0
    ? []
    : [
        html`
          <div class="tk-course" data-key="course-${course}">
            <b>${heading}</b><hr>${sendControl(course, lines)}
            <span class="tk-count">${lines.reduce((sum, { qty }) => sum + qty, 0)}</span>
          </div>
        `,
        ...lines.map((line) => lineRow(till, line)),
      ]

// A line of a course that the table doesn't know stands with the main courses rather than nowhere.
const courseOf = ({ course }: Line): Course => (COURSES.some(([known]) => known === course) ? course : "main")

const rows = (till: Till, { lines }: Ticket): ReadonlyArray<Markup> =>
  till.settings.features.courses
    ? COURSES.flatMap(([course, heading]) =>
        courseGroup(
          till,
          course,
          heading,
          lines.filter((line) => courseOf(line) === course),
        ),
      )
    : lines.map((line) => lineRow(till, line))

const emptyText = (till: Till): Markup => html`
  <div class="empty">
    ${glyph("receipt")}
    <p>Ajoutez des articles depuis ${till.settings.features.floor ? "le menu" : "le catalogue"}</p>
    <button type="button" class="button primary narrow-only" data-act="tomenu-mobile">${glyph("grid")}${till.settings.words.catalogue || "Catalogue"}</button>
  </div>
`

const totalRow = (label: string, amount: string, className = ""): Markup =>
  html`<div class="tk-total ${className}"><span>${label}</span><span>${amount}</span></div>`

const totals = (ticket: Ticket): Markup => {
  const off = ticketDiscount(ticket)
  const rate = ticket.discount?.type === "pct" ? ` ${ticket.discount.value}%` : ""
  return html`
    <div class="tk-totals">
      ${totalRow("Sous-total", eur(ticketSubtotal(ticket)), "wide-only")}
      ${off > 0 ? totalRow(`Remise${rate}`, `−${eur(off)}`, "wide-only") : null}
      ${totalRow("Total", eur(ticketTotal(ticket)), "grand")}
    </div>
  `
}

export const ticketView = (till: Till): Markup => {
  const { ticket } = till.state
  if (ticket === null) return NOTHING
  return html`
    <section class="ticket" aria-label="Ticket">
      ${head(till, ticket)}
      <div class="tk-body">
        <div class="tk-lines" data-key="lines:${ticket.id}">
          ${ticket.lines.length === 0 ? emptyText(till) : rows(till, ticket)}
        </div>
      </div>
      <footer class="tk-foot">${totals(ticket)}${ticketActions(till, ticket)}</footer>
    </section>
  `
}
