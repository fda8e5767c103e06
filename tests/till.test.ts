/*
 * Drives the till in a browser and checks both what the page shows and what the register holds.
 * The tests use one browser, server and page, filled in by setUp, so they mostly leave an order
 * with "back" or "receipt-new" before the next begins. tap clicks elements from inside the page,
 * while click, mouse and finger send input to a point in the window, where whatever lies on top
 * receives it. Tests about quick presses depend on that difference and on the pauses between
 * inputs. The page's own state is read through qevPos.
 */
import { setTimeout as wait } from "node:timers/promises"
import { expect, test, vi } from "vitest"
import { bootOf, restaurant } from "../apps/quarn/src/caisse/stand-in/shop.fixture.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"
import { TillServer } from "./till-server.ts"
import { boxInWindow, userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let server: TillServer
let page: string
/**
 * Takes a function because browser is assigned only in setUp, after this line has run.
 */
const { press, type, click } = userOf(() => browser)

const input = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })
const mouse = (type: string, x: number, y: number, button = "left") =>
  input("Input.dispatchMouseEvent", { type, x, y, button, clickCount: 1 })
const finger = (type: string, ...touchPoints: ReadonlyArray<object>) =>
  input("Input.dispatchTouchEvent", { type, touchPoints })
const inPage = (code: string) => browser.runInPage(page, code)
/**
 * Runs of white space become one plain space, so line breaks and the no-break spaces in amounts
 * don't matter when texts are compared.
 */
const text = async () => String(await inPage("document.body.innerText")).replace(/\s+/g, " ")
const shows = (expected: string) => vi.waitFor(async () => expect(await text()).toContain(expected), PATIENCE)

/**
 * Clicks controls one after another, waiting until each exists and is enabled, so an action may
 * rely on what the one before brings. The click is called on the element itself: it works even
 * when something covers it, and sends no mouse or pointer events.
 */
const tap = async (...actions: ReadonlyArray<string>) => {
  for (const action of actions) {
    const control = `document.querySelector('[data-act="${action}"]:not(:disabled)')`
    // Gives the action's name until the control is there, so a wait that fails can tell which one
    // was lacking.
    await eventually(() => inPage(`${control} === null ? "${action}" : ""`), "")
    await inPage(`${control}.click()`)
  }
}

const setUp = async () => {
  // The server comes first because the tab opens its address.
  server = await TillServer.start(bootOf(restaurant))
  browser = await DrivenBrowser.start(folder.path)
  await browser.send({ _tag: "OpenTab", input: server.address })
  page = (await browser.until("the till", ({ tabs }) => tabs.some(({ title }) => title === "Caisse"))).activeTabId ?? ""
}
const tearDown = async () => {
  await browser.quit()
  server.stop()
  folder.remove()
}
share(setUp, tearDown)

test("a day at the register: open, serve a table while the register is away, reload, cash in, close", async () => {
  const { register } = server
  await tap("service", "svc-open")
  // Waits, because tap returns once it has clicked, not once the register has answered.
  await eventually(() => register.shift?.float, 150)

  await tap("table:t1", "covers-open", "prod:burger")
  await eventually(() => [...register.tickets.values()].map(({ lines }) => lines.length), [1])
  // Set only after the burger has reached the register, so the wine is the one entry left waiting.
  server.away = true
  await tap("cat:vins", "prod:rouge", "back")
  await shows("Hors ligne, 1 en attente")
  // What was not sent yet lies in the browser.
  await inPage("setTimeout(() => location.reload())")
  await eventually(() => inPage("document.querySelector('.c-sync, .c-off') !== null"), true)
  server.away = false

  // The total of 20 includes the wine rung up while the register was away, so the entry survived
  // the reload and was sent afterwards.
  await eventually(() => [...register.tickets.values()].map(({ total }) => total), [20])
  // The tip comes to 2 on a total of 20, which makes 22 to pay. Out of 40 in cash, 18 go back, and
  // the sale still records 20 and 2 separately.
  await tap("table:t1", "topay", "tip:-10", "pm:cash", "cashq:40", "cash-ok", "settle")
  await shows("Espèces (rendu 18,00 €)")
  expect(register.sales).toMatchObject([{ total: 20, tip: 2 }])
  await tap("receipt-new", "service", "svc-close")
  await shows("CLÔTURE Z")
  expect(register.shift).toBeNull()
  expect(register.tickets.size).toBe(0)
  await tap("z-close")
})

