/*
 * Draws the sheet of one ticket line and answers the presses made on it. The open sheet holds only
 * a line id, so the drawing and the wrapped verbs look the line up afresh and stop when it is
 * gone. Apart from the verb that opens the sheet, they pass through onLine, which stores the typed
 * note before the verb changes the line, closes the sheet or hands over to another part of the
 * till.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { SheetOf } from "../records/sheets.ts"
import type { Line } from "../records/ticket.ts"
import { eur } from "../rules/money.ts"
import { afterSalesEligible, openAfterSales } from "../ticket/after-sales.ts"
import { changed, findLine, removeLine } from "../ticket/lines.ts"
import { openSheetOf, type Till, type Verb } from "../till.ts"
import { choiceButton, choices, group, textInput } from "./fields.ts"
import { openProductRecord } from "./product-record.ts"

const kitchenGroup = ({ hold }: Line): Markup =>
  group(
    "Envoi cuisine",
    html`
      ${choiceButton({ act: "line-hold", on: hold, label: `⏸ ${hold ? "Réactiver l'envoi" : "Mettre en attente"}` })}
      ${hold ? html`<p class="note">En attente : exclu de l’envoi par plat et de « Tout envoyer ».</p>` : null}
    `,
  )

/**
 * Offers one button more than there are covers: with 2 covers the seats are 0, 1 and 2, where 0
 * means the dish is shared.
 */
const seatGroup = (covers: number, { seat }: Line): Markup =>
  group(
    "Place",
    choices(
      Array.from({ length: covers + 1 }, (_, at) => ({
        act: `seat:${at}`,
        on: seat === at,
        label: at === 0 ? "Partagé" : `Place ${at}`,
      })),
    ),
  )

/**
 * Undefined hides the record button, and "line-fiche" asks again before it opens anything, so both
 * follow the same condition.
 */
const productIdOf = ({ settings }: Till, { itemId }: Line): string | undefined =>
  settings.retail && settings.boot.catalogueManage ? settings.itemOf.get(itemId)?.cmProductId : undefined

const recordGroup = (): Markup =>
  group(
    "Article",
    html`
      ${choiceButton({ act: "line-fiche", label: "Fiche complète" })}
      <p class="note">Photos, description, prix et stock par taille. Le ticket reste ouvert.</p>
    `,
  )

const afterSalesGroup = ({ state, settings }: Till): Markup => {
  const whose = state.client ? ` et ${state.client.name}` : ""
  return group(
    "SAV",
    html`
      ${choiceButton({ act: "line-sav", label: "Créer un SAV pour cet article" })}
      <p class="note">
        Ouvre une fiche SAV avec cet article${whose}. Le ticket reste en attente dans « ${settings.words.pending} ».
      </p>
    `,
  )
}

export const lineSheet = (till: Till, { lineId }: SheetOf<"line">): Markup => {
  const { settings, state } = till
  const line = findLine(till, lineId)
  // The line may have left the ticket while its sheet was open; clearing the sheet here keeps
  // later drawings from looking for it again.
  if (line === undefined) {
    state.sheet = null
    return NOTHING
  }
  const placeholder = settings.features.kitchen ? "Note pour la cuisine" : "Note sur l’article"
  return sheetShell({
    title: line.name,
    subtitle: `${eur(line.unit)} × ${line.qty}`,
    body: html`
      ${settings.features.kitchen && !line.sent ? kitchenGroup(line) : null}
      ${settings.features.seats ? seatGroup(state.ticket?.covers ?? 1, line) : null}
      ${group("Note", textInput("line-note", { value: line.note, placeholder }))}
      ${till.addOns.markup("lineSheet", line)}
      ${productIdOf(till, line) ? recordGroup() : null}
      ${settings.boutique && afterSalesEligible(till, line) ? afterSalesGroup(till) : null}
    `,
    footer: html`
      <button type="button" class="button danger" data-act="line-void">Supprimer</button>
      <button type="button" class="button primary" data-act="line-save">Enregistrer</button>
    `,
  })
}

/** A verb about the line whose sheet is open. What was typed as its note so far is kept. */
const onLine =
  (run: (till: Till, line: Line, argument: string) => void | Promise<void>): Verb =>
  (till, argument) => {
    const line = findLine(till, openSheetOf(till, "line")?.lineId ?? "")
    if (line === undefined) return
    // An emptied field gives an empty string and clears the note; only null, when the field isn't
    // on the page, keeps the old one.
    line.note = till.field("line-note") ?? line.note
    return run(till, line, argument)
  }

const removeFromSheet = (till: Till, line: Line): void => {
  till.state.sheet = null
  // Add-ons are offered the removal first, as a change by minus the whole quantity: −3 for a line
  // of 3. If one takes it, the line is left to it and the till is only redrawn.
  if (till.addOns.takes("lineQty", line, -line.qty)) till.render()
  else {
    removeLine(till, line.lineId)
    changed(till)
  }
}

export const lineVerbs: Readonly<Record<string, Verb>> = {
  line: (till, lineId) => till.open({ kind: "line", lineId }),
  "line-hold": onLine((till, line) => {
    // The sheet hides this button for a sent line; the check also covers a press that arrives
    // after sending.
    if (line.sent) return
    line.hold = !line.hold
    changed(till)
  }),
  seat: onLine((till, line, seat) => {
    // An argument that isn't a number becomes 0, the shared seat.
    line.seat = Number(seat) || 0
    changed(till)
  }),
  "line-save": onLine((till) => {
    till.state.sheet = null
    changed(till)
  }),
  "line-void": onLine(removeFromSheet),
  "line-fiche": onLine((till, line) => {
    const productId = productIdOf(till, line)
    if (productId === undefined) return
    // The sheet is closed and the change passed on before the record opens, so closing the record
    // leads back to the ticket.
    till.state.sheet = null
    changed(till)
    openProductRecord(till, productId)
  }),
  "line-sav": onLine((till, { lineId }) => openAfterSales(till, lineId)),
}
