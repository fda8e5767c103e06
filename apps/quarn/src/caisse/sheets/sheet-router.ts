import { html, type Markup, NOTHING, trusted } from "../markup/html.ts"
import { shellText } from "../markup/sheet-shell.ts"
import type { OpenSheet } from "../records/sheets.ts"
import type { Till, TillModule } from "../till.ts"
import { recordStaffSkip } from "./staff-skip.ts"

/** A sheet of an add-on: the first one that draws it. */
const addOnSheet = ({ addOns }: Till, sheet: OpenSheet): Markup => {
  for (const { sheets } of addOns.hooks) {
    const draw = (sheets as Readonly<Record<string, unknown>> | undefined)?.[sheet.kind]
    if (typeof draw !== "function") continue
    try {
      const text: unknown = draw(sheet, shellText)
      if (typeof text === "string") return trusted(text)
    } catch {
      // Another add-on may still draw it.
    }
  }
  return NOTHING
}

/** The open sheet on its scrim. A sheet whose subject is gone closes itself and draws nothing. */
export const drawSheet = (till: Till, sheets: NonNullable<TillModule["sheets"]>): Markup => {
  const { sheet } = till.state
  if (sheet === null) return NOTHING
  const draw = sheets[sheet.kind] as ((till: Till, sheet: OpenSheet) => Markup) | undefined
  const drawn = draw === undefined ? addOnSheet(till, sheet) : draw(till, sheet)
  return drawn.text === ""
    ? NOTHING
    : html`<div class="scrim" data-act="scrim"><div class="sheet-place" data-key="${sheet.kind}">${drawn}</div></div>`
}

export const closeSheet = (till: Till): void => {
  if (till.state.sheet?.kind === "staffpin") recordStaffSkip(till.environment)
  till.open(null)
  // What other tills did while it was open.
  void till.register.poll()
}

export const sheetRouter: TillModule = {
  verbs: {
    scrim: closeSheet,
    sheet: (till, argument) => {
      if (argument === "close") closeSheet(till)
    },
  },
}
