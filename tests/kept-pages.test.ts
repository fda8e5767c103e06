/*
 * Checks that a page which asks to be kept goes on running in the background, and that pages can
 * still send something while the browser ends. A local server gives the same page for every path
 * and counts two kinds of requests, news and left, which tell from outside what the pages do. The
 * tests share one folder and the variable browser, so whoever ends the browser has to start
 * another.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { afterEach, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const MINUTE = 60_000

/** The user draws on it, and it asks to be kept from then on. It goes on asking its server for news. */
const BOARD = `<!doctype html><title>empty</title><body style="height: 90vh"><script>
  onmousedown = () => { document.title = "drawn"; onbeforeunload = (event) => event.preventDefault() }
  if (location.pathname === "/board") setInterval(() => fetch("/news"), 100)
  onpagehide = () => navigator.sendBeacon("/left")
</script>`

/**
 * Both counters go on over all tests, so a test either compares with an earlier value or sets the
 * counter back first.
 */
let news = 0
let left = 0
const server = createServer(({ url }, response) => {
  if (url === "/news") news++
  if (url === "/left") left++
  response.writeHead(200, { "content-type": "text/html" }).end(BOARD)
})
const folder = freshFolder()
let browser: DrivenBrowser
const user = userOf(() => browser)

const setUp = async () => {
  // Port 0 lets the system choose a free one, which server.address() can tell only once the server
  // listens.
  await once(server.listen(0), "listening")
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  // close() alone would wait for connections that are still open.
  server.close().closeAllConnections()
  folder.remove()
}
share(setUp, tearDown)
afterEach(() => browser.closeTabs())

/**
 * Waits for the title "empty", which shows that the page has loaded and that nobody has drawn on
 * it yet.
 */
const open = async (path: string) => {
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`
  await browser.send({ _tag: "OpenTab", input: url })
  await browser.until(path, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.url === url && tab.title === "empty" && !tab.loading),
  )
}

const board = async () => (await browser.state()).tabs.find(({ url }) => url.endsWith("/board"))

const skip = (milliseconds: number) => browser.ask({ _tag: "SkipTime", milliseconds })

// The first three let 6, 180 and 780 minutes go by without waiting for them; the last sends the
// command that clears the day's tabs.
test.each<[string, () => Promise<unknown>]>([
  ["while other pages are read", () => skip(6 * MINUTE)],
  ["though nobody looks for hours", () => skip(3 * 60 * MINUTE)],
  ["also on the next day", () => skip(13 * 60 * MINUTE)],
  ["until its user agrees to clear it away", () => browser.send({ _tag: "RunAction", id: "ClearToday" })],
])("a page that was drawn on stays as it is and goes on, %s", async (_, pass) => {
  await open("board")
  // A click can come before the page listens, so it is repeated until the title has changed. The
  // same click makes the page ask to be kept.
  await vi.waitFor(async () => {
    await user.click(800, 400)
    expect(await board()).toMatchObject({ title: "drawn" })
  }, PATIENCE)
  // Puts the board in the background, where it would be put to sleep.
  await open("other")
  await pass()
  // This is real time, unlike what was skipped. The count is read after it, so requests from
  // earlier don't help: at one every 100 ms, more than 5 new ones take a little over half a
  // second.
  await wait(1_500)
  const before = news
  await vi.waitFor(() => expect(news).toBeGreaterThan(before + 5), PATIENCE)
  expect(await board()).toMatchObject({ title: "drawn", asleep: false })
})

test("pages can send what they have to as the browser ends", async () => {
  await open("board")
  await open("other")
  // Pages closed by earlier tests have counted here too. From zero, the two open pages must bring
  // it to exactly 2.
  left = 0
  await browser.quit()
  await vi.waitFor(() => expect(left).toBe(2), PATIENCE)
  // afterEach and tearDown still need a browser that runs.
  browser = await DrivenBrowser.start(folder.path)
})
