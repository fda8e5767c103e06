/*
 * Drives a browser through pages that open tabs and windows, and checks what the opened site is
 * told and what the opener can still do with it. One local server plays both sites and notes in
 * `heard` what came with each request for /other; the list is emptied before each test. `setUp`
 * visits the other site first, so that its cookies exist before a page leads there. Where a test
 * clicks in a page, the control covers the whole view, so a press in the middle hits it, and the
 * test then waits on the browser's state or on the page's own answer.
 */
import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { text } from "node:stream/consumers"
import { setTimeout as wait } from "node:timers/promises"
import { activeTabOf } from "@ferrune/protocol"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const MIDDLE = { x: 700, y: 450 }

/** What the other site was told by each request for its pages. */
let heard: ReadonlyArray<readonly [referrer: string | undefined, site: unknown, received: string]> = []

/** Two sites from one server: one is reached by its number, the other by its name. */
const answer = async (request: IncomingMessage, response: ServerResponse) => {
  // The url of a request is a path without a host, so any base will do to parse it.
  const { url = "/", headers } = request
  const { pathname, searchParams } = new URL(url, "http://site")
  // Left without an answer, the request stays pending and the tab that made it keeps its first,
  // empty document.
  if (pathname === "/silent") return
  // A 204 has no document either, but it ends the navigation, so the tab stays where it was.
  if (pathname === "/empty") return response.writeHead(204).end()
  response.setHeader("content-type", "text/html")
  // Two cookies that differ in SameSite alone: the browser withholds the strict one when another
  // site started the navigation, and sends the lax one with a GET, but not with a POST.
  if (pathname === "/members") response.setHeader("set-cookie", ["strict=1; SameSite=Strict", "lax=1; SameSite=Lax"])
  // Cookies and posted fields share one string. The filter drops a missing cookie header and an
  // empty body, so a GET gives "lax=1" and a form posted from the other site "sent=1".
  const received = [headers.cookie, await text(request)].filter(Boolean).join(" ")
  if (pathname === "/other") heard = [...heard, [headers.referer, headers["sec-fetch-site"], received]]
  response.end(`<!doctype html><title>${pathname}</title>${searchParams.get("body") ?? ""}`)
}
const server = createServer((request, response) => void answer(request, response)).listen(0, "127.0.0.1")
await once(server, "listening")
const { port } = server.address() as AddressInfo
/**
 * Same server and port, but a number and a name are different sites to a browser, which makes
 * requests from one to the other cross-site.
 */
const [HERE, OTHER] = [`http://127.0.0.1:${port}`, `http://localhost:${port}`]

const folder = freshFolder()
let browser: DrivenBrowser
const user = userOf(() => browser)

/** Opens a page of this site, with the pointer in it, and gives the identifier of its tab. */
const open = async (body: string): Promise<string> => {
  await browser.send({ _tag: "OpenTab", input: `${HERE}/start?body=${encodeURIComponent(body)}` })
  // The server gives each page its path as title, so "/start" proves that the answer has arrived
  // and not merely that a tab exists.
  const { activeTabId } = await browser.until("the page", (state) => {
    const tab = activeTabOf(state)
    return tab?.title === "/start" && !tab.loading && !tab.waking
  })
  // Until its first picture is on the screen, a part of what the pointer does goes past it.
  await eventually(() => browser.runInPage(activeTabId!, `performance.getEntriesByType("paint").length > 0`), true)
  // The move is repeated until the page itself reports the pointer, as a later press at this point
  // depends on it.
  await eventually(async () => {
    await user.move(MIDDLE.x, MIDDLE.y)
    return browser.runInPage(activeTabId!, `document.documentElement.matches(":hover")`)
  }, true)
  return activeTabId!
}

const click = async (button: "left" | "middle" | "right", modifiers = 0) => {
  for (const type of ["mousePressed", "mouseReleased"])
    await browser.ask({
      _tag: "Input",
      method: "Input.dispatchMouseEvent",
      parameters: { type, ...MIDDLE, button, modifiers, clickCount: 1 },
    })
}

