import { expect, test } from "vitest"
import type { Discount } from "../records/ticket.ts"
import { eur, r2, ticketDiscount, ticketTotal } from "./money.ts"
import { typedAmount } from "./typed-amount.ts"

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

test("amounts are read as people and the till write them, and written in French", () => {
  expect(["12,5", "12.5", " 3 ", "", eur(1200.5)].map(typedAmount)).toEqual([12.5, 12.5, 3, 0, 1200.5])
  expect(["abc", "-", "-5", "1,200.50", "12 x"].map(typedAmount)).toEqual(Array(5).fill(Number.NaN))
  expect(eur(1234.5).replace(/\s/g, " ")).toBe("1 234,50 €")
  expect(eur("x")).toBe("0,00 €")
  expect(r2(1.005)).toBe(1.01)
})
