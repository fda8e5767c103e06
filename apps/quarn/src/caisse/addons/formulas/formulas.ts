/*
 * Adds meal deals to the till. `runFormulas` creates one extension and hands its `register` to
 * `whenTillStarts`; `boot` then fills the catalogue that the other hooks read. A tap on the band
 * opens a picker sheet, further taps change that sheet's record, and `#add` turns it into ticket
 * lines that share a group id. After saving, the lines are compared with what the register kept,
 * and taken off again if it refused them.
 */
import type { TillEnvironment, TillWindow } from "../../environment.ts"
import { html, type Markup } from "../../markup/html.ts"
import type { BootRecord } from "../../records/boot.ts"
import type { Category, Formula, Item } from "../../records/catalogue.ts"
import type { OpenSheet } from "../../records/sheets.ts"
import type { Line, Ticket } from "../../records/ticket.ts"
import { eur } from "../../rules/money.ts"
import { type PublicTill, whenTillStarts } from "../public-till.ts"
import { changeFormulaQuantity, formulaLines, lineNote, takeRegisterPrices } from "./formula-lines.ts"
import { formulaPicker, type PickerSheet } from "./formula-picker.ts"
import { isByDish, missingStepMessage, type Picks, splitFormulaPrice, stepChoices } from "./formula-price.ts"
import { isWithinWindow, parisClock, windowLabel } from "./opening-hours.ts"

/**
 * Limits one pass through the picker; lines already on a ticket have their own, higher limit in
 * `changeFormulaQuantity`.
 */
const MOST = 20

const isOpen = ({ when }: Formula): boolean => isWithinWindow(when, parisClock())

/** Meal deals: a band above the catalogue, a sheet to choose the dishes in, and lines that stay together. */
class FormulasExtension {
  readonly prefix = "fmx-"
  readonly #window: TillWindow
  #till: PublicTill | undefined
  #formulas: ReadonlyArray<Formula> = []
  #items: ReadonlyMap<string, Item> = new Map()
  #categories: ReadonlyMap<string, Category> = new Map()

  constructor(window: TillWindow) {
    this.#window = window
  }

  /**
   * An arrow function, because `runFormulas` passes it on by itself and a plain method would lose
   * `this`.
   */
  readonly register = (till: PublicTill): void => {
    this.#till = till
    till.ext.register("formules", this)
  }

  /**
   * Inactive formulas and those without steps are dropped here, so no later lookup finds them.
   * Without an establishment all three collections become empty.
   */
  boot({ establishment }: BootRecord): void {
    this.#formulas = (establishment?.formulas ?? []).filter(({ active, steps }) => active && steps?.length)
    this.#items = new Map(establishment?.menu?.map((item) => [item.id, item]))
    this.#categories = new Map(establishment?.categories?.map((category) => [category.id, category]))
  }

  menuBand(): string {
    if (this.#formulas.length === 0 || !this.#till?.cur()) return ""
    const title = this.#formulas.some(isByDish) ? "Plats du jour & formules" : "Formules"
    return html`
      <div class="cats fmx-band" role="group" aria-label="${title}">
        <span class="soft">${title}</span>${this.#formulas.map(bandButton)}
      </div>
    `.text
  }

  /**
   * Gives only the ids of the mark, not its names or prices; `formulaNote` can look those up again
   * from the formulas.
   */
  lineFields({ fm }: Line): object | undefined {
    return fm && { fm: { id: fm.id, g: fm.g, s: fm.s } }
  }

  lineView(line: Line): string {
    return lineNote(line, this.#formulas, this.#window.qevPricingTill?.on?.() === true)?.text ?? ""
  }

  /**
   * True means that the change is dealt with. That holds for a formula's line even without a
   * current ticket, so that nobody else changes one dish apart from its group.
   */
  lineQty(line: Line, change: number): boolean {
    const ticket = this.#till?.cur()
    if (!line.fm) return false
    if (!ticket) return true
    changeFormulaQuantity(ticket, line, change)
    void this.#till?.save()
    this.#till?.render()
    return true
  }

  /**
   * `takeRegisterPrices` writes into the ticket itself and reports whether a price or quantity
   * differed, so an unchanged ticket isn't drawn again.
   */
  afterSave(ticket: Ticket, saved: Ticket): void {
    if (takeRegisterPrices(ticket, saved)) this.#till?.render()
  }

  readonly sheets = {
    "fmx-pick": (sheet: PickerSheet): string => {
      const formula = this.#formula(sheet.fid)
      return formula === undefined ? "" : formulaPicker(this.#menu, formula, sheet).text
    },
  }

  handle(verb: string, argument: string): boolean {
    const verbs: Readonly<Record<string, () => void>> = {
      "fmx-o": () => this.#open(argument),
      "fmx-c": () => this.#toggle(argument),
      "fmx-q": () => this.#changeQuantity(Number(argument)),
      "fmx-add": () => this.#add(),
    }
    // Looks at own keys only; otherwise an inherited name such as "toString" would pass for a
    // verb.
    if (!Object.hasOwn(verbs, verb)) return false
    verbs[verb]?.()
    return true
  }

  settleError(code: string): boolean {
    if (!code.startsWith("formula_")) return false
    this.#till?.toast("Une formule du ticket n'est plus valable. Retirez-la et saisissez-la de nouveau.", "error")
    return true
  }

  get #menu() {
    return { formulas: this.#formulas, items: this.#items }
  }

  /**
   * `#toggle` and `#changeQuantity` write into the record that this returns, and count on it being
   * the one that the till draws from.
   */
  get #picker(): PickerSheet | null {
    const sheet = this.#till?.sheet() as PickerSheet | null | undefined
    return sheet?.kind === "fmx-pick" ? sheet : null
  }

  #formula(id: string): Formula | undefined {
    return this.#formulas.find((formula) => formula.id === id)
  }

  #open(id: string): void {
    const formula = this.#formula(id)
    if (formula === undefined) return
    // The band marks a closed formula with `aria-disabled` only, which doesn't stop a tap; the
    // answer is its hours.
    if (!isOpen(formula)) {
      this.#till?.toast(`${formula.name} : ${windowLabel(formula.when ?? {})}.`, "error")
      return
    }
    const sheet: PickerSheet = { kind: "fmx-pick", fid: id, picks: this.#obvious(formula), qty: 1 }
    this.#till?.openSheet(sheet as unknown as OpenSheet)
  }

  /** The one dish of the day that must be taken needs no tap. */
  #obvious(formula: Formula): Picks {
    if (!isByDish(formula)) return {}
    return Object.fromEntries(
      (formula.steps ?? []).flatMap((step) => {
        // A step is filled in advance only if it offers exactly one dish and asks for exactly one.
        // An optional step stays empty even with a single dish.
        const [only, ...others] = stepChoices(this.#menu, step)
        return step.min === 1 && (step.max ?? 1) === 1 && only && others.length === 0 ? [[step.id, [only.item.id]]] : []
      }),
    )
  }

  #toggle(argument: string): void {
    const sheet = this.#picker
    const [stepId = "", itemId = ""] = argument.split("|")
    const step = this.#formula(sheet?.fid ?? "")?.steps?.find(({ id }) => id === stepId)
    if (sheet === null || step === undefined) return
    const picked = sheet.picks[stepId] ?? []
    const max = step.max ?? 1
    // A second tap takes a dish off. Where one choice is allowed, another dish replaces it;
    // otherwise it is added at the end, which keeps the order of choosing.
    const next = picked.includes(itemId)
      ? picked.filter((id) => id !== itemId)
      : max <= 1
        ? [itemId]
        : [...picked, itemId]
    // With a maximum of 3, a fourth dish makes the list too long: the message appears and the
    // former picks stay.
    if (next.length > Math.max(1, max)) this.#till?.toast(`${step.name} : ${max} choix au plus`, "error")
    else sheet.picks = { ...sheet.picks, [stepId]: next }
    this.#till?.render()
  }

