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
