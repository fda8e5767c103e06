/*
 * Chooses one way to print: an add-on, the Android bridge, the desktop bridge, then the browser's
 * own print. Only add-ons and Android receive the document itself; the other two print the page,
 * so the receipt must already be on it. Outcomes are told as toasts rather than returned.
 */
import type { TillWindow } from "../environment.ts"
import type { PrintDocument } from "../records/sale.ts"
import type { Till } from "../till.ts"

type PrintAnswer = {
  readonly ok?: unknown
  readonly message?: string
  readonly error?: string
  readonly silent?: unknown
} | null

/**
 * Required drops the optional marks so that print can be called directly; printDocument checks
 * that it exists before casting.
 */
type Bridge<Name extends "caisseAndroid" | "caisseDesktop"> = Required<NonNullable<TillWindow[Name]>>

const SEARCH_JOURNAL = "Document indisponible. Retrouvez ce ticket dans le journal fiscal."
const UNCONFIRMED = "Impression non confirmée. Vérifiez le ticket avant de demander un duplicata."
const UNKNOWN = "Résultat d’impression inconnu. Vérifiez le ticket avant de demander un duplicata."

const printOnAndroid = async (
  till: Till,
  bridge: Bridge<"caisseAndroid">,
  document: PrintDocument | null,
): Promise<void> => {
  const { busy } = till.state
  if (busy.print) return
  // A null document also ends here, as its version is undefined.
  if (document?.version !== 1) return till.toast(SEARCH_JOURNAL, "error")
  busy.print = true
  try {
    const answer = (await bridge.print(document)) as PrintAnswer
    // Only a literal true counts as confirmed; a null answer falls to the unconfirmed message.
    if (answer?.ok === true) till.toast("Impression confirmée par l’imprimante", "success")
    else till.toast(answer?.message || UNCONFIRMED, "error")
  } catch {
    // A rejected call doesn't tell whether paper came out, hence the advice to check before asking
    // for a duplicate.
    till.toast(UNKNOWN, "error")
  } finally {
    busy.print = false
  }
}

/** It prints the page as it stands. */
const printOnDesktop = async (till: Till, bridge: Bridge<"caisseDesktop">): Promise<void> => {
  try {
    const answer = (await bridge.print()) as PrintAnswer
    // A cancelled print shows no error, and a null answer shows nothing at all.
    if (answer?.ok === false && answer.error !== "cancelled") {
      till.toast(`Impression impossible : ${answer.error ?? ""}`, "error")
    } else if (answer?.silent) till.toast("Ticket imprimé", "success")
  } catch {
    // If the bridge call fails, the browser's print takes over.
    till.environment.window.print?.()
  }
}

/** Hands a document to whatever can print where the till runs; without any, the page prints the receipt it shows. */
export const printDocument = async (till: Till, document: PrintDocument | null): Promise<void> => {
  const { window } = till.environment
  const { caisseAndroid, caisseDesktop } = window
  if (document !== null && till.addOns.takes("print", document)) return
  if (caisseAndroid?.print) await printOnAndroid(till, caisseAndroid as Bridge<"caisseAndroid">, document)
  else if (caisseDesktop?.print) await printOnDesktop(till, caisseDesktop as Bridge<"caisseDesktop">)
  else window.print?.()
}