/** What lies this far from the left edge of a control, or in its middle, in the window. */
const placeOf = async (action: string, fromLeft?: number): Promise<readonly [x: number, y: number]> => {
  const control = `[data-act="${action}"]`
  await eventually(() => inPage(`document.querySelector('${control}') !== null`), true)
  const { x, y, width, height } = await boxInWindow(browser, page, control)
  // With ?? a distance of 0 counts as the left edge itself and doesn't fall back to the middle.
  return [x + (fromLeft ?? width / 2), y + height / 2]
}

/** What follows is no longer taken for the same row of presses. */
const pause = () => wait(500)

/** Quick presses where this control is, whatever lies there by then. */
const pressQuickly = async (action: string, times: number) => {
  await pause()
  // Measured once, before the first press, so later presses hit the same point even if the control
  // has moved or gone.
  const place = await placeOf(action)
  for (let press = 0; press < times; press += 1) await click(...place)
}

test("the second press of a double click neither closes a sheet nor presses what is there once one has closed", async () => {
  const sheet = () => inPage("qevPos.sheet()?.kind")
  await tap("quick")
  await pressQuickly("rename", 2)
  expect(await sheet()).toBe("rename")
  await pressQuickly("sheet:close", 2)
  // With no sheet open the optional chaining gives undefined. The empty lines show that the second
  // press sold nothing that lay behind the sheet.
  expect([await sheet(), await inPage("qevPos.cur().lines")]).toEqual([undefined, []])
  await tap("back")
})

test("ten quick presses on any − or + change no other line", async () => {
  const lines = () => inPage("qevPos.cur().lines.map(({ lineId, qty }) => [lineId, qty])")
  // Begins a fresh order for each round, since the presses change it. The pizza needs "modadd" as
  // well before it becomes a line.
  const order = async () => {
    await tap("quick", ...Array(3).fill("prod:burger"), "cat:vins", ...Array(3).fill("prod:rouge"), "cat:plats")
    await tap("prod:pizza", "modadd")
    return (await lines()) as ReadonlyArray<readonly [lineId: string, quantity: number]>
  }
  for (const [verb, change] of [
    ["qdec", -10],
    ["qinc", 10],
  ] as const) {
    for (const at of [0, 1, 2]) {
      const before = await order()
      const pressed = before[at]?.[0]
      await pressQuickly(`${verb}:${pressed}`, 10)
      // Works out the expected order from the one before: only the pressed line changes. Ten
      // presses on − take a line of 3 to -7, which the filter drops, and ten on + take it to 13.
      // Once a line has gone, the remaining presses must not count for another that comes to lie
      // there.
      const after = before.map(([lineId, quantity]) => [lineId, quantity + (lineId === pressed ? change : 0)] as const)
      expect(await lines()).toEqual(after.filter(([, quantity]) => quantity > 0))
      await tap("back")
    }
  }
})

test("quick presses sell an article that lies where the last one lay, once its category was pressed", async () => {
  await tap("quick")
  await pause()
  // Both places are taken before any click, because the wines replace the burger. The third click
  // goes to the burger's old place and must sell the wine there, though it follows without a
  // pause.
  const [burger, wines] = [await placeOf("prod:burger"), await placeOf("cat:vins")]
  for (const place of [burger, wines, burger]) await click(...place)
  expect(await inPage("qevPos.cur().lines.map(({ itemId }) => itemId)")).toEqual(["burger", "rouge"])
  await tap("back")
})

/** Lays a control under the mouse wherever that is, below what is open. Gives how to put it back. */
const spread = async (selector: string) => {
  const style = `${selector} { position: fixed; inset: 0; height: auto !important; z-index: 1 }`
  await inPage(
    `document.head.append(Object.assign(document.createElement("style"), { id: "spread", textContent: ${JSON.stringify(style)} }))`,
  )
  return () => inPage(`document.querySelector("#spread").remove()`)
}

