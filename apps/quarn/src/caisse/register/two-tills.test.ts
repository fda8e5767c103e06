import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { Ticket } from "../records/ticket.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { type Road, storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const openTill = (register: StandInRegister, kept = storage()) =>
  new TillAtWork({ boot: bootOf(restaurant, { state: structuredClone(register.state) as never }), register, kept })

const tapAll = async (till: TillAtWork, ...actions: ReadonlyArray<string>): Promise<void> => {
  for (const action of actions) await till.tap(action)
}

const BURGER = ["cat:plats", "prod:burger"]
const WINE = ["cat:vins", "prod:rouge"]

/** Opens a table, which may be free, and adds to its ticket. */
const serve = async (till: TillAtWork, table: string, ...articles: ReadonlyArray<string>): Promise<void> => {
  await till.tap(`table:${table}`)
  if (till.offers("covers-open")) await till.tap("covers-open")
  await tapAll(till, ...articles)
  await till.pass(500)
}

const PAY_BY_CARD = ["topay", "pm:card", "settle"]

/** What the register answers through something that can't wait for it. */
const cutOff = (register: StandInRegister, operation: string) => {
  const answer = register.answer.bind(register)
  return vi.spyOn(register, "answer").mockImplementation((address, body) => {
    const answered = answer(address, body)
    return body?.op === operation ? [502, {}] : answered
  })
}

interface Outcome {
  /** What the open tickets come to, by table. */
  readonly open: Readonly<Record<string, number>>
  readonly sold: ReadonlyArray<number>
  /** What each till said last. */
  readonly told: ReadonlyArray<string | undefined>
}

const outcomeOf = (register: StandInRegister, ...tills: ReadonlyArray<TillAtWork>): Outcome => ({
  open: Object.fromEntries([...register.tickets.values()].map(({ tableId, total }) => [tableId, total])),
  sold: register.sales.map(({ total }) => total),
  told: tills.map(({ notices }) => notices.at(-1)),
})

const CLOSED_ELSEWHERE = "Ce ticket n’est plus ouvert : il a été encaissé ou annulé sur une autre caisse."
const ADDED_SINCE = "Les articles ajoutés depuis attendent sur un nouveau ticket."

