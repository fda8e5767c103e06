/*
 * Checks the arithmetic and the rules of markdowns on one shirt at 19.99, and the summing up of
 * variants by their axes. Most cases are rows of a table: a pricing, and the net price expected
 * from it or `null` for no markdown. The day is handed in, so the device's clock plays no part.
 */
import { expect, test } from "vitest"
import type { PriceList, PricingSettings } from "../records/boot.ts"
import type { Item } from "../records/catalogue.ts"
import { bestMarkdown, computeMarkdown } from "./markdown.ts"
import { variantAxes, variantSummary } from "./variant-axes.ts"

const shirt: Item = { id: "shirt", catId: "tops", name: "Chemise", price: 19.99, brand: "Lin & Co", tags: ["été"] }
const sale = (list: Partial<PriceList>): PriceList => ({ name: "Soldes", auto: true, pct: 30, ...list })
const on = (...lists: ReadonlyArray<PriceList>): PricingSettings => ({ lists })
const DAY = "2026-07-01"

// 30 % of 1999 cents is 599.7, rounded to 600, which leaves 13.99. The cap of 20 % allows 399.8,
// rounded down to 399, so the price stops at 16.00.
test.each<[string, PricingSettings, number | null]>([
  ["a percentage, to the cent", on(sale({})), 13.99],
  ["the lowest price wins", on(sale({ pct: 10 }), sale({ pct: 40 })), 11.99],
  ["a cap holds it back", { ...on(sale({})), caps: [{ maxPct: 20, catIds: ["tops"] }] }, 16],
  [
    "unless the item is excepted",
    { ...on(sale({})), caps: [{ maxPct: 20, catIds: ["tops"], except: ["shirt"] }] },
    13.99,
  ],
  ["a special price", on(sale({ mode: "fixed", prices: { shirt: 12.5 } })), 12.5],
  ["a dearer special price is none", on(sale({ mode: "fixed", prices: { shirt: 25 } })), null],
  ["yesterday's list", on(sale({ to: "2026-06-30" })), null],
  ["a list for known customers", on(sale({ needsClient: true })), null],
  ["a list of certain hours", on(sale({ win: { start: "10:00" } })), null],
  ["a list that the till doesn't apply by itself", on(sale({ auto: false })), null],
  ["a brand, however it is written", on(sale({ scope: { brands: [" lin & co"] } })), 13.99],
  ["another brand", on(sale({ scope: { brands: ["Autre"] } })), null],
  ["a tag", on(sale({ scope: { tag: "Été" } })), 13.99],
  ["a scope that names nothing covers nothing", on(sale({ scope: {} })), null],
])("%s", (_, pricing, net) => {
  expect(computeMarkdown(shirt, null, pricing, DAY)?.net ?? null).toBe(net)
})

test("of two lists with the same price the earlier gives its name", () => {
  const pricing = on(sale({ name: "Été" }), sale({ name: "Braderie" }))
  // The percentage is worked out from the prices: 600 of 1999 cents is 30.02 %, shown as 30.
  expect(computeMarkdown(shirt, null, pricing, DAY)).toMatchObject({ name: "Été", pct: 30 })
})

test("a tile advertises its cheapest variant, and says when another costs more", () => {
  const variants = [
    { id: "s", name: "S", price: 10 },
    { id: "l", name: "L", price: 12 },
  ]
  const item = { ...shirt, variants }
  // The L falls to 11, but the S costs 10 without any markdown, so the tile has nothing to
  // advertise.
  expect(bestMarkdown(item, on(sale({ mode: "fixed", prices: { "shirt~l": 11 } })), DAY)).toBeNull()
  expect(bestMarkdown(item, on(sale({ mode: "fixed", prices: { "shirt~s": 8 } })), DAY)).toMatchObject({
    net: 8,
    varies: true,
  })
})

test("variants are summed up by what they differ in", () => {
  // The third variant has no size. It adds no value to the axis, yet counts as one of the 3
  // options when the item has no axes.
  const variants = ["M", "L", undefined].map((size, at) => ({ id: `v${at}`, name: "v", attrs: { Taille: size } }))
  // "Coloris" drops out because no variant has a value for it, and "Coupe" because at most two
  // axes are looked at.
  expect(variantAxes({ ...shirt, axes: ["Taille", "Coloris", "Coupe"], variants })).toEqual([
    { name: "Taille", values: ["M", "L"] },
  ])
  expect(variantSummary({ ...shirt, axes: ["Taille"], variants }, "options")).toBe("2 tailles")
  expect(variantSummary({ ...shirt, variants }, "options")).toBe("3 options")
})
