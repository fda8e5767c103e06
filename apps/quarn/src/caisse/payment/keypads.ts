/*
 * Runs the two keypad sheets, one for cash handed over and one for a free tip. Both keep the
 * amount as text in the sheet's entry, with a point for the decimals, and each key rewrites that
 * text and redraws. The fresh flag marks an entry that was filled in beforehand, which the next
 * key replaces instead of extending. Only confirming turns the text into a payment or a tip.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell, UNREACHED } from "../markup/sheet-shell.ts"
import type { Keypad, SheetOf } from "../records/sheets.ts"
import { covers, eur, r2, ticketTotal } from "../rules/money.ts"
import { openSheetOf, type Till } from "../till.ts"
import { addPayment } from "./collecting.ts"

const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", ".", "0", "back"]
const MAX_DIGITS = 6

/** The entry after one more key: at most six digits, a point and two more. */
export const typedEntry = ({ entry, fresh }: Keypad, key: string): string | null => {
  // With "42.3" filled in and still fresh, the key 5 gives "5", and erasing gives an empty entry.
  const text = fresh ? "" : entry
  if (key === "back") return text.slice(0, -1)
  // A point on an empty entry gives "0."; a second point changes nothing.
  if (key === ".") return text.includes(".") ? text : `${text || "0"}.`
  if (!/^\d$/.test(key)) return null
  const [digits = "", decimals] = text.split(".")
  // Null refuses the key. "123456" takes no seventh digit but still takes a point, and "12.50"
  // takes no further digit.
  if (decimals === undefined ? digits.length >= MAX_DIGITS : decimals.length >= 2) return null
  // A lone zero is replaced, so 0 then 5 gives "5" and not "05".
  return text === "0" ? key : text + key
}

/**
 * An empty entry counts as 0, and an unfinished "12." as 12.
 */
const amountOn = ({ entry }: Keypad): number => Number(entry) || 0

const keypad = (): Markup => html`
  <div class="keypad">
    ${KEYS.map((key) => {
      const face = key === "." ? "," : key === "back" ? glyph("erase") : key
      return html`<button type="button" class="key" data-act="padk:${key}" ${UNREACHED} ${key === "back" ? html`aria-label="Effacer"` : null}>${face}</button>`
    })}
  </div>
`

/**
 * For 42.30 due, 50 handed over reads as 7.70 to give back, and 40 as 2.30 missing.
 */
const changeText = ({ amount, ...pad }: SheetOf<"cash">): string => {
  const handed = amountOn(pad)
  return covers(handed, amount) ? `Rendu ${eur(r2(handed - amount))}` : `Manque ${eur(r2(amount - handed))}`
}

const cashValue = (sheet: SheetOf<"cash">): Markup => html`
  <b id="pad-v">${eur(amountOn(sheet))}</b>
  <span id="pad-rem" class="${amountOn(sheet) > sheet.amount + 0.004 ? "change" : ""}">${changeText(sheet)}</span>
`

/** The amount itself, then what people are likely to hand over. */
export const quickAmounts = (amount: number): Array<number> => [
  ...new Set([amount, ...[5, 10, 20].map((note) => Math.ceil(r2(amount) / note) * note)]),
]

const confirmFooter = (act: string, enabled: boolean): Markup => html`
  <button type="button" class="button" data-act="sheet:close" ${UNREACHED}>Annuler</button>
  <button type="button" class="button primary" id="pad-ok" data-act="${act}" ${enabled ? null : html`disabled`}>Valider</button>
`

/**
 * An amount of 42.30 offers 42.30, 45, 50 and 60. A round 20 offers a single button, as the equal
 * ones fall together.
 */
export const cashSheet = (_: Till, sheet: SheetOf<"cash">): Markup =>
  sheetShell({
    byKeys: true,
    title: "Espèces",
    subtitle: `À encaisser ${eur(sheet.amount)}`,
    body: html`
      <div class="pad-value" role="status">${cashValue(sheet)}</div>
      <div class="choices four">
        ${quickAmounts(sheet.amount).map(
          (amount) =>
            html`<button type="button" class="choice" data-act="cashq:${amount}" ${UNREACHED}>${eur(amount)}</button>`,
        )}
      </div>
      ${keypad()}
    `,
    footer: confirmFooter("cash-ok", covers(amountOn(sheet), sheet.amount)),
  })

export const tipSheet = (till: Till, sheet: SheetOf<"tip">): Markup => {
  const { ticket, pay } = till.state
  if (ticket === null || pay === null) {
    // A tip needs a ticket being paid, so the sheet is dropped while drawing when there is none.
    till.state.sheet = null
    return NOTHING
  }
  return sheetShell({
    byKeys: true,
    title: "Pourboire",
    subtitle: `Note de ${eur(ticketTotal(ticket))}`,
    body: html`<div class="pad-value" role="status"><b id="pad-v">${eur(amountOn(sheet))}</b></div>${keypad()}`,
    footer: confirmFooter("tip-ok", true),
  })
}

export const openKeypad = (till: Till) => openSheetOf(till, "cash") ?? openSheetOf(till, "tip")

/** One key of the keypad on the screen, or of the keyboard. */
export const keypadKey = (till: Till, key: string): void => {
  const sheet = openKeypad(till)
  const entry = sheet && typedEntry(sheet, key)
  // Compared with null because an empty entry is valid: it is what erasing the last digit leaves.
  if (sheet === null || entry === null) return
  Object.assign(sheet, { entry, fresh: false })
  till.render()
}

export const quickCash = (till: Till, amount: string): void => {
  const sheet = openSheetOf(till, "cash")
  if (sheet === null) return
  // Fresh again, so a key pressed after a quick amount starts a new entry.
  Object.assign(sheet, { entry: amount, fresh: true })
  till.render()
}

export const confirmCash = (till: Till): void => {
  const sheet = openSheetOf(till, "cash")
  // The same test that disables the button, repeated here so that too little cash is refused
  // however this is called.
  if (sheet === null || !covers(amountOn(sheet), sheet.amount)) return
  const tendered = r2(amountOn(sheet))
  till.state.sheet = null
  // Books what was due, not what was handed over: 50 for 42.30 gives an amount of 42.30, 50
  // tendered and 7.70 change. The change never goes below 0.
  addPayment(till, { method: "cash", amount: sheet.amount, tendered, change: Math.max(0, r2(tendered - sheet.amount)) })
}

export const confirmTip = (till: Till): void => {
  const sheet = openSheetOf(till, "tip")
  const { pay } = till.state
  if (sheet === null || pay === null) return
  // Replaces the former tip; an empty entry takes it off.
  pay.tip = r2(amountOn(sheet))
  till.open(null)
}
