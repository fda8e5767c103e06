/*
 * Runs the form that creates a customer and puts them on the ticket. The draft lives in the client
 * sheet as its create object: inputs write to it, createClient checks and sends it, and the answer
 * either attaches the new customer or turns into a duplicate notice on the same draft. From that
 * notice the user takes the known customer or sends again with force. Because a request can
 * outlast the form, an answer counts only while its own draft is still the open one.
 */
import { group } from "../items/fields.ts"
import { html, type Markup, type Piece } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { ClientRecord } from "../records/client.ts"
import type { NewClient } from "../records/sheets.ts"
import { RegisterFailure, type RegisterReply } from "../register/register-client.ts"
import { firstNameOf } from "../rules/text.ts"
import { openSheetOf, type Till, type TillModule } from "../till.ts"
import { giveTicketTo } from "./give-ticket-to.ts"

type TextField = "name" | "phone" | "email" | "street" | "postcode" | "city"

/**
 * Drives both the reading of the page in createClient and the input handlers, and each name is
 * also the end of an element id, such as nc-phone.
 */
const FIELDS: ReadonlyArray<TextField> = ["name", "phone", "email", "street", "postcode", "city"]
const INVALID_EMAIL = "Cette adresse e-mail n’est pas valide"

const OPTIONAL = html` <small>(facultatif)</small>`

const field = (
  create: NewClient,
  name: TextField,
  placeholder: string,
  kind: Piece = html`type="text"`,
): Markup => html`
  <input class="field" id="nc-${name}" ${kind} autocomplete="off" value="${create[name]}" placeholder="${placeholder}">
`

/**
 * Without a duplicate this is null and draws nothing.
 */
const duplicateNotice = ({ dup, dupBy }: NewClient): Markup | null =>
  dup &&
  html`
    <div class="duplicate" role="alert">
      <p><b>${dup.name}</b> a déjà ce ${dupBy === "phone" ? "numéro" : "courriel"} (${Number(dup.points) || 0} pts).</p>
      <div class="sheet-buttons">
        <button type="button" class="button primary" data-act="client-usedup">Rattacher ${firstNameOf(dup.name)}</button>
        <button type="button" class="button" data-act="client-forcenew">Créer une autre fiche</button>
      </div>
    </div>
  `

export const newClientForm = ({ settings }: Till, create: NewClient): Markup =>
  sheetShell({
    title: "Nouveau client",
    subtitle: `${settings.loyalty.enabled ? "Fiche fidélité" : "Fiche client"}, rattachée à cet encaissement`,
    body: html`
      ${duplicateNotice(create)}
      ${group("Nom", field(create, "name", "Prénom Nom"))}
      ${group("Téléphone", field(create, "phone", "06 12 34 56 78", html`type="tel"`))}
      ${group(html`E-mail${OPTIONAL}`, field(create, "email", "client@exemple.fr", html`type="email"`))}
      ${group(
        html`Adresse postale${OPTIONAL}`,
        html`
          ${field(create, "street", "12 rue des Lilas")}
          <div class="sheet-buttons">
            ${field(create, "postcode", "Code postal", html`type="text" inputmode="numeric"`)}${field(create, "city", "Ville")}
          </div>
        `,
      )}
      <label class="consent">
        <input id="nc-opt" type="checkbox" ${create.opt ? html`checked` : null}>
        <span>Le client accepte de recevoir nos offres par e-mail ou SMS</span>
      </label>
    `,
    footer: html`
      <button type="button" class="button" data-act="client-newback">Retour</button>
      <button type="button" class="button primary" data-act="client-create" ${create.busy ? html`disabled` : null}>${create.busy ? "Création…" : "Créer et rattacher"}</button>
    `,
  })

/** Where the searched text belongs in the form. */
const prefilled = (text: string): Partial<NewClient> => {
  if (text.includes("@")) return { email: text }
  return /^[\d\s+().-]{6,}$/.test(text) ? { phone: text } : { name: text }
}

export const openNewClient = (till: Till): void => {
  const sheet = openSheetOf(till, "client")
  if (sheet === null) return
  const blank = { name: "", phone: "", email: "", street: "", postcode: "", city: "" }
  // The guessed field is spread last so that it overrides its blank.
  const create: NewClient = {
    ...blank,
    opt: false,
    busy: false,
    dup: null,
    dupBy: "phone",
    ...prefilled(sheet.q.trim()),
  }
  sheet.create = create
  till.render()
  // The name is required, so the cursor goes there unless the search text has already filled it.
  till.focusSoon(create.name ? "nc-phone" : "nc-name")
}

export const leaveNewClient = (till: Till): void => {
  const sheet = openSheetOf(till, "client")
  // Only the draft is dropped; the query and the results stay on the sheet for the search to show
  // again.
  if (sheet !== null) sheet.create = null
  till.render()
}

