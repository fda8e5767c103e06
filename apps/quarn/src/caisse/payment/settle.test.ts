import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const openShop = (): { readonly till: TillAtWork; readonly register: StandInRegister } => {
  const register = new StandInRegister(boutique)
  return { register, till: new TillAtWork({ boot: bootOf(boutique), register }) }
}

/** A shirt on the ticket, paid by card, ready to be settled. */
const payForShirt = async (till: TillAtWork): Promise<void> => {
  await till.tap("prod:shirt")
  await till.pass(400)
  await till.tap("topay")
  await till.tap("pm:card")
}

// Sixty handed over for 49 gives 11 back. The sale keeps 49 as the amount and 60 only as what was
// tendered, so the change doesn't count as income.
test("a sale in cash gives change and closes its ticket", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("topay")
  await till.tap("pm:cash")
  await till.press("6", "0")
  expect(till.text).toContain("Rendu 11,00 €")
  await till.press("Enter")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 49, payments: [{ method: "cash", amount: 49, tendered: 60 }] }])
  expect(till.notices).toEqual(["Encaissement validé · 49,00 €"])
  expect(till.pos.cur()).toBeNull()
})

/** The register becomes slow with the next settlement. */
const settleSlowly = async (till: TillAtWork, register: StandInRegister, millis: number): Promise<void> => {
  // The real method is bound before the spy replaces it; called through the register later, it
  // would end up in the spy again.
  const answer = register.answer.bind(register)
  const spy = vi.spyOn(register, "answer").mockImplementation((address, body) => {
    // Only the settlement sets off the delay, so whatever the till sends before it is still
    // answered at normal speed. The spy then removes itself and leaves later requests alone.
    if (body?.op === "settle") {
      till.slowness = millis
      spy.mockRestore()
    }
    return answer(address, body)
  })
  await till.tap("settle")
}

// Each row brings about one kind of trouble and may pass some time, but leaves the repair to the
// common part below.
test.each<[string, (till: TillAtWork, register: StandInRegister) => Promise<void>]>([
  [
    "the register is away",
    async (till) => {
      // Away means that the register never hears of the settlement, so the sale is first made by
      // the second try.
      till.road = "away"
      await till.tap("settle")
    },
  ],
  [
    "its answer gets lost",
    async (till) => {
      // Lost means that the register does its work and the till doesn't hear of it. The second try
      // must then find the sale that exists.
      till.road = "lost"
      await till.tap("settle")
    },
  ],
  [
    "the browser sends it again by itself",
    async (till) => {
      till.road = "resent"
      await till.tap("settle")
    },
  ],
  [
    "the browser sends it again by itself to a register whose clock is slow",
    async (till, register) => {
      const answer = register.answer.bind(register)
      vi.spyOn(register, "answer").mockImplementation((address, body) => {
        const answered = answer(address, body)
        // Sales are stamped two minutes before the test's clock, which stands at 10:00. The till
        // must still take the sale for its own, so it can't go by comparing the time with its own
        // clock.
        for (const sale of register.sales) Object.assign(sale, { settledAt: "2026-07-01T09:58:00Z" })
        return answered
      })
      till.road = "resent"
      await till.tap("settle")
      expect(till.pos.sheet()?.kind).toBe("receipt")
    },
  ],
  [
    "it answers after the till stopped waiting",
    async (till) => {
      till.slowness = 20_000
      await till.tap("settle")
      // After 15.5 of the 20 seconds the till has given up waiting, but the answer is still on its
      // way and arrives in the time passed below.
      await till.pass(15_500)
    },
  ],
  [
    "it never answers",
    async (till) => {
      till.slowness = 1_000_000
      await till.tap("settle")
      // Long enough for the till to give up on the settlement and on the question that follows it.
      await till.pass(70_000)
    },
  ],
  [
    "it settles after the till stopped waiting",
    async (till, register) => {
      await settleSlowly(till, register, 20_000)
      await till.pass(15_500)
    },
  ],
  [
    "it never answers the settlement",
    async (till, register) => {
      await settleSlowly(till, register, 1_000_000)
      await till.pass(70_000)
    },
  ],
])("one sale, and no ticket left, when %s and the till tries again", async (_, trouble) => {
  const { till, register } = openShop()
  await payForShirt(till)
  await trouble(till, register)
  // Exactly one notice, whether it tells of the trouble or already of the sale: the user must
  // neither be left in the dark nor told twice.
  expect(till.notices).toHaveLength(1)
  till.road = "open"
  till.slowness = 0
  await till.pass(30_000)
  // A late answer may have completed the sale in the meantime. The receipt is then open, and there
  // is nothing left to validate.
  if (till.pos.sheet() === null) await till.tap("settle")
  await till.pass(10_000)
  // One sale at the register, no ticket at the register or the till, and the receipt on screen:
  // the end is the same for every kind of trouble.
  expect(register.sales).toHaveLength(1)
  expect(register.tickets.size).toBe(0)
  expect(till.pos.cur()).toBeNull()
  expect(till.pos.sheet()?.kind).toBe("receipt")
})

