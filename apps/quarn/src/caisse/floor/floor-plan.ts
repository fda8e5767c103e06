/*
 * Draws the dining room from the till's settings and the register's state, without changing
 * either. Each drawing joins every configured table with its live state once, and that one list
 * feeds the filter counts, the result line and the map or list. The filters live in
 * till.state.floor; the buttons only name an action in data-act, and the next drawing shows its
 * effect.
 */
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Floor } from "../records/floor.ts"
import type { TableStatus } from "../records/register-state.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { serviceRail } from "./service-rail.ts"
import { floorObject, tableCard, tableOnMap } from "./table-tile.ts"
import { isShown, type LiveTable, liveTable } from "./tables.ts"

/**
 * Also the order of the buttons. "all" is no table status but turns the filter off, so code that
 * compares statuses has to treat it apart.
 */
const STATES: ReadonlyArray<readonly [status: TableStatus | "all", label: string]> = [
  ["all", "Toutes"],
  ["free", "Libres"],
  ["occupied", "En cours"],
  ["bill", "À encaisser"],
  ["reserved", "Réservées"],
]

/**
 * Yields attributes, not an element, so it belongs inside an opening tag. Both come from one flag
 * and cannot disagree.
 */
const pressed = (on: boolean): Markup => html`aria-pressed="${String(on)}" data-on="${on ? 1 : 0}"`

const head = (till: Till): Markup => {
  const { floor, register } = till.state
  const { occupied = 0, covers = 0 } = register.summary
  // Guests are counted in the heading only where the establishment works with covers.
  const seated = till.settings.features.covers ? ` · ${counted(covers, "couvert")}` : ""
  const mode = (id: "map" | "list", label: string) =>
    html`<button type="button" data-act="floormode:${id}" aria-pressed="${String(floor.mode === id)}">${label}</button>`
  // The search field carries the state's text as its value attribute. Resetting the filters
  // therefore empties the field too, as morph copies a changed value attribute into what was
  // typed.
  return html`
    <header class="menu-head">
      <div class="menu-title">
        <h2>Plan de salle</h2><p>${counted(occupied, "table active", "tables actives")}${seated}</p>
      </div>
      <label class="cut menu-search">
        ${glyph("search")}
        <input id="floor-search" type="search" autocomplete="off" value="${floor.search}"
          placeholder="Rechercher une table, une zone…" aria-label="Rechercher une table ou une zone">
      </label>
      <div class="segmented" role="group" aria-label="Affichage des tables">${mode("map", "Plan")}${mode("list", "Liste")}</div>
    </header>
  `
}

/**
 * Counts come from all tables, whatever status or search is chosen, so a zone's number does not
 * move while the user filters.
 */
const zones = (till: Till, tables: ReadonlyArray<LiveTable>): Markup => {
  const { section } = till.state.floor
  // Without a floor or sections only the button for all zones remains.
  const sections = till.settings.establishment.floor?.sections ?? []
  const zone = (id: string, name: string, count: number) => html`
    <button type="button" class="cat" data-act="sec:${id}" ${pressed(section === id)}>${name}<small>${count}</small></button>
  `
  return html`
    <div class="cats" role="group" aria-label="Zone de salle" data-key="zones">
      ${zone("all", "Toutes les zones", tables.length)}
      ${sections.map(({ id, name }) => zone(id, name, tables.filter(({ table }) => table.sectionId === id).length))}
    </div>
  `
}

const states = (till: Till, tables: ReadonlyArray<LiveTable>): Markup => {
  const { section, status: chosen } = till.state.floor
  // The status counts follow the chosen zone but not the search text: with a search for "table 2"
  // they still count the whole zone.
  const inZone = tables.filter(({ table }) => section === "all" || table.sectionId === section)
  return html`
    <div class="cats" role="group" aria-label="État des tables" data-key="states">
      ${STATES.map(([id, label]) => {
        const count = inZone.filter(({ status }) => id === "all" || status === id).length
        return html`
          <button type="button" class="cat" data-act="floorstatus:${id}" ${pressed(chosen === id)}>
            ${id === "all" ? null : html`<i class="fl-dot" data-status="${id}"></i>`}${label}<small>${count}</small>
          </button>
        `
      })}
    </div>
  `
}

