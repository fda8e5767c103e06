import type { Client } from "../records/client.ts"
import type { Payment } from "../records/sale.ts"
import type { Payload, RegisterReply } from "../register/register-client.ts"
import { centsOf } from "../rules/money.ts"
import type { Till } from "../till.ts"

const RETRY_MS = 1500
const ATTEMPTS = 3
const FAILED = "Chèque différé non enregistré dans la liste"

const chequesOf = (payments: ReadonlyArray<Payment>): ReadonlyArray<Payload> =>
  payments.flatMap(({ ref, chq, amount }) => (ref && chq ? [{ id: ref, amountC: centsOf(amount), ...chq }] : []))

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

/** Puts the cheques of a sale on the list of those to cash later. The sale stands whatever comes of it. */
export const recordDeferredCheques = (
  till: Till,
  { sale }: RegisterReply,
  payments: ReadonlyArray<Payment> = [],
  client: Client | null = null,
): void => {
  const cheques = chequesOf(payments)
  if (cheques.length === 0 || !sale?.id) return
  const whose = client ? { clientId: client.id, clientName: client.name } : {}
  void record(till, { op: "record", saleId: sale.id, cheques, ...whose }, cheques.length, ATTEMPTS)
}
