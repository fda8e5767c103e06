/*
 * Checks who may see which page of the back office, first through the function the till publishes
 * on its window, then through the drawer and the shortcuts that rely on it. The same rules serve
 * throughout, so a difference between two results comes from the role, the address or the shop.
 */
import { expect, test, vi } from "vitest"
import type { ModuleRules, QuickEntry } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant, SHOP_ID } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"

/**
 * The waiter may read the history and not see the stock. "Stagiaire" has a table without entries,
 * which restricts nothing.
 */
const rules: ModuleRules = {
  hrefs: { "/app/pos": "till", "/app/pos/stock": "stock", "/app/pos/history": "history" },
  roles: { Serveur: { history: "read", stock: "hidden" }, Stagiaire: {} },
}

/**
 * Without a role nobody is signed in at all: `staff` is null, not a person with an empty role.
 */
const tillOf = (role: string | undefined, modules = rules) => {
  const staff = role === undefined ? null : { name: "Nora Petit", role }
  return new TillAtWork({
    boot: bootOf(restaurant, { staff, ext: { modules }, shop: { id: SHOP_ID, slug: "le-comptoir" } }),
    register: new StandInRegister(restaurant),
  })
}

const accessOf = (till: TillAtWork, address: string) =>
  (till.environment.window.qevTillAccess as (address: string) => string)(address)

// Queries and workspace names are ignored, and a rule reaches pages below its address but not
// "/app/pos/stocks", which merely starts alike. "Caissier" has no table but is a known role, so
// nothing is hidden. "Bénévole" is unknown and loses the stock, which some role has a rule for,
// but not "/app/pos", whose module no role mentions.
test.each([
  ["Serveur", "/app/pos/history?day=1", "read"],
  ["Serveur", "/app/s/my-shop/pos/history", "read"],
  ["Serveur", "/app/pos/stock/inventaire", "hidden"],
  ["Serveur", "/app/pos/stocks", "modify"],
  ["Serveur", "/app/sync", "modify"],
  ["Gérant", "/app/pos/stock", "modify"],
  [undefined, "/app/pos/stock", "modify"],
  ["Caissier", "/app/pos/stock", "modify"],
  ["Bénévole", "/app/pos/stock", "hidden"],
  ["Bénévole", "/app/pos", "modify"],
])("%s on %s: %s", (role, address, access) => expect(accessOf(tillOf(role), address)).toBe(access))

test("the drawer leads where the shop and the role allow", async () => {
  vi.useFakeTimers()
  const rowsOf = async (till: TillAtWork) => {
    await till.tap("apps")
    return till.text
  }
  const linkTo = ({ environment }: TillAtWork, label: string) => {
    const rows = [...(environment.document.getElementById("pos-menu")?.querySelectorAll(".pos-app") ?? [])]
    return rows.find(({ textContent }) => textContent?.includes(label))?.getAttribute("href")
  }
  const till = tillOf("Serveur")
  const server = await rowsOf(till)
  // The note on reading replaces the row's usual description.
  expect(server).toContain("Historique ventesConsultation seulement")
  // The stock rule also covers the inventory below it, and a group without any offered row loses
  // its heading too.
  expect(server).not.toMatch(/Accès aux modules|Inventaire|Billetterie/)
  const shop = new TillAtWork({ boot: bootOf(boutique), register: new StandInRegister(boutique) })
  expect(await rowsOf(shop)).toMatch(/BoutiqueStock, prix.*Inventaire.*Échanges.*Accès aux modules/)
  expect([linkTo(till, "Carte client"), linkTo(shop, "Inventaire")]).toEqual([
    "/carte/le-comptoir",
    "/app/pos/stock/inventaire",
  ])
  vi.useRealTimers()
})

test("shortcuts stand under the header, without those that the role may not see", () => {
  const quick: ReadonlyArray<QuickEntry> = [
    { id: "a", href: "/app/pos/history", label: "Ventes", count: 3, hint: "3 à revoir" },
    { id: "b", href: "/app/pos/stock", label: "Stock", count: 0, hint: "rien" },
  ]
  // "huge" is no known width, so its attribute is expected to stay null; details are not set and
  // count as on.
  const layout = { ticketSide: "right", ticketWidth: "huge", theme: "dark" }
  const textOf = (role: string) => {
    const boot = bootOf(restaurant, { staff: { name: "Nora", role }, ext: { modules: rules, quick, layout } })
    const till = new TillAtWork({ boot, register: new StandInRegister(restaurant) })
    const root = till.environment.document.getElementById("pos-root")
    const attributes = ["data-tl-side", "data-tl-width", "data-tl-details"].map((name) => root?.getAttribute(name))
    const labels = [...(root?.querySelectorAll(".pos-q") ?? [])].map((link) => link.getAttribute("aria-label"))
    // Leaves out the two fixed links at the bar's end, which share the class `pos-q`.
    return [...attributes, ...labels.filter((label) => /Ventes|Stock/.test(label ?? ""))]
  }
  expect(textOf("Gérant")).toEqual(["right", null, "1", "Ventes, 3 à revoir", "Stock"])
  expect(textOf("Serveur")).toEqual(["right", null, "1", "Ventes, 3 à revoir"])
})