/** A burger is ordered at table 1 by the first till, and both have its ticket open. */
test.each<[string, (a: TillAtWork, b: TillAtWork) => Promise<void>, Outcome]>([
  [
    "leaves what the other one added",
    async (a, b) => {
      await tapAll(a, ...WINE, ...WINE, "back")
      await b.tap("back")
    },
    { open: { t1: 25.5 }, sold: [], told: [undefined, undefined] },
  ],
  [
    "leaves a table free that the other one freed",
    async (a, b) => {
      await a.tap("voidticket")
      await b.tap("back")
    },
    { open: {}, sold: [], told: [undefined, undefined] },
  ],
  [
    "can't sell what the other one has just sold",
    async (a, b) => {
      await tapAll(b, "topay", "pm:card")
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("settle")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "leaves a sold ticket closed",
    async (a, b) => {
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("back")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", undefined] },
  ],
  [
    "adds to a ticket that the other one sold",
    async (a, b) => {
      await tapAll(a, ...PAY_BY_CARD)
      await tapAll(b, ...WINE)
    },
    { open: { t1: 5.5 }, sold: [14.5], told: ["Encaissement validé · 14,50 €", ADDED_SINCE] },
  ],
  [
    "adds to a ticket that the other one added to and sold",
    async (a, b) => {
      await tapAll(a, ...BURGER, ...PAY_BY_CARD)
      await tapAll(b, ...BURGER)
    },
    { open: { t1: 14.5 }, sold: [29], told: ["Encaissement validé · 29,00 €", ADDED_SINCE] },
  ],
  [
    "adds to a ticket that the other one took something off and sold",
    async (a, b) => {
      await tapAll(a, ...WINE, `qdec:${a.pos.cur()?.lines[0]?.lineId}`, ...PAY_BY_CARD)
      await tapAll(b, ...WINE)
    },
    { open: { t1: 5.5 }, sold: [5.5], told: ["Encaissement validé · 5,50 €", ADDED_SINCE] },
  ],
  [
    "adds one of what the other one took one off, and goes on",
    async (a, b) => {
      await tapAll(a, ...BURGER)
      await tapAll(b, "back", "table:t1")
      await tapAll(a, ...BURGER, "back")
      await b.tap(`qdec:${b.pos.cur()?.lines[0]?.lineId}`)
      await b.pass(3000)
      await tapAll(b, ...WINE, "back")
    },
    { open: { t1: 34.5 }, sold: [], told: [undefined, undefined] },
  ],
  [
    "sends a ticket to the kitchen that the other one sold",
    async (a, b) => {
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("send")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "takes payment for what the other one added",
    async (a, b) => {
      await tapAll(a, ...WINE, "back")
      await tapAll(b, ...PAY_BY_CARD)
    },
    { open: {}, sold: [20], told: [undefined, "Encaissement validé · 20,00 €"] },
  ],
  [
    "adds to what the other one added, once it takes the ticket up again",
    async (a, b) => {
      await tapAll(a, ...WINE, "back")
      await tapAll(b, "tab:floor", "table:t1", ...BURGER, "back")
    },
    { open: { t1: 34.5 }, sold: [], told: [undefined, undefined] },
  ],
  [
    "doesn't take an earlier sale with the same payment for its own",
    async (a, b) => {
      for (const till of [a, b]) await tapAll(till, "topay", "pm:card")
      await a.tap("settle")
      await b.pass(120_000)
      await b.tap("settle")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "is told that the ticket is sold when it goes to the payment",
    async (a, b) => {
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("topay")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "is told that the ticket is sold when it takes a payment",
    async (a, b) => {
      await b.tap("topay")
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("pm:card")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "doesn't take the other one's sale for its own",
    async (a, b) => {
      await tapAll(b, "topay", "pm:cash", "cash-ok")
      await tapAll(a, ...PAY_BY_CARD)
      await b.tap("settle")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", CLOSED_ELSEWHERE] },
  ],
  [
    "can't move a ticket that the other one sold",
    async (a, b) => {
      await tapAll(a, ...PAY_BY_CARD)
      await tapAll(b, "transfer", "moveto:t2")
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €", "Table occupée"] },
  ],
])("a second till %s", async (_, happens, outcome) => {
  const register = new StandInRegister(restaurant)
  const a = openTill(register)
  await serve(a, "t1", ...BURGER)
  const b = openTill(register)
  await b.tap("table:t1")
  await happens(a, b)
  await a.pass(30_000)
  expect(outcomeOf(register, a, b)).toEqual(outcome)
})

const sellsTable = async (till: TillAtWork): Promise<void> => {
  await till.pass(8000)
  await tapAll(till, "table:t1", ...PAY_BY_CARD, "receipt-new", "tab:floor")
}

/** A burger is ordered at table 1 by the first till; the second one closes the service. */
test.each<[string, (a: TillAtWork, b: TillAtWork) => Promise<void>, (a: TillAtWork) => Promise<void>, Outcome["open"]]>(
  [
    [
      "something was added offline",
      async (a, b) => {
        a.road = "away"
        await tapAll(a, ...WINE, "back")
        await sellsTable(b)
      },
      async () => {},
      { t1: 5.5 },
    ],
    [
      "something is added an hour later, from a sheet that stood open",
      async (a, b) => {
        await tapAll(a, "cat:plats", "prod:pizza")
        await sellsTable(b)
      },
      (a) => a.tap("modadd"),
      { t1: 12 },
    ],
    [
      "something was added after the answer to its sale was lost",
      async (a) => {
        await tapAll(a, "topay", "pm:card")
        a.road = "lost"
        await a.tap("settle")
        a.road = "away"
        await tapAll(a, "tab:order", ...WINE)
      },
      async () => {},
      { t1: 5.5 },
    ],
    [
      "it is validated again, since the answer to its sale was lost",
      async (a) => {
        await tapAll(a, "topay", "pm:card")
        a.road = "lost"
        await a.tap("settle")
      },
      (a) => a.tap("settle"),
      {},
    ],
  ],
)("what was sold before the service ended isn't open again when %s", async (_, before, after, open) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await tapAll(b, "service", "svc-open")
  await serve(a, "t1", ...BURGER)
  await before(a, b)
  await tapAll(b, "service", "svc-close")
  a.road = "open"
  await a.pass(3_600_000)
  await after(a)
  await a.pass(60_000)
  expect(outcomeOf(register, a, b)).toEqual({
    open,
    sold: [],
    told: [open.t1 ? ADDED_SINCE : CLOSED_ELSEWHERE, "Service clôturé · CA 14,50 €"],
  })
})

test.each([
  ["looking at it", "back", undefined],
  ["who wants to free it", "voidticket", "Annulation impossible. Réessayez."],
])("a table that only the other till knows to be in use isn't freed by %s", async (_, leaves, told) => {
  const register = new StandInRegister(restaurant)
  const a = openTill(register)
  await serve(a, "t1")
  const b = openTill(register)
  await b.tap("table:t1")
  await tapAll(a, ...BURGER, "back")
  await b.tap(leaves)
  await b.pass(10_000)
  expect(outcomeOf(register, b)).toEqual({ open: { t1: 14.5 }, sold: [], told: [told] })
  expect(b.text).toContain("14,50 €")
})

/** Table 1 is open without an order at the first till, and the second one takes its guests' order. */
test.each<[string, (a: TillAtWork, serves: () => Promise<void>) => Promise<void>]>([
  [
    "is offline",
    async (a, serves) => {
      await serves()
      a.road = "away"
      await a.tap("back")
    },
  ],
  [
    "was offline before they ordered",
    async (a, serves) => {
      a.road = "away"
      await tapAll(a, "cov:+", "voidticket")
      await serves()
    },
  ],
  [
    "has just counted them",
    async (a, serves) => {
      await serves()
      a.slowness = 300
      await tapAll(a, "cov:+", "back")
    },
  ],
  [
    "takes its own wine off again while it is offline",
    async (a, serves) => {
      await tapAll(a, ...WINE)
      await a.pass(500)
      a.road = "away"
      await a.tap(`qdec:${a.pos.cur()?.lines[0]?.lineId}`)
      await serves()
      await a.tap("back")
    },
  ],
])("guests keep their order when a till that knows of none leaves their table and %s", async (_, happens) => {
  for (const reloads of [false, true]) {
    const register = new StandInRegister(restaurant)
    const [a, b] = [openTill(register), openTill(register)]
    await serve(a, "t1")
    await b.pass(8000)
    await happens(a, () => serve(b, "t1", ...BURGER, "back"))
    await a.pass(5000)
    const again = reloads ? openTill(register, a.close()) : a
    again.road = "open"
    await again.pass(60_000)
    expect([reloads, outcomeOf(register, again)]).toEqual([
      reloads,
      { open: { t1: 14.5 }, sold: [], told: [undefined] },
    ])
    expect(again.text).toContain("14,50 €")
  }
})

test.each<[string, Road, ReadonlyArray<string>, number]>([
  ["cancels their reservation", "open", ["res-clear"], 14.5],
  ["cancelled it during an outage", "away", ["res-clear"], 14.5],
  ["seats them, too", "open", ["res-seat", ...WINE], 20],
])("guests who were seated keep their table when another till %s", async (_, road, taps, total) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await tapAll(a, "table:t1", "reserve-from", "res-save")
  await b.pass(8000)
  for (const till of [a, b]) await till.tap("table:t1")
  b.road = road
  if (road === "away") await tapAll(b, ...taps)
  await tapAll(a, "res-seat", ...BURGER, "back")
  if (road === "open") await tapAll(b, ...taps)
  b.road = "open"
  await b.pass(60_000)
  expect([outcomeOf(register).open, register.tables.get("t1")?.status]).toEqual([{ t1: total }, "occupied"])
  expect(b.notices).toEqual([])
})

/** The first till shows the receipt of its last sale while the second one serves table 1. */
test.each<[string, boolean, (a: TillAtWork, b: TillAtWork) => Promise<void>, string, string]>([
  [
    "shows who came meanwhile",
    false,
    async (a) => {
      await a.tap("receipt-new")
      await a.pass(300)
    },
    "Table 1 #2",
    "Encaissement validé · 14,50 €",
  ],
  [
    "tells that the guests it knew have moved",
    false,
    async (a, b) => {
      await a.tap("receipt-new")
      await a.pass(8000)
      await b.tap("table:t1")
      await tapAll(b, "transfer", "moveto:t2", "back")
    },
    "Table 2 #2",
    "Ces clients ont changé de table : Table 2.",
  ],
  [
    "asks for nothing that another tab cashed in",
    true,
    async (a, b) => {
      await b.tap("table:t1")
      await b.pass(500)
      await tapAll(b, ...PAY_BY_CARD)
      await a.pass(60_000)
      await a.tap("receipt-new")
    },
    "Aucune table ouverte",
    CLOSED_ELSEWHERE,
  ],
])("after its receipt a till %s", async (_, areTabs, happens, shown, told) => {
  const register = new StandInRegister(restaurant)
  const a = openTill(register)
  const b = openTill(register, areTabs ? a.kept : storage())
  await serve(a, "t3", ...BURGER)
  await tapAll(a, ...PAY_BY_CARD)
  await b.pass(8000)
  for (const till of [a, b]) till.slowness = 50
  await serve(b, "t1", ...BURGER, "back")
  await b.pass(500)
  await happens(a, b)
  await a.tap("table:t1")
  await a.pass(1000)
  expect([a.text, a.notices.at(-1)]).toEqual([expect.stringContaining(shown), told])
})

test.each([
  ["an order", [], "Encaisser · 20,00 €"],
  ["a payment", ["topay"], "Reste à payer20,00 €"],
])("%s that stands open shows what another till just served", async (_, taps, shown) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER)
  await tapAll(a, ...taps)
  await b.pass(8000)
  await serve(b, "t1", ...WINE)
  await a.pass(8000)
  expect(a.text).toContain(shown)
})

/** The first till frees table 1, where it served a burger, and doesn't know yet what the second one did there. */
test.each<[string, ReadonlyArray<string>, Road, Outcome["open"], string]>([
  ["served wine", WINE, "open", { t1: 20 }, "Encaisser · 20,00 €"],
  ["served wine before an outage", WINE, "away", { t1: 5.5 }, "5,50 €"],
  ["moved the guests", ["transfer", "moveto:t2"], "open", { t2: 14.5 }, "Table 2 #1"],
  ["moved the guests before an outage", ["transfer", "moveto:t2"], "away", { t2: 14.5 }, "14,50 €"],
])("a table that is freed loses nothing of what another till %s", async (_, actions, road, open, shown) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER)
  await b.pass(8000)
  await serve(b, "t1", ...actions)
  a.road = road
  await a.tap("voidticket")
  a.road = "open"
  await a.pass(60_000)
  expect([outcomeOf(register).open, a.text]).toEqual([open, expect.stringContaining(shown)])
  expect(a.notices.includes("Annulation impossible. Réessayez.")).toBe(road === "open")
})

test("a seat that was chosen leaves room for what the other till adds", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER)
  await tapAll(a, `line:${a.pos.cur()?.lines[0]?.lineId}`, "seat:1", "sheet:close", "tab:floor")
  await b.pass(8000)
  await serve(b, "t1", ...WINE)
  await a.pass(8000)
  await tapAll(a, "table:t1", ...PAY_BY_CARD)
  expect(register.sales).toMatchObject([{ total: 20, items: [{ seat: 1 }, { seat: 0 }] }])
})

