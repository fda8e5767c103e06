/*
 * Draws the buttons for the ways to pay. They come from the settings, then the deferred cheque,
 * then the add-ons, and all are brought to one shape so that the grid can draw them alike. A
 * button does nothing itself: its act goes out as data-act.
 */
import { html, type Markup } from "../markup/html.ts"
import { icon } from "../markup/icons.ts"
import { SHAPES } from "../markup/shapes.ts"
import type { Till } from "../till.ts"
import { methodLabel } from "./labels.ts"

interface MethodButton {
  readonly act: string
  readonly label: string
  readonly hint: string
  readonly icon: string
}

const HINTS: Readonly<Record<string, string>> = {
  cash: "rendu auto",
  voucher: "appoint",
  alma: "déjà payé chez Alma",
}

/**
 * A method without an icon borrows the card's, and the built-in card shape stands in when that is
 * missing too.
 */
export const methodIcon = ({ settings }: Till, method: string): string =>
  settings.methods[method]?.ic || settings.methods.card?.ic || SHAPES.card

/**
 * A method is offered unless its offer is exactly false. Retail keeps cheques even then, and
 * vouchers also need their feature turned on.
 */
const own = (till: Till): ReadonlyArray<MethodButton> => {
  const { methods, retail, features } = till.settings
  return Object.entries(methods)
    .filter(([method, { offer }]) => offer !== false || (retail && method === "cheque"))
    .filter(([method]) => method !== "voucher" || features.vouchers === true)
    .map(([method]) => ({
      act: `pm:${method}`,
      label: methodLabel(till, method),
      hint: HINTS[method] ?? "montant dû",
      icon: methodIcon(till, method),
    }))
}

const deferredCheque = (till: Till): ReadonlyArray<MethodButton> =>
  till.settings.retail && till.settings.methods.cheque
    ? [{ act: "chqd-open", label: "Chèque différé", hint: "date d'encaissement", icon: methodIcon(till, "cheque") }]
    : []

type AddedMethod = { readonly [Name in "id" | "lbl" | "sm" | "ic" | "act"]?: string }

const ofAddOns = (till: Till): ReadonlyArray<MethodButton> =>
  (till.addOns.list("payMethods") as ReadonlyArray<AddedMethod | null>).flatMap((added) => {
    // Add-ons may hand in null or an entry without an id; the empty list drops it from the grid.
    if (!added?.id) return []
    const label = added.lbl || methodLabel(till, added.id)
    // Tests the final label, so an add-on that names its account method otherwise keeps its own
    // wording.
    const onAccount = till.settings.boutique && added.id === "deferred" && label === "Sur compte"
    return [
      {
        act: added.act || `pm:${added.id}`,
        label: onAccount ? "Crédit / Acompte" : label,
        hint: onAccount ? "sur compte client" : added.sm || "montant dû",
        icon: added.ic || methodIcon(till, added.id),
      },
    ]
  })

export const methodGrid = (till: Till): Markup => html`
  <div class="methods">
    ${[...own(till), ...deferredCheque(till), ...ofAddOns(till)].map(
      (method) => html`
        <button type="button" class="method" data-act="${method.act}">
          ${icon(method.icon)}<b>${method.label}</b><small>${method.hint}</small>
        </button>
      `,
    )}
  </div>
`
