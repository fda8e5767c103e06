import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const openShop = (): { readonly till: TillAtWork; readonly register: StandInRegister } => {
  const register = new StandInRegister(boutique)
  return { register, till: new TillAtWork({ boot: bootOf(boutique), register }) }
}

/** A shirt on the ticket, paid by card, ready to be settled. */
const payForShirt = async (till: TillAtWork): Promise<void> => {
  await till.tap("prod:shirt")
  await till.pass(400)
  await till.tap("topay")
  await till.tap("pm:card")
}

test("a sale in cash gives change and closes its ticket", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("topay")
  await till.tap("pm:cash")
  await till.press("6", "0")
  expect(till.text).toContain("Rendu 11,00 €")
  await till.press("Enter")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 49, payments: [{ method: "cash", amount: 49, tendered: 60 }] }])
  expect(till.notices).toEqual(["Encaissement validé · 49,00 €"])
  expect(till.pos.cur()).toBeNull()
})

test.each<[string, (till: TillAtWork) => Promise<void>]>([
  [
    "the register is away",
    async (till) => {
      till.road = "away"
      await till.tap("settle")
    },
  ],
  [
    "its answer gets lost",
    async (till) => {
      till.road = "lost"
      await till.tap("settle")
    },
  ],
  [
    "it answers after the till stopped waiting",
    async (till) => {
      till.slowness = 20_000
      await till.tap("settle")
      await till.pass(15_500)
    },
  ],
  [
    "it never answers",
    async (till) => {
      till.slowness = 1_000_000
      await till.tap("settle")
      await till.pass(70_000)
    },
  ],
])("one sale, and no ticket left, when %s and the till tries again", async (_, trouble) => {
  const { till, register } = openShop()
  await payForShirt(till)
  await trouble(till)
  expect(till.notices).toHaveLength(1)
  till.road = "open"
  till.slowness = 0
  await till.pass(30_000)
  if (till.pos.sheet() === null) await till.tap("settle")
  await till.pass(10_000)
  expect(register.sales).toHaveLength(1)
  expect(register.tickets.size).toBe(0)
  expect(till.pos.cur()).toBeNull()
  expect(till.pos.sheet()?.kind).toBe("receipt")
})

test("a second press while the register works doesn't settle twice", async () => {
  const { till, register } = openShop()
  await payForShirt(till)
  till.slowness = 2000
  await till.tap("settle")
  await till.tap("settle")
  await till.pass(5000)
  expect(register.received.filter(({ op }) => op === "settle")).toHaveLength(1)
})

test("the register settles the ticket with its last change", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("prod:shirt")
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 98 }])
})

test.each([
  [[400, { error: "underpaid" }], "Montant insuffisant"],
  [[500, { error: "fiscal_unavailable" }], "Journal fiscal indisponible : encaissement NON enregistré, réessayez"],
  [[409, { error: "no_ticket", sales: [] }], "Échec"],
] as const)("a refusal %j leaves the ticket and its payments", async (refusal, notice) => {
  const { till, register } = openShop()
  await payForShirt(till)
  register.refusals.set("settle", refusal)
  await till.tap("settle")
  expect(till.notices).toEqual([notice])
  expect(till.pos.cur()?.lines).toHaveLength(1)
  expect(till.text).toContain("Encaissé")
})

const restaurantTill = (register: StandInRegister, kept = storage()) =>
  new TillAtWork({ boot: bootOf(restaurant, { state: structuredClone(register.state) as never }), register, kept })

