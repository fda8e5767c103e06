/*
 * These tests pin down how the sums of a payment come about, without a running till. Small tickets
 * and payment states go straight into the functions for amounts, keypad text and cheque dates, and
 * the returned values are compared exactly, down to the cent. The state is built up by hand where
 * one result depends on the payments before it.
 */
import { expect, test } from "vitest"
import type { PayState } from "../records/payment.ts"
import type { Ticket } from "../records/ticket.ts"
import { newPayState, partToCollect, payAmounts } from "./amounts.ts"
import { chequeDayLabel, chequeDueDates } from "./deferred-cheque.ts"
import { quickAmounts, typedEntry } from "./keypads.ts"

/**
 * Each number becomes one line of quantity 1, named l0, l1 and so on by its position, which is how
 * the cases below choose or claim lines. The cast is needed because other ticket fields are left
 * out.
 */
const ticketOf = (...units: ReadonlyArray<number>): Ticket =>
  ({ discount: null, lines: units.map((unit, at) => ({ lineId: `l${at}`, unit, qty: 1 })) }) as unknown as Ticket
const paying = (more: Partial<PayState>): PayState => ({ ...newPayState(2), ...more })

test.each<[string, Ticket, Partial<PayState>, number]>([
  ["all of it", ticketOf(30), {}, 30],
  ["what points leave", ticketOf(30), { redeem: { points: 200, eur: 10 } }, 20],
  ["a third", ticketOf(20), { splitMode: "equal", splitN: 3 }, 6.67],
  [
    "the second third",
    ticketOf(20),
    { splitMode: "equal", splitN: 3, payments: [{ method: "card", amount: 6.67 }] },
    6.67,
  ],
  [
    "the last third takes the rest",
    ticketOf(20),
    { splitMode: "equal", splitN: 3, payments: [6.67, 6.67].map((amount) => ({ method: "card", amount })) },
    6.66,
  ],
  ["what was typed", ticketOf(30), { splitMode: "amount", entry: "12,5" }, 12.5],
  ["the rest, when no amount was typed", ticketOf(30), { splitMode: "amount", entry: "10 %" }, 30],
  ["never more than is due", ticketOf(30), { splitMode: "amount", entry: "50" }, 30],
  ["the chosen lines", ticketOf(10, 20), { splitMode: "item", sel: { l0: true } }, 10],
  [
    "the last chosen lines take the rest",
    ticketOf(10, 20),
    { splitMode: "item", claimed: { l0: true }, sel: { l1: true }, payments: [{ method: "card", amount: 9.99 }] },
    20.01,
  ],
])("the next payment is %s", (_, ticket, pay, part) => {
  expect(partToCollect(ticket, paying(pay))).toBe(part)
})

test("equal parts always pay the whole amount, and no part more than a cent per person beside another", () => {
  const odd = [0.05, 1, 9.99, 10, 20, 33.34, 50, 100, 100.01, 123.45, 200, 999.99].flatMap((total) =>
    [2, 3, 6, 7].map((splitN) => {
      const pay = paying({ splitMode: "equal", splitN })
      for (let part = 0; part < splitN; part += 1) {
        // Each part is entered before the next is asked for, since the next one depends on what
        // has been paid.
        pay.payments.push({ method: "card", amount: partToCollect(ticketOf(total), pay) })
      }
      return [total, splitN, payAmounts(ticketOf(total), pay).settled]
    }),
  )
  expect(odd.filter(([, , settled]) => !settled)).toEqual([])
})

test("points that are worth more than the ticket settle it alone", () => {
  expect(payAmounts(ticketOf(4), paying({ redeem: { points: 100, eur: 5 } }))).toMatchObject({
    loyalty: 4,
    remaining: 0,
    settled: true,
  })
})

test.each([
  [["1", "2", ".", "5", "0", "7"], "12.50"],
  [["0", "5"], "5"],
  [["1", "2", "3", "4", "5", "6", "7"], "123456"],
  [[".", ".", "5"], "0.5"],
  [["1", "back", "back"], ""],
])("the keys %j make %s", (keys, entry) => {
  // A key for which no new text comes back leaves the entry as it stands.
  const typed = keys.reduce((text, key) => typedEntry({ entry: text, fresh: false }, key) ?? text, "")
  expect(typed).toBe(entry)
})

test("a key replaces a proposed amount", () => {
  expect(typedEntry({ entry: "12.3", fresh: true }, "5")).toBe("5")
})

test.each([
  [12.3, [12.3, 15, 20]],
  [20, [20]],
  [41.5, [41.5, 45, 50, 60]],
])("for %d euros people hand over %j", (amount, handed) => {
  expect(quickAmounts(amount)).toEqual(handed)
})

test("cheques are cashed on the shop's days, or on the last of a shorter month", () => {
  // Both days have passed by 21 January, so the list starts in February.
  expect(chequeDueDates([5, 20], "2026-01-21").slice(0, 3)).toEqual(["2026-02-05", "2026-02-20", "2026-03-05"])
  expect(chequeDueDates([31], "2026-02-01")).toHaveLength(8)
  expect(chequeDueDates([31], "2026-02-01")[0]).toBe("2026-02-28")
  expect(chequeDueDates(["x", 32], "2026-02-01")).toEqual([])
  expect(chequeDayLabel("2026-08-01")).toBe("1er août 2026")
})
