import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { Establishment } from "../../records/boot.ts"
import type { Line, Ticket } from "../../records/ticket.ts"
import { StandInRegister } from "../../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../../stand-in/shop.fixture.ts"
import { TillAtWork } from "../../stand-in/till.fixture.ts"

// Noon in Paris, on a Wednesday.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * "midi" has one price, a supplement of 1.50 for the pizza and serving hours; 10:00 UTC is 12:00
 * in Paris in July, so it is open when a test starts. "jour" is priced by the catalogue, has no
 * hours, and its glass has no minimum.
 */
const establishment: Establishment = {
  ...restaurant,
  posDefaultView: "counter",
  formulas: [
    {
      id: "midi",
      name: "Midi",
      price: 17.9,
      active: true,
      when: { start: "11:30", end: "14:00" },
      steps: [
        { id: "plat", name: "Plat", min: 1, items: [{ itemId: "burger" }, { itemId: "pizza", sup: 1.5 }] },
        { id: "verre", name: "Verre", min: 1, catIds: ["vins"] },
      ],
    },
    {
      id: "jour",
      name: "Plat du jour",
      price: 14.5,
      pricing: "catalogue",
      active: true,
      steps: [
        { id: "plat", name: "Plat", min: 1, items: [{ itemId: "burger" }] },
        { id: "verre", name: "Verre", catIds: ["vins"] },
      ],
    },
  ],
}

/**
 * Both sides get the same establishment, so the till and the register know the same formulas and
 * prices.
 */
const openTill = () => {
  const register = new StandInRegister(establishment)
  return { register, till: new TillAtWork({ boot: bootOf(establishment), register }) }
}

const addLunch = async (till: TillAtWork): Promise<void> => {
  for (const action of ["fmx-o:midi", "fmx-c:plat|pizza", "fmx-c:verre|rouge", "fmx-add:"]) await till.tap(action)
}

/**
 * Gives undefined when no ticket is open, so a comparison with an empty list also proves that the
 * ticket itself is still there.
 */
const onTicket = (till: TillAtWork) => till.pos.cur()?.lines.map(({ name, qty, unit }) => [qty, name, unit])

test("a formula shares its price out over its dishes, which are more and fewer together", async () => {
  const { till, register } = openTill()
  await till.tap("fmx-o:midi", "fmx-c:plat|pizza", "fmx-c:verre|rouge", "fmx-q:1")
  // 17.90 plus 1.50 for the pizza is 19.40, and two of them make 38.80.
  expect(till.text).toContain("Ajouter · 38,80 €")
  await till.tap("fmx-add:")
  // The two shares, 13.77 and 5.63, add up to 19.40 again, so no cent is lost in the division.
  expect(onTicket(till)).toEqual([
    [2, "Pizza", 13.77],
    [2, "Verre de rouge", 5.63],
  ])
  // The dishes stay separate lines because each has its own VAT rate; `fm` ties them to their
  // formula and step.
  expect(register.received.at(-1)?.ticket?.lines).toMatchObject([
    { vat: 0.1, fm: { id: "midi", s: "plat" } },
    { vat: 0.2, fm: { id: "midi", s: "verre" } },
  ])
  const [first, second] = till.pos.cur()?.lines ?? []
  // Only the glass is tapped, yet both lines go from 2 to 3. Voiding the pizza further down takes
  // the glass away as well.
  await till.tap(`qinc:${second?.lineId}`)
  expect(onTicket(till)?.map(([qty]) => qty)).toEqual([3, 3])
  expect(till.text).toContain("PizzaMidi 17,90 € · Plat (+1,50 €)")
  await till.tap(`line:${first?.lineId}`)
  await till.tap("line-void")
  expect(onTicket(till)).toEqual([])
})

