import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { BootRecord } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

// The fixed clock gives price lists the same day on each run, since markdownOf asks todayLocal()
// for it.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * Till and register get the same establishment. The register is returned too, so that a test can
 * read what arrived there or prepare its answers.
 */
const openTill = (boot: BootRecord) => {
  const register = new StandInRegister(boot.establishment ?? {})
  return { register, till: new TillAtWork({ boot, register }) }
}
/**
 * In the counter view an article can be tapped straight away, while the tests with the plain
 * restaurant open a table and confirm the covers first.
 */
const counter = { ...restaurant, posDefaultView: "counter" }
/**
 * Each line is written as quantity, name, unit price. Without a current ticket the result is
 * undefined.
 */
const onTicket = (till: TillAtWork) => till.pos.cur()?.lines.map(({ name, qty, unit }) => [qty, name, unit])

test("the same article is one line, until the kitchen has it or something sets it apart", async () => {
  const { till, register } = openTill(bootOf(counter))
  await till.tap("prod:burger")
  await till.tap("prod:burger")
  // addItemLine skips sent lines when it looks for one to add to, so the burger after this starts
  // a line of its own.
  await till.tap("send")
  await till.tap("prod:burger")
  await till.tap("prod:pizza")
  await till.tap("modopt:extra:egg")
  await till.type("mod-note", "bien cuite")
  await till.tap("modadd")
  expect(onTicket(till)).toEqual([
    [2, "Burger", 14.5],
    [1, "Burger", 14.5],
    [1, "Pizza", 13],
  ])
  expect(till.text).toContain("PizzaŒuf +1,00 €« bien cuite »")
  // Index 1 is the burger that the kitchen hasn't got. Without it, 2 × 14.5 + 13 = 42 remains.
  await till.tap(`line:${till.pos.cur()?.lines[1]?.lineId}`, "line-void")
  await till.pass(400)
  expect([...register.tickets.values()]).toMatchObject([{ total: 42 }])
})

test("the register is told what each line costs, at which rate, with what, for whom, and what the kitchen has", async () => {
  // Only the bottle has a price of its own. The glass is sold at the article's price of 5.
  const white = {
    id: "blanc",
    catId: "vins",
    name: "Blanc",
    price: 5,
    variants: [
      { id: "glass", name: "Verre" },
      { id: "bottle", name: "Bouteille", price: 24 },
    ],
  }
  const { till, register } = openTill(bootOf({ ...counter, menu: [...(restaurant.menu ?? []), white] }))
  // The three pizzas differ in modifiers or note, so none of them merges with another.
  await till.tap("prod:pizza", "modadd", "prod:pizza", "modopt:extra:egg", "modadd", "prod:pizza", "modopt:extra:egg")
  await till.type("mod-note", "bien cuite")
  await till.tap("modadd", "cat:vins", "prod:blanc", "pickvar:glass", "prod:blanc")
  expect(till.text).toMatch(/Verre5,00 € ?Bouteille24,00 €/)
  await till.tap("pickvar:bottle", "rename")
  await till.type("rename-input", "Anniversaire")
  await till.tap("rename-save")
  // Index 4 is the bottle, after three pizzas and the glass.
  await till.tap(`line:${till.pos.cur()?.lines[4]?.lineId}`)
  await till.type("line-note", "bien frais")
  // The bottle is put on hold before the drinks are sent. It therefore keeps sent as false, while
  // the glass of the same category goes to the kitchen.
  await till.tap("seat:1", "line-hold", "line-save", "sendcourse:drink")
  // What a line below writes after the spread replaces the value from here. Modifiers are expected
  // as bare ids, because sentLine sends nothing else of them.
  const plain = { qty: 1, mods: [], note: "", seat: 0, sent: false, hold: false }
  const lines = [
    { ...plain, itemId: "pizza", unit: 12, vat: 0.1 },
    { ...plain, itemId: "pizza", unit: 13, vat: 0.1, mods: ["egg"] },
    { ...plain, itemId: "pizza", unit: 13, vat: 0.1, mods: ["egg"], note: "bien cuite" },
    { ...plain, itemId: "blanc", variantId: "glass", unit: 5, vat: 0.2, sent: true },
    { ...plain, itemId: "blanc", variantId: "bottle", unit: 24, vat: 0.2, note: "bien frais", seat: 1, hold: true },
  ]
  // Each save carries the whole ticket, so the last one is enough. toMatchObject ignores further
  // fields such as lineId, but the number and order of the lines must agree.
  expect(register.received.at(-1)?.ticket).toMatchObject({ label: "Anniversaire", lines })
})

