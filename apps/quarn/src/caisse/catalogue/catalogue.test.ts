/*
 * Plays a whole till against a small clothing shop: each test opens its own till, taps, types,
 * holds or scrolls as a cashier would, and reads the outcome off the drawn page. Nothing calls the
 * catalogue's functions directly, so the tests cover the path from an event through the till's
 * state to the tiles.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { Establishment } from "../records/boot.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"
import type { VirtualNode } from "../training/virtual-node.ts"

// Tiles take the day of their markdowns from the device's clock, so that clock is set to one date
// for each test.
beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
afterEach(() => vi.useRealTimers())

/**
 * "pulls" stands under "hauts", the M has no price of its own and so costs the pullover's 60, and
 * the jeans have no `ext`, so their stock isn't counted.
 */
const wardrobe: Establishment = {
  ...boutique,
  categories: [
    { id: "hauts", name: "Hauts", course: "main", vat: 0.2 },
    { id: "pulls", name: "Pulls", course: "main", vat: 0.2, parent: "hauts" },
    { id: "bas", name: "Bas", course: "main", vat: 0.2 },
  ],
  menu: [
    { id: "shirt", catId: "hauts", name: "Chemise", price: 49, brand: "Lin", image: "/shirt.webp", ext: "s-shirt" },
    {
      id: "pull",
      catId: "pulls",
      name: "Pull",
      price: 60,
      brand: "Laine",
      variants: [
        { id: "m", name: "M", image: "/pull.webp", ext: "s-pull-m" },
        { id: "l", name: "L", price: 65, ext: "s-pull-l" },
      ],
    },
    { id: "jeans", catId: "bas", name: "Jean", price: 80, brand: "Lin", barcode: "4006381333931" },
  ],
}

const openTill = (shop: Establishment) => {
  // Stock is filed under `ext`, reservations under item and variant. The pullover's tile therefore
  // shows 2 + (3 - 1) = 4, with 1 put aside.
  const stock = { "s-shirt": 0, "s-pull-m": 2, "s-pull-l": 3 }
  const till = new TillAtWork({
    boot: bootOf(shop, { stock, reserved: { "pull~l": 1 } }),
    register: new StandInRegister(shop),
  })
  const root = till.environment.document.getElementById("pos-root") as VirtualNode
  return { till, root, names: () => root.querySelectorAll(".prod-name").map(({ textContent }) => textContent) }
}

test("articles are found by category, brand, name and code", async () => {
  const { till, names } = openTill(wardrobe)
  expect(names()).toEqual(["Chemise", "Pull"])
  await till.tap("cat:pulls")
  expect(names()).toEqual(["Pull"])
  // The number is a place in the sorted brands: Laine is 0 and Lin is 1. The search typed next
  // stays within that brand until a category is tapped.
  await till.tap("brand:1")
  expect(names()).toEqual(["Chemise", "Jean"])
  await till.type("menu-search-input", "CHE")
  expect(names()).toEqual(["Chemise"])
  await till.tap("cat:hauts")
  await till.type("menu-search-input", "40063")
  expect(names()).toEqual(["Jean"])
})

test("a tile says what there is, from which price, and shows its picture unless that can't be loaded", async () => {
  const { till, root } = openTill(wardrobe)
  expect(till.text).toMatch(/Épuisé.*Chemise.*49,00 €.*4 en stock1 de côté.*Pull.*dès 60,00 €/)
  const pictures = () => root.querySelectorAll(".bq-img").map((picture) => picture.getAttribute("src"))
  expect(pictures()).toEqual(["/shirt.webp", "/pull.webp"])
  // The shirt's tile falls back to its icon, while the pullover keeps the picture that it takes
  // from its M.
  root.fire("error", root.querySelector(".bq-img") as VirtualNode)
  expect(pictures()).toEqual(["/pull.webp"])
})

test("an article is added from its preview, once its size is chosen", async () => {
  const { till } = openTill(wardrobe)
  await till.hold("prod:pull", 600)
  expect(till.text).toMatch(/Aperçu de l'article.*M2 en stock60,00 €.*L2 en stock65,00 €/)
  await till.tap("preview-add:pull", "pickvar:l")
  expect(till.pos.cur()?.lines).toMatchObject([{ name: "Pull · L", unit: 65 }])
})

test("whoever scrolls on reaches every article", () => {
  const menu = Array.from({ length: 90 }, (_, at) => ({ id: `a${at}`, catId: "hauts", name: "Article", price: 1 }))
  const { root, names } = openTill({ ...wardrobe, menu })
  expect(names().length).toBeLessThan(90)
  // One scroll has to be enough, since `tilesAtOnce` gives at least 48 tiles and two steps of that
  // exceed 90.
  root.fire("scroll", root.querySelector("#menu-grid") as VirtualNode)
  expect(names()).toHaveLength(90)
})
