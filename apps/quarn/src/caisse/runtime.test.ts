import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { AddOns } from "./addons/add-ons.ts"
import type { TillEnvironment } from "./environment.ts"
import { StandInRegister } from "./stand-in/register.fixture.ts"
import { bootOf, boutique } from "./stand-in/shop.fixture.ts"
import { storage, TillAtWork } from "./stand-in/till.fixture.ts"

type Api = {
  readonly ext: { readonly names: () => Array<string>; readonly register: (name: string, hooks: unknown) => void }
}
type Selling = {
  readonly add: (item: object) => void
  readonly setClient: (client: object) => void
  readonly api: (operation: string, payload: object) => Promise<{ readonly j: object }>
  readonly absorb: (reply: object) => void
}
/**
 * Before the till starts this may be a plain array, afterwards it is an object whose `push` calls
 * the function at once. Both fit this type.
 */
type Queue = { readonly push: (register: (api: Api) => void) => number }

// A till that starts also starts timers, so the clock is faked before it is built and no test
// waits in real time.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * `more` is spread last, so a test can replace the boot record or the register as well as add to
 * them.
 */
const openShop = (more: Partial<ConstructorParameters<typeof TillAtWork>[0]> = {}) =>
  new TillAtWork({ boot: bootOf(boutique), register: new StandInRegister(boutique), ...more })
const queueOf = ({ window }: TillEnvironment) => window.qevPosExt as Queue

test("an account without an establishment is led to make one", () => {
  const till = openShop({ boot: { ...bootOf(boutique), noShop: true } })
  expect(till.text).toContain("Aucun établissement")
  // The start ends at the message, before the till's functions are put on the public interface, so
  // `cur` doesn't exist.
  expect(till.pos.cur).toBeUndefined()
})

test("the till starts once the page's store for outages has, whatever came of that", async () => {
  // The start is given to `then` for success and for failure alike, so a rejected promise still
  // opens the till, but not before the pending callbacks have run. Until then the page is empty.
  const till = openShop({ window: { CaisseOffline: { ready: Promise.reject(new Error("no")) } } })
  expect(till.text).toBe("")
  await till.pass(0)
  expect(till.text).toContain("Chemise")
})

test("an add-on that comes later is asked from then on, and a broken one is passed over", async () => {
  const till = openShop()
  const taken: Array<string> = []
  const push = (name: string, hooks: object) => queueOf(till.environment).push(({ ext }) => ext.register(name, hooks))
  push("broken", {
    takeItem: () => {
      throw new Error("no")
    },
  })
  // After the start `push` returns 0 instead of a length. This hook returns true, as the list's
  // new length is 1, and so keeps the article from the ticket.
  expect(push("keeps", { takeItem: ({ id }: { id: string }) => taken.push(id) > 0 })).toBe(0)
  await till.tap("prod:shirt")
  expect([taken, till.pos.cur()?.lines]).toEqual([["shirt"], []])
})

test("an add-on sells an article to its customer, and has the register drop the sale", async () => {
  const register = new StandInRegister(boutique)
  const till = openShop({ boot: bootOf({ ...boutique, posDefaultView: "floor" }), register })
  const { cur, state, ...pos } = till.pos as typeof till.pos & Selling
  pos.add({ id: "shirt" })
  pos.setClient({ id: "cl_3", name: "Zoé Blanc" })
  pos.render()
  expect(till.text).toContain("Zoé")
  // The sale isn't looked for at the register until 400 ms have passed, as it is saved after the
  // change and not with it.
  await till.pass(400)
  expect([...register.tickets.values()]).toMatchObject([{ total: 49 }])
  const { j } = await pos.api("voidTicket", { ticketId: cur()?.id })
  // The reply has to be absorbed for the till's own list of tickets to lose the dropped one too.
  pos.absorb(j)
  expect([register.tickets.size, state().tickets]).toEqual([0, {}])
})

test("what is being cashed in stays as it is until the register has answered", async () => {
  const till = openShop()
  for (const action of ["prod:shirt", "topay", "pm:card"]) await till.tap(action)
  // The slow answer leaves the settlement under way while the next action tries to remove its
  // payment.
  till.slowness = 1000
  for (const action of ["settle", "payrm:0"]) await till.tap(action)
  expect(till.pos.pay()?.payments).toMatchObject([{ method: "card", amount: 49 }])
})

test("answers of add-ons are put together as each question needs it", () => {
  const addOns = new AddOns()
  addOns.register("one", { first: () => null, any: () => 1, fields: () => ({ a: 1, b: undefined }), text: () => 5 })
  addOns.register("two", { first: () => false, any: () => true, fields: () => ({ a: 2 }), text: () => "<b>" })
  addOns.register("one", { first: () => undefined, any: () => 1, fields: () => ({ b: 3 }), list: () => [1] })
  addOns.register("", {})
  // The second "one" adds no second entry, and an empty name isn't registered at all.
  expect(addOns.names()).toEqual(["one", "two"])
  // Undefined from "one" is passed over, whereas false from "two" is an answer, and also counts as
  // a refusal.
  expect([addOns.first("first"), addOns.takes("any"), addOns.refuses("first")]).toEqual([false, true, true])
  expect([addOns.fields("fields"), addOns.markup("text").text, addOns.list("list")]).toEqual([
    { b: 3, a: 2 },
    "<b>",
    [1],
  ])
})

test("the after-sales page hears of the article, and other pages lead back to the ticket and its customer, and to the closing", async () => {
  const register = new StandInRegister(boutique)
  const kept = storage()
  const first = openShop({ register, kept })
  await first.tap("prod:shirt", "client-open", "client-pick:cl_1")
  const { id = "", lines = [] } = first.pos.cur() ?? {}
  await first.tap(`line:${lines[0]?.lineId}`, "line-sav")
  const { href = "" } = first.environment.location
  // The address may be relative, so `URL` needs a base to read its parameters.
  expect(Object.fromEntries(new URL(href, "https://shop.example").searchParams)).toMatchObject({
    client: "cl_1",
    article: "Chemise",
    tk: id,
  })

  // The copy keeps the new page's starting state apart from the objects the register goes on
  // changing.
  const boot = bootOf(boutique, { state: structuredClone(register.state) as never })
  const back = openShop({ register, kept, boot, search: `?ticket=${id}&savok=R-12` })
  expect(back.pos.cur()?.lines).toHaveLength(1)
  expect(back.text).toContain("Alice")
  expect(back.notices).toEqual(["SAV R-12 enregistré. Voici le ticket en cours."])
  const deepLink = vi.fn()
  const addOn = ({ ext }: Api) => ext.register("gifts", { deepLink })
  // Here the add-on waits in an array, which is emptied before the boot record is read, so its
  // hook is in place when the parameters are handled.
  openShop({ register, boot, search: `?ticket=${id}&gift=G-1`, window: { qevPosExt: [addOn] } })
  expect(deepLink).toHaveBeenCalledWith({ ticket: id, gift: "G-1" })
  const shift = { open: true }
  const closing = openShop({ boot: bootOf(boutique, { state: { shift } as never }), search: "?cloture=1" })
  expect(closing.pos.sheet()).toEqual({ kind: "service" })
  expect(openShop({ search: "?ticket=gone" }).notices).toEqual(["Ce ticket n’est plus ouvert sur cette caisse"])
})
