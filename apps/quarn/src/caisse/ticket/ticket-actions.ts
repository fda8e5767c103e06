import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Shape } from "../markup/shapes.ts"
import type { Ticket } from "../records/ticket.ts"
import { eur, ticketTotal } from "../rules/money.ts"
import type { Till } from "../till.ts"
import { waitsForKitchen } from "./kitchen.ts"

interface Action {
  readonly shown: boolean
  readonly label: string
  readonly verb: string
  readonly shape: Shape
  readonly enabled?: boolean
  readonly look?: "danger" | "highlighted" | ""
  readonly title?: string
}

const actionButton = ({ label, verb, shape, enabled = true, look = "", title }: Action): Markup => html`
  <button type="button" class="tk-action ${look}" data-act="${verb}" title="${title ?? label}"
    ${enabled ? null : html`disabled`}>${glyph(shape)}<span>${label}</span></button>
`

const kitchenAction = (till: Till, { lines }: Ticket): Action => {
  const waiting = lines.some(waitsForKitchen)
  return {
    shown: till.settings.features.kitchen === true,
    label: waiting ? "Tout envoyer" : "Tout envoyé",
    verb: "send",
    shape: "send",
    enabled: waiting,
    ...(waiting ? { look: "highlighted" } : {}),
  }
}

const giveUpLabel = ({ type }: Ticket): string => (type === "counter" ? "Annuler" : "Libérer")

const actionsOf = (till: Till, ticket: Ticket): ReadonlyArray<Action> => {
  const { features, retail, boutique } = till.settings
  const [counter, filled] = [ticket.type === "counter", ticket.lines.length > 0]
  return [
    kitchenAction(till, ticket),
    { shown: till.can("discount"), label: "Remise", verb: "discount", shape: "percent", enabled: filled },
    { shown: !counter && till.can("transfer"), label: "Transférer", verb: "transfer", shape: "transfer" },
    { shown: counter, label: "Renommer", verb: "rename", shape: "pen" },
    { shown: features.memberships === true, label: "Cotisation", verb: "adh-open", shape: "people" },
    {
      shown: retail && counter,
      label: "Mettre en attente",
      verb: "park",
      shape: "pause",
      enabled: filled,
      title: "Le client revient plus tard : le ticket attend, sans être encaissé",
    },
    {
      shown: retail && counter && features.giftVouchers === true,
      label: "Bon cadeau",
      verb: "pssx-sell",
      shape: "gift",
      title: "Vendre un bon cadeau et l'ajouter au ticket",
    },
    { shown: boutique, label: "Mettre de côté", verb: "bq-hold", shape: "bag", enabled: filled },
    {
      shown: till.can("void"),
      label: giveUpLabel(ticket),
      verb: "voidticket",
      shape: "trash",
      look: "danger",
    },
  ]
}

const isLimited = (till: Till, { type }: Ticket): boolean =>
  !till.can("discount") || !till.can("void") || (type === "table" && !till.can("transfer"))

const limitedChip = (): Markup => html`
  <span class="tk-locked" title="Action réservée à un rôle supérieur">${glyph("lock")}Rôle insuffisant</span>
`

export const ticketActions = (till: Till, ticket: Ticket): Markup => html`
  <div class="tk-actions">
    ${actionsOf(till, ticket)
      .filter(({ shown }) => shown)
      .map(actionButton)}
    ${isLimited(till, ticket) ? limitedChip() : null}
    <button type="button" class="button primary tk-pay" data-act="topay" ${ticket.lines.length > 0 ? null : html`disabled`}>
      Encaisser · ${eur(ticketTotal(ticket))}
    </button>
  </div>
`