/** Both know a burger at table 1. The second till adds wine, and the first one takes the table up before it knows. */
test.each<[string, ReadonlyArray<string>, number]>([
  ["adds something before the register has answered", [...BURGER, "back"], 34.5],
  ["adds something from a sheet", ["cat:plats", "prod:pizza", "modadd", "back"], 32],
  ["has looked for a customer", ["cat:vins", "client-open", "sheet:close"], 20],
  ["has one more of what there was", [...BURGER, ...BURGER], 49],
])("what another till just added stays on the bill when a waiter %s", async (_, actions, total) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER)
  await a.tap("back")
  await b.pass(8000)
  await serve(b, "t1", ...WINE, "back")
  a.slowness = 150
  await a.tap("table:t1")
  for (const action of actions) {
    await a.tap(action)
    await a.pass(100)
  }
  await a.pass(3000)
  expect(outcomeOf(register).open).toEqual({ t1: total })
  if (a.offers("topay")) expect(a.text).toContain(`Encaisser · ${total.toFixed(2).replace(".", ",")} €`)
})

/** Table 1 has a burger and wine. The first till orders another burger and loses its connection, and the second till serves on. */
test.each<[string, (b: TillAtWork) => Promise<void>, Outcome["open"]]>([
  ["orders wine", (b) => tapAll(b, ...WINE, ...WINE, "send"), { t1: 45.5 }],
  ["orders the same", (b) => tapAll(b, ...BURGER), { t1: 49 }],
  ["takes the wine off", (b) => b.tap(`qdec:${b.pos.cur()?.lines[1]?.lineId}`), { t1: 29 }],
  ["moves the guests", (b) => tapAll(b, "transfer", "moveto:t2"), { t2: 34.5 }],
])("what two tills order counts once when the other one %s during an outage", async (_, happens, open) => {
  for (const arrived of [false, true]) {
    for (const reloads of [false, true]) {
      const register = new StandInRegister(restaurant)
      const [a, b] = [openTill(register), openTill(register)]
      await serve(a, "t1", ...BURGER, ...WINE)
      await a.pass(8000)
      const answers = arrived ? cutOff(register, "saveTicket") : undefined
      if (!arrived) a.road = "away"
      await tapAll(a, ...BURGER)
      await a.pass(400)
      a.road = "away"
      answers?.mockRestore()
      await a.tap("back")
      await serve(b, "t1")
      await happens(b)
      await b.pass(5000)
      const again = reloads ? openTill(register, a.close()) : a
      again.road = "open"
      await again.pass(60_000)
      expect([arrived, reloads, outcomeOf(register).open]).toEqual([arrived, reloads, open])
    }
  }
})

