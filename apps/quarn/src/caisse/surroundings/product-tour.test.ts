/*
 * Plays the tour's messages against a till with no browser behind it. framedTill starts the
 * surroundings on stubbed objects, and its `take` hands a message to the "message" listeners they
 * registered, so a test passes through the real checks of origin, source and shape. The outcome is
 * read from the shared state and from the postMessage spy.
 */
import { expect, test, vi } from "vitest"
import type { RegisterState } from "../records/register-state.ts"
import { settingsOf } from "../settings.ts"
import { bootOf, restaurant } from "../stand-in/shop.fixture.ts"
import { storage } from "../stand-in/till.fixture.ts"
import { firstState } from "../state.ts"
import type { Till } from "../till.ts"
import { surroundings } from "./surroundings.ts"

const SITE = "https://www.ferrune.invalid"

/** The shared demo, framed by the maker's page, without a screen to point at. */
const framedTill = () => {
  const postMessage = vi.fn()
  const host = { postMessage }
  const document = { getElementById: () => null }
  // The tour reads `parent` and `document` as globals, not from the environment. The stub for
  // `parent` is also the default source in `take`, since a message from another object is ignored.
  vi.stubGlobal("parent", host)
  vi.stubGlobal("document", document)
  const addEventListener = vi.fn()
  const window = { matchMedia: () => ({ matches: false }), addEventListener, top: host }
  const environment = { window, document, location: { search: "?embed=1" }, localStorage: storage() }
  const boot = bootOf(restaurant, { state: { demo: "shared" } as RegisterState })
  const settings = settingsOf(boot, restaurant, environment as never)
  const state = firstState(settings, window as never)
  surroundings.start?.({ environment, state, settings, render: () => {} } as unknown as Till)
  const take = (data: object, origin = SITE, source: unknown = host) => {
    for (const [type, listener] of addEventListener.mock.calls)
      if (type === "message") listener({ data, origin, source })
  }
  return { take, state, postMessage }
}

const step = (name: string, token: unknown = 1) => ({ type: "ferrune-product-tour", step: name, token })

test("the tour shows a sale where there is none, and stopping it brings the screen back", () => {
  const { take, state, postMessage } = framedTill()
  state.catalogue.search = "pizza"
  take(step("pos-payment", 7))
  expect(state).toMatchObject({ view: "pay", ticket: { label: "Commande de démonstration", lines: [{ unit: 14.5 }] } })
  // getElementById answers null, so no target is found and the answer says ok: false although the
  // screen did change.
  expect(postMessage).toHaveBeenCalledWith(
    { type: "ferrune-product-tour-step", step: "pos-payment", token: 7, ok: false },
    SITE,
  )
  // This second step must not replace the saved screen: the first one already cleared the search,
  // and "pizza" has to return.
  take(step("pos-catalogue"))
  take(step("stop"))
  expect(state).toMatchObject({ view: "floor", ticket: null, catalogue: { search: "pizza" } })
})

test.each<[string, object, string?, unknown?]>([
  ["another site", step("pos-floor"), "https://ferrune.invalid.example"],
  ["another window", step("pos-floor"), SITE, {}],
  ["a broken token", step("pos-floor", -1)],
  ["one field too many", { ...step("pos-floor"), more: 1 }],
  ["a place that isn't there", step("pos-kitchen")],
])("no tour begins for %s", (_, data, origin, source) => {
  const { take, state, postMessage } = framedTill()
  // No step leads to this view, so finding it unchanged shows that none ran.
  state.view = "waiting"
  take(data, origin, source)
  expect([state.view, postMessage.mock.calls.length]).toEqual(["waiting", 0])
})
