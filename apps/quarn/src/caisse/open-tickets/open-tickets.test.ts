import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { BootRecord } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/** A shop where one customer comes back later for a shirt. */
const withWaitingSale = async ({
  agrees = true,
  ...more
}: Partial<BootRecord> & { readonly agrees?: boolean } = {}) => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique, more), register, agrees })
  await till.tap("prod:shirt")
  // Gives the shirt time to reach the register, which then has a ticket whose id can be read
  // below.
  await till.pass(400)
  await till.tap("client-open")
  await till.tap("client-pick:cl_1")
  await till.tap("park")
  await till.tap("tab:waiting")
  const [id = ""] = register.tickets.keys()
  return { register, till, id }
}

test("a waiting sale comes back with its customer", async () => {
  const { till, id } = await withWaitingSale()
  expect(till.text).toContain("1 ticket attend d’être encaissé")
  expect(till.text).toContain("Alice Durand49,00 €")
  await till.tap(`jumpticket:${id}`)
  expect(till.pos.cur()).toMatchObject({ id, lines: [{ name: "Chemise" }] })
  // The points belong to the customer, so they show that she came back along with the articles.
  expect(till.text).toContain("120 pts")
  // The ticket being worked on is left out of the waiting list, so the list is empty now.
  await till.tap("tab:waiting")
  expect(till.text).toContain("Aucun ticket en attente")
})

test.each<[string, (till: TillAtWork) => Promise<void>]>([
  ["goes back", (till) => till.tap("back")],
  [
    "begins another sale",
    async (till) => {
      await till.tap("tab:floor")
      await till.tap("quick")
      // The customer of the sale just looked at must not pass to the new one.
      expect(till.pos.client()).toBeNull()
    },
  ],
  ["loads the page again", async (till) => till.tell("pagehide")],
])("a waiting sale keeps its customer when somebody looks at it and %s", async (_, leaves) => {
  const { till, register, id } = await withWaitingSale()
  await till.tap(`jumpticket:${id}`)
  await leaves(till)
  // The same shop opened afresh, with the storage that the closed page left behind. The customer
  // can only come from there or from the register.
  const again = new TillAtWork({ boot: bootOf(boutique), register, kept: till.close() })
  await again.pass(8000)
  for (const action of ["tab:waiting", `jumpticket:${id}`]) await again.tap(action)
  expect(again.text).toContain("120 pts")
})

test("what a customer pays from their account waits with the ticket and is entered again, another payment doesn't wait", async () => {
  const { till, register, id } = await withWaitingSale()
  await till.tap(`jumpticket:${id}`)
  await till.tap("topay")
  till.pos.addPayment({ method: "deferred", amount: 20 })
  await till.tap("park")
  // If nothing had been kept, the empty text would make `JSON.parse` throw and the test fail.
  const parked = () => JSON.parse(till.kept.getItem("pos:park:shop_1") ?? "")
  expect(parked()).toEqual({
    [id]: {
      at: expect.any(String),
      c: expect.objectContaining({ id: "cl_1" }),
      p: [{ method: "deferred", amount: 20 }],
    },
  })
  await till.tap("tab:waiting")
  await till.tap(`jumpticket:${id}`)
  // Of 49 €, the 20 € from the account are entered again, which leaves 29 €. The kept entry is
  // gone, so the payment can't be entered twice.
  expect([till.text, parked()]).toEqual([expect.stringContaining("Reste à payer29,00 €"), {}])
  await till.tap("pm:card")
  await till.tap("tab:order")
  await till.tap("park")
  // A card payment isn't kept with a parked ticket, so parking is refused while one is entered.
  expect(till.notices.at(-1)).toMatch(/^Un paiement est déjà saisi/)
  expect(register.tickets.size).toBe(1)
})

test("deleting a sale that waits names what is lost, and needs a yes, as does cancelling it", async () => {
  // This till answers no to every question, so both the deletion and the cancelling must stop
  // there.
  const { till, register, id } = await withWaitingSale({ agrees: false })
  for (const action of [`delwaiting:${id}`, `jumpticket:${id}`, "voidticket"]) await till.tap(action)
  expect(till.questions).toEqual([
    "Supprimer le ticket n°1 « Vente » (Alice Durand) de 49,00\u00a0€ sans l’encaisser ?".replace("\u00a0", " "),
    "Annuler la commande ?",
  ])
  // The sale is still in the register and still the one on screen.
  expect([register.tickets.size, till.pos.cur()?.id]).toEqual([1, id])
})

test("who may only order, by the shop's own rules, deletes no sale that waits", async () => {
  const staff = { name: "Zoé Blanc", role: "Stagiaire" }
  const { till, register, id } = await withWaitingSale({ staff, perms: { Stagiaire: ["order"] } })
  await till.tap(`delwaiting:${id}`)
  expect([till.notices.at(-1), register.tickets.size]).toEqual(["Suppression : rôle insuffisant", 1])
})