test("a till that is loaded again after an outage brings nothing back of what was paid before the service ended", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await tapAll(b, "service", "svc-open")
  await serve(a, "t1", ...BURGER)
  a.road = "away"
  await tapAll(a, ...WINE, "back")
  await sellsTable(b)
  await tapAll(b, "service", "svc-close")
  const again = openTill(register, a.close())
  await again.pass(60_000)
  expect(outcomeOf(register, again)).toEqual({ open: { t1: 5.5 }, sold: [], told: [ADDED_SINCE] })
})

/** Burger and wine are paid by card at the first till, which hasn't validated yet. */
test.each<[string, (wine: string) => ReadonlyArray<string>, string, number]>([
  ["took off", (wine) => [`qdec:${wine}`], "Trop perçu5,50 €", 14.5],
  ["added", (wine) => [`qinc:${wine}`], "Reste à payer5,50 €", 25.5],
  ["discounted", () => ["discount", "disc:pct:10"], "Trop perçu2,00 €", 18],
])("guests pay what they owe, also when another till just %s something", async (_, changes, due, total) => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER, ...WINE)
  await b.pass(8000)
  await b.tap("table:t1")
  await tapAll(a, "topay", "pm:card")
  await tapAll(b, ...changes(a.pos.cur()?.lines[1]?.lineId ?? ""))
  await b.pass(500)
  await a.tap("settle")
  expect([a.text, a.notices]).toEqual([
    expect.stringContaining(due),
    ["La note a changé sur une autre caisse : vérifiez-la puis encaissez."],
  ])
  await tapAll(a, "payrm:0", "pm:card", "settle")
  expect(register.sales).toMatchObject([{ total, payments: [{ amount: total }] }])
})

