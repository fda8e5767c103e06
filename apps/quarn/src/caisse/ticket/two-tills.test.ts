import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { randomOf } from "../stand-in/random.fixture.ts"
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

test.each([0, 120, 300])("of two saves that cross on their way (%d ms apart), none is lost", async (apart) => {
  const { register, one, other } = await atOneTable()
  for (const till of [one, other]) Object.assign(till, { distance: 300, slowness: 300 })
  await addWine(one)
  await one.pass(apart)
  await other.tap("prod:burger")
  for (const till of [one, other]) await till.tap("back")
  await one.pass(15_000)
  expect(linesOf(register)).toEqual([["2 Burger", "1 Verre de rouge"]])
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

/** An evening on which two waiters, each with dishes of their own, do anything at all at the same two tables. */
const playEvening = async (seed: number, distance: number) => {
  const random = randomOf(seed * 7919)
  const any = <One>(from: ReadonlyArray<One>): One => from[random(from.length)] as One
  const register = new StandInRegister(restaurant)
  const waiters = ["burger", "rouge"].map((dish) => ({
    dish: `prod:${dish}`,
    till: new TillAtWork({ boot: bootOf(restaurant), register }),
  }))
  for (const { till } of waiters) Object.assign(till, { distance, slowness: distance })
  let ordered = 0
  for (let step = 0; step < 60; step += 1) {
    const { till, dish } = any(waiters)
    const tap = async (...actions: ReadonlyArray<string>) => {
      for (const action of actions) {
        if (!till.offers(action)) continue
        await till.tap(action)
        await till.pass(3 + random(30))
      }
    }
    const order = async () => {
      await tap("cat:vins", ...(dish === "prod:burger" ? ["cat:plats"] : []))
      if (!till.offers(dish) || till.pos.sheet() !== null) return
      ordered += 1
      await tap(dish)
    }
    await any([
      () => tap(`table:${any(["t1", "t2"])}`, "covers-open"),
      order,
      order,
      () => tap(any(["back", "tab:floor"])),
      () => tap("topay", "pm:card", "settle", "receipt-new"),
      () => till.pass(any([50, 400, 2000, 9000])),
      async () => void Object.assign(till, { road: any(["open", "open", "away"]) }),
    ])()
  }
  for (const { till } of waiters) till.road = "open"
  await waiters[0]?.till.pass(90_000)
  const saved = waiters.map(({ till }) => till.pos.save(true))
  await waiters[0]?.till.pass(30_000)
  await Promise.all(saved)
  const served = [
    ...register.sales.flatMap(({ items = [] }) => items),
    ...[...register.tickets.values()].flatMap(({ lines }) => lines),
  ]
  return { ordered, served: served.reduce((sum, { qty }) => sum + qty, 0) }
}

test.each([
  ...[1, 3, 7, 10, 11, 13].map((seed) => [seed, 0] as const),
  ...[7, 14, 27, 40].map((seed) => [seed, 200] as const),
])(
  "whatever two waiters do (%d), %d ms from the register, each dish is sold once or still open",
  async (seed, distance) => {
    const { ordered, served } = await playEvening(seed, distance)
    expect(served).toBe(ordered)
  },
)