/**
 * Brings French numbers to their national form: "+33 6 12 34 56 78" becomes 33612345678 and then
 * 0612345678, and a 0033 prefix ends up the same.
 */
const digitsOf = (phone: string | undefined): string => (phone ?? "").replace(/\D/g, "").replace(/^(0033|33)/, "0")

/**
 * Works out which field the notice should name. Equal phone digits decide for the phone; failing
 * that, the e-mail is named if one was typed.
 */
const duplicateField = ({ phone, email }: NewClient, found: ClientRecord): NewClient["dupBy"] => {
  if (phone && (found.phone ?? "").replace(/\D/g, "") === digitsOf(phone)) return "phone"
  return email ? "email" : "phone"
}

/**
 * Expects trimmed values. A missing name also moves the cursor to its field. An empty e-mail
 * passes because it is optional, while "alice@" fails for want of a domain with a dot.
 */
const problemOf = (till: Till, { name, email }: NewClient): string | null => {
  if (name === "") {
    till.focusSoon("nc-name")
    return "Le nom est requis"
  }
  return email !== "" && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? INVALID_EMAIL : null
}

type Answer = RegisterReply & { readonly client?: Partial<ClientRecord> }

/**
 * Attaching needs at least an id and a name, so an answer without them is not treated as a
 * customer.
 */
const isClient = (client: Partial<ClientRecord> | undefined): client is ClientRecord =>
  client?.id !== undefined && client.name !== undefined

/**
 * A duplicate leaves the sheet open with the notice on the draft. A successful status without a
 * usable customer still ends in the error message.
 */
const takeAnswer = (till: Till, create: NewClient, status: number, { client, error }: Answer): void => {
  if (isClient(client) && status < 400) {
    giveTicketTo(till, client, "Fiche créée · ")
    // Closes the sheet in state only; the render at the end of createClient makes it visible.
    till.state.sheet = null
  } else if (isClient(client) && error === "duplicate") {
    create.dup = client
    create.dupBy = duplicateField(create, client)
  } else till.toast(error === "invalid_email" ? INVALID_EMAIL : "Création impossible", "error")
}

/** Makes a record of the customer and puts them on the ticket. `force`: though a similar customer is known. */
export const createClient = async (till: Till, force = false): Promise<void> => {
  const create = openSheetOf(till, "client")?.create
  // The busy flag stops a second tap from creating the same customer twice while the first request
  // is under way.
  if (!create || create.busy) return
  // Reads the fields from the page once more and keeps the draft's value where a field is not
  // there.
  for (const name of FIELDS) create[name] = (till.field(`nc-${name}`) ?? create[name]).trim()
  const problem = problemOf(till, create)
  if (problem !== null) return till.toast(problem, "error")
  // Takes away an earlier duplicate notice and disables the button, which the render must show
  // before the wait begins.
  Object.assign(create, { busy: true, dup: null })
  till.render()
  const { name, phone, email, street, postcode, city, opt } = create
  const texts = { name, phone, email, street, postcode, city }
  // Compares the draft object itself: a form that was left and opened again has a new one, so a
  // late answer cannot attach a customer to the ticket.
  const isShown = () => openSheetOf(till, "client")?.create === create
  try {
    // The single checkbox gives consent for e-mail and SMS alike.
    const consent = { optEmail: opt, optSms: opt, optSource: "caisse" }
    const { status, j } = await till.register.ask("/api/clients", { op: "add", ...texts, force, ...consent })
    create.busy = false
    if (isShown()) takeAnswer(till, create, status, j)
  } catch (error) {
    create.busy = false
    // A failure because the sign-in ended is no network problem, so it gets no such message.
    const isLeaving = error instanceof RegisterFailure && error.reason === "auth"
    if (isShown() && !isLeaving) till.toast("Création impossible (réseau)", "error")
  }
  till.render()
}

export const attachDuplicate = (till: Till): void => {
  // The known customer came with the duplicate answer, so attaching them needs no further request.
  const dup = openSheetOf(till, "client")?.create?.dup
  if (!dup) return
  giveTicketTo(till, dup)
  till.open(null)
}

/**
 * Makes the handler for one field. It stores the text without drawing, so that a later render can
 * put it back.
 */
const typed =
  (name: TextField): NonNullable<TillModule["inputs"]>[string] =>
  (till, { value = "" }) => {
    const create = openSheetOf(till, "client")?.create
    if (create) create[name] = value.trim()
  }

export const newClientInputs: NonNullable<TillModule["inputs"]> = {
  ...Object.fromEntries(FIELDS.map((name) => [`nc-${name}`, typed(name)])),
  "nc-opt": (till, { checked }) => {
    // createClient does not read the checkbox from the page, so the consent it sends is what was
    // stored here.
    const create = openSheetOf(till, "client")?.create
    if (create) create.opt = checked === true
  },
}
