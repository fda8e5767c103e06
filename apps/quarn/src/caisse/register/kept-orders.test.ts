import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const openTill = (register: StandInRegister, kept = storage()) =>
  new TillAtWork({ boot: bootOf(restaurant, { state: structuredClone(register.state) as never }), register, kept })

const tapAll = async (till: TillAtWork, ...actions: ReadonlyArray<string>): Promise<void> => {
  for (const action of actions) await till.tap(action)
}

const WINE = ["cat:vins", "prod:rouge"]
const PAY_BY_CARD = ["topay", "pm:card", "settle"]

const owed = ({ tickets }: StandInRegister): ReadonlyArray<unknown> =>
  [...tickets.values()].map(({ tableId, total }) => [tableId, total])

type Trouble = (till: TillAtWork, register: StandInRegister) => Promise<void>

const answering =
  (status: number): Trouble =>
  async (till, register) => {
    register.refusals.set("saveTicket", [status, {}])
    await tapAll(till, ...WINE)
    await till.pass(1000)
    expect(till.environment.location.href).toBe(status === 401 ? "/auth/login?return=%2Fapp%2Fpos" : undefined)
    register.refusals.clear()
  }

const afterSettling =
  (road: "away" | "lost"): Trouble =>
  async (till) => {
    await tapAll(till, "topay", "pm:card")
    till.road = road
    await tapAll(till, "settle", "tab:order", ...WINE, "back")
    await till.pass(2000)
    till.road = "open"
  }

/** What becomes of a wine that is added to the burger of table 1. */
const TROUBLES: ReadonlyArray<readonly [string, Trouble, open: number, sold: ReadonlyArray<number>]> = [
  ["the server fails for a second", answering(502), 20, []],
  ["the sign-in has ended", answering(401), 20, []],
  ["a page of the network answers", answering(200), 20, []],
  [
    "the network hangs",
    async (till) => {
      Object.assign(till, { road: "away", patience: 59_000 })
      await tapAll(till, ...WINE)
      await till.pass(10_000)
      expect(till.text).toContain("Synchronisation")
      // What is changed while that is on its way counts, too.
      await tapAll(till, ...WINE)
      await till.pass(1000)
      await till.tap(`qdec:${till.pos.cur()?.lines[1]?.lineId}`)
      await till.pass(1000)
      Object.assign(till, { road: "open", patience: 0 })
    },
    20,
    [],
  ],
  ["a settlement never arrived", afterSettling("away"), 20, []],
  ["the answer to a settlement got lost", afterSettling("lost"), 5.5, [14.5]],
  [
    "the page ends at once",
    async (till) => {
      await tapAll(till, ...WINE)
      till.tell("pagehide")
    },
    20,
    [],
  ],
]

test.each(TROUBLES.flatMap((trouble) => [[...trouble, false] as const, [...trouble, true] as const]))(
  "what is ordered when %s reaches the register by itself (%#)",
  async (_, happens, open, sold, reloads) => {
    const register = new StandInRegister(restaurant)
    const first = openTill(register)
    await tapAll(first, "table:t1", "covers-open", "prod:burger")
    await first.pass(1000)
    await happens(first, register)
    const till = reloads ? openTill(register, first.close()) : first
    await till.pass(120_000)
    expect([owed(register), register.sales.map(({ total }) => total)]).toEqual([[["t1", open]], sold])
    expect([till.kept.values.get("pos:oq:shop_1") ?? "[]", till.text]).toEqual([
      "[]",
      expect.stringContaining("En ligne"),
    ])
    await tapAll(till, "tab:floor", "table:t1", ...PAY_BY_CARD)
    expect(register.sales.map(({ total }) => total)).toEqual([...sold, open])
  },
)

const TRANSFER = (from: string, to: string) => [`table:${from}`, "transfer", `moveto:${to}`, "back"]

test.each<[string, ReadonlyArray<string>, ReadonlyArray<unknown>]>([
  [
    "take a table that was freed",
    ["table:t2", ...WINE, "back", "table:t1", "voidticket", "tab:floor", ...TRANSFER("t2", "t1")],
    [["t1", 20]],
  ],
  [
    "go on to another table",
    ["table:t2", ...WINE, "back", ...TRANSFER("t2", "t3"), ...TRANSFER("t3", "t2")],
    [
      ["t1", 14.5],
      ["t2", 20],
    ],
  ],
  [
    "change places with others",
    [
      ...["table:t1", ...WINE, "back", ...TRANSFER("t1", "t3")],
      ...["table:t2", ...WINE, ...WINE, "back", ...TRANSFER("t2", "t1"), ...TRANSFER("t3", "t2")],
    ],
    [
      ["t1", 25.5],
      ["t2", 20],
    ],
  ],
])("guests who %s in an outage sit there afterwards", async (_, taps, open) => {
  const register = new StandInRegister(restaurant)
  const till = openTill(register)
  for (const table of ["t1", "t2"]) await tapAll(till, `table:${table}`, "covers-open", "prod:burger", "back")
  await till.pass(1000)
  till.road = "away"
  await tapAll(till, ...taps)
  till.road = "open"
  await till.pass(30_000)
  expect([owed(register).toSorted(), till.kept.values.get("pos:oq:shop_1")]).toEqual([open, "[]"])
})