  #changeQuantity(change: number): void {
    const sheet = this.#picker
    // `change || 0` turns an unreadable number into no change, since NaN would pass through both
    // limits. At 20 a further +1 stays 20.
    if (sheet !== null) sheet.qty = Math.min(MOST, Math.max(1, sheet.qty + (change || 0)))
    this.#till?.render()
  }

  #add(): void {
    const [till, sheet] = [this.#till, this.#picker]
    const formula = this.#formula(sheet?.fid ?? "")
    const ticket = till?.cur()
    if (!till || !sheet || !formula || !ticket || missingStepMessage(formula, sheet.picks) !== "") return
    // The sheet may have been open for a while, so the hours are checked again at the moment of
    // adding.
    if (!isOpen(formula)) {
      till.toast(`${formula.name} n'est pas proposée à cette heure (${windowLabel(formula.when ?? {})}).`, "error")
      return
    }
    const group = till.uid("fg")
    const { picks, qty } = sheet
    ticket.lines.push(
      ...formulaLines(this.#menu, this.#categories, { formula, picks, qty, group, newLineId: () => till.uid("ln") }),
    )
    till.closeSheet()
    // The ticket and group are handed over as they are now, so the check concerns this addition
    // even if another ticket is current once the save ends.
    void till.save(true).then(() => this.#verifySaved(ticket, group))
  }

  /** The register decides whether the formula is served now. */
  #verifySaved(ticket: Ticket, group: string): void {
    const till = this.#till
    // A ticket that the state doesn't have counts as not saved, just like one without the group.
    const saved = till?.state().tickets[ticket.id]
    // Offline the save waits.
    if (!till?.online() || saved?.lines.some(({ fm }) => fm?.g === group)) return
    // Only this addition leaves; the same formula added earlier has another group id and stays.
    ticket.lines = ticket.lines.filter(({ fm }) => fm?.g !== group)
    till.toast("La formule n'a pas été enregistrée. Vérifiez l'heure et les plats, puis recommencez.", "error")
    till.render()
  }
}

/**
 * Whether it is open is judged while drawing, so the button shows the state of the last drawing.
 */
const bandButton = (formula: Formula): Markup => {
  const open = isOpen(formula)
  return html`
    <button type="button" class="cat fmx-formula" data-act="fmx-o:${formula.id}" ${open ? null : html`aria-disabled="true"`}>
      <b>${formula.name}</b><small>${open ? eur(formula.price) : windowLabel(formula.when ?? {})}</small>
    </button>
  `
}

export const runFormulas = ({ window }: TillEnvironment): void => {
  const hooks = new FormulasExtension(window)
  whenTillStarts(window, hooks.register)
  window.qevFormulesTill = {
    hooks,
    open: isWithinWindow,
    split: splitFormulaPrice,
    missing: missingStepMessage,
    clock: parisClock,
  }
}