// The first settlement was booked with the card although its answer got lost. The cash entered
// afterwards can't change that sale, so the till has to say which payment counts.
test("who pays otherwise after a sale whose answer was lost is told what was booked", async () => {
  const { till, register } = openShop()
  await payForShirt(till)
  till.road = "lost"
  await till.tap("settle")
  till.road = "open"
  await till.pass(30_000)
  for (const action of ["payrm:0", "pm:cash", "cash-ok", "settle"]) await till.tap(action)
  expect(register.sales).toMatchObject([{ payments: [{ method: "card" }] }])
  // The first notice is about the lost answer and is left out here.
  expect(till.notices.slice(1)).toEqual([
    "Encaissement validé · 49,00 €",
    "La vente était déjà enregistrée : Carte 49,00 €. Le paiement saisi depuis n’est pas compté.",
  ])
})

test.each(["lost", "slow"])(
  "who went on after a settlement whose answer was %s hears that the sale is made",
  async (how) => {
    const register = new StandInRegister(restaurant)
    const till = new TillAtWork({ boot: bootOf(restaurant), register })
    for (const action of ["table:t1", "covers-open", "prod:burger", "topay", "pm:card"]) await till.tap(action)
    await till.pass(500)
    const answer = register.answer.bind(register)
    // The real answer is worked out before the connection is spoiled, so the register has done its
    // part in either case and only the way back suffers.
    const settles = vi.spyOn(register, "answer").mockImplementation((address, body) => {
      const answered = answer(address, body)
      // The till has asked how the ticket stands, and settles it next.
      if (how === "lost") till.road = "lost"
      else if (body?.op === "settle") till.slowness = 90_000
      return answered
    })
    await till.tap("settle")
    await till.pass(20_000)
    // Has to come before the road is opened again, or the next request would spoil it once more.
    settles.mockRestore()
    Object.assign(till, { road: "open", slowness: 0 })
    // Another table is opened before the news comes. The sale of table 1 must then be told by a
    // notice and leave the ticket of table 2 alone.
    for (const action of ["tab:floor", "table:t2", "covers-open", "prod:burger", "back"]) await till.tap(action)
    await till.pass(30_000)
    expect(till.notices.slice(1)).toEqual(["Table 1 : la vente de 14,50 € est bien enregistrée."])
    expect(register.sales).toHaveLength(1)
  },
)

// The second shirt makes the ticket 98 euros, and its change has not reached the register when the
// road is cut. The test shows that the till's own limit ends the waiting, and that the order
// survives it.
test("a connection that swallows everything is told after ten seconds", async () => {
  const { till, register } = openShop()
  await payForShirt(till)
  await till.tap("tab:order")
  // The connection itself would hold out for a minute, far longer than the ten seconds after which
  // the user is to be told.
  Object.assign(till, { road: "away", patience: 60_000 })
  for (const action of ["prod:shirt", "topay", "pm:card", "settle"]) await till.tap(action)
  await till.pass(10_500)
  await till.tap("settle")
  // Both presses get the notice, the second one without any further time passing.
  expect(till.notices).toEqual(Array(2).fill(expect.stringContaining("La commande est sauvegardée.")))
  await till.tap("tab:order")
  expect(till.text).toContain("Encaisser · 98,00 €")
  till.road = "open"
  await till.pass(120_000)
  // Going back to the payment screen starts the payments anew, so the card has to be entered again
  // before settling.
  for (const action of ["topay", "pm:card", "settle"]) await till.tap(action)
  expect(register.sales).toMatchObject([{ total: 98 }])
})

