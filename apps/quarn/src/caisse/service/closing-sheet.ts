/*
 * Shows the report of the service just closed, prints it and leaves it. All three work on
 * `state.closing`, which the closing fills and leaving sets back to null. The first print uses
 * what is already there; once a register document has been printed, each further print asks the
 * register for a copy.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import { printDocument } from "../receipt/print-document.ts"
import type { ZClosing } from "../records/sale.ts"
import type { Till } from "../till.ts"
import { buildZReport } from "./closing-report.ts"

export const closingSheet = (till: Till): Markup => {
  const { closing } = till.state
  if (closing === null) return NOTHING
  return sheetShell({
    title: "Clôture de service (Z)",
    subtitle: closing.report.serviceDate ?? "",
    wide: true,
    body: html`<div id="print-receipt">${buildZReport(till, closing)}</div>`,
    footer: html`
      <button type="button" class="button" data-act="z-print">${glyph("printer")}Imprimer</button>
      <button type="button" class="button primary" data-act="z-close">Terminer</button>
    `,
  })
}

/** After its first print only the register can give the report out again, as a copy. */
const printCopy = async (till: Till, closing: ZClosing): Promise<void> => {
  const { state, environment } = till
  const { training, source } = closing.document ?? {}
  // Set before the request, so that a second tap while it runs is turned away by `printClosing`.
  // `finally` frees it even if the request throws.
  state.busy.print = true
  const request = { training, sourceSeq: source?.seq, sourceHash: source?.hash }
  const { j } = await till.register.send("printEntry", request).finally(() => {
    state.busy.print = false
  })
  if (!j.ok || !j.nativePrint) return till.toast("Copie de clôture indisponible", "error")
  // The user may have left the closing during the request, so the copy is put on screen just when
  // the same object is still there. Otherwise it can go on to the Android printer, but without
  // that there is no sheet left to print from.
  if (state.closing === closing) {
    closing.document = j.nativePrint
    till.render()
  } else if (environment.window.caisseAndroid?.print === undefined) {
    return till.toast("Clôture fermée : retrouvez-la dans le journal", "error")
  }
  await printDocument(till, j.nativePrint)
}

export const printClosing = async (till: Till): Promise<void> => {
  const { busy, closing } = till.state
  if (busy.print) return
  if (closing?.printed && closing.document !== null) return printCopy(till, closing)
  // Marked before the print is awaited, so a second tap already asks for a copy. A closing without
  // a register document can be printed again from its figures.
  if (closing !== null) closing.printed = true
  await printDocument(till, closing?.document ?? null)
}

export const leaveClosing = (till: Till): void => {
  till.state.closing = null
  till.open(null)
}
