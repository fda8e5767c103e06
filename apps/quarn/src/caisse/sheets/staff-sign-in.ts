/*
 * Draws the code sheet, gathers the digits and signs staff in and out at the register. The sheet
 * object in the till's state carries the whole attempt: it starts blank, each key changes its pin,
 * and the fourth digit sends it off. A good answer puts the staff member into the state and closes
 * the sheet, while a refusal empties the pin for another try. Picking a name only changes what the
 * sheet shows, since the request carries the code alone.
 */
import { avatar } from "../header/account.ts"
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { StaffMember, TeamMember } from "../records/boot.ts"
import type { SheetOf } from "../records/sheets.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { addressOf } from "../rules/address.ts"
import { roleColor } from "../rules/permissions.ts"
import { firstNameOf } from "../rules/text.ts"
import { openSheetOf, type Till, type TillModule } from "../till.ts"
import { recordStaffSkip, staffSkipped } from "./staff-skip.ts"

/**
 * Sets the number of dots, the limit on typing and the moment of sending. The sheet's subtitle
 * spells out the 4 by itself and has to change along with it.
 */
const PIN_LENGTH = 4
/**
 * In drawing order. The empty entry becomes a blank cell, which keeps the 0 from moving up a
 * place.
 */
const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", "", "0", "back"]

type PinSheet = SheetOf<"staffpin">
type StaffReply = RegisterReply & { readonly staff?: StaffMember }

/**
 * A member without a code can still be pressed, because choosing them is what brings up the hint
 * on getting one.
 */
const memberButton = ({ id, name, role, hasPin }: TeamMember, chosen: boolean): Markup => html`
  <button type="button" class="ink pin-member${chosen ? " on" : ""}${hasPin ? "" : " no-pin"}" data-act="staffpick:${id}"
    aria-pressed="${String(chosen)}" ${hasPin ? null : html`title="Pas encore de code personnel"`}>
    ${avatar(name, roleColor(role))}<span>${firstNameOf(name)}</span>
  </button>
`

/** Where a code is made for a team member who has none. */
const withoutPin = (till: Till, { name }: TeamMember): Markup => {
  const team = addressOf("/app/pos/team", { shop: till.settings.boot.shop?.id })
  // Only someone with this permission gets the link; others are told that the manager does it.
  const where = till.can("void")
    ? html`Créez-le dans <a href="${team}">Équipe</a>, sur sa fiche.`
    : "Le gérant le crée dans Équipe, sur sa fiche."
  return html`<p class="note">${firstNameOf(name)} n'a pas encore de code personnel. ${where}</p>`
}

/**
 * Shows how many digits there are and never which: "12" lights the first two of four.
 */
const dots = ({ pin }: PinSheet): Markup =>
  html`${Array.from({ length: PIN_LENGTH }, (_, at) => html`<span class="${at < pin.length ? "on" : ""}"></span>`)}`

const pinKey = (key: string): Markup => {
  if (key === "") return html`<span></span>`
  const erases = key === "back"
  return html`
    <button type="button" class="key" data-act="pink:${key}" aria-label="${erases ? "Effacer" : key}">${erases ? glyph("erase") : key}</button>
  `
}

const pinSheet = (till: Till, sheet: PinSheet): Markup => {
  const team = till.settings.boot.team ?? []
  // Nobody is found while sel is null, and the sheet then asks for a name in general terms.
  const chosen = team.find(({ id }) => id === sheet.sel)
  return sheetShell({
    title: "Identification",
    subtitle: chosen?.hasPin
      ? `Code de ${firstNameOf(chosen.name)}`
      : "Choisissez votre nom, puis saisissez votre code à 4 chiffres",
    body: html`
      ${team.length > 0 ? html`<div class="pin-team">${team.map((one) => memberButton(one, one === chosen))}</div>` : null}
      ${chosen && !chosen.hasPin ? withoutPin(till, chosen) : null}
      <div class="pin-dots${sheet.err ? " wrong" : ""}" id="pin-dots" aria-label="${sheet.pin.length} chiffres saisis">${dots(sheet)}</div>
      ${sheet.err ? html`<p class="note danger" role="alert">${sheet.errMsg || "Code incorrect, réessayez"}</p>` : null}
      <div class="keypad">${KEYS.map(pinKey)}</div>
    `,
    footer: html`<button type="button" class="button" data-act="staff-skip">Continuer sans identification</button>`,
  })
}