const setUp = async () => {
  browser = await DrivenBrowser.start(folder.path)
  // Without this visit there would be no cookies to send or to hold back.
  await browser.send({ _tag: "OpenTab", input: `${OTHER}/members` })
  await browser.until("the other site", (state) => activeTabOf(state)?.title === "/members")
}
const tearDown = async () => {
  await browser.quit()
  folder.remove()
}
share(setUp, tearDown)
// Requests for /silent are still open at the end, and `close` alone would wait for them.
afterAll(() => server.close().closeAllConnections())
beforeEach(() => {
  heard = []
})

const FILLS = `style="position: fixed; inset: 0"`
const LINK = `<a href="${OTHER}/other" ${FILLS}>Link</a>`
const CONTROL = 2

// Each case names a way to open /other, the page's body and the act. All have to give the same
// result: one request, with the bare origin as referrer, marked "cross-site", and without
// "strict=1". A posted form is recognised by the word "post" in its body, and its field comes in
// place of the lax cookie.
test.each([
  ["a link with a target", LINK.replace("<a", `<a target="_blank"`), () => click("left")],
  ["a link under the middle button", LINK, () => click("middle")],
  ["a link clicked with Control", LINK, () => click("left", CONTROL)],
  ["a script", `<button onclick="window.open('${OTHER}/other')" ${FILLS}>`, () => click("left")],
  [
    "a script that gives the page away",
    `<button onclick="window.open('${OTHER}/other', '', 'noopener')" ${FILLS}>`,
    () => click("left"),
  ],
  ...["get", "post"].map((method): [string, string, () => Promise<void>] => [
    `a form that sends by ${method} and gives the page away`,
    `<form action="${OTHER}/other" method="${method}" target="_blank" rel="noopener">
      <button name="sent" value="1" ${FILLS}>Send</button></form>`,
    () => click("left"),
  ]),
  [
    "the menu of a link",
    LINK,
    async () => {
      await click("right")
      // The menu opens a moment later, and nothing outside of the window's own document can tell.
      await wait(1_000)
      // Slightly right of and below the right click, where the menu has to have the item that
      // opens the link. Another order or height of items would press something else.
      await user.click(MIDDLE.x + 20, MIDDLE.y + 18)
    },
  ],
])(
  "%s opens a tab as a page's own doing: another site hears from where, and gets no strict cookies",
  async (_, body, act) => {
    await open(body)
    const { tabs } = await browser.state()
    await act()
    await browser.until(
      "the new tab",
      (state) => state.tabs.length === tabs.length + 1 && state.tabs.some(({ title }) => title === "/other"),
    )
    const opened = (await browser.state()).tabs.find(({ title }) => title === "/other")
    // The next case finds its tab by the same title, so this one mustn't stay.
    await browser.send({ _tag: "CloseTab", id: opened!.id })
    // No cookie goes along with what another site has posted.
    expect(heard).toEqual([[`${HERE}/`, "cross-site", body.includes("post") ? "sent=1" : "lax=1"]])
  },
)

test.each(["/empty", "/silent"])(
  "what a page writes into a new tab isn't shown under the address of %s",
  async (path) => {
    // `bank` is assigned without a declaration and so becomes a global, which the scripts run
    // later in this page can reach.
    await open(`<button ${FILLS} onclick="bank = window.open('${OTHER}${path}')">Open</button>`)
    // Kept from before the click, since the new tab becomes the active one while the scripts have
    // to run in its opener.
    const { activeTabId } = await browser.state()
    await click("left")
    await browser.until("the tab", (state) => state.activeTabId !== activeTabId)
    // No document came from either path, so the tab still has the empty one that its opener may
    // write into.
    await browser.runInPage(activeTabId!, `bank.document.body.innerHTML = "My Bank <input type=password>"`)
    await eventually(async () => activeTabOf(await browser.state())?.url, "about:blank")
    await browser.runInPage(activeTabId!, "bank.close()")
  },
)

