/*
 * Pins down how discounts round and stay within the ticket, how typed amounts are read, and how
 * euros are printed.
 */
import { expect, test } from "vitest"
import type { Discount } from "../records/ticket.ts"
import { eur, r2, ticketDiscount, ticketTotal } from "./money.ts"
import { typedAmount } from "./typed-amount.ts"

/**
 * The cast lets a line carry just `unit` and `qty`, which is all that the pricing code reads.
 */
const ticket = (unit: number, discount: Discount | null) => ({ lines: [{ unit, qty: 1 }] as never, discount })

test.each<[string, number, Discount | null, number]>([
  ["none", 30, null, 0],
  ["half a cent rounds up", 0.35, { type: "pct", value: 10 }, 0.04],
  ["no binary dust", 1.15, { type: "pct", value: 50 }, 0.58],
  ["never more than the ticket", 30, { type: "amt", value: 50 }, 30],
  ["never less than nothing", 30, { type: "pct", value: -5 }, 0],
])("discount: %s", (_, subtotal, discount, off) => {
  expect(ticketDiscount(ticket(subtotal, discount))).toBe(off)
  expect(ticketTotal(ticket(subtotal, discount))).toBe(r2(subtotal - off))
})

test("amounts are read as people write them, or not at all, and written in French", () => {
  expect(["12,5", "12.5", " 3 ", "1 200,50", "12 345 678"].map(typedAmount)).toEqual([12.5, 12.5, 3, 1200.5, 12345678])
  expect(["", "abc", "10%", "12 50", "1,200.50", "12 x"].map(typedAmount)).toEqual(Array(6).fill(0))
  expect(["20 €", "20,50€", "1 200 EUR", "2000000000015"].map(typedAmount)).toEqual([20, 20.5, 1200, 0])
  // French formatting groups digits with a non-breaking space, so all whitespace is made plain
  // before comparing.
  expect(eur(1234.5).replace(/\s/g, " ")).toBe("1 234,50 €")
  expect(eur("x")).toBe("0,00 €")
  // In binary, 1.005 * 100 falls just short of 100.5, so it rounds down to 1.
  expect([1.005, 1.006, "x"].map(r2)).toEqual([1, 1.01, 0])
})
