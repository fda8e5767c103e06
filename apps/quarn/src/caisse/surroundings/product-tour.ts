/*
 * Walks a visitor through the till's screens at the request of the page around it, then puts back
 * what was there. A message that passes the checks leads to #show, which changes the till's state,
 * renders and looks for an element to ring; whether it found one goes back to the sender. The
 * screen saved at the first step lasts over the later ones, until a stop restores it or the
 * visitor's own input drops it.
 */
import type { Ticket } from "../records/ticket.ts"
import type { TillState } from "../state.ts"
import { copyTicket, whoServes } from "../ticket/current-ticket.ts"
import type { Till } from "../till.ts"
import { removeRing, showRing } from "./focus-ring.ts"

type Saved = Pick<TillState, "ticket" | "client" | "pay" | "view" | "sheet"> & {
  readonly catalogue: Pick<TillState["catalogue"], "open" | "category" | "search">
}

interface TourMessage {
  readonly step: string
  readonly token: number
}

/** Who may show a visitor round: set by the build of the maker's own site. The reserved host never resolves. */
const MAKERS_SITE = /^https:\/\/(www\.)?ferrune\.invalid$/

/** Where each step leads, and what it points at. */
const STEPS: Readonly<Record<string, { readonly view: TillState["view"]; readonly targets: ReadonlyArray<string> }>> = {
  "pos-floor": { view: "floor", targets: ['[data-act^="table:"]'] },
  "pos-catalogue": { view: "order", targets: [".menu-search", ".ticket"] },
  "pos-ticket": { view: "order", targets: [".tk-body", ".ticket"] },
  "pos-payment": { view: "pay", targets: [".split-row", ".paypad"] },
}

const messageOf = (data: unknown): TourMessage | null => {
  // Exactly three keys are accepted, so one extra field refuses the whole message. A token may be
  // 0, but neither negative nor fractional.
  if (typeof data !== "object" || data === null || Object.keys(data).length !== 3) return null
  const { type, step, token } = data as Readonly<Record<string, unknown>>
  const isToken = typeof token === "number" && Number.isSafeInteger(token) && token >= 0
  return type === "ferrune-product-tour" && typeof step === "string" && isToken ? { step, token } : null
}

const sampleTicket = (till: Till): Ticket | null => {
  const item = till.settings.items.find(({ price }) => price > 0)
  if (item === undefined) return null
  const vat = till.settings.categoryOf.get(item.catId)?.vat ?? till.settings.defaultVat
  const line = { lineId: "tour-preview-line", itemId: item.id, name: item.name, qty: 1, unit: item.price, vat }
  return {
    id: "tour-preview",
    no: null,
    type: "counter",
    tableId: null,
    label: "Commande de démonstration",
    covers: 2,
    server: whoServes(till),
    openedAt: new Date().toISOString(),
    discount: null,
    lines: [{ ...line, course: "main", mods: [], note: "", seat: 0, sent: false, sentAt: null, hold: false }],
  }
}

const shownTicket = (till: Till): Ticket | null => {
  const open = Object.values(till.state.register.tickets).find(({ lines }) => lines.length > 0)
  // The tour works on a copy, which leaves the lines of the register's ticket alone.
  return open === undefined ? sampleTicket(till) : copyTicket(open)
}

/** Leads a visitor of the shared demo through the till, as the page around it asks. */
export class ProductTour {
  readonly #till: Till
  #saved: Saved | null = null

  constructor(till: Till) {
    this.#till = till
  }

  take({ data, origin, source }: Pick<MessageEvent, "data" | "origin" | "source">): void {
    const message = source === parent && MAKERS_SITE.test(origin) ? messageOf(data) : null
    if (message?.step === "stop") this.#restore()
    // "stop" is no key of STEPS, so it ends here after restoring, without an answer. Object.hasOwn
    // also keeps out inherited names such as "toString".
    if (message === null || !Object.hasOwn(STEPS, message.step)) return
    const target = this.#show(message.step)
    if (target !== null) showRing(target)
    parent.postMessage({ type: "ferrune-product-tour-step", ...message, ok: target !== null }, origin)
  }

  /** A visitor who touches the till has it to themselves from then on. */
  end(): void {
    // Without a ring to remove nothing changes: the saved screen stays for a later stop and the
    // page isn't told.
    if (!removeRing()) return
    this.#saved = null
    parent.postMessage({ type: "ferrune-product-tour-interaction" }, "*")
  }

  #show(step: string): Element | null {
    removeRing()
    const { state } = this.#till
    // Only the first step takes the picture; a later one would save the tour's own screen.
    this.#saved ??= this.#picture()
    const { view, targets } = STEPS[step] ?? { view: "floor", targets: [] }
    const ticket = view === "floor" ? null : shownTicket(this.#till)
    Object.assign(state, { sheet: null, client: null, pay: null })
    // No open ticket has lines and no item costs more than 0: the view stays, and the step is
    // answered with ok: false.
    if (view !== "floor" && ticket === null) return null
    Object.assign(state, { view, ...(ticket ? { ticket } : {}) })
    const category = this.#till.settings.categories[0]?.id ?? ""
    Object.assign(state.catalogue, { open: step === "pos-catalogue", category, search: "" })
    this.#till.render()
    const root = document.getElementById("pos-root")
    // Targets are tried in order, after the render that may create them: for pos-payment, .paypad
    // is ringed only if .split-row is missing.
    return targets.map((selector) => root?.querySelector(selector)).find((found) => found) ?? null
  }

  #picture(): Saved {
    const { ticket, client, pay, view, sheet, catalogue } = this.#till.state
    // These are copied out because #show writes into this same catalogue object. The other fields
    // are replaced whole, so keeping their references is enough.
    const { open, category, search } = catalogue
    return { ticket, client, pay, view, sheet, catalogue: { open, category, search } }
  }

  #restore(): void {
    removeRing()
    if (this.#saved === null) return
    // The catalogue is assigned separately: putting the saved part in place of the whole would
    // lose fields it lacks, such as `shown`.
    const { catalogue, ...screen } = this.#saved
    this.#saved = null
    Object.assign(this.#till.state, screen)
    Object.assign(this.#till.state.catalogue, catalogue)
    this.#till.render()
  }
}
