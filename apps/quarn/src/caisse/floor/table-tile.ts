/*
 * Turns a table and its live state into a button, either as a tile placed on the room plan or as a
 * row of the list, and draws the fixed objects of the room. Both buttons carry the table id in
 * their verb and take their full description from `tableText`, as the visible text is abbreviated.
 * The status decides first what is shown: seats for a free table, the booking for a reserved one.
 * Otherwise the ticket gives a total and an elapsed time.
 */
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Floor, FloorObject } from "../records/floor.ts"
import { elapsedLabel } from "../rules/elapsed.ts"
import { eur } from "../rules/money.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { type LiveTable, RESERVED_COVERS, STATUS_LABELS, sectionName, tableText } from "./tables.ts"

/**
 * Tables and objects both have these four measures, so one function can place either.
 */
type Box = Pick<FloorObject, "x" | "y" | "w" | "h">

/**
 * A part of 150 in a whole of 600 gives "25.000%". A missing or zero whole counts as 1, which
 * avoids dividing by zero.
 */
const percent = (part: number, whole: number | undefined): string => `${((part / (whole || 1)) * 100).toFixed(3)}%`

/**
 * Positions and sizes are shares of the floor's own width and height, so the plan keeps its
 * proportions at any size on screen.
 */
const placeIn = ({ width, height }: Floor, { x, y, w, h }: Box): string =>
  `left:${percent(x, width)};top:${percent(y, height)};width:${percent(w, width)};height:${percent(h, height)}`

const objectText = ({ type, label = "" }: FloorObject): string => {
  const texts: Readonly<Record<string, string>> = {
    door: "Porte",
    window: "Fenêtre",
    bar: label || "Comptoir",
    plant: "🌿",
  }
  // An object of type `label` shows exactly its text, even when empty. A type that the record
  // doesn't list is still drawn, but without text.
  return type === "label" ? label : (texts[type] ?? "")
}

export const floorObject = (floor: Floor, object: FloorObject): Markup => html`
  <div class="fl-object ${object.type}" style="${placeIn(floor, object)}" aria-hidden="true">${objectText(object)}</div>
`

const orderBadge = ({ waiting }: LiveTable): Markup | null =>
  waiting > 0 ? html`<span class="badge fl-orders">${glyph("bag")}${waiting}</span>` : null

/**
 * Uses `||`, so 0 covers show as "?c" just like a missing ticket; 4 covers show as "4c".
 */
const coversText = ({ ticket }: LiveTable): string => `${ticket?.covers || "?"}c`

const detail = ({ status, table, entry, ticket }: LiveTable): string => {
  // The status is tested before the ticket, so a free or reserved table never shows an amount. A
  // table in use whose ticket isn't known stays blank.
  if (status === "free") return counted(table.seats, "place")
  if (status === "reserved") return entry.time || "Réservation"
  return ticket === undefined ? "" : eur(ticket.total)
}

const timeLine = (live: LiveTable): string => {
  const { status, entry, ticket } = live
  if (status === "reserved") return `${entry.covers ?? RESERVED_COVERS} couv.`
  return ticket === undefined ? "" : `${elapsedLabel(ticket.openedAt, true)} · ${coversText(live)}`
}

const chip = ({ status }: LiveTable): Markup => html`<span class="fl-state">${STATUS_LABELS[status]}</span>`

/** A table where it stands in the room. One that the filters leave out keeps its place. */
export const tableOnMap = (floor: Floor, live: LiveTable, shown: boolean): Markup => {
  // A table that is filtered out is still drawn, but disabled and hidden from assistive
  // technology, so it can be neither tapped nor read out.
  const { table, status } = live
  const text = tableText(live)
  return html`
    <button type="button" class="fl-table ${table.shape ?? "square"}" data-status="${status}" data-act="table:${table.id}" data-key="${table.id}"
      style="${placeIn(floor, table)}" title="${text}" aria-label="${text}"
      ${shown ? null : html`disabled aria-hidden="true"`}>
      ${chip(live)}<b>${table.label}</b><span>${detail(live)}</span><small>${timeLine(live)}</small>${orderBadge(live)}
    </button>
  `
}

const cardDetails = (live: LiveTable): Markup | null => {
  const { status, entry, ticket } = live
  if (status === "reserved") {
    // A booking at 20:00 for 4 gives "20:00 · 4c". Without a time, the filter removes the
    // separator along with it and leaves "4c".
    const when = [entry.time, `${entry.covers ?? RESERVED_COVERS}c`].filter(Boolean).join(" · ")
    return html`<b>${entry.name || "Réservé"}</b><small>${when}</small>`
  }
  if (status === "free" || ticket === undefined) return null
  return html`<b>${eur(ticket.total)}</b><small>${elapsedLabel(ticket.openedAt)} · ${coversText(live)}</small>`
}

/** A table as a row of the list. */
export const tableCard = (till: Till, live: LiveTable): Markup => {
  const { table, status } = live
  const text = tableText(live)
  return html`
    <button type="button" class="fl-card" data-status="${status}" data-act="table:${table.id}" data-key="${table.id}" title="${text}" aria-label="${text}">
      <b class="fl-label">${table.label}</b>
      <span class="fl-seats">${chip(live)}<small>${glyph("people")}${table.seats} · ${sectionName(till, table)}</small></span>
      <span class="fl-details">${cardDetails(live)}</span>
      ${glyph("next")}${orderBadge(live)}
    </button>
  `
}
