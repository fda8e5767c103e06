/*
 * Asks how many guests sit down at a table before its ticket is opened. The number lives in the
 * open sheet: the stepper changes it there, and opening the table reads it from there. Both
 * handlers do nothing when another sheet, or none, is open.
 */
import { html, type Markup } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { SheetOf } from "../records/sheets.ts"
import { counted } from "../rules/text.ts"
import { openTableTicket } from "../ticket/current-ticket.ts"
import { stepped } from "../ticket/stepped.ts"
import { openSheetOf, type Till } from "../till.ts"

export const coversSheet = ({ settings }: Till, { tableId, covers }: SheetOf<"covers">): Markup => {
  // For an unknown table the title falls back to its id and the seats to 0.
  const table = settings.tableOf.get(tableId)
  const section = settings.establishment.floor?.sections?.find(({ id }) => id === table?.sectionId)
  return sheetShell({
    title: `Table ${table?.label ?? tableId}`,
    subtitle: `${counted(table?.seats ?? 0, "place")} · ${section?.name ?? ""}`,
    body: html`
      <div class="covers">
        <div class="stepper">
          <button type="button" data-act="step:-" aria-label="Un couvert de moins">−</button><b id="cov-val">${covers}</b>
          <button type="button" data-act="step:+" aria-label="Un couvert de plus">+</button>
        </div>
        <span class="note">Nombre de couverts</span>
      </div>
    `,
    footer: html`
      <button type="button" class="button" data-act="reserve-from">Réserver</button>
      <button type="button" class="button primary" data-act="covers-open">Ouvrir la table</button>
    `,
  })
}

export const stepCovers = (till: Till, argument: string): void => {
  const sheet = openSheetOf(till, "covers")
  if (sheet === null) return
  sheet.covers = stepped(sheet.covers, argument)
  // Redraws the number alone, not the whole sheet.
  till.redraw("cov-val", html`${sheet.covers}`)
}

export const openWithCovers = (till: Till): void => {
  const sheet = openSheetOf(till, "covers")
  if (sheet === null) return
  // The sheet is closed before the ticket opens; the local reference still holds its table and
  // number.
  till.state.sheet = null
  openTableTicket(till, sheet.tableId, sheet.covers)
}
