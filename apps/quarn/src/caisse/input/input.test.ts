/*
 * Drives a whole till through its keys, taps and holds, and checks what ends up on the ticket, in
 * the notices and on the sheets. The clock is faked, because a scan is told from typing by the
 * time between two keys. Most cases open a shop of their own, scan into it and compare the lines
 * sold; the last ones cover long presses and the shape of gift codes.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { StandInRegister } from "../stand-in/register.fixture.ts"
import { bootOf, boutique, restaurant } from "../stand-in/shop.fixture.ts"
import { TillAtWork } from "../stand-in/till.fixture.ts"
import { giftCodeOf } from "./codes.ts"

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-07-01T10:00:00Z") }))
// Gives the real clock back, so that the faked one doesn't outlive its test.
afterEach(() => vi.useRealTimers())

const openShop = () => new TillAtWork({ boot: bootOf(boutique), register: new StandInRegister(boutique) })

const SHIRT = "2000000000015"
const TEE_M = "2000000000022"

/** Types as a scanner does, or with a pause between two keys. */
const scan = async (till: TillAtWork, code: string, pause = 5): Promise<void> => {
  for (const key of code) {
    await till.press(key)
    await till.pass(pause)
  }
  await till.press("Enter")
}

/**
 * Gives undefined without a current ticket, so a comparison with [] also shows that there is a
 * ticket and that it is empty.
 */
const soldBy = (till: TillAtWork) => till.pos.cur()?.lines.map(({ name, qty }) => `${qty} ${name}`)

test("a scanner sells articles and sizes", async () => {
  const till = openShop()
  for (const code of [SHIRT, TEE_M, SHIRT]) await scan(till, code)
  expect(soldBy(till)).toEqual(["2 Chemise", "1 T-shirt · M"])
})

// With 121 ms between keys each digit begins a new code, as the scan buffer allows 120. Enter then
// finds just the last digit, "5", which is too short for a code and gives no notice. "200" arrives
// in one piece but is too short as well.
test.each([
  ["the code of no product", "4006381333931", 5, ["Code inconnu : 4006381333931"]],
  ["keys typed by hand", SHIRT, 121, []],
  ["a few digits", "200", 5, []],
])("%s sells nothing", async (_, code, pause, notices) => {
  const till = openShop()
  await scan(till, code, pause)
  expect(soldBy(till)).toEqual([])
  expect(till.notices).toEqual(notices)
})

test("while a ticket is paid a scanner sells nothing and presses no button", async () => {
  const till = openShop()
  await scan(till, SHIRT)
  await till.tap("topay")
  let pressed = false
  const enter = { key: "Enter", preventDefault: () => (pressed = true) }
  // Sent without letting time pass, so the keys count as one scan.
  for (const key of SHIRT) till.tell("keydown", { key, preventDefault: () => {} })
  till.tell("keydown", enter)
  expect(soldBy(till)).toEqual(["1 Chemise"])
  // The scanner rule claims the Enter even when it may not sell; otherwise it would press the
  // button that has the focus.
  expect(pressed).toBe(true)
})

// The digits reach the keypad while they are scanned, and the Enter puts back the entry from
// before, "60".
test.each([SHIRT, "20000004", "QEVC0123456789AB"])("%s scanned over the cash sheet is no money", async (code) => {
  const till = openShop()
  await scan(till, SHIRT)
  await till.tap("topay")
  await till.tap("pm:cash")
  await till.press("6", "0")
  // Longer than the pause of a scanner, so the scan doesn't continue the "60" typed by hand.
  await till.pass(500)
  await scan(till, code)
  expect(till.pos.sheet()).toMatchObject({ kind: "cash", entry: "60" })
  expect(till.notices).toEqual([`Code non pris en compte : ${code}`])
  // The buffer was emptied by the scan, so this Enter is a plain one and confirms: 60 tendered for
  // 49 gives 11 back.
  await till.press("Enter")
  expect(till.pos.pay()?.payments).toEqual([{ method: "cash", amount: 49, tendered: 60, change: 11 }])
})

test.each(["pm:cash", "tip:x"])(
  "Enter confirms the keypad of %s, and Tab leads to no button that says otherwise",
  async (opens) => {
    const till = new TillAtWork({ boot: bootOf(restaurant), register: new StandInRegister(restaurant) })
    for (const action of ["quick", "prod:burger", "topay", opens]) await till.tap(action)
    const buttons = [
      ...(till.environment.document
        .getElementById("pos-sheet")
        ?.querySelector(".sheet")
        ?.querySelectorAll("[data-act]") ?? []),
    ]
    // Buttons taken out of the Tab order can't hold the focus by way of Tab, so Enter has no other
    // meaning than to confirm.
    const reached = buttons.filter((button) => button.getAttribute("tabindex") !== "-1")
    expect(reached.map((button) => button.textContent)).toEqual(["Valider"])
  },
)

test("a loyalty card brings its customer, whatever is on the screen", async () => {
  const till = openShop()
  await scan(till, SHIRT)
  await till.tap("topay")
  await scan(till, "QEVC0123456789AB")
  expect(till.notices).toEqual(["Alice Durand rattaché à la note"])
  expect(till.text).toContain("Alice Durand")
})

// The card is asked for on the first ticket, which is settled before the answer comes; by then the
// second ticket is open and must stay without a customer.
test("a loyalty card that is answered late isn't the next customer's", async () => {
  const till = openShop()
  await scan(till, SHIRT)
  till.slowness = 4000
  await scan(till, "QEVC0123456789AB")
  till.slowness = 0
  for (const action of ["topay", "pm:card", "settle", "receipt-new"]) await till.tap(action)
  await scan(till, SHIRT)
  await till.pass(5000)
  expect(till.notices.at(-1)).toBe("Alice Durand n’a pas été rattaché : la note a changé entre-temps")
  expect(till.pos.client()).toBeNull()
})

test("a code in the search field is sold, and leaves the field", async () => {
  const till = openShop()
  await till.type("menu-search-input", SHIRT)
  // The search rule asks for this field by its id, and the scanner rule stands aside while a field
  // has the focus.
  till.focused = till.environment.document.getElementById("menu-search-input") as never
  await till.press("Enter")
  expect(soldBy(till)).toEqual(["1 Chemise"])
  expect(till.environment.document.getElementById("menu-search-input")?.value).toBe("")
})

test("a long press shows the article instead of selling it", async () => {
  const till = openShop()
  // A press becomes long at 550 ms: 600 shows the article, 400 below still sells it.
  await till.hold("prod:shirt", 600)
  expect(till.pos.sheet()).toEqual({ kind: "preview", itemId: "shirt" })
  expect(soldBy(till)).toEqual([])
  await till.tap("sheet:close")
  await till.hold("prod:shirt", 400)
  expect(soldBy(till)).toEqual(["1 Chemise"])
})

// Hyphens are optional and kept as typed, case and blanks don't matter, and each group after the G
// needs its four characters.
test.each([
  ["g-ab12-cd34", "G-AB12-CD34"],
  ["GAB12CD34", "GAB12CD34"],
  ["qevg1.ab12cd34 ", "QEVG1.AB12CD34"],
  ["G-AB12-CD3", null],
  ["3017620422003", null],
])("gift code %s", (text, code) => {
  expect(giftCodeOf(text)).toBe(code)
})
