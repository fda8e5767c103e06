import { expect, test, vi } from "vitest"
import type { RegisterState } from "../records/register-state.ts"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"
import type { VirtualNode } from "../training/virtual-node.ts"

const shops = [
  { id: "shop_1", name: "Le Comptoir", kind: "restaurant" },
  { id: "shop_2", name: "Le Quai", kind: "bar" },
]

/**
 * `more` is spread last, so a test can add options such as `search` or replace the boot and the
 * register.
 */
const openTill = (state: Partial<RegisterState> = {}, more: object = {}) =>
  new TillAtWork({
    boot: bootOf(restaurant, { shops, state: state as RegisterState }),
    register: new StandInRegister(restaurant),
    ...more,
  })

/**
 * Rows that are buttons have no `href`, and the empty array makes `flatMap` drop them. What
 * remains is the links, in page order.
 */
const linksOf = (till: TillAtWork): ReadonlyArray<string> =>
  [...(till.environment.document.getElementById("pos-menu")?.querySelectorAll(".menu-row") ?? [])].flatMap(
    (row) => row.getAttribute("href") ?? [],
  )

test("each menu of the header leads where it says, and closes the one before", async () => {
  vi.useFakeTimers()
  const till = openTill()
  const toggle = vi.fn()
  Object.assign(till.environment.window, { __toggleTheme: toggle })
  await till.tap("shopmenu")
  expect(linksOf(till)).toEqual(["/app/pos?shop=shop_1", "/app/pos?shop=shop_2"])
  await till.tap("acctmenu")
  expect(linksOf(till)).toEqual(["/app", "/app/pos/disposition?shop=shop_1", "/auth/logout"])
  await till.tap("theme")
  // The theme verb calls the page's toggle once and closes the menu, hence the empty list.
  expect([toggle.mock.calls.length, linksOf(till)]).toEqual([1, []])
  vi.useRealTimers()
})

test.each<[string, Partial<RegisterState>]>([
  ["MODE FORMATION : les ventes ne sont pas comptabilisées", { training: true }],
  ["DÉMO · ventes non comptabilisées", { demo: "personal" }],
  ["DÉMO PARTAGÉE · ventes non comptabiliséesEssayer en modeRestaurantBar", { demo: "shared" }],
])("a till whose sales don't count says %s", (text, state) => {
  expect(openTill(state).text).toContain(text)
})

test("the shared demo inside another page becomes the kind of shop that is chosen there", () => {
  // A `top` that isn't the window itself is how a page inside another one looks.
  const { environment } = openTill({ demo: "shared" }, { search: "?embed=1", window: { top: {} } })
  const root = environment.document.getElementById("pos-root") as VirtualNode
  const [choice] = root.querySelectorAll(".vq-demo-kind")
  // Fired on the root because that is where the listener sits; the select is only the event's
  // target.
  if (choice !== undefined) root.fire("change", Object.assign(choice, { value: "shop_2" }))
  expect(environment.location.href).toBe("/app/pos?shop=shop_2&embed=1")
})