/**
 * Makes a new sheet object each time, which lets a late refusal recognise that its own sheet is
 * gone.
 */
export const openStaffSignIn = (till: Till): void => {
  till.state.menu = null
  till.open({ kind: "staffpin", pin: "", sel: null, err: false, errMsg: "", busy: false })
}

const refuse = (till: Till, sheet: PinSheet, message: string): void => {
  // The answer may come after the sheet was closed or opened anew, and mustn't mark or empty the
  // one that is there now.
  if (till.state.sheet !== sheet) return
  Object.assign(sheet, { err: true, errMsg: message, pin: "", busy: false })
  till.render()
}

const signIn = async (till: Till, sheet: PinSheet): Promise<void> => {
  // Set before the first wait, so that keys pressed while the register answers are ignored and the
  // code isn't sent twice.
  sheet.busy = true
  let reply: StaffReply = {}
  try {
    const { j } = await till.register.ask(`/api/staff${till.settings.shopQuery}`, { op: "signin", pin: sheet.pin })
    reply = j as StaffReply
  } catch {
    // Without an answer the team member isn't signed in; the sheet says so and can be tried again.
  }
  const { staff } = reply
  if (!reply.ok || !staff) {
    // Only a lock passes on the register's own message. An empty one makes the sheet show its
    // general text for a wrong code, which is also what an outage leads to.
    refuse(till, sheet, reply.error === "pin_locked" ? (reply.message ?? "") : "")
    return
  }
  Object.assign(till.state, { staff, menu: null })
  till.open(null)
  till.toast(`Bonjour ${firstNameOf(staff.name)} · ${staff.role}`, "success")
}

/** One key of the PIN pad, or of the keyboard. */
export const typePin = (till: Till, key: string): void | Promise<void> => {
  const sheet = openSheetOf(till, "staffpin")
  if (sheet === null || sheet.busy) return
  // Erasing from an empty pin leaves it empty. A fifth digit, or a key that is neither a digit nor
  // "back", ends at the return below.
  if (key === "back") sheet.pin = sheet.pin.slice(0, -1)
  else if (/^\d$/.test(key) && sheet.pin.length < PIN_LENGTH) sheet.pin += key
  else return
  // Remembered before it is cleared: the error text goes away only with a full drawing, while an
  // ordinary digit needs just the dots.
  const wasWrong = sheet.err
  sheet.err = false
  if (wasWrong) till.render()
  else till.redraw("pin-dots", dots(sheet))
  // Comes after the drawing, so the last dot is lit while the register is asked. The promise is
  // handed back for the caller to wait on.
  if (sheet.pin.length === PIN_LENGTH) return signIn(till, sheet)
}

const signOut = async (till: Till): Promise<void> => {
  const leaving = till.register.ask(`/api/staff${till.settings.shopQuery}`, { op: "signout" })
  // Turns a failed request into false instead of an exception, so the state is cleared here either
  // way. The notice appears only if the request went through.
  const told = await leaving.then(
    () => true,
    () => false,
  )
  Object.assign(till.state, { staff: null, menu: null })
  till.render()
  if (told) till.toast("Déconnecté du poste")
}

/**
 * Digits already typed stay, as the name plays no part in checking them.
 */
const choose = (till: Till, id: string): void => {
  const sheet = openSheetOf(till, "staffpin")
  if (sheet !== null) sheet.sel = id
  till.render()
}

/** Whether the till asks by itself who works at it. */
export const asksForStaff = ({ state, settings, environment }: Till): boolean =>
  !state.staff &&
  settings.boot.team?.some(({ hasPin }) => hasPin) === true &&
  !settings.embeddedDemo &&
  !settings.reviewFrame &&
  !staffSkipped(environment)

/**
 * Switching opens the same blank sheet as signing in, and the present staff member stays in the
 * state until another code is accepted.
 */
export const staffSignIn: TillModule = {
  sheets: { staffpin: pinSheet },
  verbs: {
    staffin: openStaffSignIn,
    "staff-switch": openStaffSignIn,
    "staff-signout": signOut,
    staffpick: choose,
    pink: typePin,
    "staff-skip": (till) => {
      // Keeps asksForStaff from being true again until the skip lapses.
      recordStaffSkip(till.environment)
      till.open(null)
    },
  },
}