test("what the register refuses holds up no other ticket", async () => {
  const register = new StandInRegister(restaurant)
  const till = openTill(register)
  till.road = "away"
  for (const table of ["t1", "t2"]) await tapAll(till, `table:${table}`, "covers-open", "prod:burger", "back")
  await tapAll(openTill(register), "table:t1", "covers-open")
  till.road = "open"
  await till.pass(30_000)
  expect(owed(register)).toEqual([
    ["t1", 0],
    ["t2", 14.5],
  ])
})

/** Two tabs of the same till; the first one orders a wine at table 1, which has a burger, while the network is away. */
test.each<[string, (a: TillAtWork, b: TillAtWork) => Promise<void>, ReadonlyArray<unknown>, ReadonlyArray<number>]>([
  [
    "serves another table meanwhile",
    async (_, b) => {
      await tapAll(b, "table:t2", "covers-open", ...WINE, "back")
    },
    [
      ["t1", 20],
      ["t2", 5.5],
    ],
    [],
  ],
  [
    "looks on while the first one goes on ordering",
    async (a) => {
      a.road = "open"
      await a.pass(21_000)
      await tapAll(a, "table:t1", "cat:plats", "prod:burger", "back")
    },
    [["t1", 34.5]],
    [],
  ],
  [
    "leaves the table that the first one orders more for",
    async (a, b) => {
      await b.tap("table:t1")
      await tapAll(a, "table:t1", "cat:plats", "prod:burger", "back")
      await a.pass(1000)
      await b.tap("back")
    },
    [["t1", 34.5]],
    [],
  ],
  [
    "orders for the same guests in turn with the first one",
    async (a, b) => {
      await b.tap("table:t1")
      await tapAll(a, "table:t1", "cat:plats", "prod:burger")
      await a.pass(1000)
      await tapAll(b, ...WINE)
      await b.pass(1000)
      await tapAll(a, "cov:+", "back")
    },
    [["t1", 40]],
    [],
  ],
  [
    "orders for the same guests at the same moment",
    async (a, b) => {
      for (const till of [a, b]) await till.tap("table:t1")
      await tapAll(a, "cat:plats", "prod:burger")
      await a.pass(100)
      await tapAll(b, ...WINE)
    },
    [["t1", 40]],
    [],
  ],
  [
    "looks on while the first one cashes in",
    async (a) => {
      a.road = "open"
      await a.pass(21_000)
      await tapAll(a, "table:t1", ...PAY_BY_CARD)
    },
    [],
    [20],
  ],
  [
    "sends slowly what the first one changes",
    async (a, b) => {
      Object.assign(b, { road: "open", distance: 5000 })
      await b.pass(22_000)
      a.road = "open"
      await tapAll(a, "table:t1", "cat:plats", "prod:burger", "back")
    },
    [["t1", 34.5]],
    [],
  ],
])("nothing is lost or sent again when a second tab %s", async (_, happens, open, sold) => {
  const register = new StandInRegister(restaurant)
  const a = openTill(register)
  await tapAll(a, "table:t1", "covers-open", "prod:burger")
  await a.pass(1000)
  a.road = "away"
  await tapAll(a, ...WINE, "back")
  await a.pass(1000)
  const b = openTill(register, a.kept)
  b.road = "away"
  await b.pass(1000)
  await happens(a, b)
  await a.pass(1000)
  Object.assign(b, { road: "open", distance: 0 })
  const again = openTill(register, a.kept)
  await again.pass(60_000)
  expect([owed(register).toSorted(), register.sales.map(({ total }) => total)]).toEqual([open, sold])
  for (const till of [a, b, again]) {
    till.road = "open"
    await till.tap(till.offers("receipt-new") ? "receipt-new" : "tab:floor")
    if (till.offers("back")) await till.tap("back")
    await till.pass(8000)
    expect(Object.values(till.pos.state().tickets).map(({ tableId, total }) => [tableId, total])).toEqual(open)
  }
})
