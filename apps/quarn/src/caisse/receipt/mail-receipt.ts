/*
 * Runs the form on the receipt sheet that mails the last sale's ticket. Opening puts a mail object
 * on the sheet, typing and sending change that same object, and closing sets it to null. Register
 * calls take time, so after each one the code checks that the same sale and mail object are still
 * there before it touches the form.
 */
import { html, type Markup } from "../markup/html.ts"
import type { Sale } from "../records/sale.ts"
import type { ReceiptMail } from "../records/sheets.ts"
import type { Payload } from "../register/register-client.ts"
import { openSheetOf, type Till } from "../till.ts"

const SAMPLE_ADDRESS = "client@exemple.fr"

export const receiptMailForm = ({ email, hint, busy }: ReceiptMail): Markup => html`
  <section class="receipt-mail">
    <h3>Envoyer le ticket par e-mail</h3>
    <input class="field" id="receipt-mail-to" type="email" autocomplete="off" value="${email}"
      placeholder="${hint ? "Adresse de la fiche client" : SAMPLE_ADDRESS}">
    ${hint ? html`<p class="note">Laissez vide pour l'envoyer à l'adresse de la fiche client (${hint})</p>` : null}
    <div class="sheet-buttons">
      <button type="button" class="button" data-act="receipt-mail-cancel">Annuler</button>
      <button type="button" class="button" data-act="receipt-mail-send" ${busy ? html`disabled` : null}>${busy ? "Envoi…" : "Envoyer"}</button>
    </div>
  </section>
`

/** The sale's entry in the journal of the register. */
export const sourceOf = ({ state }: Till, fiscalNo: number): Payload => {
  const document = state.lastSale?.document
  const { seq: sourceSeq, hash: sourceHash } = document?.source ?? {}
  // Without a document only the fiscal number is sent; a document without a source leaves both
  // source fields undefined.
  return { fiscalNo, ...(document ? { training: document.training, sourceSeq, sourceHash } : {}) }
}

/**
 * Compares by identity: each opening makes a new mail object, so a late answer can't alter a form
 * that was closed and opened again.
 */
const isShown = (till: Till, sale: Sale, mail: ReceiptMail): boolean =>
  till.state.lastSale?.sale === sale && openSheetOf(till, "receipt")?.mail === mail

export const openReceiptMail = async (till: Till): Promise<void> => {
  const sheet = openSheetOf(till, "receipt")
  const sale = till.state.lastSale?.sale
  if (sheet === null || !sale?.fiscalNo) return
  const mail: ReceiptMail = { email: "", hint: "", busy: false }
  sheet.mail = mail
  till.focusSoon("receipt-mail-to")
  // The form is drawn before the customer lookup, so typing needn't wait for the register.
  till.render()
  const { j } = await till.register.send("receiptClient", sourceOf(till, sale.fiscalNo))
  if (!j.client?.hasEmail || !isShown(till, sale, mail)) return
  mail.hint = j.client.email ?? ""
  till.render()
}

export const closeReceiptMail = (till: Till): void => {
  const sheet = openSheetOf(till, "receipt")
  if (sheet !== null) sheet.mail = null
  till.render()
}

export const typeReceiptMail = (till: Till, { value = "" }: { readonly value?: string }): void => {
  const mail = openSheetOf(till, "receipt")?.mail
  // Keeps the typed text so that a later render, such as the one that brings the hint, draws it
  // again.
  if (mail) mail.email = value
}

export const sendReceiptMail = async (till: Till): Promise<void> => {
  const sale = till.state.lastSale?.sale
  const mail = openSheetOf(till, "receipt")?.mail
  if (!sale?.fiscalNo || !mail || mail.busy) return
  // The field's present content wins, even when empty; the stored text serves only if no field
  // value is found.
  const email = (till.field("receipt-mail-to") ?? mail.email).trim()
  // An empty address is allowed once a hint is known, and is then sent as an empty string.
  if (email === "" && mail.hint === "") return till.toast("Saisissez l'adresse e-mail du client", "error")
  // Changes the object in place, since a replacement would fail the identity check in isShown. The
  // busy flag also stops a second send.
  Object.assign(mail, { email, busy: true })
  till.render()
  const { status, j, offline } = await till.register.send("mailReceipt", { ...sourceOf(till, sale.fiscalNo), email })
  mail.busy = false
  if (offline) till.toast("Connexion requise pour envoyer un e-mail", "error")
  else if (status >= 400 || !j.ok) {
    till.toast(j.message || (status === 403 ? "Envoi : rôle insuffisant" : "Envoi impossible"), "error")
  } else {
    till.toast("Ticket envoyé par e-mail", "success")
    // A form that is no longer shown is left alone, so a late success doesn't close a newer one.
    if (isShown(till, sale, mail)) return closeReceiptMail(till)
  }
  // Draws the button enabled again after a failed send; the address stays for another try.
  if (isShown(till, sale, mail)) till.render()
}