test("a double tap that leaves a sheet's button adds no article beneath it", async () => {
  await tap("quick", "rename")
  const putBack = await spread('[data-act="prod:burger"]')
  // Measured from the left edge: the first click lands 4 pixels inside the button and the second 3
  // pixels outside, where the burger now lies.
  const [left, y] = await placeOf("sheet:close", 0)
  await click(left + 4, y)
  await click(left - 3, y)
  expect(await inPage("[qevPos.sheet(), qevPos.cur().lines]")).toEqual([null, []])
  await putBack()
  await tap("back")
})

test("what is typed on a keypad counts from a third of a second on, also where the button was that opened it", async () => {
  await tap("quick", "prod:burger", "topay")
  await pause()
  const putBack = await spread('[data-act="padk:7"]')
  const place = await placeOf("pm:cash")
  await click(...place)
  // The second click goes to the same point at least 310 ms after the first, when the 7 key lies
  // there. An entry of exactly "7" shows that it counted and that the first click typed nothing.
  await wait(310)
  await click(...place)
  expect(await inPage("qevPos.sheet().entry")).toBe("7")
  await putBack()
  await tap("sheet:close", "tab:order", "back")
})

test.each([
  ["held", 600, "left"],
  ["asked for its menu", 0, "right"],
])("an article that was %s isn't sold, and the very next press closes its preview", async (_, millis, button) => {
  await tap("quick")
  await pause()
  // The preview's close button will lie under the mouse as soon as it opens, so the click after
  // the release can close it without moving.
  const putBack = await spread('[data-act="sheet:close"]')
  const [x, y] = await placeOf("prod:burger")
  await mouse("mousePressed", x, y, button)
  await wait(millis)
  await mouse("mouseReleased", x, y, button)
  await eventually(() => inPage("qevPos.sheet()?.kind"), "preview")
  // Sent without a pause on purpose: the release before it must not make this press count as a
  // repeat.
  await click(x, y)
  expect(await inPage("[qevPos.sheet(), qevPos.cur().lines]")).toEqual([null, []])
  await putBack()
  await tap("back")
})

test("an article whose preview is closed while the mouse is still down isn't sold", async () => {
  await tap("quick")
  await pause()
  const [x, y] = await placeOf("prod:burger")
  // The button stays down until after Escape has closed the preview, so the release falls on the
  // article again and must not sell it.
  await mouse("mousePressed", x, y)
  await eventually(() => inPage("qevPos.sheet()?.kind"), "preview")
  await press("Escape")
  await eventually(() => inPage("qevPos.sheet()"), null)
  await mouse("mouseReleased", x, y)
  expect(await inPage("qevPos.cur().lines")).toEqual([])
  await tap("back")
})

test("the very next press after a scroll counts, whatever that has brought there", async () => {
  await tap("quick")
  const [x, y] = await placeOf("prod:burger")
  // A box of 150 pixels leaves the articles something to scroll, and the finger then moves up 60
  // pixels in steps of 20.
  await inPage(`document.querySelector(".prod").parentElement.style = "height: 150px; overflow: auto"`)
  await finger("touchStart", { x, y })
  for (const moved of [20, 40, 60]) await finger("touchMove", { x, y: y - moved })
  await finger("touchEnd")
  // Puts the wines where the finger first came down, so the click right after the scroll must open
  // that category.
  const putBack = await spread('[data-act="cat:vins"]')
  await click(x, y)
  await eventually(() => inPage(`document.querySelector('[data-act="prod:rouge"]') !== null`), true)
  await putBack()
  await tap("cat:plats", "back")
})

