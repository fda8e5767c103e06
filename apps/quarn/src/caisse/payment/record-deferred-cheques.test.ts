import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique } from "../stand-in/shop.fixture.ts"
import { type Road, type storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
// Timers of a till that is still running are dropped first, so that none reaches into the next
// test.
afterEach(() => {
  vi.clearAllTimers()
  vi.useRealTimers()
})

const boot = bootOf(boutique, { methods: { cash: {}, card: {}, cheque: {} } })

const cheque = { due: "2026-08-01", drawer: "Jean Petit", number: "1234567" }

const payByCheque = async (till: TillAtWork, road: Road): Promise<void> => {
  for (const action of ["prod:shirt", "topay", "chqd-open"]) await till.tap(action)
  await till.pass(500)
  for (const [name, text] of Object.entries(cheque)) await till.type(`chqd-${name}`, text)
  await till.tap("chqd-ok")
  // The road changes only now, so the ticket and the cheque are entered undisturbed and the
  // settlement is the first to meet the trouble.
  till.road = road
  await till.tap("settle")
}

test("a cheque pays what stands on it, and never more than is left", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot, register })
  await till.tap("prod:shirt", "topay", "chqd-open")
  for (const [name, text] of Object.entries({ ...cheque, amount: "60" })) await till.type(`chqd-${name}`, text)
  await till.tap("chqd-ok")
  expect(till.text).toContain("Le montant dépasse ce qui reste à payer (49,00 €).")
  await till.type("chqd-amount", "20,50")
  await till.tap("chqd-ok")
  expect(till.text).toContain("Chèque différé n° 1234567 · le 01/08/202620,50 €")
  await till.tap("pm:card", "settle")
  expect(register.sales[0]?.payments).toMatchObject([
    { method: "cheque", amount: 20.5, ref: expect.stringMatching(/^chqd_\w{14}$/) },
    { method: "card", amount: 28.5 },
  ])
})

/**
 * What happens at the till after the settlement. The second argument opens a new till on the
 * storage that the closed one left behind, as a reloaded page would.
 */
type Next = (till: TillAtWork, reopen: (kept: ReturnType<typeof storage>) => TillAtWork) => Promise<unknown>

const goesOn: Next = async (till) => {
  await till.tap("tab:floor")
  await till.tap("quick")
}

// The number is how often the cheque must be recorded. It depends on the sale that the register
// made, not on the payments entered last.
test.each<[string, Road, Next, number]>([
  ["the register answers", "open", async () => {}, 1],
  ["the answer is lost and the next customer comes", "lost", goesOn, 1],
  ["the answer is lost and the page with it", "lost", async (till, reopen) => reopen(till.close()).tap("tab:floor"), 1],
  [
    "the answer is lost and the ticket validated again",
    "lost",
    async (till) => {
      till.road = "open"
      await till.pass(30_000)
      await till.tap("settle")
    },
    1,
  ],
  [
    "the answer is lost and a card entered instead",
    "lost",
    async (till) => {
      // The register had already made the sale with the cheque, so taking the cheque back at the
      // till comes too late and it still has to be listed.
      till.road = "open"
      await till.pass(30_000)
      for (const action of ["payrm:0", "pm:card", "settle"]) await till.tap(action)
    },
    1,
  ],
  [
    "the register never heard of it and a card pays",
    "away",
    async (till) => {
      // Here no sale was made with the cheque: the card pays for the only one, and nothing may be
      // listed.
      till.road = "open"
      await till.pass(30_000)
      for (const action of ["payrm:0", "pm:card", "settle"]) await till.tap(action)
    },
    0,
  ],
])("a cheque to cash later is on its list as often as it was taken when %s", async (_, road, next, times) => {
  const register = new StandInRegister(boutique)
  const answer = vi.spyOn(register, "answer")
  const till = new TillAtWork({ boot, register })
  await payByCheque(till, road)
  await next(till, (kept) => new TillAtWork({ boot, register, kept }))
  till.road = "open"
  await till.pass(60_000)
  const recorded = answer.mock.calls.flatMap(([address, body]) => (address.includes("cheques") ? [body] : []))
  // The amount goes over in cents: 49.00 euros are 4900.
  const body = { op: "record", saleId: "sale_1", cheques: [{ ...cheque, id: expect.any(String), amountC: 4900 }] }
  // One sale in every case, and the same body as many times as expected; a second recording would
  // make the list too long.
  expect([register.sales.length, recorded]).toEqual([1, Array(times).fill(body)])
})

const LISTED = "Chèque différé enregistré"

test.each<[string, Road, number, string]>([
  ["is on its list before the service ends", "open", 1, LISTED],
  [
    "is told when the service ended before the till heard of its sale",
    "away",
    0,
    "Chèque différé non enregistré dans la liste : réessayez depuis Chèques différés",
  ],
])("a cheque whose settlement got no answer %s", async (_, road, times, told) => {
  const register = new StandInRegister(boutique)
  const answer = vi.spyOn(register, "answer")
  // The service is opened and later closed at another till, so the till with the cheque learns of
  // its end only from the register.
  const other = new TillAtWork({ boot, register })
  for (const action of ["service", "svc-open"]) await other.tap(action)
  // The copy keeps the two sides from sharing objects: the till must not see the register's
  // changes before it hears of them.
  const till = new TillAtWork({ boot: { ...boot, state: structuredClone(register.state) as never }, register })
  await payByCheque(till, "lost")
  till.road = road
  // With the road open, these twenty seconds let the till find its sale before the service ends.
  // With the register away it can't, and the sale is gone from the list when it returns.
  await till.pass(20_000)
  for (const action of ["service", "svc-close"]) await other.tap(action)
  till.road = "open"
  await till.pass(30_000)
  await till.tap("settle")
  await till.pass(30_000)
  const recorded = answer.mock.calls.filter(([address]) => address.includes("cheques"))
  expect([recorded.length, till.notices.filter((notice) => notice.startsWith("Chèque différé"))]).toEqual([
    times,
    [told],
  ])
})