test("a second press while the register works doesn't settle twice", async () => {
  const { till, register } = openShop()
  await payForShirt(till)
  till.slowness = 2000
  await till.tap("settle")
  await till.tap("settle")
  await till.pass(5000)
  // Requests are counted here, not sales: a register that recognises a repeated ticket would hide
  // a second settlement.
  expect(register.received.filter(({ op }) => op === "settle")).toHaveLength(1)
})

// No time passes between the taps and the settlement, so the second shirt must be sent along
// before the ticket is settled: 2 × 49 = 98.
test("the register settles the ticket with its last change", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("prod:shirt")
  await till.tap("topay")
  await till.tap("pm:card")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 98 }])
})

// The third refusal brings an empty list of sales, so there is no earlier sale to fall back on and
// it ends as a plain failure.
test.each([
  [[400, { error: "underpaid" }], "Montant insuffisant"],
  [[500, { error: "fiscal_unavailable" }], "Journal fiscal indisponible : encaissement NON enregistré, réessayez"],
  [[409, { error: "no_ticket", sales: [] }], "Échec"],
] as const)("a refusal %j leaves the ticket and its payments", async (refusal, notice) => {
  const { till, register } = openShop()
  await payForShirt(till)
  register.refusals.set("settle", refusal)
  await till.tap("settle")
  expect(till.notices).toEqual([notice])
  expect(till.pos.cur()?.lines).toHaveLength(1)
  // This label is only shown while the payments cover the ticket, so it proves that the card
  // payment is still there.
  expect(till.text).toContain("Encaissé")
})

// Six burgers at 14.50 make 87, which is what an empty field pays. Text that can't be read as one
// amount must not fall back to the whole sum, as an empty field does, but stop the payment with a
// notice.
test.each([
  ["20 €", [{ method: "card", amount: 20 }], []],
  ["", [{ method: "card", amount: 87 }], []],
  ["vingt", [], ["Indiquez le montant à encaisser."]],
  ["1.234,50", [], ["Indiquez le montant à encaisser."]],
])("a part typed as %j is paid as it says, or not at all", async (typed, payments, notices) => {
  const till = new TillAtWork({ boot: bootOf(restaurant), register: new StandInRegister(restaurant) })
  for (const action of ["quick", ...Array(6).fill("prod:burger"), "topay", "split:amount"]) await till.tap(action)
  await till.type("pay-amount", typed)
  await till.tap("pm:card")
  expect([till.pos.pay()?.payments, till.notices]).toEqual([payments, notices])
})

// The same field means two things. With the card, 20 is the part to pay, leaving 29. With cash, 50
// is what the customer hands over, so the payment is still 29 and the change 21.
test("in a shop whatever is typed is the next part, or what the customer hands over", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt", "topay")
  await till.type("pay-amount", "20")
  await till.tap("pm:card")
  await till.type("pay-amount", "50")
  await till.tap("pm:cash")
  expect(till.text).toContain("À encaisser 29,00 €")
  await till.tap("cash-ok", "settle")
  expect(register.sales).toMatchObject([
    {
      total: 49,
      payments: [
        { method: "card", amount: 20 },
        { method: "cash", amount: 29, tendered: 50, change: 21 },
      ],
    },
  ])
})