const results = ({ state }: Till, count: number): Markup => {
  const { section, status, search, mode } = state.floor
  // A search of nothing but spaces does not count as narrowing. A chosen zone does, even if it
  // holds all the tables: three of three then read "3 tables correspondantes".
  const narrowed = section !== "all" || status !== "all" || search.trim() !== ""
  // French keeps the singular for zero, hence "0 table" and "2 tables".
  const plural = count > 1 ? "s" : ""
  return html`
    <p class="fl-results" id="floor-results" role="status">
      <span><b>${count}</b> table${plural}${narrowed ? ` correspondante${plural}` : ""}</span>
      <span class="wide-only">${mode === "map" ? "Sélectionnez une table pour la gérer" : "Touchez une table pour la gérer"}</span>
    </p>
  `
}

const emptyRoom = html`
  <div class="empty">
    <h3>Votre salle est prête à être aménagée</h3><p>Ajoutez vos zones et vos tables pour commencer le service.</p>
    <a class="button primary" href="/app/pos/floor-editor">Aménager la salle</a>
  </div>
`

const nothingFound = html`
  <div class="empty">
    <h3>Aucune table correspondante</h3><p>Essayez une autre zone, un autre état ou un autre nom.</p>
    <button type="button" class="button" data-act="floorreset">Réinitialiser les filtres</button>
  </div>
`

/**
 * Gets all tables, not just the matching ones: each keeps its spot on the map and is told by a
 * flag whether the filters include it.
 */
const map = (till: Till, floor: Floor, tables: ReadonlyArray<LiveTable>): Markup => {
  // Missing sizes become 1, which keeps the aspect ratio valid CSS.
  const { width = 1, height = 1, objects = [] } = floor
  return html`
    <div class="fl-map" style="width:${width}px;aspect-ratio:${width}/${height}">
      ${objects.map((object) => floorObject(floor, object))}
      ${tables.map((live) => tableOnMap(floor, live, isShown(till, live)))}
    </div>
  `
}

const content = (
  till: Till,
  floor: Floor,
  tables: ReadonlyArray<LiveTable>,
  shown: ReadonlyArray<LiveTable>,
): Markup => {
  // Has to come before the next check, since a room without tables also has none that match and
  // would offer a filter reset that cannot help.
  if (tables.length === 0) return emptyRoom
  // Holds for the map as well: when nothing matches, the message replaces the plan.
  if (shown.length === 0) return nothingFound
  if (till.state.floor.mode === "map") return map(till, floor, tables)
  return html`<div class="fl-list">${shown.map((live) => tableCard(till, live))}</div>`
}

const narrowActions = ({ state, settings }: Till): Markup => html`
  <div class="fl-actions">
    <button type="button" class="button primary" data-act="quick">${glyph("plus")}Vente rapide</button>
    <button type="button" class="button" data-act="service">${state.register.shift?.open ? "Clôturer" : settings.words.shiftOpen}</button>
  </div>
`

/** The dining room with its tables as they are now. */
export const floorPlan = (till: Till): Markup => {
  const floor = till.settings.establishment.floor ?? {}
  const tables = till.settings.tables.map((table) => liveTable(till, table))
  const shown = tables.filter((live) => isShown(till, live))
  // The content's data-key includes the mode, so switching from map to list puts in a new element
  // instead of morphing one into the other, while a filter change keeps the element.
  return html`
    <section class="floor" aria-label="Plan de salle">
      ${head(till)}<div class="fl-filters">${zones(till, tables)}${states(till, tables)}</div>${results(till, shown.length)}
      <div class="fl-content" id="floor-content" data-key="floor:${till.state.floor.mode}">${content(till, floor, tables, shown)}</div>
      ${narrowActions(till)}
    </section>
    ${serviceRail(till)}
  `
}
