/*
 * Decides whether a print request yields the receipt itself or a numbered duplicate. The first
 * request marks the last sale as printed and hands its document to the printer. Later ones, if the
 * sale has a fiscal number, first get a duplicate from the register.
 */
import type { LastSale } from "../records/sale.ts"
import type { Till } from "../till.ts"
import { sourceOf } from "./mail-receipt.ts"
import { printDocument } from "./print-document.ts"

const hasOwnPrinter = ({ environment }: Till): boolean => environment.window.caisseAndroid?.print !== undefined

/** Whatever is printed again is a duplicate, which the register counts. */
const printDuplicate = async (till: Till, last: LastSale, fiscalNo: number): Promise<void> => {
  const { state } = till
  state.busy.print = true
  const answer = await till.register.send("reprint", sourceOf(till, fiscalNo)).finally(() => {
    state.busy.print = false
  })
  const { status, j, offline } = answer
  if (offline) return till.toast("Duplicata indisponible", "error")
  if (status >= 400 || !j.duplicata) {
    return till.toast(status === 403 ? "Réimpression : rôle insuffisant" : "Duplicata impossible", "error")
  }
  last.sale = { ...last.sale, duplicata: j.duplicata }
  const document = j.nativePrint ?? null
  // The cashier may have left this receipt while the register answered, so the record itself is
  // compared. The new document is stored and drawn only if this sale is still on show.
  if (state.lastSale === last) {
    last.document = document
    till.render()
  } else if (!hasOwnPrinter(till)) return till.toast("Ticket fermé : retrouvez-le dans le journal", "error")
  await printDocument(till, document)
}

export const printReceipt = async (till: Till): Promise<void> => {
  const { busy, lastSale } = till.state
  if (busy.print) return
  const fiscalNo = lastSale?.sale.fiscalNo
  if (lastSale?.printed && fiscalNo) return printDuplicate(till, lastSale, fiscalNo)
  // Set before printing starts, so a failed first print also makes the next request a duplicate.
  if (lastSale) lastSale.printed = true
  await printDocument(till, lastSale?.document ?? null)
}