test("dishes of the day keep their own price, and the only one needs no tap", async () => {
  const { till, register } = openTill()
  // The main dish is required and has a single candidate, so only the glass is chosen here.
  await till.tap("fmx-o:jour", "fmx-c:verre|rouge", "fmx-add:")
  expect(onTicket(till)).toEqual([
    [1, "Burger", 14.5],
    [1, "Verre de rouge", 5.5],
  ])
  register.refusals.set("settle", [409, { error: "formula_closed" }])
  await till.tap("topay", "pm:card", "settle")
  expect(till.notices).toEqual(["Une formule du ticket n'est plus valable. Retirez-la et saisissez-la de nouveau."])
})

test("a formula that waits for the register is named in a page that was loaded anew", async () => {
  const { till, register } = openTill()
  till.road = "away"
  await addLunch(till)
  // Read before the till closes, since the new page finds the waiting ticket by this id.
  const id = till.pos.cur()?.id
  const reloaded = new TillAtWork({
    boot: bootOf({ ...establishment, posDefaultView: "" }),
    register,
    kept: till.close(),
  })
  await reloaded.tap(`jumpticket:${id}`)
  expect(reloaded.text).toContain("PizzaMidi 17,90 € · Plat")
})

test("a formula that the register doesn't keep leaves the ticket", async () => {
  const { till, register } = openTill()
  // The save succeeds but the answer holds no ticket, which the till must take as a formula not
  // kept.
  register.refusals.set("saveTicket", [200, { ok: true, tickets: {} }])
  await addLunch(till)
  expect(onTicket(till)).toEqual([])
  expect(till.notices).toEqual(["La formule n'a pas été enregistrée. Vérifiez l'heure et les plats, puis recommencez."])
})

test("out of its hours a formula says when it is served, and isn't", async () => {
  const { till } = openTill()
  await till.tap("fmx-o:midi")
  await till.tap("fmx-c:plat|burger")
  await till.tap("fmx-c:verre|rouge")
  // From 12:00 to 15:00, past the end at 14:00, with the dishes already chosen. Adding gives the
  // first notice, opening the formula again the second.
  await till.pass(3 * 60 * 60 * 1000)
  await till.tap("fmx-add:")
  await till.tap("sheet:close", "fmx-o:midi")
  expect(till.notices).toEqual([
    "Midi n'est pas proposée à cette heure (11 h 30 à 14 h 00).",
    "Midi : 11 h 30 à 14 h 00.",
  ])
  expect(till.text).toContain("Midi11 h 30 à 14 h 00")
  expect(onTicket(till)).toEqual([])
})

test("what is rung up while the register ends a happy hour stays on the ticket", async () => {
  const { till, register } = openTill()
  const answer = register.answer.bind(register)
  // The first glass keeps its price, the others are split off.
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    const ticket = body?.ticket as Ticket | undefined
    const [glass, others] = ticket?.lines ?? []
    // Splits just a lone line of two glasses or more, so a ticket that is split already passes
    // unchanged.
    if (glass === undefined || glass.qty < 2 || others !== undefined) return answer(address, body)
    // Three glasses become one at 4 and two at the old price. The first line keeps its id, so taps
    // on it still find it.
    const lines = [
      { ...glass, qty: 1, unit: 4, base: 5.5, list: "hh_1" },
      { ...glass, lineId: `${glass.lineId}-n`, qty: glass.qty - 1 },
    ]
    return answer(address, { ...body, ticket: { ...ticket, lines } })
  })
  await till.tap("cat:vins")
  await till.tap("prod:rouge")
  till.slowness = 300
  const more = `qinc:${till.pos.cur()?.lines[0]?.lineId}`
  // One glass from the product and five more taps make six. With answers slowed by 300, taps and
  // saves alternate closely.
  for (let glasses = 1; glasses < 6; glasses += 1) {
    await till.tap(more)
    await till.pass(450)
  }
  await till.pass(2000)
  const sum = (lines: ReadonlyArray<Line> = []) => lines.reduce((all, { qty }) => all + qty, 0)
  expect([...register.tickets.values()].map(({ lines }) => sum(lines))).toEqual([6])
  expect(sum(till.pos.cur()?.lines)).toBe(6)
})
