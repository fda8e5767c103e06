/*
 * Talks to the training register as the till does, with JSON operations posted to its address, and
 * checks status and body. The common ticket has lines of 1.30 at 5.5 % and 4.80 at 20 %, so 6.10
 * in all. The cases cover the arithmetic of a sale, the payments that are turned down and the
 * operations that are refused.
 */
import { expect, test } from "vitest"
import type { Discount, Ticket } from "../records/ticket.ts"
import { TrainingRegisterServer } from "./training-register.ts"

const ticket = (discount: Discount | null = null): Ticket =>
  ({
    id: "tk_1",
    label: "Vente",
    discount,
    lines: [
      { lineId: "a", unit: 1.3, qty: 1, vat: 0.055 },
      { lineId: "b", unit: 4.8, qty: 1, vat: 0.2 },
    ],
  }) as unknown as Ticket

/**
 * Without `tendered` the field is `undefined`, which `JSON.stringify` leaves out of the body.
 */
const cash = (amount: number, tendered?: number) => ({ method: "cash", amount, tendered })

type Answer = readonly [status: number, body: { readonly error?: string; readonly sale?: object }]

/**
 * All operations of one call go to the same register in order, so a ticket settled by the first is
 * known to the second. Another call starts afresh.
 */
const send = async (current: Ticket | null, ...operations: ReadonlyArray<object>) => {
  const answer = TrainingRegisterServer(() => current)
  const answers: Array<Answer> = []
  for (const operation of operations) {
    const { status, json } = await answer("/api/register", { method: "POST", body: JSON.stringify(operation) })
    answers.push([status, (await json()) as Answer[1]])
  }
  return answers
}

const settling = (payments: unknown, more: object = {}) => ({
  op: "settle",
  ticketId: "tk_1",
  tip: 0,
  payments,
  ...more,
})

test("a sale has its change and its VAT to the cent, and happens once", async () => {
  const [first, again] = await send(ticket(), settling([cash(6.1, 10)]), settling([cash(6.1, 10)]))
  expect(first?.[0]).toBe(200)
  // Change is 10.00 − 6.10 = 3.90. For VAT, 1.30 / 1.055 rounds to 1.23 and leaves 0.07, and 4.80
  // / 1.2 is 4.00 and leaves 0.80.
  expect(first?.[1].sale).toMatchObject({
    no: 1,
    total: 6.1,
    training: true,
    payments: [{ change: 3.9 }],
    vat: [
      { rate: 0.055, ttc: 1.3, ht: 1.23, tva: 0.07 },
      { rate: 0.2, ttc: 4.8, ht: 4, tva: 0.8 },
    ],
  })
  expect(again).toEqual([409, { error: "no_ticket" }])
})

test("a discount is shared out over the rates", async () => {
  const [answer] = await send(ticket({ type: "pct", value: 10 }), settling([cash(5.49, 5.49)]))
  // 10 % of 6.10 is 0.61. The lines become 1.17 and 4.32, which add up to the 5.49 paid.
  expect(answer?.[1].sale).toMatchObject({ discount: 0.61, total: 5.49, vat: [{ ttc: 1.17 }, { ttc: 4.32 }] })
})

// Payments must match the total exactly: 3.00 + 3.20 = 6.20 against 6.10 is answered with
// `underpaid` too. A refusal with 403 has an empty body, hence no error to compare.
test.each([
  ["a third decimal", settling([cash(6.105, 10)]), 400, "invalid_payment"],
  ["nothing handed over", settling([cash(6.1)]), 400, "invalid_payment"],
  ["a card", settling([{ method: "card", amount: 6.1, tendered: 6.1 }]), 400, "invalid_payment"],
  ["too much", settling([cash(3, 3), cash(3.2, 3.2)]), 400, "underpaid"],
  ["a customer", settling([cash(6.1, 10)], { clientId: "cl" }), 403, undefined],
  ["a service", { op: "openShift" }, 403, undefined],
  ["two payments that add up", settling([cash(3, 3), cash(3.1, 3.1)]), 200, undefined],
])("%s", async (_, operation, status, error) => {
  const [answer] = await send(ticket(), operation)
  expect([answer?.[0], answer?.[1].error]).toEqual([status, error])
})

test("a ticket that costs nothing is settled without a payment", async () => {
  // An empty list passes the check of each payment and sums to 0, which equals the total.
  const [answer] = await send(ticket({ type: "pct", value: 100 }), settling([]))
  expect(answer).toMatchObject([200, { sale: { total: 0, payments: [] } }])
})
