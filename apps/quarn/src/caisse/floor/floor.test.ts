import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

// With fake timers nothing scheduled runs by itself; a test has to let time pass for requests and
// refreshes to happen.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T18:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * The const assertion keeps "door" a literal type instead of widening it to string.
 */
const room = { ...restaurant.floor, objects: [{ type: "door", x: 0, y: 180, w: 20, h: 60 }] } as const

const openRoom = () => {
  const register = new StandInRegister(restaurant)
  return {
    register,
    till: new TillAtWork({ boot: bootOf({ ...restaurant, floor: room }), register }),
  }
}

/** Two guests at table 1 with a burger. */
const serveTable = async (till: TillAtWork): Promise<void> => {
  await till.tap("table:t1")
  await till.tap("covers-open")
  await till.tap("prod:burger")
  await till.pass(400)
  await till.tap("back")
}

test("the room shows each table as it is, narrowed by zone, state and name", async () => {
  const { till, register } = openRoom()
  expect(till.text).toContain("Porte")
  await serveTable(till)
  expect(till.text).toContain("En cours114,50 €")
  // Written straight into the register, so the till learns of it only as time passes.
  register.tables.set("t2", { status: "reserved", name: "Roy" })
  await till.pass(7000)
  await till.tap("floormode:list")
  expect(till.text).toContain("Roy2c")
  await till.tap("floorstatus:free")
  // Table 1 is occupied and table 2 reserved, which leaves one free table of three.
  expect(till.text).toContain("1 table correspondante")
  // The filters add up: table 2 exists, but it is reserved and the status filter still asks for
  // free ones.
  await till.type("floor-search", "table 2")
  expect(till.text).toContain("Aucune table correspondante")
  await till.tap("floorreset")
  expect(till.text).toContain("3 tables")
  await till.tap("sec:salle")
  // The zone holds all three tables, yet the wording changes because a zone is chosen.
  expect(till.text).toContain("3 tables correspondantes")
})

test("guests who asked for their bill still have their order", async () => {
  const { till, register } = openRoom()
  await serveTable(till)
  // Spreads the register's own record, so that only the status changes and the rest of the table's
  // entry remains.
  register.tables.set("t1", { ...register.tables.get("t1"), status: "bill" })
  await till.pass(7000)
  expect(till.text).toContain("à encaisser14,50 €")
  await till.tap("table:t1")
  expect(till.pos.cur()?.lines).toMatchObject([{ name: "Burger" }])
})

// Two sales each: 2 × 14.50 gives 29.00 for the restaurant, and 2 × 49.00 gives 98.00 with an
// average of 49.00 for the shop.
test.each([
  [restaurant, "burger", "29,00 €CA service2Tickets réglés"],
  [boutique, "shirt", "98,00 €Chiffre du jour2Tickets réglés49,00 €Ticket moyen"],
])("the home screen tells what was sold (%#)", async (establishment, item, figures) => {
  const till = new TillAtWork({ boot: bootOf(establishment), register: new StandInRegister(establishment) })
  for (let sale = 0; sale < 2; sale += 1) {
    for (const action of ["tab:floor", "quick", `prod:${item}`, "tab:pay", "pm:card", "settle", "receipt-new"])
      await till.tap(action)
  }
  await till.tap("tab:floor")
  expect(till.text).toContain(figures)
})

test.each(["open", "away"] as const)("a ticket moves to another table while the register is %s", async (road) => {
  const { till, register } = openRoom()
  await serveTable(till)
  await till.tap("table:t1")
  await till.tap("transfer")
  // The ticket's present table is not among those offered.
  expect(till.text).not.toContain("Table 1 · 4p")
  // Set only now, so that in the "away" case the order has already been taken and just the move
  // meets the outage.
  till.road = road
  await till.tap("moveto:t3")
  expect(till.pos.cur()).toMatchObject({ tableId: "t3", label: "Table 3" })
  await till.tap("back")
  // Checked before the road opens again: the till has to show the move from its own state, with or
  // without the register.
  expect(till.pos.state().tables).toMatchObject({ t3: { status: "occupied" } })
  expect(till.pos.state().tables.t1).toBeUndefined()
  till.road = "open"
  await till.pass(60_000)
  // After the outage the register must know table 3 alone, without a leftover entry for table 1.
  expect([...register.tables.keys()]).toEqual(["t3"])
})

test("a move that is answered late leaves the sheet open that is open by then", async () => {
  const { till } = openRoom()
  await serveTable(till)
  for (const action of ["table:t1", "transfer"]) await till.tap(action)
  // The move is still unanswered while the next taps close its sheet and open the cash sheet.
  till.slowness = 3000
  for (const action of ["moveto:t2", "sheet:close", "topay", "pm:cash"]) await till.tap(action)
  await till.pass(7000)
  // The late answer still gives its notice, but must not close the cash sheet.
  expect([till.notices, till.pos.sheet()?.kind]).toEqual([["Table transférée"], "cash"])
})

