/*
 * Plays the register's side of the till's protocol from memory. A till comes in by `answerTill`,
 * which checks the shop and passes on to `answer`; from there `/api/register` leads to a table of
 * operations, and other paths to `#serve`. Operations change the shared tickets, tables, shift and
 * sales, and a successful answer carries the state as it is after the change. Tickets enter by
 * saving and leave by voiding or settling; settling adds to the sales, which closing the service
 * totals and empties.
 */
import type { Establishment, StaffMember } from "../records/boot.ts"
import type { RegisterTicket, TableState } from "../records/register-state.ts"
import type { Sale } from "../records/sale.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { r2, ticketDiscount, ticketTotal } from "../rules/money.ts"
import { vatOf } from "../rules/vat.ts"
import { SHOP_ID } from "./shop.fixture.ts"

type Body = Readonly<Record<string, unknown>>
type Answer = readonly [status: number, body: object]

/**
 * Rounds once, after adding, so that the remainders of binary fractions don't pile up. An empty
 * list gives zero.
 */
const sumOf = (amounts: ReadonlyArray<number>): number => r2(amounts.reduce((sum, amount) => sum + amount, 0))

/** By the code that each types. */
const STAFF: Readonly<Record<string, StaffMember>> = {
  1234: { name: "Nora Petit", role: "Serveur" },
  5678: { name: "Inès Roy", role: "Manager" },
}

/**
 * One shape for all operations: apart from `op` each field is optional, so handlers give defaults
 * or check. The index signature lets `reserve` read `name`, `time` and `covers` as unknown values.
 */
interface Operation {
  readonly op: string
  readonly ticket?: Ticket
  readonly ticketId?: string
  readonly toTableId?: string
  readonly tableId?: string
  readonly payments?: ReadonlyArray<{ readonly method: string; readonly amount: number; readonly tendered?: number }>
  readonly tip?: number
  readonly clientId?: string
  readonly redemption?: { readonly points: number }
  readonly float?: number
  readonly [field: string]: unknown
}

/**
 * A register for tests: it speaks the till's protocol and keeps tickets, tables, a service and its sales in memory.
 * It takes a save of any ticket, also of a settled one, so that a till that sends one is found out.
 */
export class StandInRegister {
  readonly #establishment: Establishment
  readonly tickets = new Map<string, RegisterTicket>()
  readonly tables = new Map<string, TableState>()
  readonly sales: Array<Sale> = []
  /** Every operation in the order in which it arrived. */
  readonly received: Array<Operation> = []
  /** What it answers instead, by operation. */
  readonly refusals = new Map<string, Answer>()
  shift: { open: boolean; openedAt: string; openedBy: string; float: number } | null = null
  /** What its state tells besides. */
  news: object = {}
  /** Who is signed in. */
  staff: StaffMember | null = null
  /**
   * Counts tickets when they are first saved and never goes down. A ticket saved again after it
   * was closed is unknown by then and gets a new number.
   */
  #numbers = 0

  constructor(establishment: Establishment) {
    this.#establishment = establishment
  }

  /**
   * Built anew at each reading, but `sales` and `shift` are the register's own objects, not
   * copies. `news` is spread last and so replaces fields of the same name.
   */
  get state(): object {
    const serviceRevenue = sumOf(this.sales.map(({ total }) => total))
    // With no sales the average divides by 1 instead of 0 and comes to 0.
    const salesCount = this.sales.length
    return {
      tickets: Object.fromEntries(this.tickets),
      tables: Object.fromEntries(this.tables),
      shift: this.shift,
      summary: {
        serviceRevenue,
        salesCount,
        avgTicket: r2(serviceRevenue / (salesCount || 1)),
        byMethod: this.#byMethod,
      },
      sales: this.sales,
      serviceDate: "2026-07-01",
      ...this.news,
    }
  }