// Each event reads as type, finger, pixels moved to the right and milliseconds by which it is
// dated back, the last two being 0 if left out. "pointerdown 1 0 3000" is finger 1, unmoved, three
// seconds ago. The last number in a row is the burger's quantity afterwards, starting from 1: a
// press that counts makes it 2, two make it 3.
test.each([
  ["a finger that rests presses", "qinc:", ["pointerdown 1", "contextmenu 1", "pointerup 1"], 2],
  ["a hand that rests presses nothing", "qinc:", ["pointerdown 1 0 3000", "contextmenu 1", "pointerup 1"], 1],
  [
    "two fingers at once press twice",
    "prod:burger",
    ["pointerdown 1", "pointerdown 2", "pointerup 1", "contextmenu 1", "pointerup 2"],
    3,
  ],
  [
    "two fingers that spread press nothing",
    "qinc:",
    ["pointerdown 1", "pointerdown 2", "pointerup 1 18", "pointerup 2 18"],
    1,
  ],
  [
    "a finger that held an article adds none once another has closed the preview",
    "prod:burger",
    ["pointerdown 1", "contextmenu 1", "pointerdown 2 60", "pointerup 2 60", "pointerup 1"],
    1,
  ],
])("%s, and no menu opens", async (_, action, events, quantity) => {
  await tap("quick", "prod:burger")
  await pause()
  // Sends the events from one script, so no time passes between them but what their dates claim.
  // The target is looked up anew for each, as an earlier event may have opened or closed something
  // there. dispatchEvent gives false once a handler has prevented the default, so opensMenu is
  // true only if a contextmenu event was let through.
  const opensMenu = await inPage(`(() => {
    const target = document.querySelector('[data-act^="${action}"]')
    const { x, y, width, height } = target.getBoundingClientRect()
    const goesOn = ${JSON.stringify(events)}.map((event) => {
      const [type, finger, moved = 0, earlier = 0] = event.split(" ")
      const place = { clientX: x + width / 2 + Number(moved), clientY: y + height / 2 }
      const pointer = { pointerType: "touch", pointerId: Number(finger), isPrimary: finger === "1" }
      const touched = document.elementFromPoint(place.clientX, place.clientY)
      const told = new PointerEvent(type, { bubbles: true, cancelable: true, ...place, ...pointer })
      Object.defineProperty(told, "timeStamp", { value: performance.now() - Number(earlier) })
      return touched.dispatchEvent(told) && type === "contextmenu"
    })
    return goesOn.includes(true)
  })()`)
  expect([opensMenu, await inPage("[qevPos.cur().lines[0].qty, qevPos.sheet()]")]).toEqual([false, [quantity, null]])
  await tap("back")
})

test("two thumbs on the keypad count in the order in which they come down, whichever leaves first", async () => {
  await tap("quick", "prod:burger", "topay", "tip:x")
  const thumb = async (id: number, key: string) => {
    const [x, y] = await placeOf(key)
    return { id, x, y }
  }
  // Both keys are located before the first touch, so nothing has to be measured while a thumb is
  // down.
  const [one, five] = [await thumb(1, "padk:1"), await thumb(2, "padk:5")]
  await finger("touchStart", one)
  // A touch start lists the fingers that are down, so the first thumb is named again beside the
  // second. The 1 came down first, hence "15" and not "51".
  await finger("touchStart", one, five)
  await finger("touchEnd", five)
  await finger("touchEnd")
  expect(await inPage("qevPos.sheet().entry")).toBe("15")
  await tap("sheet:close", "tab:order", "back")
})

test.each([".sheet a", '[data-act="receipt-new"]'])(
  "three quick presses that settle a sale leave %s alone, which its receipt brings under the mouse",
  async (brought) => {
    await tap("quick", "prod:burger", "topay", "pm:card")
    const putBack = await spread(brought)
    // Notes the text of whatever gets clicked, so a click on the control brought by the receipt
    // would show up beside the settle button's.
    await inPage(`window.clicked = [], document.onclick = ({ target }) => clicked.push(target.textContent)`)
    const [x, y] = await placeOf("settle")
    // Holds the reply back long enough for the second press to go down while the settle button is
    // still there. The receipt then arrives between press and release.
    server.slownessMillis = 600
    await click(x, y)
    // The button goes while the mouse is down.
    await mouse("mousePressed", x, y)
    await eventually(() => inPage("qevPos.sheet()?.kind"), "receipt")
    await mouse("mouseReleased", x, y)
    await click(x, y)
    // Reset here because later tests use the same server.
    server.slownessMillis = 0
    expect(await inPage("[clicked, qevPos.sheet()?.kind]")).toEqual([["Valider l'encaissement"], "receipt"])
    await putBack()
    await tap("receipt-new")
  },
)

test("a search shows what it finds, also what stood there before", async () => {
  const articles = () => inPage(`[...document.querySelectorAll(".prod-name")].map((name) => name.textContent)`)
  await tap("quick")
  await inPage(`document.querySelector("#menu-search-input").focus()`)
  await type("bu")
  await eventually(articles, ["Burger"])
  // Each Backspace takes away one letter of "bu". With the field empty again, the burger that
  // stayed and the pizza that had gone must both be listed.
  await press("Backspace")
  await press("Backspace")
  await eventually(articles, ["Burger", "Pizza"])
  await tap("back")
})

