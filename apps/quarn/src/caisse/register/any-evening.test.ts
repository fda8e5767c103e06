import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { randomOf } from "../stand-in/random.fixture.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { type Road, storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const CENTS = { burger: 1450, pizza: 1200, rouge: 550 }
type Article = keyof typeof CENTS
const TAPS: Readonly<Record<Article, ReadonlyArray<string>>> = {
  burger: ["cat:plats", "prod:burger"],
  pizza: ["cat:plats", "prod:pizza", "modadd"],
  rouge: ["cat:vins", "prod:rouge"],
}
const TABLES = ["t1", "t2", "t3"]
const ROADS: ReadonlyArray<Road> = ["open", "open", "open", "resent", "lost", "away"]

const shownCents = (text: string): number => {
  const [, euros = "0", cents = "0"] = /Encaisser · ([\d ]+),(\d\d)/.exec(text) ?? []
  return Number(euros.replaceAll(" ", "")) * 100 + Number(cents)
}

/** Two waiters with a till each serve the same tables, and a notebook holds what each table owes. */
class AnyEvening {
  readonly register = new StandInRegister(restaurant)
  readonly #random: (below: number) => number
  readonly #tills: ReadonlyArray<TillAtWork>
  readonly #owed = new Map(TABLES.map((table) => [table, 0]))
  /** Whose till may know more of a table than the register does. */
  readonly #holders = new Map<string, TillAtWork>()
  #cashedIn = 0
  readonly faults: Array<string> = []

  constructor(seed: number, areTabs: boolean) {
    this.#random = randomOf(seed)
    const boot = bootOf(restaurant)
    const kept = storage()
    this.#tills = [0, 1].map(() => new TillAtWork({ boot, register: this.register, kept: areTabs ? kept : storage() }))
    const answer = this.register.answer.bind(this.register)
    vi.spyOn(this.register, "answer").mockImplementation((address, body) => {
      const { discount } = (body?.ticket ?? {}) as { readonly discount?: { readonly value: number } | null }
      return (discount?.value ?? 0) > 10 ? [403, { error: "denied" }] : answer(address, body)
    })
  }

  #any<One>(from: ReadonlyArray<One>): One {
    return from[this.#random(from.length)] as One
  }

