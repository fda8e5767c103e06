/*
 * Exercises the receipt from settling to the next sale, on a till that is driven by taps against a
 * fixture register whose answers can be replaced. The restaurant tests start from `afterSale`,
 * which sells one burger by card and leaves the receipt open; the shop test sets up its own sale.
 * The others feed the block, logo and VAT helpers directly. Expected texts hold no markup, so
 * neighbouring rows run together.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { PrintDocument } from "../records/sale.ts"
import type { Line } from "../records/ticket.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"
import { enrichReceiptBlocks } from "./document-blocks.ts"
import { logoBitmapToSvg } from "./logo.ts"
import { vatRows } from "./rows.ts"

// The clock is fixed so that code which reads the time gets the same moment on each run.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const afterSale = async (nativePrint?: PrintDocument) => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  // The real method is kept before the spy replaces it; calling `register.answer` inside the mock
  // would call the mock again without end. Binding preserves `this`.
  const answer = register.answer.bind(register)
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    const [status, reply] = answer(address, body)
    // Only the reply to "settle" is changed. Without an argument `nativePrint` is undefined, and
    // the till composes the receipt itself.
    return [status, body?.op === "settle" ? { ...reply, nativePrint } : reply]
  })
  await till.tap("quick")
  await till.tap("prod:burger")
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("settle")
  return { till, register }
}

test("a sale ends with its receipt, and the next one begins from there", async () => {
  const { till } = await afterSale()
  expect(till.text).toContain("Ticket n°000001 · table #1")
  // The VAT row adds up to the total: 13,18 + 1,32 = 14,50.
  expect(till.text).toContain("1× Burger14,50 €TOTAL14,50 €TVA 10% (HT 13,18 €)1,32 €Carte14,50 €")
  await till.tap("receipt-new")
  expect(till.text).not.toContain("Encaissement validé")
})

test("the first print is the receipt, every later one a duplicate that the register counts", async () => {
  const { till, register } = await afterSale()
  const print = vi.fn()
  Object.assign(till.environment.window, { print })
  await till.tap("receipt-print")
  expect(till.text).not.toContain("DUPLICATA")
  // `printed` is true by now and the sale has fiscal number 1, so this tap goes through the
  // register's "reprint".
  await till.tap("receipt-print")
  expect(till.text).toContain("DUPLICATA n°1")
  register.refusals.set("reprint", [403, {}])
  await till.tap("receipt-print")
  expect(till.notices.at(-1)).toBe("Réimpression : rôle insuffisant")
  // Three taps give two prints, because the refused duplicate returns before anything reaches the
  // printer.
  expect(print).toHaveBeenCalledTimes(2)
})

// A null answer must not pass for success: the paper may or may not have come out, so the notice
// asks the cashier to look first.
test.each<[string, unknown, string]>([
  ["prints", { ok: true }, "Impression confirmée par l’imprimante"],
  ["has no paper", { ok: false, message: "Plus de papier" }, "Plus de papier"],
  ["fails", null, "Impression non confirmée. Vérifiez le ticket avant de demander un duplicata."],
])("the printer of a tablet that %s is heard", async (_, answer, notice) => {
  const document = { version: 1, blocks: [{ text: "Merci" }] }
  const { till } = await afterSale(document)
  const print = vi.fn().mockResolvedValue(answer)
  // The printer is added after the sale, which is early enough because it is looked up when the
  // button is tapped.
  Object.assign(till.environment.window, { caisseAndroid: { print } })
  await till.tap("receipt-print")
  expect(print).toHaveBeenCalledWith(document)
  expect(till.notices.at(-1)).toBe(notice)
})

test("the receipt goes to the address that is typed, or to the customer's own", async () => {
  const { till, register } = await afterSale()
  await till.tap("receipt-mail")
  expect(till.text).toContain("(alice@example.com)")
  register.refusals.set("mailReceipt", [500, {}])
  // The spaces around the address are deliberate: the request below must carry it trimmed.
  await till.type("receipt-mail-to", " bob@example.com ")
  await till.tap("receipt-mail-send")
  expect(register.received.at(-1)).toMatchObject({ op: "mailReceipt", fiscalNo: 1, email: "bob@example.com" })
  expect(till.notices.at(-1)).toBe("Envoi impossible")
  // The second send types nothing again, so it also shows that a failure keeps the form open.
  // Success closes it.
  register.refusals.clear()
  await till.tap("receipt-mail-send")
  expect(till.notices.at(-1)).toBe("Ticket envoyé par e-mail")
  expect(till.text).not.toContain("Envoyer le ticket par e-mail")
})

test("a document of the register gains what reduced items cost before, once", () => {
  // The reduction is 49 − 40 = 9 euros apiece, the 900 cents of the offer. The row for the initial
  // price covers both pieces: 2 × 49 = 98.
  const item = { qty: 2, name: "Chemise", unit: 40, base: 49, ofr: { id: "o", name: "Été", cents: 900 } } as Line
  // Here the base equals the unit price and no offer applies, so the second of two identical
  // blocks must gain no rows.
  const items = [item, { ...item, base: 40, ofr: undefined } as never]
  const blocks = [
    { text: "2 × Chemise", right: "80,00" },
    { text: "2 × Chemise", right: "80,00" },
  ]
  const texts = enrichReceiptBlocks(blocks, items).map(({ text, right = "" }) => `${text}|${right}`)
  expect(texts).toEqual(["2 × Chemise|80,00", "  Prix initial|98,00 €", "  Offre Été|", "2 × Chemise|80,00"])
  // Blocks that already name the initial price and the offer come back unchanged, so nothing is
  // told twice.
  const told = [...blocks, { text: "Prix initial 98" }, { text: " Offre Été" }]
  expect(enrichReceiptBlocks(told, [item])).toEqual(told)
})

test.each<[string, object, string | null]>([
  ["two runs", { w: 16, h: 1, d: btoa("\xf0\x0f") }, "M0 0h4v1h-4zM12 0h4v1h-4z"],
  ["a width that no printer has", { w: 12, h: 1, d: btoa("\xf0\x0f") }, null],
  ["a byte too many", { w: 8, h: 1, d: btoa("\xf0\x0f") }, null],
  ["no Base64", { w: 16, h: 1, d: "<b>" }, null],
  ["nothing black", { w: 8, h: 1, d: btoa("\0") }, null],
])("a logo with %s", (_, logo, path) => {
  const { text } = logoBitmapToSvg(logo as PrintDocument["logo"])
  expect(/ d="([^"]*)"/.exec(text)?.[1] ?? null).toBe(path)
})

test("VAT rates read as people write them", () => {
  expect(vatRows([0.055, 0.2, 0.021].map((rate) => ({ rate, ht: 1, tva: 0 }))).join("")).toMatch(/5,5%.* 20%.*2,1%/)
})

test("a shop's receipt tells what a reduced article cost before, and leads to an invoice, an exchange or the next customer", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique), register })
  await till.tap("prod:shirt", "topay", "pm:card")
  const items = [{ qty: 1, name: "Chemise", unit: 49, base: 59 }]
  const sale = { id: "sale_1", ticketId: till.pos.cur()?.id, fiscalNo: 42, total: 49, items }
  const nativePrint = { version: 1, blocks: [{ text: "1 × Chemise", right: "49,00 €" }] }
  const loyalty = { clientName: "Alice Durand", voucherReady: { cents: 500, months: 6 } }
  // Despite its name, `refusals` also serves to replace a whole reply with a successful one, here
  // with status 200.
  register.refusals.set("settle", [200, { sale, nativePrint, loyalty }])
  await till.tap("settle")
  expect(till.text).toContain("1 × Chemise49,00 € Prix initial59,00 €")
  expect(till.text).toContain("Bon fidélité de 5,00 € débloqué")
  const buttons = till.environment.document.getElementById("pos-root")?.querySelectorAll(".button") ?? []
  // Plain buttons have no `href`; their empty array vanishes in `flatMap`, which leaves the links
  // in order.
  expect([...buttons].flatMap((button) => button.getAttribute("href") ?? [])).toEqual([
    "/app/pos/factures?sale=42",
    "/app/pos/echange?no=42&shop=shop_1",
    "/app/pos/echange?no=42&shop=shop_1&cadeau=1",
  ])
  await till.tap("receipt-new")
  // A shop has no floor plan, so a new counter ticket with no lines is already open.
  expect(till.pos.cur()?.lines).toEqual([])
})
