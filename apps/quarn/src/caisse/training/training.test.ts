/*
 * Exercises `LocalTraining` without a page, by finding controls in the till's virtual document and
 * handing them to `handle` as a click would. Results are read from the status line, the current
 * ticket and the document's text. Sending and refreshing are asynchronous, so tests that depend on
 * an answer wait for it before they look. Together they follow a ticket through being filled,
 * paid, emptied or dropped, and the shop's record through being replaced or kept.
 */
import { expect, test, vi } from "vitest"
import { bootTrainingTill } from "./boot-training-till.ts"
import { DemoEstablishment } from "./demo-establishment.ts"
import { LocalTraining } from "./training.ts"

/**
 * Searches the current till on each call, since voiding and refreshing put another in its place.
 * Throwing on a missing control keeps a misspelt action from passing unnoticed.
 */
const control = (training: LocalTraining, action: string) => {
  const found = training.till.root
    .querySelectorAll("[data-act]")
    .find((node) => node.getAttribute("data-act") === action)
  if (found === undefined) throw new Error(`No ${action}`)
  return found
}
/**
 * Without a `source`, the training uses its local one, which has no record to give.
 */
const open = (source?: (kind: string) => Promise<string>) => {
  const training = new LocalTraining({ changed: () => {}, ...(source ? { source } : {}) })
  // `handle` silently ignores a control that isn't offered, so a tap alone doesn't prove that
  // anything happened.
  const tap = (...actions: ReadonlyArray<string>) => {
    for (const action of actions) training.handle(control(training, action))
  }
  return { training, tap, offers: (action: string) => training.till.can(control(training, action)) }
}

test("only a training record starts a training till", () => {
  expect(() => bootTrainingTill({ ...DemoEstablishment, state: undefined as never })).toThrow("Formation requise")
})

test("what the simulation can't do isn't offered, and what it can depends on the ticket", () => {
  const { tap, offers } = open()
  // The last three are offered while the ticket is empty. One baguette then withdraws them,
  // because refreshing or leaving the counter would conflict with a sale in progress.
  expect(["acctmenu", "service", "apps", "conn", "back", "tab:floor"].map(offers)).toEqual([
    ...[false, false, false],
    ...[true, true, true],
  ])
  tap("prod:baguette")
  expect(["conn", "back", "tab:floor", "tab:pay", "voidticket"].map(offers)).toEqual([false, false, false, true, true])
  tap("topay")
  expect(["pm:cash", "pm:card", "tab:pay", "tab:order"].map(offers)).toEqual([true, false, false, true])
})

test("a sale that was emptied makes room for the next one without a word", async () => {
  const { training, tap } = open()
  const { status } = training
  tap("prod:baguette")
  // The line's id exists only after the first tap, hence a second call. Lowering the quantity from
  // 1 removes the line, and the next sale is then started from the floor.
  tap(`qdec:${training.till.pos.cur()?.lines[0]?.lineId}`, "tab:floor", "quick")
  // Whatever was sent has its answer by then.
  await new Promise(setImmediate)
  expect([training.till.pos.cur()?.lines, training.status]).toEqual([[], status])
})

test("what is told of one action is over with the next", async () => {
  const { training, tap } = open()
  const { status } = training
  // Lets pending answers arrive before it reads the status. Any whitespace becomes a plain space,
  // so that special spaces in a formatted price don't upset the comparison.
  const told = async (...actions: ReadonlyArray<string>) => {
    tap(...actions)
    await new Promise(setImmediate)
    return [training.status.replaceAll(/\s/g, " "), training.failed]
  }
  // Adding a custom item with nothing filled in produces an error, which the next action has to
  // clear.
  expect(await told("custom", "cust-add")).toEqual(["Nom et prix requis", true])
  expect(await told("sheet:close", "prod:baguette")).toEqual([status, false])
  await told("topay", "pm:cash")
  expect(await told("cash-ok", "settle")).toEqual(["Encaissement validé · 1,30 €", false])
  expect(training.till.root.textContent).toContain("*** MODE FORMATION ***")
  expect(await told("receipt-new", "prod:baguette")).toEqual([status, false])
})

test("a sale that is never sent isn't told as being on its way", () => {
  // Only the clock is faked: the minute passes for `Date`, while real timers are left alone.
  vi.useFakeTimers({ toFake: ["Date"] })
  const { training, tap } = open()
  tap("prod:baguette")
  vi.advanceTimersByTime(60_000)
  // Makes the till act once more at the later time, when an unsent sale could wrongly show as
  // waiting.
  tap("cat:viennoiseries")
  vi.useRealTimers()
  expect(training.till.root.textContent).toContain("En ligne")
})

test("a double click that takes a payment away leaves the next one, which moves up, where it is", async () => {
  const { training, tap } = open()
  // `clicks` stands for the browser's click count, which the page passes on from `event.detail`.
  const press = async (action: string, clicks: number) => {
    training.handle(control(training, action), undefined, clicks)
    await new Promise(setImmediate)
  }
  tap("prod:baguette")
  const twoPayments = ["pm:cash", "cash-ok", "pm:cash", "cash-ok"]
  for (const action of ["topay", "split:equal", "splitn:+", ...twoPayments]) await press(action, 1)
  // After this click the second payment moves up and becomes `payrm:0`. The click with count 2
  // therefore lands on it and must be ignored, which leaves one payment.
  await press("payrm:0", 1)
  await press("payrm:0", 2)
  expect(training.till.root.querySelectorAll('[data-act^="payrm:"]')).toHaveLength(1)
})

test("a ticket is dropped after a question", () => {
  const { training, tap } = open()
  // With lines on the ticket, the control only raises the question; the ticket goes once
  // `voidTicket` is called.
  tap("prod:baguette", "voidticket")
  expect(training.confirmsVoid).toBe(true)
  training.voidTicket()
  expect(training.till.pos.cur()?.lines).toEqual([])
  expect(training.status).toBe("Ticket annulé")
})

test("a newer record of the shop waits for the ticket, and is shown once it is there", async () => {
  // The rest is spread from the demo record, so the training `state` that a till needs is still
  // there.
  const renamed = {
    ...DemoEstablishment,
    shop: { ...DemoEstablishment.shop, id: "shop_parvis", name: "Chez Paulette" },
  }
  const { training, tap } = open(async () => JSON.stringify(renamed))
  tap("prod:baguette")
  // Stops at the unfinished ticket before the source is even asked. Once the ticket is voided, the
  // same call takes the new record.
  await training.refresh("alimentaire", true)
  expect(training.status).toBe("Ticket en cours · Terminez ou retirez les articles")
  training.voidTicket()
  await training.refresh("alimentaire", true)
  expect(training.status).toMatch(/^Synchronisé à \d\d h \d\d$/)
  expect(training.till.root.textContent).toContain("Chez Paulette")
})

// The empty text counts as no record, `{` fails to parse and the last one can't be booted. All
// three end in the same status, with the demo shop still on display.
test.each(["", "{", '{"shop":null}'])("without a usable record (%j) the shop stays", async (record) => {
  const { training } = open(async () => record)
  await training.refresh("alimentaire", true)
  expect(training.status).toBe("Boulangerie · Données fictives")
  expect(training.till.root.textContent).toContain("Baguette tradition")
})
