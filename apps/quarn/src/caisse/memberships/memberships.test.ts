import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

const club = {
  ...boutique,
  profile: { ...boutique.profile, features: { ...boutique.profile?.features, memberships: true } },
}

/** Everything in its catalogue is on sale. */
const openClub = () => {
  const register = new StandInRegister(club)
  const pricing = { lists: [{ name: "Soldes", auto: true, pct: 30 }] }
  return { register, till: new TillAtWork({ boot: bootOf(club, { ext: { pricing } }), register }) }
}

const findMember = async (till: TillAtWork): Promise<void> => {
  await till.tap("adh-open")
  await till.type("adh-q", "léo")
  // Longer than the 280 ms pause after typing, so the search has run.
  await till.pass(300)
}

test("a member's due is paid like an article, and once", async () => {
  const { till, register } = openClub()
  await findMember(till)
  // The state follows the number without a space, because `html` drops line breaks between
  // elements.
  expect(till.text).toContain("Léo Faure n° 42À régulariser")
  await till.tap("adh-add:m1:0")
  await findMember(till)
  // The due is on the ticket already, so this tap must only bring the second notice.
  await till.tap("adh-add:m1:0")
  expect(till.notices).toEqual(["Léo Faure : Cotisation 2026 ajoutée", "Cette échéance est déjà sur le ticket"])
  await till.pass(400)
  const [ticket] = register.tickets.values()
  // With the shop's 30 % off, the price would be 84 instead of 120.
  expect(ticket?.lines).toMatchObject([{ unit: 120, vat: 0, qty: 1, ext: { kind: "adh", ref: "due_1" } }])
  till.road = "away"
  await findMember(till)
  expect(till.text).toContain("Le serveur ne répond pas.")
})

test("nothing is put aside while the register is away", async () => {
  const { till } = openClub()
  till.road = "away"
  till.tell("offline")
  for (const action of ["prod:shirt", "bq-hold"]) await till.tap(action)
  // The shirt is still on the ticket, and the refusal is the only notice.
  expect([till.notices, till.pos.cur()?.lines.length]).toEqual([["Mise de côté indisponible hors ligne"], 1])
})

test.each<[string, number, object, string | null]>([
  ["keeps the articles", 200, { ok: true, holdId: "hold 1" }, null],
  ["knows no holds", 404, {}, "La mise de côté n’est pas encore disponible sur cette caisse. Le ticket reste ouvert."],
  ["refuses", 409, { message: "Client inconnu." }, "Client inconnu."],
])("putting a ticket aside when the shop's server %s", async (_, status, body, notice) => {
  const { till, register } = openClub()
  for (const action of ["client-open", "client-pick:cl_1", "prod:shirt"]) await till.tap(action)
  till.notices.length = 0
  // Bound before the spy replaces it. Calling `register.answer` inside the mock would call the
  // mock again without end.
  const answer = register.answer.bind(register)
  const answers = vi
    .spyOn(register, "answer")
    .mockImplementation((address, request) =>
      address.startsWith("/api/holds") ? [status, body] : answer(address, request),
    )
  await till.tap("bq-hold")
  const [ticketId] = register.tickets.keys()
  // The last thing the register was asked is the hold itself. The ticket has an id there because
  // it is saved first.
  expect(answers.mock.lastCall?.[1]).toEqual({ op: "createFromTicket", ticketId, clientId: "cl_1" })
  expect(till.notices).toEqual(notice === null ? [] : [notice])
  expect(till.pos.cur() === null).toBe(notice === null)
  // The space in "hold 1" shows that the id is encoded for the address.
  expect(till.environment.location.href).toBe(notice === null ? "/app/pos/mises-de-cote?id=hold%201" : undefined)
})
