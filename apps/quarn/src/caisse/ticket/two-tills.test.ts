import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T19:00:00Z") }))
afterEach(() => vi.useRealTimers())

/** Two tills of a restaurant that both show the same table, with a burger on it. */
const atOneTable = async () => {
  const register = new StandInRegister(restaurant)
  const open = () =>
    new TillAtWork({ boot: bootOf(restaurant, { state: structuredClone(register.state) as never }), register })
  const one = open()
  await one.tap("table:t1")
  await one.tap("covers-open")
  await one.tap("prod:burger")
  await one.pass(400)
  const other = open()
  await other.tap("table:t1")
  return { register, one, other }
}

const addWine = async (till: TillAtWork) => {
  await till.tap("cat:vins")
  await till.tap("prod:rouge")
}
const linesOf = (register: StandInRegister) =>
  [...register.tickets.values()].map(({ lines }) => lines.map(({ name, qty }) => `${qty} ${name}`))
const linesOn = (till: TillAtWork) => till.pos.cur()?.lines.map(({ name, qty }) => `${qty} ${name}`)

test("what two tills change on one table at the same time all stays", async () => {
  const { register, one, other } = await atOneTable()
  const [burger] = one.pos.cur()?.lines ?? []
  await addWine(one)
  await other.tap(`qinc:${burger?.lineId}`)
  await other.tap("cov:+")
  await one.pass(1000)
  expect(linesOf(register)).toEqual([["2 Burger", "1 Verre de rouge"]])
  await other.tap(`qdec:${burger?.lineId}`)
  await other.tap(`qdec:${burger?.lineId}`)
  await one.pass(8000)
  expect([linesOn(one), linesOn(other)]).toEqual([["1 Verre de rouge"], ["1 Verre de rouge"]])
  expect(one.pos.cur()?.covers).toBe(3)
  expect(one.text).toContain("Encaisser · 5,50 €")
})

test.each<[string, ReadonlyArray<string>, string]>([
  ["sold", ["topay", "pm:card", "settle"], "« Table 1 » a été encaissé sur une autre caisse."],
  ["cancelled", ["voidticket"], "« Table 1 » a été annulé sur une autre caisse."],
])(
  "a table that another till has %s isn't opened again, and what was added meanwhile is kept",
  async (_, how, notice) => {
    const { register, one, other } = await atOneTable()
    for (const action of how) await one.tap(action)
    await addWine(other)
    await other.pass(1000)
    expect(other.notices[0]).toBe(notice)
    expect(linesOf(register)).toEqual([["1 Verre de rouge"]])
    expect(other.pos.cur()).toBeNull()
  },
)

test("a change made while the register was away is added to what others did meanwhile", async () => {
  const { register, one, other } = await atOneTable()
  one.road = "lost"
  await addWine(one)
  await one.pass(1000)
  one.road = "away"
  await addWine(one)
  await other.tap("prod:burger")
  await other.pass(8000)
  one.road = "open"
  await one.pass(40_000)
  expect(linesOf(register)).toEqual([["2 Burger", "2 Verre de rouge"]])
  expect([linesOn(one), linesOn(other)]).toEqual([
    ["2 Burger", "2 Verre de rouge"],
    ["2 Burger", "2 Verre de rouge"],
  ])
})
