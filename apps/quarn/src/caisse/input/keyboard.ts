/*
 * Decides what a key press means for the till, depending on the open sheet, the view and the field
 * that has the focus. One keydown listener passes each key through an ordered list of rules; the
 * first that answers true ends the search and the browser's own action is prevented. Two of the
 * rules keep a scan buffer between keys, one for scans over a sheet and one for scans without. A
 * rule that answers false may still have noted the key.
 */
import type { TillElement, TillKeyEvent } from "../environment.ts"
import { keypadKey, openKeypad } from "../payment/keypads.ts"
import type { OpenSheet } from "../records/sheets.ts"
import { closeSheet } from "../sheets/sheet-router.ts"
import { typePin } from "../sheets/staff-sign-in.ts"
import type { Till } from "../till.ts"
import { cardCodeOf, codeLookup, giftCodeOf } from "./codes.ts"
import { ScanBuffer } from "./scan-buffer.ts"
import { attachClientByCard, openGiftExchange, sellByCode } from "./selling-by-code.ts"

const SHORTEST_CODE = 4
const SEARCH = "menu-search-input"

/** A rule answers whether it dealt with the key, which then does nothing else. */
type Rule = (till: Till, event: TillKeyEvent, field: TillElement | null) => boolean

const fieldWithFocus = ({ environment }: Till): TillElement | null => {
  const focused = environment.document.activeElement
  return focused && /^(input|textarea|select)$/i.test(focused.tagName ?? "") ? focused : null
}

/**
 * A sheet goes before a menu, so one Escape closes one of them. The key counts as dealt with even
 * when neither is open.
 */
const closesWithEscape: Rule = (till, { key }) => {
  if (key !== "Escape") return false
  if (till.state.sheet !== null) closeSheet(till)
  else if (till.state.menu !== null) {
    till.state.menu = null
    till.render()
  }
  return true
}

const createsClient: Rule = ({ state, act }, { key }, field) => {
  const creates = key === "Enter" && state.sheet?.kind === "client" && state.sheet.create && field?.id.startsWith("nc-")
  if (creates) act("client-create")
  return Boolean(creates)
}

/** What no keypad takes, or an article has. */
const isCode = (till: Till, text: string): boolean =>
  text.length >= SHORTEST_CODE && (!/^\d{0,6}([.,]\d*)?$/.test(text) || codeLookup(till, text) !== undefined)

/** A scan over a sheet is no amount to confirm, and no press on the button that has the focus. */
const dropsScanOverSheet = (): Rule => {
  // Lives as long as the listener, as a scan is spread over many key events.
  const buffer = new ScanBuffer()
  let over: OpenSheet | null = null
  let before = {}
  return (till, { key }, field) => {
    const { sheet } = till.state
    if (sheet === null || field !== null) return false
    // Keys typed over another sheet must not become the start of this one's code.
    if (sheet !== over) buffer.take()
    over = sheet
    const keypad = openKeypad(till)
    if (key !== "Enter") {
      // This rule runs before the keypad's, so at the first character of a new code the entry is
      // still untouched. With "60" entered and 2000000000015 scanned, "60" is what is kept.
      if (key.length === 1 && buffer.type(key, Date.now())) before = { entry: keypad?.entry, fresh: keypad?.fresh }
      return false
    }
    const code = buffer.take()
    // Up to six digits, with or without decimals, pass as an amount unless the catalogue or an
    // add-on knows them: "12.50" is left to the keypad, the eight digits of "20000004" are a code.
    if (!isCode(till, code)) return false
    // Undoes the scanned digits, which the keypad has taken one by one.
    if (keypad !== null) Object.assign(keypad, before)
    till.render()
    till.toast(`Code non pris en compte : ${code}`, "error")
    return true
  }
}

/** Outside fields the keyboard is the keypad of the sheet. */
const typesOnKeypad: Rule = (till, { key }, field) => {
  const kind = till.state.sheet?.kind
  const typed = key === "Backspace" ? "back" : key === "," ? "." : key
  if (field !== null || (kind !== "cash" && kind !== "tip" && kind !== "staffpin")) return false
  const isKey = /^(\d|back)$/.test(typed) || (typed === "." && kind !== "staffpin")
  // Enter on the PIN keypad is left to the other rules: it is no key there and confirms nothing.
  if (key === "Enter" && kind !== "staffpin") till.act(kind === "cash" ? "cash-ok" : "tip-ok")
  else if (!isKey) return false
  else if (kind === "staffpin") void typePin(till, typed)
  else keypadKey(till, typed)
  return true
}