test("quick changes are saved once, as they stand when they pause", async () => {
  const { till, register } = openTill(bootOf(counter))
  // Each tap restarts the timer of the pending save, so the five taps end in one save with a
  // quantity of 5.
  for (let tap = 0; tap < 5; tap += 1) await till.tap("prod:burger")
  await till.pass(400)
  expect(register.received.map(({ op, ticket }) => [op, ticket?.lines[0]?.qty])).toEqual([["saveTicket", 5]])
})

test("a table that another till opened first is told, the ticket stays, and each change is one save", async () => {
  const { till: first, register } = openTill(bootOf(restaurant))
  const till = new TillAtWork({ boot: bootOf(restaurant), register })
  // The tills take turns at each action, so both have tapped the table before either confirms the
  // covers.
  for (const action of ["table:t1", "covers-open"]) for (const one of [first, till]) await one.tap(action)
  expect(till.notices).toEqual(["Table déjà occupée"])
  // Drops what opening the table sent, so that only the burger's saves are counted.
  register.received.length = 0
  await till.tap("prod:burger")
  // Much longer than the pause before a save, so that a repeated one would show up, too.
  await till.pass(15_000)
  expect(register.received.map(({ op }) => op)).toEqual(["saveTicket"])
  expect([onTicket(till), onTicket(first)]).toEqual([[[1, "Burger", 14.5]], []])
})

test("what is added while an earlier save of the table is on its way arrives, too", async () => {
  const { till, register } = openTill(bootOf(restaurant))
  for (const action of ["table:t1", "covers-open", "prod:burger"]) await till.tap(action)
  await till.pass(1000)
  // Slows the exchange with the register, so that the next changes meet a save that is still under
  // way.
  Object.assign(till, { distance: 250, slowness: 200 })
  await till.tap("prod:burger")
  await till.pass(500)
  for (const action of ["back", "table:t1"]) await till.tap(action)
  await till.pass(200)
  for (const action of ["cat:vins", "prod:rouge"]) await till.tap(action)
  Object.assign(till, { distance: 0, slowness: 0 })
  await till.pass(5000)
  // Two burgers make 29 and the red wine adds 5.5. With the second burger lost, the total would be
  // 20.
  expect([...register.tickets.values()].map(({ total }) => total)).toEqual([34.5])
})

test("a size that is out of stock is sold after a question, without another warning", async () => {
  const { till } = openTill(bootOf(boutique, { stock: { "s-tee-m": 0, "s-tee-l": 3 } }))
  await till.tap("prod:tee")
  await till.tap("pickvar:m")
  expect(till.text).toContain("T-shirt · M est épuisé d’après le stock. Le vendre quand même ?")
  await till.tap("bq-askno")
  expect(till.offers("bq-sell")).toBe(false)
  await till.tap("pickvar:m")
  await till.tap("bq-sell")
  // No notice appears after the question, since a line added with ignoreStock skips warnOfStock.
  expect([onTicket(till), till.notices]).toEqual([[[1, "T-shirt · M", 19]], []])
})

test("a size and a colour are sold where they meet", async () => {
  // No variant is both L and Rouge, so the grid shows a dash in that cell.
  const sizes = [
    ["M", "Rouge", 61],
    ["M", "Bleu", 62],
    ["L", "Bleu", 63],
  ] as const
  // Ids follow the position in the list: v2 is L Bleu at 63.
  const variants = sizes.map(([Taille, Couleur, price], at) => ({
    id: `v${at}`,
    name: `${Taille} ${Couleur}`,
    price,
    attrs: { Taille, Couleur },
  }))
  const pullover = { id: "pull", catId: "hauts", name: "Pull", price: 60, axes: ["Taille", "Couleur"], variants }
  const { till, register } = openTill(bootOf({ ...boutique, menu: [pullover] }))
  await till.tap("prod:pull")
  expect(till.text).toContain("CouleurTailleRougeBleuM61,00 €62,00 €L–63,00 €")
  await till.tap("pickvar:v2")
  await till.pass(400)
  expect([...register.tickets.values()]).toMatchObject([{ total: 63, lines: [{ variantId: "v2", vat: 0.2 }] }])
  expect(onTicket(till)).toEqual([[1, "Pull · L Bleu", 63]])
})