test("drawing the till anew leaves alone what the user is typing", async () => {
  await tap("quick", "custom")
  await eventually(() => inPage("document.activeElement.id"), "cust-name")
  await type("Privat")
  // Only the events are sent, the connection stays as it is. They make the till draw itself
  // halfway through the word, and the rest must reach the same field with its first half intact.
  await inPage(`dispatchEvent(new Event("offline")), dispatchEvent(new Event("online"))`)
  await type("isation")
  const field = `[document.activeElement.id, document.querySelector("#cust-name").value]`
  await eventually(() => inPage(field), ["cust-name", "Privatisation"])
  await tap("sheet:close", "back")
})

test("an open dialog has the keyboard, keeps it and gives it back", async () => {
  await tap("quick")
  // Kept as an expression and looked up on each use, so it still finds the button if the till has
  // been drawn anew in between.
  const pizza = `document.querySelector('[data-act="prod:pizza"]')`
  await inPage(`${pizza}.focus()`)
  const hasKeyboard = (element: string) => eventually(() => inPage(`document.activeElement === ${element}`), true)
  await type(" ")
  await hasKeyboard(`document.querySelector(".sheet")`)
  // The focus is now on the sheet itself, so this second space must neither press the pizza again
  // nor add it. The empty order at the end confirms that.
  await type(" ")
  await press("Tab")
  await hasKeyboard(`document.querySelector('[data-act="sheet:close"]')`)
  await press("Escape")
  await hasKeyboard(pizza)
  expect(await inPage("qevPos.cur().lines")).toEqual([])
})

/** Another till, in a window of this size. Answers what presses what a finger would hit in the middle of each control. */
const openSmallTill = async (width: number, height: number) => {
  // A frame has a viewport of its own, so the till inside lays itself out for this size while the
  // browser's window stays as it is. An earlier frame is removed first, since the presses look for
  // the first one in the page.
  await inPage(`new Promise((loaded) => {
    document.querySelector("iframe")?.remove()
    document.body.append(Object.assign(document.createElement("iframe"), {
      src: location.href, onload: loaded, width: ${width}, height: ${height}, style: "position: fixed; inset: 0; z-index: 1",
    }))
  })`)
  return async (...actions: ReadonlyArray<string>) => {
    for (const action of actions) {
      // Looks up what lies at the middle of the control and climbs to the nearest element with an
      // action, so an icon inside a button counts as the button. If something else covers it, the
      // action's name comes back and the wait tries again. A click that went through gives
      // undefined.
      const hit = `(() => {
        const small = document.querySelector("iframe").contentDocument
        const control = small.querySelector('[data-act^="${action}"]:not(:disabled)')
        const { x, y, width, height } = control?.getBoundingClientRect() ?? {}
        const touched = control && small.elementFromPoint(x + width / 2, y + height / 2)?.closest("[data-act]")
        return touched === control ? touched.click() : "${action}"
      })()`
      await eventually(() => inPage(hit), undefined)
    }
  }
}

test.each([
  [750, 500],
  [390, 520],
])(
  "a till in a window of %d by %d shows the way to the articles, the ways to pay and every key",
  async (width, height) => {
    const touch = await openSmallTill(width, height)
    // These presses succeed only where a finger could reach the control, so the steps themselves
    // are the check and no expectation follows.
    await touch("quick", "tomenu-mobile", "prod:burger", "toticket-mobile", "topay", "pm:cash")
    await touch("padk:2", "padk:0", "cash-ok", "settle")
    await inPage(`document.querySelector("iframe").remove()`)
  },
)

test("what is ordered can be changed in the smallest window, too", async () => {
  const touch = await openSmallTill(380, 410)
  // "qinc:" and "qdec:" are matched as the start of an action, so the line's id needn't be known.
  // One more and one less leave a burger to pay for.
  await touch("quick", "tomenu-mobile", "prod:burger", "toticket-mobile", "qinc:", "qdec:", "topay")
  await inPage(`document.querySelector("iframe").remove()`)
})
