import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { BootRecord } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * Starts with one burger on the ticket, which costs the 14,50 € that the tests on points count
 * with.
 */
const atCounter = async (more: Partial<BootRecord> = {}) => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant, more), register })
  await till.tap("quick")
  await till.tap("prod:burger")
  return { till, register }
}

test("typing searches once it pauses, and a late answer never replaces a newer one", async () => {
  const { till, register } = await atCounter()
  const answer = vi.spyOn(register, "answer")
  // Collects the still encoded query of each customer search. Requests to other addresses match
  // nothing and drop out through flatMap.
  const searches = () => answer.mock.calls.flatMap(([address]) => /clients.*q=(.*)/.exec(address)?.[1] ?? [])
  // The search made on opening gets a slow answer and the typed one a fast answer, so the older
  // arrives last.
  till.slowness = 3000
  await till.tap("client-open")
  till.slowness = 100
  for (const text of ["z", "zo", "zoé"]) await till.type("client-q", text)
  // Long enough for the 260 ms pause and the 100 ms answer, yet too short for the first search.
  await till.pass(500)
  // Three keys led to a single search, for the final text; the empty query is the one sent on
  // opening.
  expect(searches()).toEqual(["", encodeURIComponent("zoé")])
  expect(till.text).toContain("Aucun client trouvé.")
  // Now the slow first answer has arrived too, and its customers must not replace the empty
  // result.
  await till.pass(5000)
  expect(till.text).toContain("Aucun client trouvé.")
})

// The text is typed and the form opened without waiting for the search, so the query must already
// be on the sheet.
test.each([
  ["alice@example.com", "nc-email"],
  ["06 12 34 56", "nc-phone"],
  ["Zoé Blanc", "nc-name"],
])("a search for %s that finds no customer fills the field %s of the new customer", async (text, field) => {
  const { till } = await atCounter()
  await till.tap("client-open")
  await till.type("client-q", text)
  await till.tap("client-new")
  expect(till.environment.document.getElementById(field)?.value).toBe(text)
})

test.each([
  ["taken as they are", "client-usedup", "", "Alice Durand"],
  ["made again", "client-forcenew", "Fiche créée · ", "Alice D."],
])("a customer who is known already can be %s", async (_, choice, news, name) => {
  const { till, register } = await atCounter()
  await till.tap("client-open")
  await till.tap("client-new")
  // Three attempts fail in turn: no name, an incomplete address, then an unreachable register. The
  // form has to survive each of them with its contents.
  await till.tap("client-create")
  await till.type("nc-name", "Alice D.")
  await till.type("nc-email", "alice@")
  await till.tap("client-create")
  await till.type("nc-email", "alice@example.com")
  till.road = "away"
  await till.tap("client-create")
  till.road = "open"
  expect(till.notices).toEqual([
    "Le nom est requis",
    "Cette adresse e-mail n’est pas valide",
    "Création impossible (réseau)",
  ])
  // Written with +33 on purpose: the known customer has the same number as 06 12 34 56 78, and the
  // notice must still blame the number.
  await till.type("nc-phone", "+33 6 12 34 56 78")
  await till.tick("nc-opt")
  const known = { id: "cl_1", name: "Alice Durand", phone: "06 12 34 56 78", points: 120 }
  const answer = vi.spyOn(register, "answer").mockReturnValueOnce([409, { error: "duplicate", client: known }])
  await till.tap("client-create")
  expect(till.text).toContain("Alice Durand a déjà ce numéro (120 pts).")
  await till.tap(choice)
  // Taking the known customer sends nothing more, so the last request is still the first one, with
  // force false. Creating another record sends a second one with force true.
  expect(answer.mock.lastCall?.[1]).toMatchObject({
    ...{ op: "add", name: "Alice D.", phone: "+33 6 12 34 56 78", force: choice === "client-forcenew" },
    ...{ optEmail: true, optSms: true, optSource: "caisse" },
  })
  expect([till.notices.at(-1), till.pos.client()?.name]).toEqual([`${news}${name} rattaché à la note`, name])
  for (const action of ["client-open", "client-passage"]) await till.tap(action)
  expect(till.pos.client()).toBeNull()
})

test("points pay as much of the ticket as they can", async () => {
  const { till, register } = await atCounter()
  await till.tap("client-open")
  await till.tap("client-pick:cl_1")
  await till.tap("topay")
  await till.tap("redeem-open")
  // At 0,05 € a point, the steps of 10 € and 20 € would need 200 and 400 points, more than the 120
  // there are.
  expect(till.text).toContain("100 pts→ 5,00 €Tout · 120 pts→ 6,00 €")
  await till.tap("redeem-set:120")
  expect(till.text).toContain("8,50 €")
  await till.tap("redeem-clear")
  expect(till.text).toContain("Reste à payer14,50 €")
  await till.tap("redeem-open")
  await till.tap("redeem-set:120")
  await till.tap("pm:card")
  await till.tap("settle")
  // The sale keeps its full total; the 6,00 € covered by points is simply absent from the
  // payments.
  expect(register.sales).toMatchObject([{ total: 14.5, payments: [{ amount: 8.5 }] }])
  expect(till.text).toContain("Points utilisés−120 pts (−6,00 €)")
})

test("points of one customer are never spent by another", async () => {
  const { till } = await atCounter()
  await till.tap("client-open")
  await till.tap("client-pick:cl_1")
  await till.tap("topay")
  await till.tap("redeem-open")
  await till.tap("redeem-set:120")
  await till.tap("client-clear")
  // Removing the customer also dropped their 120 points from the payment, so the whole price is
  // due again.
  expect(till.text).toContain("Reste à payer14,50 €")
})

test("without loyalty the till says nothing of points", async () => {
  const { till } = await atCounter({ loyalty: { enabled: false } })
  await till.tap("client-open")
  await till.tap("client-pick:cl_1")
  await till.tap("topay")
  expect(till.text).not.toMatch(/\bpts\b|Argent/)
})

test("a clothes shop sees what fits its customer", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique), register })
  // Sizes and brands stand directly on the record, without a profile, and the blank size must not
  // show up anywhere.
  const zoe = { id: "cl_3", name: "Zoé Blanc", sizes: { haut: "M", pointure: 38, bas: "" }, brands: ["Lin", "Coton"] }
  // Bound before the spy replaces the method; otherwise passing other requests on would call the
  // spy again without end.
  const answer = register.answer.bind(register)
  vi.spyOn(register, "answer").mockImplementation((address, body) =>
    address.startsWith("/api/clients") ? [200, { clients: [zoe] }] : answer(address, body),
  )
  for (const action of ["prod:shirt", "client-open", "client-pick:cl_3"]) await till.tap(action)
  expect(till.text).toContain("ZoéTailles M · 38")
  await till.tap("topay")
  expect(till.text).toContain("Tailles : Haut M · Pointure 38 · Marques : Lin, Coton")
})