// The list of methods alone doesn't decide what is offered: the voucher is missing although
// nothing switches it off, and the cheque is there although its offer is false. The add-on brings
// in the method for the account.
test("a shop takes what it accepts, and a sale waits that is only put on the customer's account", async () => {
  const methods = {
    cash: { lbl: "Espèces" },
    gift: { lbl: "Bon cadeau", offer: false },
    voucher: { lbl: "Titres-resto" },
    cheque: { lbl: "Chèque", offer: false },
  }
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique, { methods }), register })
  const payMethods = () => [{ id: "deferred", lbl: "Sur compte" }]
  till.pos.ext.register("accounts", { payMethods, settleFields: () => ({ account: "A-7" }) })
  await till.tap("prod:shirt", "topay")
  expect(["cash", "gift", "voucher", "cheque", "deferred"].filter((method) => till.offers(`pm:${method}`))).toEqual([
    "cash",
    "cheque",
    "deferred",
  ])
  await till.type("pay-amount", "9")
  await till.tap("pm:deferred")
  expect(till.offers("park")).toBe(true)
  await till.tap("pm:cheque")
  // The 9 euros on account let the ticket wait. The cheque for the other 40 is money received, so
  // from then on it has to be settled.
  expect(till.offers("park")).toBe(false)
  await till.tap("settle")
  expect(register.received.at(-1)).toMatchObject({
    op: "settle",
    account: "A-7",
    payments: [
      { method: "deferred", amount: 9 },
      { method: "cheque", amount: 40 },
    ],
  })
})

test("an add-on can hold each step of a payment, and it and the page hear of the sale", async () => {
  const { till } = openShop()
  const [told, dispatchEvent] = [vi.fn(), vi.fn()]
  // The environment's window gets a spy in place of its event function, so the event meant for the
  // page can be read below.
  Object.assign(till.environment.window, { dispatchEvent })
  let held = ""
  till.pos.ext.register("terminal", {
    beforeTopay: () => held !== "topay",
    beforePayment: async (stage: string) => held !== stage,
    afterSettle: told,
  })
  await till.tap("prod:shirt")
  // Each row names the step to hold, the tap that leads to it, and what is offered only once that
  // step is through. The same tap is made twice, first held and then let go, which also shows that
  // a held step can be repeated.
  for (const [step, action, next] of [
    ["topay", "topay", "pm:card"],
    ["tender", "pm:card", "settle"],
    ["settle", "settle", "receipt-new"],
  ] as const) {
    held = step
    await till.tap(action)
    expect(till.offers(next)).toBe(false)
    held = ""
    await till.tap(action)
    expect(till.offers(next)).toBe(true)
  }
  const sale = { total: 49 }
  // Exactly one call each, despite the settlement that was held before.
  expect(told.mock.calls).toMatchObject([[{ sale }]])
  expect(dispatchEvent.mock.calls).toMatchObject([[{ type: "qev:sale", detail: { sale } }]])
})

/** A pizza at table 1 with a customer, half of it paid by card with a tip. */
const payHalf = async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  const actions = ["table:t1", "covers-open", "prod:pizza", "modadd", "client-open", "client-pick:cl_1"]
  for (const action of [...actions, "topay", "tip:-10", "split:equal", "pm:card", "tab:order"]) await till.tap(action)
  return { till, register }
}

// The pizza costs 12, the tip of 10 % adds 1.20, and half of 13.20 is 6.60. Leaving for the order
// keeps all this. Entering payment again drops tip and payments, so 12.00 is due once more, while
// the customer stays.
test("payments are entered anew whenever the payment screen is, and stay until then", async () => {
  const { till } = await payHalf()
  expect(till.pos.pay()).toMatchObject({ tip: 1.2, payments: [{ method: "card", amount: 6.6 }] })
  await till.tap("topay")
  expect(till.text).toContain("Reste à payer12,00 €")
  expect(till.pos.client()?.name).toBe("Alice Durand")
})

test("a ticket that the register doesn't give up stays with its customer and payments", async () => {
  const { till, register } = await payHalf()
  // Its last change is just being saved.
  await till.tap("cov:+")
  register.refusals.set("voidTicket", [500, {}])
  await till.tap("voidticket")
  expect([till.questions, till.notices.at(-1)]).toEqual([
    ["Libérer la table sans encaisser ?"],
    "Annulation impossible. Réessayez.",
  ])
  // The refusal must leave everything as it was, so table, customer and payment are all looked at
  // together.
  expect([till.pos.cur()?.tableId, till.pos.client()?.name, till.pos.pay()?.payments.length]).toEqual([
    "t1",
    "Alice Durand",
    1,
  ])
  // The table had two covers before the tap. Three at the register show that the change was saved
  // although the ticket was then not given up.
  expect([...register.tickets.values()]).toMatchObject([{ covers: 3 }])
})