test("guests get back what they paid for something that another till takes off while they pay", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER, ...WINE)
  await b.pass(8000)
  await b.tap("table:t1")
  await tapAll(a, "topay", "pm:card")
  a.distance = 500
  await a.tap("settle")
  await a.pass(600)
  await b.tap(`qdec:${b.pos.cur()?.lines[1]?.lineId}`)
  await b.pass(3000)
  expect([register.sales.map(({ total }) => total), a.notices]).toEqual([
    [14.5],
    ["Encaissement validé · 14,50 €", "La note a changé sur une autre caisse. Trop perçu, à rendre : 5,50 €."],
  ])
})

test("two waiters who serve the same table at once both have their say", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER, ...WINE)
  await b.pass(8000)
  await b.tap("table:t1")
  const [burger, wine] = a.pos.cur()?.lines ?? []
  await tapAll(a, `qinc:${burger?.lineId}`, `line:${wine?.lineId}`, "seat:2", "sheet:close")
  await a.pass(500)
  await tapAll(b, `qinc:${burger?.lineId}`, `qdec:${wine?.lineId}`, "cat:plats", "prod:pizza", "modadd")
  await b.pass(500)
  await tapAll(a, "cov:+", `line:${burger?.lineId}`, "seat:1", "sheet:close")
  await a.pass(500)
  expect([...register.tickets.values()]).toMatchObject([
    {
      covers: 3,
      total: 55.5,
      lines: [
        { name: "Burger", qty: 3, seat: 1 },
        { name: "Pizza", qty: 1 },
      ],
    },
  ])
})