test("signing in through a new tab comes back to the page that asked, and a named tab is used again", async () => {
  // The title becomes the message followed by whether it came from the very window that was
  // opened: "Signed in " and true give "Signed in true".
  const id = await open(`<button ${FILLS} onclick="signIn = window.open('${OTHER}/sign-in', 'sign-in')">Sign in</button>
    <script>onmessage = ({ data, source }) => { document.title = data + (source === signIn) }</script>`)
  await click("left")
  const { tabs } = await browser.until("the tab to sign in", (state) => activeTabOf(state)?.title === "/sign-in")
  const tab = tabs.find(({ title }) => title === "/sign-in")!
  expect(await browser.runInPage(id, "signIn.closed")).toBe(false)
  // The same window name has to lead to the tab that is there. The closing 1 gives the script a
  // plain result instead of a window.
  await browser.runInPage(id, `open('${OTHER}/other', 'sign-in'); 1`)
  await browser.until("the same tab", (state) =>
    state.tabs.some((other) => other.id === tab.id && other.title === "/other"),
  )
  await browser.runInPage(tab.id, `opener.postMessage("Signed in ", "*"); close()`)
  // `tabs` was taken while the tab to sign in was open, so one less means that it has closed
  // itself.
  await browser.until(
    "the answer, and one tab less",
    (now) => now.tabs.length === tabs.length - 1 && now.tabs.some(({ title }) => title === "Signed in true"),
  )
  await vi.waitFor(async () => expect(await browser.runInPage(id, "signIn.closed")).toBe(true), PATIENCE)
})

test("a window with a size knows its place on the screen, and can be moved and sized", async () => {
  const id = await open(
    `<button ${FILLS} onclick="sized = open('/sized', '', 'width=400,height=300,left=700,top=300')">`,
  )
  await click("left")
  const isPlaced = (...place: ReadonlyArray<number>) =>
    vi.waitFor(async () => {
      const told = await browser.runInPage(id, "[sized.screenX, sized.screenY, sized.outerWidth, sized.innerHeight]")
      expect(told).toEqual(place)
    }, PATIENCE)
  await isPlaced(700, 300, 400, 300)
  // `resizeTo` counts the window's frame, unlike the height given to `open`: of 236, 36 go to the
  // frame and 200 are left for the page.
  await browser.runInPage(id, "sized.moveTo(650, 350); sized.resizeTo(500, 236); 1")
  await isPlaced(650, 350, 500, 200)
  await browser.runInPage(id, "sized.close()")
})

test("a window that a page opens by itself is none, until the user agrees", async () => {
  const id = await open("Nothing to click")
  // Running a script counts as a click for a while.
  await browser.runInPage(id, `setTimeout(() => { answer = window.open("${OTHER}/other") }, 6_000); 1`)
  const { tabs } = await browser.state()
  // `answer` doesn't exist until the timer has run, hence the polling. Null is what `window.open`
  // gives when it is refused.
  await vi.waitFor(async () => expect(await browser.runInPage(id, "answer")).toBe(null), PATIENCE)
  expect((await browser.state()).tabs).toHaveLength(tabs.length)
  const [width, height] = (await browser.run("[parent.innerWidth, parent.innerHeight]")) as [number, number]
  await vi.waitFor(async () => {
    // The button is the last thing in the notice, which is deaf to clicks that follow each other fast.
    for (let x = width / 2 + 80; x < width / 2 + 200; x += 15) {
      await wait(600)
      // Tries eight points, 15 apart, from 80 to 185 right of the middle, because the button's
      // place depends on the width of the notice's text.
      await user.click(x, height - 66)
    }
    expect(activeTabOf(await browser.state())?.title).toBe("/other")
  }, PATIENCE)
  // One entry shows that the refused attempt sent no request, and that the permitted one is told
  // the same as a clicked link.
  expect(heard).toEqual([[`${HERE}/`, "cross-site", "lax=1"]])
})
