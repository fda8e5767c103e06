import type { Payment, Sale } from "../records/sale.ts"
import type { Payload } from "../register/register-client.ts"
import { centsOf } from "../rules/money.ts"
import { keptEntries } from "../ticket/kept-entries.ts"
import type { Till } from "../till.ts"

const RETRY_MS = 1500
const ATTEMPTS = 3
const FAILED = "Chèque différé non enregistré dans la liste"

/** A cheque as it was handed to the register with its ticket. */
interface SentCheque {
  readonly at: string
  readonly ticketId: string
  readonly cheque: { readonly id: string; readonly amountC: number } & NonNullable<Payment["chq"]>
  readonly whose: Payload
  /** When the service began that it was handed over in. */
  readonly service?: string | undefined
}

/** Only the till knows a cheque's details, and the answer to its settlement may get lost. */
const sent = keptEntries<SentCheque>("chq")

const chequesEntered = (till: Till): ReadonlyArray<Omit<SentCheque, "at">> => {
  const { ticket, pay, client, register, listedCheques } = till.state
  if (ticket === null || pay === null) return []
  const service = register.shift?.openedAt
  const whose = client ? { clientId: client.id, clientName: client.name } : {}
  return pay.payments.flatMap(({ ref, chq, amount }) =>
    ref && chq && !listedCheques.has(ref)
      ? [{ ticketId: ticket.id, cheque: { id: ref, amountC: centsOf(amount), ...chq }, whose, service }]
      : [],
  )
}

/** To be called before the ticket is settled. */
export const keepDeferredCheques = (till: Till): void => {
  for (const entry of chequesEntered(till)) sent.keep(till, entry.cheque.id, entry)
}

const record = async (till: Till, body: Payload, count: number, attemptsLeft: number): Promise<void> => {
  const again = () => till.environment.setTimeout(() => void record(till, body, count, attemptsLeft - 1), RETRY_MS)
  try {
    const { j } = await till.register.ask(`/api/cheques-differes${till.settings.shopQuery}`, body)
    const known = Object.keys(j).length > 0
    if (j.ok) {
      till.toast(count > 1 ? `${count} chèques différés enregistrés` : "Chèque différé enregistré", "success")
    } else if ((!known || j.error === "busy" || j.error === "unavailable") && attemptsLeft > 1) again()
    else till.toast(`${FAILED} : ${j.message || "réessayez depuis Chèques différés"}`, "error")
  } catch {
    if (attemptsLeft > 1) again()
    else till.toast(`${FAILED} (réseau)`, "error")
  }
}

const isPaidWith = (payments: ReadonlyArray<Payment>, { cheque }: Pick<SentCheque, "cheque">): boolean =>
  payments.some(
    ({ method, amount, ref }) =>
      method === "cheque" && centsOf(amount) === cheque.amountC && (ref ?? cheque.id) === cheque.id,
  )

/** Puts the cheques of a sale on the list of those to cash later. The sale stands whatever comes of it. */
export const recordDeferredCheques = (till: Till, { id, ticketId, payments }: Sale): void => {
  if (!id) return
  const { ticket, pay } = till.state
  const entered = ticket?.id === ticketId ? pay?.payments : undefined
  const known = [...Object.values(sent.all(till)), ...chequesEntered(till)].filter((one) => one.ticketId === ticketId)
  for (const { cheque } of known) sent.take(till, cheque.id)
  // An earlier try may have made the sale, with other payments than those entered now.
  const taken = known.filter((one) => isPaidWith(payments ?? entered ?? [], one))
  const cheques = [...new Map(taken.map(({ cheque }) => [cheque.id, cheque])).values()]
  if (cheques.length === 0) return
  for (const cheque of cheques) till.state.listedCheques.add(cheque.id)
  void record(till, { op: "record", saleId: id, cheques, ...taken.at(-1)?.whose }, cheques.length, ATTEMPTS)
}

/** The end of a service takes its sales off the register's list, and nobody will hear any more which one a cheque paid. */
const tellUnlisted = (till: Till): void => {
  const { tickets, shift } = till.state.register
  const lost = Object.values(sent.all(till)).filter(
    ({ ticketId, service }) => tickets[ticketId] === undefined && service !== shift?.openedAt,
  )
  for (const { cheque } of lost) sent.take(till, cheque.id)
  if (lost.length > 0) till.toast(`${FAILED} : réessayez depuis Chèques différés`, "error")
}

/** The same for sales that the till learns of otherwise than by the answer to their settlement. */
export const recordLateCheques = (till: Till): void => {
  const waiting = new Set(Object.values(sent.all(till)).map(({ ticketId }) => ticketId))
  for (const sale of till.state.register.sales) if (waiting.has(sale.ticketId)) recordDeferredCheques(till, sale)
  tellUnlisted(till)
}
