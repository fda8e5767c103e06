import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { BootRecord } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

// The fixed start keeps times and dates the same on each run, and delays pass without waiting.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T18:00:00Z") }))
afterEach(() => vi.useRealTimers())

interface Day {
  readonly more?: Partial<BootRecord>
  readonly waiting?: number
  /**
   * The answer given to each question the till asks.
   */
  readonly agrees?: boolean
}

/** A shop at the end of its day, with some unpaid sales, and the service sheet open. */
const atClosing = async ({ more = {}, waiting = 0, agrees = true }: Day) => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique, more), register, agrees })
  await till.tap("service")
  // Typed with a comma, as a French user would, and expected at the register as the number 120.5.
  await till.type("svc-float", "120,50")
  await till.tap("svc-open")
  expect(register.shift?.float).toBe(120.5)
  for (let sale = 0; sale < waiting; sale += 1) {
    // The first sale uses the ticket that is already there; each later one needs a fresh ticket,
    // or the shirts would add up on one.
    if (sale > 0) await till.tap("quick")
    await till.tap("prod:shirt")
    // Gives the delayed save time to reach the register before the ticket is left.
    await till.pass(400)
    await till.tap("back")
  }
  await till.tap("service")
  // Drops the notices of the opening, so that tests see those of the closing alone.
  till.notices.length = 0
  return { register, till }
}

/**
 * With this option on, closing deletes the unpaid sales after asking. Without it they are kept,
 * and the question says so.
 */
const clearing = { ext: { tillopt: { clearWaiting: true } } }
const received = (register: StandInRegister, name: string) => register.received.filter(({ op }) => op === name).length

test.each<[string, Day, ReadonlyArray<string>, readonly [tickets: number, isOpen: boolean]]>([
  ["nothing waits", {}, [], [0, false]],
  [
    "sales that wait stay",
    { waiting: 2 },
    [
      "2 tickets sont en attente et ne sont pas encaissés. Ils resteront en attente après la clôture. Clôturer quand même ?",
    ],
    [2, false],
  ],
  [
    "sales that wait go",
    { waiting: 2, more: clearing },
    ["2 tickets en attente ne sont pas encaissés. Ils seront supprimés à la clôture. Clôturer ?"],
    [0, false],
  ],
  [
    "the user thinks better of it",
    { waiting: 1, more: clearing, agrees: false },
    ["1 ticket en attente n'est pas encaissé. Il sera supprimé à la clôture. Clôturer ?"],
    [1, true],
  ],
])("closing the service when %s", async (_, day, questions, [tickets, isOpen]) => {
  const { till, register } = await atClosing(day)
  await till.tap("svc-close")
  expect(till.questions).toEqual(questions)
  // When the user declines, nothing has been voided yet, as the question comes before the first
  // deletion: the one ticket and the shift are both still there.
  expect([register.tickets.size, register.shift !== null]).toEqual([tickets, isOpen])
  if (!isOpen) expect(till.text).toContain("CLÔTURE Z")
})

test("a day's money is the same on the bill, in each payment, on the receipt and in the closing report", async () => {
  const register = new StandInRegister(restaurant)
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  await till.tap("service", "svc-open", "table:t1", "step:+", "covers-open")
  await till.tap("prod:burger", "prod:pizza", "modopt:extra:egg", "modadd", "cat:vins", "prod:rouge")
  await till.tap("discount", "disc:pct:10")
  // The 33,00 € are 27,50 € at 10% and 5,50 € at 20%. The discount of 3,30 € is shared by weight,
  // which leaves 24,75 € and 4,95 €.
  expect(till.text).toContain("Sous-total33,00 €Remise 10%−3,30 €Total29,70 €")
  await till.pass(400)

  // The keypad makes a tip of 2.3, so 32,00 € are to be paid, in three equal parts.
  await till.tap("cov:+", "topay", "tip:x", "padk:2", "padk:.", "padk:3", "tip-ok", "split:equal", "splitn:-")
  await till.tap("pm:card", "pm:card", "pm:cash", "cashq:20", "cash-ok", "settle")
  // 3200 cents don't divide by three, so the last part is a cent smaller: 10.67 + 10.67 + 10.66 =
  // 32. The sale's total stays at 29.7, without the tip.
  expect(register.sales).toMatchObject([
    {
      covers: 4,
      total: 29.7,
      tip: 2.3,
      payments: [{ amount: 10.67 }, { amount: 10.67 }, { amount: 10.66, tendered: 20 }],
    },
  ])
  // At 20%, 495 / 1.2 is 412.5 cents, which rounds to 413, and the tax is what is left: 495 - 413
  // = 82.
  const vat = "TVA 10% (HT 22,50 €)2,25 €TVA 20% (HT 4,13 €)0,82 €"
  expect(till.text).toContain(`Remise−3,30 €Pourboire2,30 €TOTAL32,00 €${vat}`)
  // The change is 20 - 10.66 = 9.34, and the row shows what was kept, not what was handed over.
  expect(till.text).toContain("Carte10,67 €Carte10,67 €Espèces (rendu 9,34 €)10,66 €")

  // Who pays by article gives no tip.
  await till.tap("receipt-new", "quick", "prod:burger", "topay", "tip:-10", "split:item", "split:full", "pm:voucher")
  await till.tap("settle", "receipt-new", "service")
  // Revenue leaves the tip out: 29.70 + 14.50 = 44.20, or 22.10 for each of the two sales. The
  // payments below include it and add up to 46.50.
  expect(till.text).toContain("44,20 €CA encaissé2Tickets0Couverts ouverts22,10 €Ticket moyen")
  expect(till.text).toContain("Carte (2)21,34 €Titres-resto (1)14,50 €Espèces (1)10,66 €")
  await till.tap("svc-close")
  // The report's total does hold the tip: 44.20 + 2.30 = 46.50. The tax at 10% covers both sales,
  // 24.75 + 14.50 = 39.25, of which 35.68 is net and 3.57 tax.
  expect(till.text).toContain(
    "Carte (2)21,34 €Espèces (1)10,66 €Titres-resto (1)14,50 €Pourboires2,30 €CA TTC46,50 €TVA 10% (HT 35,68 €)3,57 €",
  )
  expect(till.text).toContain("Total période (journal)46,50 €Grand total perpétuel10 046,50 €")
})

