import { html, type Markup } from "../markup/html.ts"
import { followWaiting } from "../ticket/waiting-changes.ts"
import type { Till, TillModule } from "../till.ts"

interface Pill {
  readonly label?: unknown
  readonly tap?: unknown
}

const ownLabel = ({ register }: Till): string => {
  const waiting = register.waiting().length
  if (register.connection() === "off") return waiting > 0 ? `Hors ligne, ${waiting} en attente` : "Hors ligne"
  return register.connection() === "sync" ? "Synchronisation…" : "En ligne"
}

/** What an add-on says about the connection: its own words, and what a tap does. */
const pillOf = ({ addOns, register }: Till): Pill => {
  const answer = addOns.first("pill", register.connection(), register.waiting().length)
  return typeof answer === "object" && answer !== null ? answer : {}
}

const content = (till: Till): Markup => {
  const { label } = pillOf(till)
  const text = label ? String(label) : ownLabel(till)
  return html`
    <button type="button" class="pos-conn c-${till.register.connection()}" id="pos-conn" data-act="conn"
      title="État de la connexion réseau" aria-label="${text}">
      <span class="cd"></span><span class="ct">${text}</span>
    </button>
  `
}

export const connectionPill = (till: Till): Markup =>
  html`<span id="pos-connection" role="status">${content(till)}</span>`

/** Draws the pill alone. */
export const refreshPill = (till: Till): void => {
  till.redraw("pos-connection", content(till))
}

const tapPill = (till: Till): void => {
  const { tap } = pillOf(till)
  const { register } = till
  if (typeof tap === "function") {
    try {
      tap()
    } catch {
      // The add-on's own trouble.
    }
  } else if (!register.flushing()) void (register.online() ? register.flush() : register.poll())
}

/** After a start nothing else is to wait for what the last page could not send. */
const FIRST_FLUSH_MS = 800

export const connection: TillModule = {
  verbs: { conn: tapPill },
  start: (till) => {
    const { register, environment } = till
    environment.window.addEventListener("online", () => register.setOnline(true))
    environment.window.addEventListener("offline", () => register.setOnline(false))
    followWaiting(till)
    if (register.waiting().length > 0) register.scheduleFlush(FIRST_FLUSH_MS)
  },
}