const clearSearch = (till: Till): void => {
  till.state.catalogue.search = ""
  till.render()
}

/** Enter in the catalogue's search field, when the text is a code. */
const takesSearchedCode: Rule = (till, { key }, field) => {
  const { sheet, view } = till.state
  if (sheet !== null || key !== "Enter" || field?.id !== SEARCH) return false
  const text = field.value ?? ""
  // The card goes first, as it is valid in any view and whether or not barcodes are switched on.
  if (cardCodeOf(text) !== null) {
    clearSearch(till)
    return attachClientByCard(till, text)
  }
  const known = codeLookup(till, text) !== undefined
  // A code of the catalogue goes before a voucher of the same shape.
  if (till.settings.boutique && !known && giftCodeOf(text) !== null) return openGiftExchange(till, text)
  // Answering false leaves the text in the field, as an ordinary search.
  if (!till.settings.features.barcode || view === "pay" || !known) return false
  clearSearch(till)
  return sellByCode(till, text)
}

const takesSearchedCard: Rule = (till, { key }, field) => {
  const { sheet } = till.state
  const searches = sheet?.kind === "client" && !sheet.create && field?.id === "client-q"
  // Text that is no card falls through to confirmsSheet, which comes next.
  return key === "Enter" && searches && attachClientByCard(till, field?.value)
}

/** Enter in a field of a sheet is its main button. */
const confirmsSheet: Rule = (till, { key }, field) => {
  if (key !== "Enter" || field === null || till.state.sheet === null) return false
  const footer = till.environment.document.getElementById("pos-root")?.querySelector(".sheet-f")
  const buttons = [...(footer?.querySelectorAll("[data-act]") ?? [])]
  // A disabled main button is passed over; without another one Enter keeps its usual effect.
  const main = buttons.find((button) => button.classList.contains("primary") && !button.disabled)
  main?.click?.()
  return main !== undefined
}

const jumpsToSearch: Rule = (till, { key }, field) => {
  if (key !== "/" || till.state.view !== "order" || till.state.sheet !== null || field !== null) return false
  till.environment.document.getElementById(SEARCH)?.focus?.()
  return true
}

const hardwareScanActive = ({ environment }: Till): boolean => {
  try {
    // While the device's own scanner is active, scannerRule leaves the keys alone; a missing or
    // failing bridge counts as inactive.
    return environment.window.caisseHW?.scan?.active?.() === true
  } catch {
    return false
  }
}

/** A scanner types its code like a keyboard and ends with Enter. */
const scannerRule = (): Rule => {
  const buffer = new ScanBuffer()
  return (till, { key }, field) => {
    if (till.state.sheet !== null || field !== null || hardwareScanActive(till)) return false
    if (key !== "Enter") {
      // Names such as "Shift" are longer than one character and don't belong to the code.
      if (key.length === 1) buffer.type(key, Date.now())
      return false
    }
    const code = buffer.take()
    // Before the checks for length and view, so that a card also works while a ticket is paid.
    if (attachClientByCard(till, code)) return true
    if (code.length < SHORTEST_CODE) return false
    // Whatever becomes of the code, its Enter is no press on the button that has the focus.
    const sells = till.settings.features.barcode === true && till.state.view !== "pay"
    if (sells && !sellByCode(till, code)) till.toast(`Code inconnu : ${code}`, "error")
    return true
  }
}

export const listenForKeys = (till: Till): void => {
  // The order matters. dropsScanOverSheet must see a key before typesOnKeypad, or the Enter of a
  // scan would confirm an amount; createsClient comes before confirmsSheet, which would otherwise
  // press the main button.
  const rules = [
    closesWithEscape,
    createsClient,
    dropsScanOverSheet(),
    typesOnKeypad,
    scannerRule(),
    takesSearchedCode,
    takesSearchedCard,
    confirmsSheet,
    jumpsToSearch,
  ]
  till.environment.document.addEventListener("keydown", (event) => {
    // Shortcuts and unfinished compositions stay with the browser. Shift isn't tested, as capitals
    // in a code need it.
    if (event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
    const field = fieldWithFocus(till)
    if (rules.some((rule) => rule(till, event, field))) event.preventDefault()
  })
}