test("a closing report is shown and printed as the register wrote it, and again as its copy", async () => {
  const { till, register } = await atClosing({})
  const nativePrint = { version: 1, blocks: [{ text: "Clôture n° 12" }], source: { seq: 7, hash: "9f2c" } }
  // Bound before the spy takes its place; calling `register.answer` from inside the spy would call
  // the spy again without end.
  const answer = register.answer.bind(register)
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    const [status, reply] = answer(address, body)
    // The document is added to the closing's answer alone, so the later copy is the register's
    // own, with empty blocks, and the two prints can be told apart.
    return [status, body?.op === "closeShift" ? { ...reply, nativePrint } : reply]
  })
  const print = vi.fn().mockResolvedValue({ ok: true })
  Object.assign(till.environment.window, { caisseAndroid: { print } })
  await till.tap("svc-close")
  expect(till.text).toContain("Clôture n° 12")
  await till.tap("z-print", "z-print", "z-close")
  // The copy is asked for by the number and hash found in the first document's `source`.
  expect(register.received.at(-1)).toMatchObject({ op: "printEntry", sourceSeq: 7, sourceHash: "9f2c" })
  expect(print.mock.calls).toEqual([[nativePrint], [{ version: 1, blocks: [] }]])
  expect(till.pos.sheet()).toBeNull()
})

test("a sale that can't be deleted keeps the service open", async () => {
  const { till, register } = await atClosing({ waiting: 3, more: clearing })
  const answer = register.answer.bind(register)
  let voided = 0
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    if (body?.op === "voidTicket") voided += 1
    // The first deletion goes through and the second is refused, which ends the loop before the
    // third. Two of the three tickets remain, and the closing is never sent.
    return voided === 2 && body?.op === "voidTicket" ? [403, {}] : answer(address, body)
  })
  await till.tap("svc-close")
  expect(till.notices).toEqual(["Suppression des tickets en attente : rôle insuffisant"])
  expect([register.tickets.size, received(register, "closeShift")]).toEqual([2, 0])
})

test.each<[string, (till: TillAtWork, register: StandInRegister) => void, string]>([
  ["refuses", (_, register) => register.refusals.set("closeShift", [403, {}]), "Clôture : rôle insuffisant"],
  ["has trouble", (_, register) => register.refusals.set("closeShift", [500, {}]), "Clôture impossible. Réessayez."],
  [
    "is away",
    (till) => {
      // The loss of connection may be noticed at the start or after the poll that precedes the
      // closing; both checks give this same notice.
      till.road = "away"
    },
    "Clôture indisponible hors ligne",
  ],
])("the sheet stays and says why when the register %s", async (_, trouble, notice) => {
  const { till, register } = await atClosing({})
  trouble(till, register)
  await till.tap("svc-close")
  expect(till.notices).toEqual([notice])
  // This line belongs to the sheet of an open service, so seeing it proves that the sheet was
  // neither closed nor changed to the opening form.
  expect(till.text).toContain("Fond de caisse : 120,50 €")
})

test("an opening that the register refuses isn't told as a success", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique), register })
  await till.tap("service")
  // The register's own message is what the user reads, and the form stays for another try.
  register.refusals.set("openShift", [409, { message: "Un service est déjà ouvert sur un autre poste." }])
  await till.tap("svc-open")
  expect(till.notices).toEqual(["Un service est déjà ouvert sur un autre poste."])
  expect(till.text).toContain("Fond de caisse (€)")
})

