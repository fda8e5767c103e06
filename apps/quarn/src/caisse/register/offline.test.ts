import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { type Road, storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const openShop = (kept = storage(), register = new StandInRegister(boutique)) => ({
  register,
  kept,
  till: new TillAtWork({ boot: bootOf(boutique), register, kept }),
})

const waiting = ({ values }: ReturnType<typeof storage>): ReadonlyArray<{ readonly op: string }> =>
  JSON.parse(values.get("pos:oq:shop_1") ?? "[]")

test("what was sold while the register was away outlives a reload and arrives once", async () => {
  const { till, register, kept } = openShop()
  till.road = "away"
  for (const _ of [1, 2, 3]) {
    await till.tap("prod:shirt")
    await till.pass(400)
  }
  expect(waiting(kept)).toMatchObject([{ op: "saveTicket", payload: { ticket: { lines: [{ qty: 3 }] } } }])
  expect(Object.keys(waiting(kept)[0] ?? {})).toEqual(["id", "op", "payload", "ts"])
  expect(till.text).toContain("Hors ligne, 1 en attente")

  const reloaded = openShop(kept, register)
  await reloaded.till.pass(2000)
  expect([...register.tickets.values()]).toMatchObject([{ total: 147 }])
  expect(waiting(kept)).toEqual([])
})

test("a ticket that was left while the register was away still stands among the open ones", async () => {
  const { till, register } = openShop()
  till.road = "away"
  till.tell("offline")
  expect(till.text).toContain("Hors ligne")
  await till.tap("prod:shirt")
  const id = till.pos.cur()?.id ?? ""
  await till.tap("back")
  expect(till.pos.state().tickets[id]).toMatchObject({ total: 49 })
  till.road = "open"
  await till.tap("conn")
  await till.pass(1000)
  expect([...register.tickets.keys()]).toEqual([id])
  expect(till.pos.state().tickets[id]).toMatchObject({ no: 1 })
})

test("a reloaded till shows what it could not send, before the register has heard of it", async () => {
  const { till, register, kept } = openShop()
  await till.tap("prod:shirt")
  await till.pass(400)
  const id = till.pos.cur()?.id ?? ""
  till.road = "away"
  await till.tap("prod:shirt")
  await till.tap("back")

  const boot = bootOf({ ...boutique, posDefaultView: "floor" }, { state: structuredClone(register.state) as never })
  const reloaded = new TillAtWork({ boot, register, kept })
  await reloaded.tap(`jumpticket:${id}`)
  expect(reloaded.pos.cur()?.lines).toMatchObject([{ name: "Chemise", qty: 2 }])
})

test.each(["[null]", '[{"id":"oq_1","op":"saveTicket","payload":{"ticket":{"id":"tk_1"}}}]', "{"])(
  "a till opens though its queue was damaged (%s)",
  async (queue) => {
    const { till } = openShop(storage(new Map([["pos:oq:shop_1", queue]])))
    expect([till.pos.cur()?.lines, till.text]).toEqual([[], expect.stringContaining("En ligne")])
  },
)

test.each<[string, Road]>([
  ["back", "open"],
  ["voidticket", "open"],
  ["back", "away"],
  ["voidticket", "away"],
])("the last article, taken off right before %s, frees the table, with the register %s", async (leaving, road) => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  for (const action of ["table:t1", "covers-open", "prod:burger"]) await till.tap(action)
  await till.pass(400)
  till.road = road
  await till.tap(`qdec:${till.pos.cur()?.lines[0]?.lineId}`)
  await till.tap(leaving)
  expect([till.questions, till.text]).toEqual([[], expect.stringContaining("Aucune table ouverte")])
  await till.pass(10_000)
  till.road = "open"
  await till.pass(60_000)
  expect([register.tickets.size, register.tables.size]).toEqual([0, 0])
})

test.each([
  [restaurant, { training: true }, "MODE FORMATION"],
  [restaurant, { qrWait: { t3: 5 } }, "Libre34 places5"],
  [boutique, { stock: { "s-shirt": 0 } }, "ÉpuiséChemise"],
])("what the register tells of the shop is shown as it comes (%#)", async (establishment, news, text) => {
  const register = new StandInRegister(establishment)
  const till = new TillAtWork({ boot: bootOf(establishment), register })
  register.news = news
  await till.tap("tab:floor")
  const home = till.text
  await till.tap("quick")
  expect(home + till.text).toContain(text)
})

