/*
 * Checks what the till reports to the page around it while tickets, time, connection and local
 * store change. The first test follows one till through a chain of states, each building on the
 * last. The table below taps up to a slow action and reads the busy flag during and after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

// Freshness is measured with Date.now(), so the clock has to be the test's own.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

test("the page around the till knows when it may reload", async () => {
  const boot = bootOf(boutique, { ext: { offline: { real: true } } })
  const till = new TillAtWork({ boot, register: new StandInRegister(boutique) })
  const told = () => till.pos.recoveryState()
  expect(told()).toMatchObject({ uncertain: true, openTickets: 0 })
  await till.tap("prod:shirt")
  expect(told()).toMatchObject({ openTickets: 1 })
  await till.pass(400)
  // The ticket still counts once, not twice, after the wait. storageError is true because offline
  // work is asked for and no store has reported storeOk.
  expect(told()).toEqual({
    pending: 0,
    openTickets: 1,
    uncertain: false,
    storageError: true,
    busy: false,
    shiftOpen: false,
  })
  await till.tap("client-open")
  // A full state aged exactly 30 seconds is no longer fresh.
  await till.pass(30_000)
  expect(told()).toMatchObject({ uncertain: true })
  await till.tap("sheet:close")
  expect(told()).toMatchObject({ uncertain: false })
  till.road = "away"
  await till.tap("prod:shirt")
  await till.pass(400)
  expect(told()).toMatchObject({ uncertain: true, pending: 1 })
  const store = { status: () => ({ pending: 2, storeOk: false }) }
  Object.assign(till.environment.window, { CaisseOffline: store })
  // Two pending in the store and one waiting in the register make 3.
  expect(told()).toMatchObject({ pending: 3, storageError: true })
})

test.each([
  ["cashes in", ["prod:shirt", "topay", "pm:card", "settle"]],
  ["opens the service", ["service", "svc-open"]],
  ["puts articles aside", ["prod:shirt", "bq-hold"]],
])("the page around the till waits while that %s", async (_, actions) => {
  const till = new TillAtWork({ boot: bootOf(boutique), register: new StandInRegister(boutique) })
  till.slowness = 1000
  for (const action of actions) await till.tap(action)
  expect(till.pos.recoveryState()).toMatchObject({ busy: true })
  await till.pass(5000)
  expect(till.pos.recoveryState()).toMatchObject({ busy: false, shiftOpen: actions.includes("svc-open") })
})