test("payments stay with their table until it is settled, whatever becomes of the screen and the page", async () => {
  const register = new StandInRegister(restaurant)
  const till = restaurantTill(register)
  await till.tap("table:t1")
  await till.tap("covers-open")
  await till.tap("prod:pizza")
  await till.tap("modadd")
  await till.tap("client-open")
  await till.tap("client-pick:cl_1")
  await till.tap("topay")
  await till.tap("tip:-10")
  await till.tap("split:equal")
  await till.tap("pm:card")
  expect(till.text).toContain("Reste à payer6,60 €")
  await till.tap("tab:order")
  await till.tap("topay")
  expect(till.text).toContain("Reste à payer6,60 €")
  await till.tap("tab:order")
  await till.tap("back")
  await till.pass(1000)

  const reloaded = restaurantTill(register, till.close())
  await reloaded.tap("table:t2")
  await reloaded.tap("covers-open")
  await reloaded.tap("back")
  await reloaded.tap("table:t1")
  await reloaded.tap("tab:pay")
  expect(reloaded.text).toContain("Reste à payer6,60 €")
  await reloaded.tap("pm:card")
  await reloaded.tap("settle")
  expect(register.sales).toMatchObject([{ total: 12, tip: 1.2, payments: [{ amount: 6.6 }, { amount: 6.6 }] }])
  expect(reloaded.text).toContain("Client fidélitéAlice Durand")
  expect(JSON.parse(reloaded.kept.getItem("pos:park:shop_1") ?? "")).toEqual({})
})

test("a table whose payments were entered isn't freed without saying what to give back, nor when it is refused", async () => {
  const register = new StandInRegister(restaurant)
  const till = restaurantTill(register)
  await till.tap("table:t1")
  await till.tap("covers-open")
  await till.tap("prod:burger")
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("tab:order")
  register.refusals.set("voidTicket", [500, {}])
  await till.tap("voidticket")
  expect(till.questions).toEqual(["Libérer la table sans encaisser ? 14,50 € déjà encaissés sont à rendre."])
  await till.tap("topay")
  expect(till.text).toContain("Encaissé14,50 €")
})

test("who paid too much gets it back before the ticket is settled", async () => {
  const register = new StandInRegister(restaurant)
  const till = restaurantTill(register)
  await till.tap("quick")
  await till.tap("prod:burger")
  await till.tap("topay")
  await till.tap("tip:-10")
  await till.tap("pm:cash")
  await till.tap("cash-ok")
  await till.tap("tip:0")
  expect(till.text).toContain("Trop perçu1,45 €")
  expect(till.offers("settle")).toBe(false)
  await till.tap("payrm:0")
  await till.tap("pm:cash")
  await till.tap("cashq:20")
  await till.tap("cash-ok")
  await till.tap("settle")
  expect(register.sales).toMatchObject([
    { total: 14.5, tip: 0, payments: [{ amount: 14.5, tendered: 20, change: 5.5 }] },
  ])
})

test("an amount is read whole, or refused", async () => {
  const { till } = openShop()
  for (let shirt = 0; shirt < 30; shirt += 1) await till.tap("prod:shirt")
  await till.tap("topay")
  await till.type("pay-amount", "1 200 ou 1 300")
  await till.tap("pm:card")
  expect([till.pos.pay()?.payments, till.notices]).toEqual([[], ["« 1 200 ou 1 300 » n'est pas un montant"]])
  await till.type("pay-amount", "1 200,50")
  await till.tap("pm:card")
  expect(till.pos.pay()?.payments).toEqual([{ method: "card", amount: 1200.5 }])
})

test("a ticket split by item is paid to the last cent, with its discount", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("prod:tee")
  await till.tap("pickvar:m")
  const ticket = till.pos.cur()
  if (ticket !== null) ticket.discount = { type: "pct", value: 15 }
  await till.pass(400)
  await till.tap("topay")
  await till.tap("split:item")
  // Paid by mistake, and taken back.
  await till.tap(`isel:${ticket?.lines[0]?.lineId}`)
  await till.tap("pm:card")
  await till.tap("payrm:0")
  for (const { lineId } of ticket?.lines ?? []) {
    await till.tap(`isel:${lineId}`)
    await till.tap("pm:card")
  }
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 57.8, payments: [{ amount: 41.65 }, { amount: 16.15 }] }])
})