  get #byMethod() {
    // A sale paid in two ways counts under both. Cash 20, card 10 and cash 5 give cash a count of
    // 2 and an amount of 25, and card a count of 1 and an amount of 10.
    const payments = this.sales.flatMap((sale) => sale.payments ?? [])
    return [...Map.groupBy(payments, ({ method }) => method)].map(([method, taken]) => ({
      method,
      count: taken.length,
      amount: sumOf(taken.map(({ amount }) => amount)),
    }))
  }

  get #vat() {
    // The parts of all sales are put together by rate; net and tax are each summed and rounded by
    // themselves.
    const groups = Map.groupBy(
      this.sales.flatMap((sale) => sale.vat ?? []),
      ({ rate }) => rate,
    )
    return [...groups].map(([rate, parts]) => ({
      rate,
      ht: sumOf(parts.map(({ ht }) => ht)),
      tva: sumOf(parts.map(({ tva }) => tva)),
    }))
  }

  /** Answers a till, which has to name its shop. Customers alone are the same in all shops. */
  answerTill(address: string, body: Body | undefined): Answer {
    const [path, query] = address.split("?")
    // Without a query the shop reads as null, which doesn't match, so the answer is 400 and
    // `answer` is not reached.
    const isNamed = path === "/api/clients" || new URLSearchParams(query).get("shop") === SHOP_ID
    return isNamed ? this.answer(address, body) : [400, { error: "no_shop" }]
  }

  /** Answers an address as the shop's server does. */
  answer(address: string, body: Body | undefined): Answer {
    const [path = "", query = ""] = address.split("?")
    if (path !== "/api/register") return this.#serve(path, new URLSearchParams(query), body)
    // A request without a body only reads: it isn't recorded and can't be refused.
    if (body === undefined) return [200, this.state]
    const operation = body as unknown as Operation
    // Recorded before the refusal is looked up, so refused and unknown operations are in
    // `received` too. A refused one changes nothing else.
    this.received.push(operation)
    const refusal = this.refusals.get(operation.op)
    if (refusal !== undefined) return refusal
    const answered = this.#operations[operation.op]?.(operation) ?? [400, { error: "unknown_op" }]
    // The state is read here, after the operation ran. What the operation itself answers comes
    // last and wins over fields of the state. Errors go out as they are, without `ok` or state.
    return answered[0] < 400 ? [answered[0], { ok: true, ...this.state, ...answered[1] }] : answered
  }

  readonly #operations: Readonly<Record<string, (operation: Operation) => Answer>> = {
    saveTicket: ({ ticket }) => (ticket === undefined ? [400, {}] : this.#save(ticket)),
    voidTicket: ({ ticketId = "" }) => {
      // An unknown ticket is no error: voiding the same one twice answers 200 both times.
      this.#close(ticketId)
      return [200, {}]
    },
    moveTicket: ({ ticketId = "", toTableId = "" }) => this.#move(ticketId, toTableId),
    reserve: ({ tableId = "", name, time, covers }) => {
      // Any entry blocks, a reservation as well as a ticket. Saving or moving a ticket is only
      // blocked by another ticket, so guests can be seated at a reserved table.
      if (this.tables.has(tableId)) return [409, { error: "table_busy" }]
      this.tables.set(tableId, { status: "reserved", name, time, covers } as TableState)
      return [200, {}]
    },
    clearReserve: ({ tableId = "" }) => {
      this.tables.delete(tableId)
      return [200, {}]
    },
    openShift: ({ float = 0 }) => {
      this.shift = { open: true, openedAt: new Date().toISOString(), openedBy: "Camille Martin", float }
      return [200, {}]
    },
    closeShift: () => this.#closeShift(),
    settle: (operation) => this.#settle(operation),
    reprint: () => [200, { duplicata: 1 }],
    receiptClient: () => [200, { client: { hasEmail: true, email: "alice@example.com" } }],
    mailReceipt: () => [200, { ok: true }],
    printEntry: () => [200, { nativePrint: { version: 1, blocks: [] } }],
  }

  #save(ticket: Ticket): Answer {
    const holder = this.tables.get(ticket.tableId ?? "")?.ticketId
    // With ticket A at t1, saving B there gets 409, while A can be saved again. This comes before
    // the counter, so a refused save uses up no number.
    if (holder && holder !== ticket.id) return [409, { error: "table_busy" }]
    // Has to be read before `#close` deletes the entry below: number and opening time are carried
    // over from it.
    const known = this.tickets.get(ticket.id)
    this.#numbers += known === undefined ? 1 : 0
    const lines = ticket.lines.map((line) => this.#named(line))
    const saved = {
      ...ticket,
      lines,
      no: known?.no ?? this.#numbers,
      openedAt: known?.openedAt ?? new Date().toISOString(),
    }
    // It may have sat at another table.
    this.#close(ticket.id)
    // The total is computed from the ticket as it was sent, not from the lines named above.
    this.tickets.set(ticket.id, { ...saved, total: ticketTotal(ticket) })
    // A ticket without a table is kept in `tickets` alone.
    if (ticket.tableId) {
      this.tables.set(ticket.tableId, { status: "occupied", ticketId: ticket.id, covers: ticket.covers })
    }
    return [200, {}]
  }

  /** A till sends ids alone. */
  #named(line: Line): Line {
    // Fills in what the ids stand for in the establishment's menu. For a pizza, mods of `["egg"]`
    // become one option named Œuf at price 1; ids that the item doesn't offer drop out. A line
    // without a menu item becomes "Article libre" in course "main".
    const { menu = [], categories = [] } = this.#establishment
    const item = menu.find(({ id }) => id === line.itemId)
    const options = item?.mods?.flatMap((group) => group.options) ?? []
    return {
      ...line,
      name: item?.name ?? "Article libre",
      course: categories.find(({ id }) => id === item?.catId)?.course ?? "main",
      mods: options
        .filter(({ id }) => (line.mods as ReadonlyArray<unknown>).includes(id))
        .map(({ id, name, price = 0 }) => ({ id, name, price })),
    }
  }

  #close(ticketId: string): void {
    this.tickets.delete(ticketId)
    // Frees every table that names this ticket; reservations name none and stay. A Map may lose
    // the current entry while it is walked through.
    for (const [table, { ticketId: holder }] of this.tables) if (holder === ticketId) this.tables.delete(table)
  }

  #move(ticketId: string, toTableId: string): Answer {
    const ticket = this.tickets.get(ticketId)
    // An unknown ticket gets the same answer as a taken table, and so does a move to the table
    // where the ticket already sits.
    if (ticket === undefined || this.tables.get(toTableId)?.ticketId) return [409, { error: "table_busy" }]
    this.#close(ticketId)
    // The ticket was read before `#close`, so it keeps its number and opening time. Table `t3`
    // gives the label "Table 3".
    this.tickets.set(ticketId, { ...ticket, tableId: toTableId, label: `Table ${toTableId.slice(1)}` })
    this.tables.set(toTableId, { status: "occupied", ticketId, covers: ticket.covers })
    return [200, {}]
  }

  #settle({ ticketId = "", payments = [], tip = 0, redemption, clientId }: Operation): Answer {
    const ticket = this.tickets.get(ticketId)
    if (ticket === undefined) return [409, { error: "no_ticket", sales: this.sales }]
    const points = redemption?.points ?? 0
    // A point pays 0.05. For a total of 12 and a tip of 1, 100 points cover 5 and the payments
    // have to bring 8.
    const paid = r2(payments.reduce((sum, { amount }) => sum + amount, points * 0.05))
    // The 0.001 forgives a binary remainder but not a cent: 12.99 for 13 is refused. Paying too
    // much is accepted.
    if (paid + 0.001 < r2(ticketTotal(ticket) + tip)) return [400, { error: "underpaid" }]
    // `total` leaves out the tip, which stands beside it. Change is what was tendered beyond the
    // amount: 20 for 14.5 gives 5.5, and without `tendered` it is 0.
    const sale: Sale = {
      id: `sale_${this.sales.length + 1}`,
      ticketId,
      no: ticket.no ?? 0,
      fiscalNo: this.sales.length + 1,
      label: ticket.label,
      covers: ticket.covers,
      settledAt: new Date().toISOString(),
      items: ticket.lines,
      discount: ticketDiscount(ticket),
      tip,
      total: ticketTotal(ticket),
      vat: vatOf(ticket),
      payments: payments.map((payment) => ({
        ...payment,
        change: r2((payment.tendered ?? payment.amount) - payment.amount),
      })),
      hash: "9f2c41d07be3",
    }
    this.sales.push(sale)
    // From here on a second settlement of this ticket finds nothing and gets 409 with the sales,
    // so it isn't counted twice.
    this.#close(ticketId)
    // Whole units only: with 100 points redeemed, a total of 14.5 earns 14 and leaves 120 - 100 +
    // 14 = 34. The balance is only answered, not stored.
    const earned = Math.floor(sale.total)
    const loyalty = clientId ? { clientName: "Alice Durand", earned, balance: 120 - points + earned } : null
    return [200, { sale, loyalty, redeemed: points > 0 ? { points, eur: r2(points * 0.05) } : null }]
  }

  #closeShift(): Answer {
    // Includes tips, unlike `serviceRevenue` in the state.
    const gross = sumOf(this.sales.map(({ total, tip = 0 }) => total + tip))
    const zreport = {
      serviceDate: "2026-07-01",
      closedAt: new Date().toISOString(),
      salesCount: this.sales.length,
      gross,
      tips: sumOf(this.sales.map(({ tip = 0 }) => tip)),
      byMethod: this.#byMethod,
      vat: this.#vat,
      fiscal: { zNo: 1, totals: { ttc: gross }, perpetual: { ttc: r2(10_000 + gross) }, hash: "4be07a" },
    }
    this.shift = null
    // Emptied in place, and only after the report has been totalled from it. Open tickets and
    // their tables stay.
    this.sales.length = 0
    return [200, { zreport }]
  }

  #serve(path: string, query: URLSearchParams, body: Body | undefined): Answer {
    const alice = {
      id: "cl_1",
      name: "Alice Durand",
      phone: "06 12 34 56 78",
      points: 120,
      lifetimePoints: 620,
      visits: 7,
    }
    const services: Readonly<Record<string, () => Answer>> = {
      "/api/clients": () => {
        // A body means a new customer, who is echoed under the given name but not kept: later
        // searches still know Alice alone.
        if (body !== undefined) return [200, { ok: true, client: { ...alice, id: "cl_2", name: body.name } }]
        if (query.has("card")) return [200, { ok: true, client: alice }]
        // A missing or empty `q` is contained in any name, so it finds Alice.
        const found = alice.name.toLowerCase().includes((query.get("q") ?? "").toLowerCase())
        return [200, { clients: found ? [alice] : [] }]
      },
      "/api/staff": () => {
        // Anything but a sign-in signs out, a request without a body included. A wrong code also
        // clears whoever was signed in before it gets 403.
        this.staff = body?.op === "signin" ? (STAFF[String(body.pin)] ?? null) : null
        if (body?.op === "signin" && this.staff === null) return [403, { error: "bad_pin" }]
        return [200, { ok: true, staff: this.staff }]
      },
      "/api/memberships/till": () => {
        const due = { name: "Cotisation 2026", unitCents: 12000, vat: 0, ext: { ref: "due_1" } }
        return [
          200,
          { ok: true, members: [{ id: "m1", name: "Léo Faure", no: "42", lines: [{ due: "01/09/2026", line: due }] }] },
        ]
      },
      "/api/holds": () => [200, { ok: true, holdId: "hold_1" }],
      "/api/cheques-differes": () => [200, { ok: true }],
    }
    return services[path]?.() ?? [404, {}]
  }
}