test("what others order stays when a till's own orders arrive without an answer, again and again", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await serve(a, "t1", ...BURGER)
  const answers = cutOff(register, "saveTicket")
  await tapAll(a, ...BURGER)
  await a.pass(400)
  answers.mockRestore()
  await a.pass(10_000)
  await serve(b, "t1", ...WINE)
  const again = cutOff(register, "saveTicket")
  await a.tap("back")
  again.mockRestore()
  await a.pass(10_000)
  await tapAll(a, "table:t1", ...BURGER)
  await a.pass(1000)
  expect(outcomeOf(register).open).toEqual({ t1: 49 })
})

test("a till goes on hearing of a ticket whose last change was only taken at the second try", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  register.refusals.set("saveTicket", [503, {}])
  await serve(a, "t1", ...BURGER)
  await a.tap("back")
  register.refusals.clear()
  await a.pass(30_000)
  await serve(b, "t1", ...BURGER, "back")
  await a.pass(30_000)
  await tapAll(a, "table:t1", ...PAY_BY_CARD)
  expect(outcomeOf(register)).toEqual({ open: {}, sold: [29], told: [] })
})

/** How many dishes the kitchen is told of: a line is new to it when a save marks it as sent. */
const listenInKitchen = (register: StandInRegister): (() => number) => {
  let cooked = 0
  const answer = register.answer.bind(register)
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    const { id, lines = [] } = (body?.ticket ?? {}) as Partial<Ticket>
    const known = register.tickets.get(id ?? "")?.lines.filter(({ sent }) => sent) ?? []
    const told = lines.filter((line) => line.sent && !known.some(({ lineId }) => lineId === line.lineId))
    cooked += told.reduce((sum, { qty }) => sum + qty, 0)
    return answer(address, body)
  })
  return () => cooked
}

test.each<[string, Road, { readonly a?: ReadonlyArray<string>; readonly b?: ReadonlyArray<string> }]>([
  ["added one", "open", {}],
  ["added one offline", "away", {}],
  ["added one and never heard whether it arrived", "lost", {}],
  ["added one and sent all offline", "away", { a: ["send"] }],
  ["sent all without an answer", "lost", { a: ["send"] }],
  ["added one like the other", "away", { b: BURGER }],
])(
  "each dish is cooked once when a till %s while another sent the same to the kitchen",
  async (_, road, { a = [], b = [] }) => {
    const register = new StandInRegister(restaurant)
    const cooked = listenInKitchen(register)
    const [one, other] = [openTill(register), openTill(register)]
    await serve(one, "t1", ...BURGER, ...BURGER)
    await other.pass(8000)
    one.road = "away"
    await serve(other, "t1", ...b)
    await other.tap("send")
    one.road = road
    await tapAll(one, ...BURGER, ...a)
    await one.pass(10_000)
    one.road = "open"
    await one.pass(60_000)
    if (one.offers("send")) await one.tap("send")
    const ordered = b.length > 0 ? 4 : 3
    expect([cooked(), outcomeOf(register).open]).toEqual([ordered, { t1: ordered * 14.5 }])
  },
)

