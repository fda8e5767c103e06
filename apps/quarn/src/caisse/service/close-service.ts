import type { RegisterAnswer } from "../register/register-client.ts"
import { eur } from "../rules/money.ts"
import { closeTicket } from "../ticket/current-ticket.ts"
import { sendPendingSave, sentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"

const DENIED = "Clôture : rôle insuffisant"

/** Unpaid sales of the counter; a table's guests are still there. */
const waitingTickets = ({ state }: Till): ReadonlyArray<string> =>
  Object.values(state.register.tickets)
    .filter(({ type, lines }) => type !== "table" && lines.length > 0)
    .map(({ id }) => id)

const isDone = ({ status, offline, j }: RegisterAnswer): boolean =>
  !offline && status > 0 && status < 400 && j.queued !== true

const voidTicket = async (till: Till, ticketId: string): Promise<boolean> => {
  const { state, register } = till
  const ticket = state.register.tickets[ticketId]
  if (ticket === undefined) return true
  const answer = await register.drop(sentTicket(till, ticket))
  if (answer.status === 403) {
    till.toast("Suppression des tickets en attente : rôle insuffisant", "error")
    return false
  }
  register.absorb(answer.j)
  if (!isDone(answer)) {
    till.toast("Les tickets en attente n'ont pas pu être supprimés. La caisse n'est pas clôturée : réessayez.", "error")
    till.render()
    return false
  }
  if (state.ticket?.id === ticketId) Object.assign(state, { sheet: null, view: "floor" })
  closeTicket(till, ticketId)
  return true
}

/** One after the other; the first that stays keeps the service open. */
const voidWaitingTickets = async (till: Till, ids: ReadonlyArray<string>): Promise<boolean> => {
  for (const id of ids) if (!(await voidTicket(till, id))) return false
  return true
}

const clearingQuestion = (count: number): string =>
  count === 1
    ? "1 ticket en attente n'est pas encaissé. Il sera supprimé à la clôture. Clôturer ?"
    : `${count} tickets en attente ne sont pas encaissés. Ils seront supprimés à la clôture. Clôturer ?`

const keepingQuestion = (count: number): string =>
  count === 1
    ? "1 ticket est en attente et n'est pas encaissé. Il restera en attente après la clôture. Clôturer quand même ?"
    : `${count} tickets sont en attente et ne sont pas encaissés. Ils resteront en attente après la clôture. Clôturer quand même ?`

const settleWaiting = async (till: Till): Promise<boolean> => {
  const waiting = till.settings.retail ? waitingTickets(till) : []
  if (waiting.length === 0) return true
  if (!till.settings.boot.ext?.tillopt?.clearWaiting) return till.confirm(keepingQuestion(waiting.length))
  if (!till.can("void")) {
    till.toast(
      "Les tickets en attente doivent être supprimés avant la clôture : rôle insuffisant pour les supprimer",
      "error",
    )
    return false
  }
  return till.confirm(clearingQuestion(waiting.length)) && voidWaitingTickets(till, waiting)
}

/** An add-on may know of something that is better done before. */
const heedWarning = async (till: Till): Promise<boolean> => {
  let warning: unknown
  try {
    warning = await till.addOns.first("closeWarning")
  } catch {
    // A warning that can't be given must not keep the shop open.
  }
  return !warning || till.confirm(String(warning))
}

const sendClosing = async (till: Till): Promise<void> => {
  const { state, register, settings } = till
  const { status, j, offline } = await register.send("closeShift")
  if (offline) return till.toast("Clôture indisponible hors ligne", "error")
  if (status >= 400) return till.toast(status === 403 ? DENIED : j.message || "Clôture impossible. Réessayez.", "error")
  register.absorb(j)
  const report = j.zreport ?? null
  state.closing = report && { report, document: j.nativePrint ?? null, printed: false }
  till.open(report && { kind: "zreport" })
  const closed = settings.features.floor ? "Service clôturé" : "Caisse clôturée"
  if (report !== null) till.toast(`${closed} · CA ${eur(report.gross)}`, "success")
}

/** Ends the service: its steps run one after the other, and each may still keep it open. */
export const closeService = async (till: Till): Promise<void> => {
  const { busy } = till.state
  if (busy.service) return
  if (!till.can("closeService")) return till.toast(DENIED, "error")
  if (!till.register.online()) return till.toast("Clôture indisponible hors ligne", "error")
  busy.service = true
  try {
    await sendPendingSave(till)
    if ((await settleWaiting(till)) && (await heedWarning(till))) await sendClosing(till)
  } finally {
    busy.service = false
  }
}
