/*
 * Measures in a driven browser how long taps take in a small shop and in a large one, and fails
 * when some kind of tap is more than a frame slower in the large one. For each size, a server
 * offers the shop, a tab opens it, the ticket is filled, and the snippets of TAP_KINDS are timed
 * one after another, all as code text that runs in the page. Both sizes share one browser, so a
 * run has to close its tab before the next begins.
 */
import type { Establishment } from "../apps/quarn/src/caisse/records/boot.ts"
import { bootOf, restaurant } from "../apps/quarn/src/caisse/stand-in/shop.fixture.ts"
import { DrivenBrowser, freshFolder } from "../tests/driver.ts"
import { TillServer } from "../tests/till-server.ts"

/** How long a tap on the till takes until its answer is laid out, with little and with much on ticket and menu. */

const FRAME_MS = 1000 / 60
/**
 * Has to be a multiple of 4, since a quarter of it is the index into the sorted times: with 40
 * that is entry 10, the eleventh fastest.
 */
const TAPS = 40

const shopOf = (items: number): Establishment => ({
  ...restaurant,
  posDefaultView: "counter",
  menu: Array.from({ length: items }, (_, at) => ({
    id: `item-${at}`,
    catId: "plats",
    name: `Article ${at}`,
    price: 1 + (at % 20),
    desc: "Servi avec une salade",
    sku: `REF-${at}`,
  })),
})

const fillTicket = (lines: number): string => `{
  const { lines } = qevPos.cur()
  for (const { id, name, price } of qevPos.est.menu.slice(0, ${lines})) {
    lines.push({ lineId: "ln-" + id, itemId: id, name, qty: 1, unit: price, vat: 0.1, course: "main", mods: [],
      note: "", seat: 0, sent: false, sentAt: null, hold: false })
  }
  qevPos.render()
}`

/** The lower quartile, in milliseconds: what the machine does beside it isn't the till's. */
const timeOf = (tap: string): string => `(async () => {
  const times = []
  for (let at = 0; at < ${TAPS}; at += 1) {
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
    const start = performance.now()
    ${tap}
    document.body.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return times.sort((one, other) => one - other)[${TAPS / 4}]
})()`

/**
 * The selector ends up between single quotes, so it may itself hold only double ones.
 */
const press = (selector: string): string => `document.querySelector('${selector}').click();`

/**
 * Each snippet runs inside the loop of timeOf and may read its counter `at`: the search field gets
 * "a", "ar" and so on up to nine characters, then starts over.
 */
const TAP_KINDS = {
  "another of the same": press('[data-act="prod:item-3"]'),
  "a new line": `document.querySelectorAll('[data-act^="prod:"]')[at % 90].click();`,
  "one more on a line": press('.tk-line:last-child [data-act^="qinc:"]'),
  "another category": `document.querySelector('[data-act="cat:' + (at % 2 ? "plats" : "vins") + '"]').click();`,
  "a letter of a search": `{
    const field = document.querySelector("#menu-search-input")
    field.value = "article 1".slice(0, 1 + at % 9)
    field.dispatchEvent(new Event("input", { bubbles: true }))
  }`,
}

const folder = freshFolder()
const browser = await DrivenBrowser.start(folder.path)

const measure = async (items: number, lines: number): Promise<ReadonlyArray<number>> => {
  const server = await TillServer.start(bootOf(shopOf(items)))
  await browser.send({ _tag: "OpenTab", input: server.address })
  const { activeTabId } = await browser.until("till", ({ tabs }) => tabs.some(({ title }) => title === "Caisse"))
  const inPage = (code: string) => browser.runInPage(activeTabId ?? "", code)
  await inPage(`new Promise((ready) => {
    const wait = () => globalThis.qevPos?.cur?.() ? ready() : setTimeout(wait, 20)
    wait()
  })`)
  await inPage(fillTicket(lines))
  const times: Array<number> = []
  // The kinds share one ticket: what one adds is still there for the next, so their order affects
  // the times.
  for (const tap of Object.values(TAP_KINDS)) times.push(Number(await inPage(timeOf(tap))))
  await browser.send({ _tag: "CloseTab", id: activeTabId ?? "" } as never)
  // Without this wait, the next run could take this tab for its own, as both have the same title.
  await browser.until("closed", ({ tabs }) => tabs.length === 0)
  server.stop()
  return times
}

try {
  const few = await measure(100, 5)
  const many = await measure(2000, 100)
  Object.keys(TAP_KINDS).forEach((kind, at) => {
    console.log(`${kind}: ${few[at]?.toFixed(1)} ms, with 2,000 items and 100 lines ${many[at]?.toFixed(1)} ms`)
  })
  // A busy machine slows both.
  if (many.some((time, at) => time > (few[at] ?? 0) + FRAME_MS)) throw new Error("Much to show makes taps slow")
} finally {
  await browser.quit()
  folder.remove()
}
