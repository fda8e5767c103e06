import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { Establishment } from "../records/boot.ts"
import { randomOf } from "../stand-in/random.fixture.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { type Road, storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const ROADS: ReadonlyArray<Road> = ["open", "open", "away", "lost"]
const DELAYS = [0, 0, 200, 3000, 12_000]
const PAUSES = [50, 400, 2000, 9000, 25_000]

/** A shop whose user and whose network do anything at all. */
class AnyDay {
  readonly register: StandInRegister
  readonly #shop: Establishment
  readonly #article: string
  readonly #roads = [...ROADS]
  readonly #random: (below: number) => number
  #till: TillAtWork
  #unsure = false
  rungUp = 0

  constructor(shop: Establishment, seed: number) {
    this.#shop = shop
    this.#article = `prod:${shop.menu?.[0]?.id}`
    this.#random = randomOf(seed)
    this.register = new StandInRegister(shop)
    this.#till = this.#open(storage())
    if (shop.floor === undefined) return
    this.#roads.push("resent")
    this.#steps.push(
      () => this.#openTable(),
      () => this.#openTable(),
      () => this.#moveToTable(),
      () => this.#void(),
    )
  }

  #open(kept: ReturnType<typeof storage>): TillAtWork {
    const state = structuredClone(this.register.state) as never
    return new TillAtWork({ boot: bootOf(this.#shop, { state }), register: this.register, kept })
  }

  #any<One>(from: ReadonlyArray<One>): One {
    return from[this.#random(from.length)] as One
  }

  async #tap(...actions: ReadonlyArray<string>): Promise<void> {
    for (const action of actions) if (this.#till.offers(action)) await this.#till.tap(action)
  }

  async #ringUp(): Promise<void> {
    if (!this.#till.offers(this.#article) || this.#till.pos.sheet() !== null) return
    await this.#till.tap(this.#article)
    this.rungUp += 1
  }

  async #openTable(): Promise<void> {
    await this.#tap("sheet:close", "tab:floor", `table:t${1 + this.#random(3)}`, "covers-open")
  }

  /** Nobody seats others at a table that is just being given to these guests. */
  async #moveToTable(): Promise<void> {
    await this.#tap("transfer", `moveto:t${1 + this.#random(3)}`)
    if (this.#till.pos.sheet() !== null) await this.#till.pass(90_000)
    await this.#tap("sheet:close")
  }

  async #void(): Promise<void> {
    const { lines = [] } = this.#till.pos.cur() ?? {}
    // What may be sold can't be given up.
    if (this.#unsure || this.#till.pos.sheet() !== null || !this.#till.offers("voidticket")) return
    this.rungUp -= lines.reduce((sum, { qty }) => sum + qty, 0)
    await this.#till.tap("voidticket")
  }

  async #takeUpTicket(): Promise<void> {
    const open = Object.keys(this.#till.pos.state().tickets)
    if (open.length > 0) await this.#tap(`jumpticket:${this.#any(open)}`)
  }

  async #settle(): Promise<void> {
    this.#unsure ||= this.#till.road !== "open" || this.#till.slowness + this.#till.distance > 5000
    await this.#tap("topay", "pm:card", "settle")
  }

  async #reload(): Promise<void> {
    // What is on its way when a page ends is the browser's to deliver.
    await this.#till.pass(30_000)
    this.#till = this.#open(this.#till.close())
  }

  /** What the till shows as open and the register sold: its answer was lost. */
  async #validateAgain(): Promise<void> {
    await this.#tap("sheet:close", "tab:floor")
    const shown = Object.keys(this.#till.pos.state().tickets).filter((id) => !this.register.tickets.has(id))
    for (const id of shown) {
      await this.#tap("receipt-new", "tab:floor", `jumpticket:${id}`, "topay", "pm:card", "settle")
      await this.#till.pass(1000)
    }
  }

  readonly #steps: Array<() => Promise<void>> = [
    () => this.#ringUp(),
    () => this.#ringUp(),
    () => this.#ringUp(),
    () => this.#tap("quick"),
    () => this.#tap("back"),
    () => this.#tap("park"),
    () => this.#tap("tab:floor"),
    () => this.#tap("tab:order"),
    () => this.#tap("receipt-new"),
    () => this.#takeUpTicket(),
    () => this.#settle(),
    () => this.#settle(),
    () => this.#reload(),
    async () => void Object.assign(this.#till, { road: this.#any(this.#roads) }),
    async () => void Object.assign(this.#till, { slowness: this.#any(DELAYS), distance: this.#any(DELAYS) }),
    () => this.#till.pass(this.#any(PAUSES)),
    () => this.#till.pass(this.#any(PAUSES)),
  ]

  async play(steps: number): Promise<void> {
    for (let step = 0; step < steps; step += 1) await this.#any(this.#steps)()
    Object.assign(this.#till, { road: "open", slowness: 0, distance: 0 })
    await this.#till.pass(90_000)
    await this.#till.pos.save(true)
    await this.#till.pass(30_000)
    await this.#validateAgain()
  }

  /** The open tickets as the till shows them beside what the register knows. */
  get shown(): ReadonlyArray<ReadonlyArray<string>> {
    return [Object.keys(this.#till.pos.state().tickets), [...this.register.tickets.keys()]].map((ids) => ids.sort())
  }

  get accountedFor(): number {
    const sold = this.register.sales.flatMap(({ items = [] }) => items)
    const open = [...this.register.tickets.values()].flatMap(({ lines }) => lines)
    return [...sold, ...open].reduce((sum, { qty }) => sum + qty, 0)
  }
}

test.each([
  ...[31, 80, 266, 277, 452, 620].map((seed) => [seed, 70, boutique] as const),
  [1189, 120, boutique] as const,
  ...[16, 89, 210, 219].map((seed) => [seed, 70, restaurant] as const),
])("whatever happens (%d), each article is sold once or still open", async (seed, steps, shop) => {
  const day = new AnyDay(shop, seed)
  await day.play(steps)
  expect(day.accountedFor).toBe(day.rungUp)
  expect(day.shown[0]).toEqual(day.shown[1])
})