test("guests whose table was opened by two tills at once are served and pay at another one", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  await b.tap("table:t1")
  await serve(a, "t1", ...BURGER)
  await tapAll(b, "covers-open", ...WINE)
  await b.pass(1000)
  expect(b.notices.at(-1)).toBe("Table déjà occupée")
  await tapAll(b, "transfer", "moveto:t2")
  expect([outcomeOf(register, b).told, outcomeOf(register).open]).toEqual([["Table transférée"], { t1: 14.5, t2: 5.5 }])
  await b.tap("tab:floor")
  await b.pass(30_000)
  await tapAll(b, "table:t2", ...PAY_BY_CARD)
  expect(outcomeOf(register).sold).toEqual([5.5])
})

test("a till whose table was given away while it was offline is told so and what helps, and its other tables can be paid", async () => {
  const register = new StandInRegister(restaurant)
  const [a, b] = [openTill(register), openTill(register)]
  a.road = "away"
  for (const table of ["t2", "t3"]) {
    await serve(a, table, ...BURGER)
    await a.tap("back")
  }
  await tapAll(a, "table:t3", "transfer", "moveto:t1", "back")
  await serve(b, "t2", ...WINE)
  a.road = "open"
  await a.pass(60_000)
  const told = "Table 2 n'a pas pu être enregistrée. Ouvrez cette commande et touchez « Transférer » ou « Libérer »."
  await tapAll(a, "table:t1", ...PAY_BY_CARD)
  expect(outcomeOf(register, a)).toEqual({
    open: { t2: 5.5 },
    sold: [14.5],
    told: ["Encaissement validé · 14,50 €"],
  })
  const held = Object.values(a.pos.state().tickets).find(({ total }) => total === 14.5)
  await tapAll(a, "receipt-new", "tab:floor", `jumpticket:${held?.id}`, ...PAY_BY_CARD)
  expect(a.notices.slice(-2)).toEqual(["Table déjà occupée", told])
  await tapAll(a, "tab:order", "voidticket")
  await a.pass(30_000)
  expect([outcomeOf(register).open, a.text]).toEqual([{ t2: 5.5 }, expect.stringContaining("En ligne")])
})

test.each<[string, string, (till: TillAtWork, register: StandInRegister) => Promise<void>, Outcome]>([
  [
    "a discount that was refused",
    "isn't settled at another sum",
    async (till, register) => {
      register.refusals.set("saveTicket", [403, { error: "denied" }])
      await tapAll(till, "discount", "disc:pct:20", ...PAY_BY_CARD)
    },
    { open: { t1: 14.5 }, sold: [], told: ["Remise : rôle insuffisant"] },
  ],
  [
    "an article that couldn't be saved",
    "isn't settled without it",
    async (till, register) => {
      register.refusals.set("saveTicket", [500, {}])
      await tapAll(till, ...WINE, ...PAY_BY_CARD)
    },
    { open: { t1: 14.5 }, sold: [], told: ["Échec d'enregistrement"] },
  ],
  [
    "a sale whose answer was cut off",
    "is found",
    async (till, register) => {
      cutOff(register, "settle")
      await tapAll(till, ...PAY_BY_CARD)
    },
    { open: {}, sold: [14.5], told: ["Encaissement validé · 14,50 €"] },
  ],
  [
    "a settlement that never reached the register",
    "is to be validated again",
    async (till, register) => {
      register.refusals.set("settle", [502, {}])
      await tapAll(till, ...PAY_BY_CARD)
    },
    {
      open: { t1: 14.5 },
      sold: [],
      told: ["Le serveur a mis trop de temps à répondre. Validez à nouveau : la vente ne sera pas comptée deux fois."],
    },
  ],
  [
    "a table whose freeing was cut off",
    "is free",
    async (till, register) => {
      cutOff(register, "voidTicket")
      await till.tap("voidticket")
    },
    { open: {}, sold: [], told: [undefined] },
  ],
])("%s %s", async (_, _then, happens, outcome) => {
  const register = new StandInRegister(restaurant)
  const till = openTill(register)
  await serve(till, "t1", ...BURGER)
  await happens(till, register)
  await till.pass(30_000)
  expect(outcomeOf(register, till)).toEqual(outcome)
})
