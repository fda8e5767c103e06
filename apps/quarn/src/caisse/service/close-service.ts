import type { Shift } from "../records/register-state.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { eur } from "../rules/money.ts"
import { closeTicket } from "../ticket/current-ticket.ts"
import { sendPendingSave, sentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"

const DENIED = "Clôture : rôle insuffisant"
const UNAVAILABLE = "Clôture indisponible hors ligne"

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

const tellClosed = ({ toast, settings }: Till, more: string): void =>
  toast(`${settings.features.floor ? "Service clôturé" : "Caisse clôturée"}${more}`, "success")

/** An earlier try may have ended the service without an answer, or another till. */
const hasEnded = async ({ state, register }: Till, service: Shift | null): Promise<boolean> => {
  await register.poll()
  const { shift } = state.register
  return !shift?.open || shift.openedAt !== service?.openedAt
}

/** What closed it has the report. Closing once more would give one of nothing. */
const leaveEnded = (till: Till): void => {
  till.state.closing = null
  till.open(null)
  tellClosed(till, " : retrouvez la clôture dans le journal")
}

const takeFailure = async (till: Till, shift: Shift | null, { j, offline }: RegisterAnswer): Promise<void> => {
  if (await hasEnded(till, shift)) return leaveEnded(till)
  // Whether it ended will be seen when the register is back.
  if (offline && !till.register.online()) return till.open(null)
  till.toast(j.message || "Clôture impossible. Réessayez.", "error")
}

const sendClosing = async (till: Till, shift: Shift | null): Promise<void> => {
  const { state, register } = till
  if (await hasEnded(till, shift)) return leaveEnded(till)
  if (!register.online()) return till.toast(UNAVAILABLE, "error")
  const { serviceRevenue } = state.register.summary
  const answer = await register.send("closeShift")
  const { status, j, offline } = answer
  if (status === 403) return till.toast(DENIED, "error")
  if (offline || status >= 400) return takeFailure(till, shift, answer)
  register.absorb(j)
  const report = j.zreport ?? null
  // Chromium sends a request again by itself when its connection ends before the answer.
  if (serviceRevenue && report?.gross === 0) return leaveEnded(till)
  state.closing = report && { report, document: j.nativePrint ?? null, printed: false }
  till.open(report && { kind: "zreport" })
  if (report !== null) tellClosed(till, ` · CA ${eur(report.gross)}`)
}

/** Ends the service: its steps run one after the other, and each may still keep it open. */
export const closeService = async (till: Till): Promise<void> => {
  const { busy, register } = till.state
  const { shift } = register
  if (busy.service) return
  if (!till.can("closeService")) return till.toast(DENIED, "error")
  if (!till.register.online()) return till.toast(UNAVAILABLE, "error")
  busy.service = true
  try {
    await sendPendingSave(till)
    if ((await settleWaiting(till)) && (await heedWarning(till))) await sendClosing(till, shift)
  } finally {
    busy.service = false
  }
}