// The cash covers 14.50 and a tip of 1.45. Once the tip is dropped, that 1.45 is too much and
// settling is locked. The payment has to be taken back and entered again, this time with 20 handed
// over and 5.50 given back.
test("who paid too much gets it back before the ticket is settled", async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  await till.tap("quick")
  await till.tap("prod:burger")
  await till.tap("topay")
  await till.tap("tip:-10")
  await till.tap("pm:cash")
  await till.tap("cash-ok")
  await till.tap("tip:0")
  expect(till.text).toContain("Trop perçu1,45 €")
  expect(till.offers("settle")).toBe(false)
  await till.tap("payrm:0")
  await till.tap("pm:cash")
  await till.tap("cashq:20")
  await till.tap("cash-ok")
  await till.tap("settle")
  expect(register.sales).toMatchObject([
    { total: 14.5, tip: 0, payments: [{ amount: 14.5, tendered: 20, change: 5.5 }] },
  ])
})

test("an offer that the register applies to the last change is told before anything is settled", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("topay")
  await till.tap("pm:card")
  const [line] = till.pos.cur()?.lines ?? []
  // The register's version of the same ticket, with the shirt at 39 in place of 49.
  const reduced = {
    ...till.pos.cur(),
    no: 1,
    lines: [{ ...line, unit: 39, base: 49, ofr: { id: "o", name: "Été", cents: 1000 } }],
  }
  // The table of refusals also serves for a success with contents of the test's choosing, as here
  // for the saving that comes before the settlement.
  register.refusals.set("saveTicket", [200, { ok: true, tickets: { [reduced.id ?? ""]: reduced } }])
  await till.tap("settle")
  expect(till.notices).toEqual(["L'offre a changé : vérifiez le ticket puis encaissez."])
  // The card had paid 49 and only 39 are due now, so 10 are too much. No sale may exist at this
  // point, or the customer would have been charged the old price.
  expect([register.sales, till.text]).toEqual([[], expect.stringContaining("Trop perçu10,00 €")])
})

// With 15 % off, the shirt at 49 comes to 41.65 and the tee to 16.15, together 57.80. The parts
// must add up to the total exactly, or the ticket could not be settled.
test("a ticket split by item is paid to the last cent, with its discount", async () => {
  const { till, register } = openShop()
  await till.tap("prod:shirt")
  await till.tap("prod:tee")
  await till.tap("pickvar:m")
  const ticket = till.pos.cur()
  // The discount is put on the till's own ticket directly, before time passes and payment begins,
  // so that the shares are worked out with it.
  if (ticket !== null) ticket.discount = { type: "pct", value: 15 }
  await till.pass(400)
  await till.tap("topay")
  await till.tap("split:item")
  const [shirt, tee] = ticket?.lines.map(({ lineId }) => `isel:${lineId}`) ?? []
  await till.tap(shirt ?? "")
  await till.tap("pm:card")
  await till.tap(tee ?? "")
  await till.tap("pm:card")
  expect(till.pos.pay()?.payments.map(({ amount }) => amount)).toEqual([41.65, 16.15])
  // What is taken back is paid with the rest: its lines stay claimed.
  await till.tap("payrm:0")
  expect(till.offers(shirt ?? "")).toBe(false)
  // No line is chosen now, so the cash takes all that is still open: the 41.65 taken back. It goes
  // to the end of the list, which is why the payments stand the other way round in the sale.
  await till.tap("pm:cash")
  await till.tap("cash-ok")
  await till.tap("settle")
  expect(register.sales).toMatchObject([{ total: 57.8, payments: [{ amount: 16.15 }, { amount: 41.65 }] }])
})
