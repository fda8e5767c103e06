/*
 * Draws the sheet of one formula from the menu and the sheet's own record, and keeps nothing
 * itself. Its buttons carry a verb and an argument in `data-act`, which `FormulasExtension.handle`
 * answers by changing that record and having the till draw again.
 */
import { choices, group } from "../../items/fields.ts"
import { html, type Markup } from "../../markup/html.ts"
import { sheetShell } from "../../markup/sheet-shell.ts"
import type { Formula, FormulaStep } from "../../records/catalogue.ts"
import { eur } from "../../rules/money.ts"
import { formulaCents, isByDish, type Menu, missingStepMessage, type Picks, stepChoices } from "./formula-price.ts"
import { windowLabel } from "./opening-hours.ts"

/**
 * Holds the formula's id rather than the formula, which is looked up at each drawing. `picks` is
 * replaced as a whole, while `qty` counts whole formulas, not dishes.
 */
export interface PickerSheet {
  readonly kind: "fmx-pick"
  readonly fid: string
  picks: Picks
  qty: number
}

const ruleOf = ({ min = 0, max = 1 }: FormulaStep): string => {
  if (min > 0) return max > 1 ? `jusqu'à ${max}` : "obligatoire"
  return max > 1 ? `facultatif, jusqu'à ${max}` : "facultatif"
}

/**
 * The argument joins both ids with "|", and `#toggle` splits it there, so neither id may contain
 * that sign.
 */
const stepGroup = (menu: Menu, step: FormulaStep, picked: ReadonlyArray<string> = []): Markup => {
  const offered = stepChoices(menu, step)
  return group(
    `${step.name} · ${ruleOf(step)}`,
    offered.length === 0
      ? html`<p class="note">Aucun article</p>`
      : choices(
          offered.map(({ item, sup }) => ({
            act: `fmx-c:${step.id}|${item.id}`,
            on: picked.includes(item.id),
            label: item.name,
            detail: sup ? `+${eur(sup)}` : null,
          })),
        ),
  )
}

const quantity = (formula: Formula, { qty }: PickerSheet): Markup =>
  group(
    isByDish(formula) ? "Nombre de repas" : "Nombre de formules",
    html`
      <div class="stepper">
        <button type="button" data-act="fmx-q:-1" aria-label="Une de moins">−</button><b>${qty}</b>
        <button type="button" data-act="fmx-q:1" aria-label="Une de plus">+</button>
      </div>
    `,
  )

/** The sheet in which the dishes of a formula are chosen. */
export const formulaPicker = (menu: Menu, formula: Formula, sheet: PickerSheet): Markup => {
  // One message serves twice: it is shown in the body and it disables the button. `#add` asks for
  // it again before it touches the ticket.
  const missing = missingStepMessage(formula, sheet.picks)
  // Multiplies in whole cents and divides last: 1290 cents times 3 is 3870, hence 38.70 euros.
  const price = (formulaCents(menu, formula, sheet.picks) * sheet.qty) / 100
  return sheetShell({
    title: formula.name,
    subtitle: [eur(formula.price), formula.when && windowLabel(formula.when)].filter(Boolean).join(" · "),
    wide: true,
    body: html`
      ${formula.desc ? html`<p>${formula.desc}</p>` : null}
      ${formula.steps?.map((step) => stepGroup(menu, step, sheet.picks[step.id]))}
      ${quantity(formula, sheet)}
      ${missing ? html`<p class="note" role="status">${missing}</p>` : null}
    `,
    footer: html`
      <button type="button" class="button" data-act="sheet:close">Annuler</button>
      <button type="button" class="button primary" data-act="fmx-add:" ${missing ? html`disabled` : null}>Ajouter · ${eur(price)}</button>
    `,
  })
}