type Trouble = Pick<TillAtWork, "road" | "slowness" | "patience">

/** While a table is opened, while it is left, and from then on. */
type Troubles = readonly [Partial<Trouble>, Partial<Trouble>, Partial<Trouble>]

test.each<[string, string, Troubles]>([
  ["back", "answers slowly", [{ slowness: 1500 }, {}, {}]],
  ["voidticket", "answers slowly", [{ slowness: 1500 }, {}, {}]],
  ["back", "was away for a moment", [{}, { road: "away" }, { road: "open" }]],
  ["back", "is away, which is known late", [{}, { road: "away", patience: 5000 }, { patience: 0 }]],
])("a table that was left with %s is the next guests' when the register %s", async (leaving, _, troubles) => {
  const [opening, leavingIt, after] = troubles
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  Object.assign(till, opening)
  for (const action of ["table:t1", "covers-open"]) await till.tap(action)
  if (leaving === "voidticket") await till.tap("prod:burger")
  await till.pass(400)
  Object.assign(till, leavingIt)
  await till.tap(leaving)
  Object.assign(till, after)
  for (const action of ["table:t1", "covers-open", "cat:vins", "prod:rouge"]) {
    while (!till.offers(action)) await till.pass(100)
    await till.tap(action)
  }
  till.road = "open"
  await till.pass(60_000)
  expect([...register.tickets.values()]).toMatchObject([{ id: till.pos.cur()?.id, tableId: "t1", total: 5.5 }])
  expect([till.notices, till.text]).toEqual([[], expect.stringContaining("En ligne")])
})

test("guests at a table whose freeing still waits keep their order", async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  till.slowness = 1000
  for (const action of ["table:t1", "covers-open", "back"]) await till.tap(action)
  // The save that opened the table is answered, and then the register is away.
  till.road = "away"
  await till.pass(1000)
  Object.assign(till, { road: "open", slowness: 0 })
  for (let moment = 0; moment < 600 && !till.text.includes("Synchronisation"); moment += 1) await till.pass(20)
  await till.tap("table:t1")
  if (till.offers("covers-open")) await till.tap("covers-open")
  for (const action of ["prod:burger", "send"]) await till.tap(action)
  await till.pass(60_000)
  expect(till.notices).toEqual(["1 article envoyé en cuisine"])
  expect([...register.tickets.values()]).toMatchObject([{ tableId: "t1", total: 14.5 }])
})

test.each<[string, Road, ReadonlyArray<string>]>([
  ["move", "resent", ["table:t1", "covers-open", "transfer", "moveto:t2"]],
  ["move", "lost", ["table:t1", "covers-open", "transfer", "moveto:t2"]],
  ["reservation", "resent", ["table:t2", "reserve-from", "res-save"]],
  ["reservation", "lost", ["table:t2", "reserve-from", "res-save"]],
])("a %s is made once and holds up nothing though its answer is %s", async (_, road, taps) => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  for (const action of taps.slice(0, -1)) await till.tap(action)
  till.road = road
  await till.tap(taps.at(-1) ?? "")
  till.road = "open"
  await till.pass(30_000)
  expect(till.notices).toEqual([expect.stringMatching(/^(Table transférée|Réservation enregistrée)$/)])
  expect([[...register.tables.keys()], waiting(till.kept)]).toEqual([["t2"], []])
})

test("a table that was opened and moved while the register was away is where it was moved to", async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  till.road = "away"
  for (const action of ["table:t1", "covers-open", "transfer", "moveto:t2", "prod:burger", "back"])
    await till.tap(action)
  till.road = "open"
  await till.pass(30_000)
  expect([...register.tickets.values()]).toMatchObject([{ tableId: "t2", total: 14.5 }])
  expect([[...register.tables.keys()], waiting(till.kept)]).toEqual([["t2"], []])
})

test("a cancelled sale never comes back among the open ones while the register hears of it", async () => {
  const { till } = openShop()
  till.slowness = 500
  await till.tap("prod:shirt")
  await till.pass(350)
  await till.tap("voidticket")
  for (let moment = 0; moment < 20; moment += 1) {
    expect(Object.keys(till.pos.state().tickets)).toEqual([])
    await till.pass(100)
  }
})

