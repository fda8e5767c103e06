/*
 * Lets the cashier choose an item's options before it becomes a ticket line. The open sheet keeps
 * the chosen option ids per group in sel, together with the note. toggleOption changes that record
 * and redraws, modifierSheet prices it, and addWithOptions turns it into a line. chosenOptions
 * serves both the price and the line, so the two agree on what was chosen.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { Item, ModifierGroup, ModifierOption } from "../records/catalogue.ts"
import type { SheetOf } from "../records/sheets.ts"
import { eur, r2 } from "../rules/money.ts"
import { addItemLine } from "../ticket/lines.ts"
import { openSheetOf, type Till } from "../till.ts"
import { cancelOr, choices, group, textInput } from "./fields.ts"

const headingOf = ({ name, required, multi }: ModifierGroup): Markup =>
  html`${name}${required ? html` <em>requis</em>` : multi ? html` <em>plusieurs</em>` : null}`

/** In the item's order, and within a group in the order of choosing. */
const chosenOptions = (item: Item, { sel }: SheetOf<"modifier">): ReadonlyArray<ModifierOption> =>
  (item.mods ?? []).flatMap(({ id, options }) =>
    (sel[id] ?? []).flatMap((chosen) => options.find((option) => option.id === chosen) ?? []),
  )

export const modifierSheet = (till: Till, sheet: SheetOf<"modifier">): Markup => {
  const item = till.settings.itemOf.get(sheet.itemId)
  if (item === undefined) return NOTHING
  // Adds up from the item's own price, and an option without a price counts as 0: 9 with options
  // at 1.5 and none gives 10.5 on the button.
  const price = chosenOptions(item, sheet).reduce((sum, option) => sum + (option.price ?? 0), item.price)
  const groups = (item.mods ?? []).map((mods) =>
    group(
      headingOf(mods),
      choices(
        mods.options.map(({ id, name, price }) => ({
          act: `modopt:${mods.id}:${id}`,
          on: sheet.sel[mods.id]?.includes(id) === true,
          label: name,
          detail: price ? `+${eur(price)}` : null,
        })),
      ),
    ),
  )
  return sheetShell({
    title: item.name,
    subtitle: eur(item.price),
    body: html`
      ${groups}${group("Note cuisine", textInput("mod-note", { value: sheet.note, placeholder: "ex. sans oignon" }))}
    `,
    footer: cancelOr("modadd", `Ajouter · ${eur(r2(price))}`),
  })
}

/**
 * The argument is "group:option", as the buttons write it. An option already chosen is taken out;
 * otherwise it joins a multi group or replaces the choice of a single one. With "a" chosen,
 * pressing "b" gives a, b in the first case and b alone in the second.
 */
export const toggleOption = (till: Till, argument: string): void => {
  const sheet = openSheetOf(till, "modifier")
  const [groupId = "", optionId = ""] = argument.split(":")
  const mods = till.settings.itemOf.get(sheet?.itemId ?? "")?.mods?.find(({ id }) => id === groupId)
  if (sheet === null || mods === undefined) return
  const chosen = sheet.sel[groupId] ?? []
  const others = chosen.filter((id) => id !== optionId)
  if (others.length < chosen.length) sheet.sel[groupId] = others
  else sheet.sel[groupId] = mods.multi ? [...chosen, optionId] : [optionId]
  // Read before the redraw, which fills the note field from the sheet; without this line the text
  // typed so far would be lost.
  sheet.note = till.field("mod-note") ?? sheet.note
  till.render()
}

export const addWithOptions = (till: Till): void => {
  const sheet = openSheetOf(till, "modifier")
  const item = till.settings.itemOf.get(sheet?.itemId ?? "")
  if (sheet === null || item === undefined) return
  // The field is read while the sheet is still open, since its latest text may not have reached
  // the sheet's state.
  const note = till.field("mod-note") ?? sheet.note
  till.state.sheet = null
  addItemLine(till, item, { modifiers: chosenOptions(item, sheet), note })
}