test("today's markdown is on the line, not on one with a modifier", async () => {
  const lists = [{ name: "Soldes", auto: true, pct: 50 }]
  // Two letters cost 8 and three cost 12.
  const options = [2, 3].map((letters) => ({ id: `${letters}`, name: `${letters} lettres`, price: letters * 4 }))
  const mods = [{ id: "initials", name: "Initiales", options }]
  const scarf = { id: "scarf", catId: "hauts", name: "Écharpe", price: 30, mods }
  const shop = { ...boutique, menu: [...(boutique.menu ?? []), scarf] }
  const { till } = openTill(bootOf(shop, { ext: { pricing: { lists } } }))
  // The second choice of letters replaces the first: 30 + 8 = 38, where both together would make
  // 50. The modifier also keeps the scarf from being halved.
  await till.tap("prod:shirt", "prod:scarf", "modopt:initials:3", "modopt:initials:2")
  expect(till.text).toContain("Ajouter · 38,00 €")
  await till.tap("modadd")
  expect(onTicket(till)).toEqual([
    [1, "Chemise", 24.5],
    [1, "Écharpe", 38],
  ])
  expect(till.text).toContain("49,00 €")
  await till.hold("prod:shirt", 600)
  expect(till.text).toMatch(/Aperçu de l'article.*Chemise24,50 € 49,00 €/)
})

test("an offer of the register comes onto the line and leaves it again", async () => {
  const { till, register } = openTill(bootOf(boutique))
  await till.tap("prod:shirt")
  const [line] = till.pos.cur()?.lines ?? []
  const answerWith = (lines: ReadonlyArray<object>) => {
    const { id = "" } = till.pos.cur() ?? {}
    // An entry here can also be a success. takeSaved looks the ticket up by its id in the answer's
    // tickets, hence the computed key.
    register.refusals.set("saveTicket", [200, { ok: true, tickets: { [id]: { ...till.pos.cur(), no: 1, lines } } }])
  }
  // The offer price is half of 78 for each shirt, and base keeps the 49 from before.
  answerWith([{ ...line, unit: 39, base: 49, ofr: { id: "o1", name: "2 pour 78", cents: 1000 } }])
  await till.pass(400)
  expect(till.text).toContain("Offre : 2 pour 78")
  // Takes the offer's two fields off the line. The quantity is already 2, to agree with the tap on
  // plus that follows.
  const { ofr: _, base: __, ...plain } = { ...till.pos.cur()?.lines[0], unit: 49, qty: 2 }
  answerWith([plain])
  // Offers come with the answer to a save, so a change is needed for the prepared answer to
  // arrive.
  await till.tap(`qinc:${line?.lineId}`)
  await till.pass(400)
  expect(till.text).not.toContain("Offre")
  expect(onTicket(till)).toEqual([[2, "Chemise", 49]])
})

test("a free article needs a name and a price, and reads both ways of writing one", async () => {
  const { till, register } = openTill(bootOf(counter))
  await till.tap("custom")
  // With the form still empty, this adds nothing and only gives the notice.
  await till.tap("cust-add")
  expect(till.notices).toEqual(["Nom et prix requis"])
  await till.type("cust-name", "Privatisation")
  await till.type("cust-price", "120,5")
  await till.tap("cust-vat:0.2")
  await till.tap("cust-add")
  await till.pass(400)
  // The name is sent along because the line is custom; for a catalogue article sentLine leaves it
  // out.
  expect(register.received.at(-1)?.ticket?.lines).toMatchObject([
    { name: "Privatisation", unit: 120.5, vat: 0.2, custom: true },
  ])
})