test.each<[string, number, object, string]>([
  ["the role may not", 403, {}, "Suppression : rôle insuffisant"],
  ["the register has trouble", 500, {}, "Suppression impossible. Réessayez."],
  ["it is being paid", 409, { error: "native_payment_locked" }, expect.stringMatching(/^Ce ticket a un paiement/)],
])("a ticket stays when %s", async (_, status, body, notice) => {
  const { till, register, id } = await withWaitingSale()
  // The register gives this answer to both ways of giving up the ticket, from the list and from
  // the ticket itself.
  register.refusals.set("voidTicket", [status, body])
  await till.tap(`delwaiting:${id}`)
  expect(till.notices.at(-1)).toEqual(notice)
  await till.tap(`jumpticket:${id}`)
  await till.tap("voidticket")
  expect(till.notices.at(-1)).toMatch(/^Annulation|^Ce ticket a un paiement/)
  // Cancelling lets go of the ticket before the register answers, so a refusal has to bring it
  // back.
  expect(till.pos.cur()?.id).toBe(id)
})

test("a sale that looks empty stays when another till is just filling it", async () => {
  const { till, register, id } = await withWaitingSale()
  const other = new TillAtWork({ boot: bootOf(boutique), register })
  await other.pass(8000)
  for (const action of ["tab:waiting", `jumpticket:${id}`]) await other.tap(action)
  // Takes the only article off, so the sale is empty for the register and, after the pause, for
  // the first till too.
  await other.tap(`qdec:${other.pos.cur()?.lines[0]?.lineId}`)
  await till.pass(8000)
  await other.tap("prod:shirt")
  await other.pass(400)
  // The first till still sees no lines, so it asks nothing and sends the deletion. The register
  // knows of the new shirt and refuses, and the 49 € stay.
  await till.tap(`delwaiting:${id}`)
  expect([till.notices.at(-1), register.tickets.get(id)?.total]).toEqual(["Suppression impossible. Réessayez.", 49])
})

test("a ticket that is deleted while the register is away stays away", async () => {
  const { till, register, id } = await withWaitingSale()
  till.road = "away"
  await till.tap(`delwaiting:${id}`)
  expect(till.text).toContain("Aucun ticket en attente")
  // The deletion made while away has to reach the register now, and the ticket must not come back
  // to the list in between.
  till.road = "open"
  await till.pass(60_000)
  expect(register.tickets.size).toBe(0)
  expect(till.text).toContain("Aucun ticket en attente")
})

// From 49 €, 10 % leaves 44.10 and "9,50" leaves 39.50. An amount above the total stops at 0. An
// empty field or "10%" in the amount field gives no discount.
test.each<[string, string, number]>([
  ["disc:pct:10", "", 44.1],
  ["disc:amt", "9,50", 39.5],
  ["disc:amt", "80", 0],
  ["disc:amt", "", 49],
  ["disc:amt", "10%", 49],
])("the discount %s %s leaves %d to pay", async (action, amount, total) => {
  const { till, register, id } = await withWaitingSale()
  await till.tap(`jumpticket:${id}`)
  await till.tap("discount")
  if (amount !== "") await till.type("disc-amt", amount)
  await till.tap(action)
  await till.pass(400)
  // The register and the customer's basket must agree on the total.
  expect([register.tickets.get(id)?.total, till.pos.customerBasket().total]).toEqual([total, total])
})

test("a discount stays while the only article is exchanged, and the next sale begins without one", async () => {
  const { till, register, id } = await withWaitingSale()
  const lineId = register.tickets.get(id)?.lines[0]?.lineId
  // The ticket is empty for a moment between the last two taps. The 20 % must outlast that, so the
  // new shirt costs 39.20.
  for (const action of [`jumpticket:${id}`, "discount", "disc:pct:20", `qdec:${lineId}`, "prod:shirt"])
    await till.tap(action)
  await till.pass(400)
  expect(register.tickets.get(id)).toMatchObject({ total: 39.2 })
  // Empties the sale, so the one begun next could wrongly inherit its discount.
  await till.tap(`qdec:${till.pos.cur()?.lines[0]?.lineId}`)
  for (const action of ["tab:floor", "quick", "prod:shirt"]) await till.tap(action)
  await till.pass(400)
  const last = () => [...register.tickets.values()].at(-1)
  expect(last()).toMatchObject({ discount: null, total: 49 })
  // A discount set and cleared before the ticket is saved again must leave no trace in the
  // register.
  for (const action of ["discount", "disc:pct:5", "discount", "disc:clear"]) await till.tap(action)
  await till.pass(400)
  expect(last()).toMatchObject({ discount: null, total: 49 })
})