test("a sale that is rung up while another till closes and clears what waits is still whole", async () => {
  const { till, register } = await atClosing({ more: clearing })
  // The second till starts from a copy, so it learns of later changes through the register and not
  // through shared objects.
  const state = structuredClone(register.state) as never
  const other = new TillAtWork({ boot: bootOf(boutique, { ...clearing, state }), register })
  for (const action of ["prod:shirt", "prod:shirt"]) await other.tap(action)
  await other.pass(400)
  await till.tap("sheet:close")
  // Time enough for the first till to hear of the other's sale, which it must know of to ask about
  // it.
  await till.pass(8000)
  for (const action of ["service", "svc-close"]) await till.tap(action)
  expect([till.questions.length, register.tickets.size]).toEqual([1, 0])
  await other.tap("prod:shirt")
  await other.pass(400)
  // The other till still has its two shirts, although the register had dropped the ticket. The
  // third brings the whole ticket back, 3 × 49 = 147, and not a single shirt.
  expect([...register.tickets.values()]).toMatchObject([{ total: 147 }])
})

/** The register does what it is asked, and the answer never arrives. */
const loseAnswers = (register: StandInRegister, operation: string, then = () => {}) => {
  const answer = register.answer.bind(register)
  vi.spyOn(register, "answer").mockImplementation((address, body) => {
    // The request is carried out first, so the register has already changed when the till sees a
    // failure.
    const answered = answer(address, body)
    if (body?.op !== operation) return answered
    // Runs between the register's work and the failure, for a test that cuts the connection at
    // that moment.
    then()
    throw new TypeError("Failed to fetch")
  })
}

test.each<[string, (till: TillAtWork, register: StandInRegister) => void]>([
  ["its answer is lost", (_, register) => loseAnswers(register, "closeShift")],
  [
    "the browser sends it again by itself",
    (till) => {
      // The closing arrives twice, and the answer that comes back is for the second, which finds
      // nothing left to report.
      till.road = "resent"
    },
  ],
  ["another till closed it meanwhile", (_, register) => void register.answer("/api/register", { op: "closeShift" })],
])("a closing is told without a report of nothing when %s", async (_, happen) => {
  const { till, register } = await atClosing({})
  await till.tap("sheet:close")
  // A paid sale is needed here: the till recognises a repeated closing by a report of 0 for a
  // service that had revenue. With no sale, 0 would be a true result.
  for (const action of ["prod:shirt", "topay", "pm:card", "settle", "receipt-new", "service"]) {
    await till.tap(action)
    await till.pass(400)
  }
  till.notices.length = 0
  happen(till, register)
  await till.tap("svc-close")
  expect(till.notices).toEqual(["Caisse clôturée : retrouvez la clôture dans le journal"])
  expect([register.shift, till.pos.sheet()]).toEqual([null, null])
  // Where the other till closed, the one request counted is its own: this till polls first, sees
  // that the shift is gone and sends none.
  expect(received(register, "closeShift")).toBe(till.road === "resent" ? 2 : 1)
})

test("a closing that may have arrived leaves it to the register to say so later", async () => {
  const { till, register } = await atClosing({})
  loseAnswers(register, "closeShift", () => {
    // With the connection gone too, the till can't ask whether the service ended, so it closes the
    // sheet without claiming either outcome.
    till.road = "away"
  })
  await till.tap("svc-close")
  expect(till.text).toContain("Hors ligne")
  till.road = "open"
  // Once the connection is back, the register's state shows that the shift has ended, and the till
  // offers to open again without any notice.
  await till.pass(20_000)
  expect([till.notices, till.pos.sheet()]).toEqual([[], null])
  expect(till.text).toContain("Ouvrir la caisse")
})

test("a service that opened without an answer is open", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique), register })
  await till.tap("service")
  loseAnswers(register, "openShift")
  await till.tap("svc-open")
  // The answer was lost but the register does have the open shift, so the user is told of a
  // success and the sheet closes.
  expect([till.notices, till.pos.sheet()]).toEqual([["Caisse ouverte"], null])
})

test("a service that another till opened meanwhile keeps its cash, and is shown", async () => {
  const register = new StandInRegister(boutique)
  const till = new TillAtWork({ boot: bootOf(boutique), register })
  await till.tap("service")
  register.answer("/api/register", { op: "openShift", float: 80 })
  await till.tap("svc-open")
  // This till's form would have sent 150; the 80 of the first opening stand.
  expect([till.notices, register.shift?.float]).toEqual([["Ouverture impossible"], 80])
  // The sheet now shows the open service with the other till's cash, not the form.
  expect(till.text).toContain("Fond de caisse : 80,00 €")
})

test("an add-on's warning holds the closing until the user agrees", async () => {
  const { till, register } = await atClosing({ agrees: false })
  // The hook may be asynchronous, as its answer is awaited before the question is put.
  till.pos.ext.register("bank", { closeWarning: async () => "Une télécollecte est en cours." })
  await till.tap("svc-close")
  expect(till.questions).toEqual(["Une télécollecte est en cours."])
  // Declining stops before anything is sent, so the shift is still open.
  expect(register.shift).not.toBeNull()
})