test("a sale that was emptied doesn't wait among the others while the register hears of it", async () => {
  const { till } = openShop()
  await till.tap("prod:shirt")
  await till.pass(400)
  till.slowness = 500
  await till.tap(`qdec:${till.pos.cur()?.lines[0]?.lineId}`)
  await till.tap("back")
  for (let moment = 0; moment < 30; moment += 1) {
    expect(till.text).toContain("Aucun")
    await till.pass(100)
  }
})

test("a ticket whose last change was refused is found again as it was left", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.pass(400)
  register.refusals.set("saveTicket", [403, {}])
  await till.tap("prod:shirt")
  await till.tap("park")
  await till.pass(10_000)
  const [ticket] = Object.values(till.pos.state().tickets)
  expect(ticket).toMatchObject({ total: 98 })
  register.refusals.clear()
  await till.tap(`jumpticket:${ticket?.id}`)
  await till.tap("back")
  expect([...register.tickets.values()]).toMatchObject([{ total: 98 }])
})

test("a change that was refused is tried again by itself, and not the older one that waited", async () => {
  const { till, register } = openShop()
  till.road = "away"
  await till.tap("prod:shirt")
  await till.pass(400)
  register.refusals.set("saveTicket", [403, {}])
  till.road = "open"
  await till.tap("prod:shirt")
  await till.pass(400)
  register.refusals.clear()
  await till.pass(30_000)
  expect([...register.tickets.values()]).toMatchObject([{ total: 98 }])
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 98 }])
})

test("a ticket that is cancelled right after a change isn't opened again by that change", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  till.distance = 500
  await till.pass(350)
  till.distance = 0
  await till.tap("voidticket")
  await till.pass(3000)
  const terminal = till.kept.getItem("vq-terminal")
  expect(register.received).toMatchObject([
    { op: "saveTicket", terminal },
    { op: "voidTicket", terminal },
  ])
  expect([register.tickets.size, till.pos.cur()]).toEqual([0, null])
})

test("a refused replay keeps its place, an unsuccessful one tries ever more rarely", async () => {
  const { till, register, kept } = openShop()
  till.road = "away"
  await till.tap("prod:shirt")
  await till.tap("back")
  till.road = "open"
  register.refusals.set("saveTicket", [409, {}])
  await till.pass(30_000)
  expect(till.notices.at(-1)).toBe(
    "Les opérations en attente sont conservées. Vérifiez le contexte et les droits de cette caisse.",
  )
  register.refusals.set("saveTicket", [500, {}])
  register.received.length = 0
  await till.pass(60_000)
  expect(register.received.length).toBeLessThan(15)
  expect(waiting(kept)).toHaveLength(1)
  register.refusals.clear()
  await till.pass(40_000)
  expect(waiting(kept)).toEqual([])
})

test("the queued save of a settled ticket doesn't bring it back", async () => {
  const { till, register, kept } = openShop()
  till.road = "away"
  await till.tap("prod:shirt")
  await till.pass(400)
  till.road = "open"
  till.tell("online")
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("settle")
  await till.pass(60_000)
  expect(register.sales).toHaveLength(1)
  expect(register.tickets.size).toBe(0)
  expect(waiting(kept)).toEqual([])
})

test("a change goes to its own ticket when another one is opened right after it", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.pass(400)
  const [first] = register.tickets.keys()
  await till.tap("prod:shirt")
  till.pos.openSheet(null as never)
  await till.tap("back")
  await till.pass(400)
  expect(register.tickets.get(first ?? "")).toMatchObject({ total: 98 })
})

test("lines that the register refused never read as sent to the kitchen", async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf({ ...restaurant, posDefaultView: "counter" }), register })
  await till.tap("prod:burger")
  await till.pass(400)
  register.refusals.set("saveTicket", [500, {}])
  await till.tap("send")
  expect(till.notices).toEqual(["Échec d'enregistrement"])
  expect(till.pos.cur()?.lines).toMatchObject([{ sent: false, sentAt: null }])
  register.refusals.clear()
  await till.tap("send")
  expect(till.notices.at(-1)).toBe("1 article envoyé en cuisine")
})