test.each(["open", "away"] as const)(
  "what is ordered while guests change tables is on their bill (%s)",
  async (road) => {
    const { till, register } = openRoom()
    await serveTable(till)
    for (const action of ["table:t1", "transfer"]) await till.tap(action)
    Object.assign(till, { road, slowness: 1500, patience: 1500 })
    // Table 1 is tapped again while its move is under way, so the second burger has to follow the
    // ticket to table 2.
    for (const action of ["moveto:t2", "sheet:close", "back", "table:t1", "prod:burger", "back"]) await till.tap(action)
    await till.pass(5000)
    till.road = "open"
    await till.pass(30_000)
    expect(till.text).toContain("En cours229,00 €")
    // Two burgers at 14.50 on one ticket; a second ticket or a total of 14.5 would mean that the
    // late order went astray.
    expect([...register.tickets.values()]).toMatchObject([{ tableId: "t2", total: 29 }])
    // They pay at another till.
    for (const open of [register.tickets, register.tables]) open.clear()
    // Tickets and tables are both gone from the register, and the till has to drop its own copy as
    // well.
    await till.pass(20_000)
    expect(till.text).not.toContain("En cours2")
  },
)

test("guests who change tables just before an outage have no dish twice on their bill", async () => {
  const { till, register } = openRoom()
  await serveTable(till)
  Object.assign(till, { slowness: 1500, distance: 300 })
  for (const action of ["table:t1", "prod:burger"]) await till.tap(action)
  await till.pass(400)
  for (const action of ["transfer", "moveto:t2", "sheet:close", "prod:burger", "back"]) await till.tap(action)
  await till.pass(6700)
  till.road = "away"
  await till.pass(5000)
  till.road = "open"
  await till.pass(30_000)
  // Three burgers were ordered: at the start, before the move and after it. 3 × 14.50 is 43.5; a
  // line sent twice would give more.
  expect([...register.tickets.values()]).toMatchObject([{ tableId: "t2", total: 43.5 }])
})

test("of two tables that are tapped quickly the ticket names the one that it has", async () => {
  const { till, register } = openRoom()
  await serveTable(till)
  await till.tap("table:t1")
  await till.tap("transfer")
  till.slowness = 300
  await till.tap("moveto:t2")
  await till.tap("moveto:t3")
  await till.pass(1000)
  // The later tap wins at the till and at the register alike, although the first move was still
  // unanswered.
  expect([till.pos.cur()?.label, [...register.tables.keys()]]).toEqual(["Table 3", ["t3"]])
})

test("a table that was taken meanwhile keeps its guests, and the ticket its place", async () => {
  const { till, register } = openRoom()
  await serveTable(till)
  register.tables.set("t2", { status: "occupied", ticketId: "tk_other" })
  await till.tap("table:t1")
  await till.tap("transfer")
  expect(["moveto:t2", "moveto:t3"].filter((action) => till.offers(action))).toEqual(["moveto:t3"])
  // The till still offers table 3 as free, so only the register's answer can tell that it is
  // taken.
  register.refusals.set("moveTicket", [409, { error: "table_busy" }])
  await till.tap("moveto:t3")
  expect(till.notices).toEqual(["Table occupée"])
  expect(till.pos.cur()?.tableId).toBe("t1")
})

test("a reservation holds its table until it is cancelled or its guests sit down", async () => {
  const { till, register } = openRoom()
  for (const action of ["table:t2", "reserve-from", "res-save", "table:t2"]) await till.tap(action)
  till.road = "away"
  await till.tap("res-clear")
  // The reservation disappears from the screen during the outage; the register is only checked
  // once the road is open again.
  expect(till.text).not.toContain("Réservée2")
  till.road = "open"
  await till.pass(30_000)
  expect(register.tables.size).toBe(0)
  await till.tap("table:t2")
  await till.tap("reserve-from")
  await till.type("res-name", "Famille Roy")
  await till.type("res-cov", "6")
  await till.tap("res-save")
  expect(register.tables.get("t2")).toMatchObject({ status: "reserved", name: "Famille Roy", covers: 6 })
  await till.tap("table:t2")
  expect(till.text).toContain("Famille Roy · 20:00 · 6 couv.")
  await till.tap("res-seat")
  // The six guests of the reservation become the covers of the new ticket.
  expect(till.pos.cur()).toMatchObject({ tableId: "t2", covers: 6 })
  expect(register.tables.get("t2")?.status).toBe("occupied")
})
