import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { storage, TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * Tom has no code, which brings up the hint about creating one. Nora and Inès differ in role, so
 * their permitted actions can be told apart.
 */
const team = [
  { id: "nora", name: "Nora Petit", role: "Serveur", hasPin: true },
  { id: "ines", name: "Inès Roy", role: "Manager", hasPin: true },
  { id: "tom", name: "Tom Blanc", role: "Cuisine" },
]

/**
 * Passing the same session to two calls gives two tills that share their storage, as after a
 * reload.
 */
const openTill = (session = storage()) => {
  const register = new StandInRegister(restaurant)
  return { register, till: new TillAtWork({ boot: bootOf(restaurant, { team }), register, session }) }
}

const typeCode = async (till: TillAtWork, code: string): Promise<void> => {
  for (const key of code) await till.tap(`pink:${key}`)
}

/**
 * The order matters: the ticket's actions come before the service's, so the joined result of
 * allowed can be compared with this list directly.
 */
const RESERVED = ["discount", "transfer", "voidticket", "svc-close"]

/** What whoever works at the till may do with a table's order, and with the service. */
const allowed = async (till: TillAtWork): Promise<ReadonlyArray<string>> => {
  // Read before the service sheet opens, so that what the sheet adds can be told from what was
  // already on offer.
  const ofTicket = RESERVED.filter((action) => till.offers(action))
  await till.tap("service")
  const ofService = RESERVED.filter((action) => till.offers(action) && !ofTicket.includes(action))
  await till.tap("sheet:close")
  return [...ofTicket, ...ofService]
}

test("the code sheet takes the next code after a wrong one, a locked one and an outage", async () => {
  const { till, register } = openTill()
  await typeCode(till, "9999")
  expect(till.text).toContain("Code incorrect, réessayez")
  const locked = { error: "pin_locked", message: "Code bloqué pendant une minute" }
  vi.spyOn(register, "answer").mockReturnValueOnce([423, locked])
  await typeCode(till, "9999")
  expect(till.text).toContain(locked.message)
  // This code is Nora's, so only the outage keeps it from signing her in. The refusal also empties
  // the dots, and the next digits start afresh.
  till.road = "away"
  await typeCode(till, "1234")
  till.road = "open"
  // What is pressed beside the keys closes nothing.
  till.environment.document.getElementById("pin-dots")?.click?.()
  await till.tap("staffpick:tom")
  expect(till.text).toContain("Tom n'a pas encore de code personnel. Créez-le dans Équipe")
  await till.tap("staffpick:nora")
  expect(till.text).toContain("Code de Nora")
  // "12" less its last digit is "1", and "234" completes it to "1234". The single greeting below
  // shows that none of the earlier tries signed anyone in.
  await typeCode(till, "12")
  await till.tap("pink:back")
  await typeCode(till, "234")
  expect(till.notices).toEqual(["Bonjour Nora · Serveur"])
})

test("the till offers what the one who typed their code may do, until they leave", async () => {
  const { till, register } = openTill()
  await typeCode(till, "1234")
  for (const action of ["service", "svc-open", "table:t1", "covers-open", "prod:burger"]) await till.tap(action)
  expect([register.staff?.name, till.pos.cur()?.server, await allowed(till)]).toEqual([
    "Nora Petit",
    "Nora Petit",
    ["transfer"],
  ])
  // Inès takes over without Nora signing out first, this time from the keyboard instead of the
  // pad.
  for (const action of ["staffmenu", "staff-switch"]) await till.tap(action)
  await till.press(..."5678")
  expect([register.staff?.name, await allowed(till)]).toEqual(["Inès Roy", RESERVED])
  for (const action of ["staffmenu", "staff-signout"]) await till.tap(action)
  expect([register.staff, till.offers("staffin")]).toEqual([null, true])
  expect(till.notices).toEqual([
    "Bonjour Nora · Serveur",
    "Service ouvert",
    "Bonjour Inès · Manager",
    "Déconnecté du poste",
  ])
})

test.each(["staff-skip", "sheet:close", "scrim"])(
  "whoever works on without a code (%s) is asked again the next day",
  async (action) => {
    const session = storage()
    // Builds a new till at each call, so the answer comes from the stored skip and not from a
    // sheet closed earlier.
    const asks = () => openTill(session).till.pos.sheet()?.kind === "staffpin"
    await openTill(session).till.tap(action)
    expect(asks()).toBe(false)
    // 22 hours after the skip, well past the 8 hours that it holds.
    vi.setSystemTime("2026-07-02T08:00:00Z")
    expect(asks()).toBe(true)
  },
)

test("whose sign-in holds for the terminal can't change places with others", () => {
  // Here the staff member comes with the boot record, without a code being typed.
  const staff = { name: "Nora Petit", role: "Serveur", session: "se_1" }
  const till = new TillAtWork({ boot: bootOf(restaurant, { team, staff }), register: new StandInRegister(restaurant) })
  expect(till.text).toContain("NoraServeur")
  expect(["staffmenu", "staffin"].filter((action) => till.offers(action))).toEqual([])
})