  async #tap(till: TillAtWork, ...actions: ReadonlyArray<string>): Promise<void> {
    for (const action of actions) if (till.offers(action)) await till.tap(action)
  }

  #owes(table: string): number {
    return this.#owed.get(table) ?? 0
  }

  /** The waiter opens a table and reads its bill. */
  async #open(till: TillAtWork, table: string): Promise<void> {
    await this.#tap(till, "sheet:close", this.#any(["back", "tab:floor"]), "tab:floor")
    await till.pass(this.#any([500, 8000]))
    const isThere = () => till.offers("covers-open") || (till.offers("back") && till.pos.cur()?.tableId === table)
    // Its last guests may just be leaving.
    for (let tries = 0; tries < 400 && !isThere(); tries += 1) {
      await this.#tap(till, `table:${table}`)
      await till.pass(100)
    }
    await this.#tap(till, "covers-open")
    await till.pass(till.slowness + till.distance + 500)
    const shown = shownCents(till.text)
    if (shown !== this.#owes(table)) this.faults.push(`${table} shows ${shown}, owes ${this.#owes(table)}`)
  }

  async #order(till: TillAtWork, table: string): Promise<void> {
    for (let count = this.#random(4); count > 0; count -= 1) {
      const article = this.#any(Object.keys(CENTS) as Array<Article>)
      await this.#tap(till, ...TAPS[article])
      this.#owed.set(table, this.#owes(table) + CENTS[article])
    }
    await this.#tap(till, ...this.#any([["send"], []]), "back")
  }

  /** The register refuses it, which the waiter may only notice when the guests pay. */
  async #giveTooMuch(till: TillAtWork): Promise<void> {
    await this.#tap(till, "discount", "disc:pct:20", "topay", "pm:card", "settle")
    await till.pass(30_000)
    await this.#tap(till, "tab:order", "discount", "disc:clear", "back")
  }

  async #free(till: TillAtWork, table: string): Promise<void> {
    await this.#tap(till, "voidticket")
    this.#owed.set(table, 0)
  }

  async #move(till: TillAtWork, table: string): Promise<void> {
    const to = this.#any(TABLES.filter((other) => other !== table && !this.#holders.has(other)).concat(table))
    await this.#tap(till, "transfer")
    if (till.offers(`moveto:${to}`)) {
      await till.tap(`moveto:${to}`)
      await till.pass(60_000)
      if (till.notices.at(-1) === "Table transférée") {
        this.#owed.set(to, this.#owes(table))
        this.#owed.set(table, 0)
        this.#holders.set(to, till)
      }
    }
    await this.#tap(till, "sheet:close", "back")
  }

  async #cashIn(till: TillAtWork, table: string): Promise<void> {
    if (this.#owes(table) === 0) return this.#tap(till, "back")
    await this.#tap(till, "topay", ...this.#any([["split:equal", "pm:card"], []]))
    for (let part = 0; part < 3 && !till.offers("settle"); part += 1)
      await this.#tap(till, ...this.#any([["pm:card"], ["pm:cash", "cash-ok"]]))
    await this.#tap(till, "settle")
    if (till.pos.sheet() === null) await till.pass(40_000)
    // Whatever the till said: it is to be validated again once the connection is back.
    Object.assign(till, { road: "open", slowness: 0, distance: 0 })
    if (till.pos.sheet() === null) await till.pass(40_000)
    await this.#tap(till, "settle")
    await till.pass(1000)
    if (till.pos.sheet()?.kind !== "receipt") this.faults.push(`${table} can't pay: ${till.notices.at(-1)}`)
    await this.#tap(till, "receipt-new")
    this.#cashedIn += this.#owes(table)
    this.#owed.set(table, 0)
  }

  async #serve(): Promise<void> {
    const [till, table] = [this.#any(this.#tills), this.#any(TABLES)]
    const holder = this.#holders.get(table)
    if (holder !== undefined && holder !== till) {
      Object.assign(holder, { road: "open", slowness: 0, distance: 0 })
      await holder.pass(35_000)
      for (const [held, by] of this.#holders) if (by === holder) this.#holders.delete(held)
    }
    // A till that is offline keeps to the tables that it had before.
    if (holder !== till) {
      Object.assign(till, { road: "open", slowness: 0, distance: 0 })
      await till.pass(9000)
    }
    this.#holders.set(table, till)
    const act = this.#any(["order", "order", "order", "look", "look", "tooMuch", "free", "move", "cashIn", "cashIn"])
    await this.#open(till, table)
    if (this.#random(2) === 0) {
      Object.assign(till, {
        road: this.#any(ROADS),
        slowness: this.#any([0, 0, 200, 3000, 11_000]),
        distance: this.#any([0, 0, 200, 3000]),
      })
    }
    if (act === "order") await this.#order(till, table)
    else if (act === "look") await this.#tap(till, ...this.#any([["back"], [], ["topay"]]))
    else if (act === "tooMuch") await this.#giveTooMuch(till)
    else if (act === "free") await this.#free(till, table)
    else if (act === "move") await this.#move(till, table)
    else await this.#cashIn(till, table)
    await till.pass(this.#any([0, 500, 9000]))
  }

  async play(steps: number): Promise<void> {
    for (let step = 0; step < steps && this.faults.length === 0; step += 1) await this.#serve()
    for (const till of this.#tills) Object.assign(till, { road: "open", slowness: 0, distance: 0 })
    await this.#tills[0]?.pass(120_000)
  }

  get counted() {
    const { sales, tickets } = this.register
    const open = TABLES.map((table) => [...tickets.values()].filter(({ tableId }) => tableId === table))
    return {
      sold: sales.reduce((sum, { total }) => sum + Math.round(total * 100), 0),
      paid: sales
        .flatMap(({ payments = [] }) => payments)
        .reduce((sum, { amount }) => sum + Math.round(amount * 100), 0),
      open: open.map((there) => there.reduce((sum, { total }) => sum + Math.round((total ?? 0) * 100), 0)),
    }
  }

  get noted() {
    return { sold: this.#cashedIn, paid: this.#cashedIn, open: TABLES.map((table) => this.#owes(table)) }
  }
}

test.each([
  ...[1, 9, 11, 15, 11064].map((seed) => [seed, "tills"] as const),
  ...[20003, 20041, 20164, 40128, 40143, 70002, 70012].map((seed) => [seed, "tabs"] as const),
])("whatever happens (%d) to two %s, each bill is right and each sale is paid", async (seed, places) => {
  const evening = new AnyEvening(seed, places === "tabs")
  await evening.play(30)
  expect([evening.faults, evening.counted]).toEqual([[], evening.noted])
})
