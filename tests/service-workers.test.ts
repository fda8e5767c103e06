/*
 * Takes pages through leaving, posting forms and opening windows while a service worker answers
 * addresses under /app/, and checks that users are still asked, that owners can still deny, and
 * that the server gets no request too many. The tests share the stage's page and its lists of
 * events and requests. leaveTwice holds a common part: a first try that is refused and must leave
 * the page as it was, and a second that goes through. A title that begins with "Offline" is the
 * sign that the worker answered.
 */
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { type NativePage, runInFrame, Sessions } from "@ferrune/platform"
import { beforeAll, expect, test, vi } from "vitest"
import {
  at,
  click,
  events,
  folder,
  installWorker,
  open,
  page,
  pages,
  requests,
  run,
  stagePages,
  whenSeen,
  windows,
  withBody,
} from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()
beforeAll(() => void new Sessions(windows, pages, join(folder, "arriving")))

/**
 * Notes the event, then gives the string that makes the browser ask. The list lies on top, so a
 * handler in a frame writes to the same one, and isTrusted is true only for an event that the
 * browser itself fired.
 */
const OBJECTS = `<script>onbeforeunload = ({ isTrusted }) => ((top.heard ??= []).push(isTrusted), "Unsaved")</script>`

/**
 * A registration belongs to its origin and outlasts the window that made it, so this window can be
 * closed again. As a host, localhost is another site than 127.0.0.1.
 */
const installWorkerElsewhere = async (): Promise<void> => {
  const other = await open("/start")
  await other.load(at("/start", "localhost"))
  await installWorker(other)
  other.close()
}

/** Has the user stay at first, and leave at the second try. */
const leaveTwice = async (leave: () => unknown): Promise<void> => {
  await run("draft = 1")
  const asked = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  page.handlers = { beforeUnload: asked }
  leave()
  await eventually(() => asked.mock.calls.length, 1)
  await click()
  // The refused try left the document in place, with its global, and its handler ran once, not
  // once more for the worker's answer.
  expect(await run("[draft, heard]")).toEqual([1, [true]])
  leave()
  // A bare draft would throw in the new document, so typeof asks for it. Two calls in total mean
  // one question for each try.
  await eventually(async () => [await run("typeof draft"), asked.mock.calls.length], ["undefined", 2])
}

test.each([
  ["a reload", OBJECTS, () => page.reload()],
  ["a step back", OBJECTS, () => page.step(-1)],
  ["an address", OBJECTS, () => page.load(at("/app/next"))],
  ["its script's address", OBJECTS, () => run(`location.href = "/app/next"`)],
  ["its script's step back", OBJECTS, () => run("history.back()")],
  ["its script's step to an entry", OBJECTS, () => run("navigation.back(); 1")],
  ["a link, for its frame,", `<iframe hidden srcdoc='${OBJECTS}'></iframe>`, () => run(`location.href = "/app/next"`)],
  ["an address, for its frame,", `<iframe hidden srcdoc='${OBJECTS}'></iframe>`, () => page.load(at("/app/next"))],
])("a page that objects is asked about once before %s that a service worker answers", async (_, body, leave) => {
  await installWorker()
  // Gives the step back an entry to go to that the worker answers too.
  await page.load(at("/app/first"))
  await page.load(withBody(body, "/app/draft"))
  await leaveTwice(leave)
  // Only the first word is compared, because the path after it differs: a step back ends at
  // /app/first, an address at /app/next.
  await eventually(() => run("document.title.split(' ')[0]"), "Offline")
})

test("so it is on the visit that installs the worker", async () => {
  // Here the page is there before the worker, the other way round than in the rows above.
  await page.load(withBody(OBJECTS))
  await installWorker()
  await leaveTwice(() => run(`location.href = "/app/next"`))
})

test("so it is before a link to another site's worker, which learns no more than the link lets it", async () => {
  await installWorkerElsewhere()
  await page.load(withBody(`${OBJECTS}<a id="link" rel="noreferrer" href="${at("/app/far", "localhost")}"></a>`))
  await leaveTwice(() => run("link.click()"))
  expect(await run("[document.title, document.referrer]")).toEqual(["Offline /app/far", ""])
})

test.each(["127.0.0.1", "localhost"])("so it is before a form to %s, which is posted once and whole", async (host) => {
  await installWorker()
  await installWorkerElsewhere()
  const button = `<button id="send" name="how" value="now" formenctype="text/plain" hidden></button>`
  const fields = `<input type="hidden" name="rel" value="a b">${button}`
  await page.load(
    withBody(`${OBJECTS}<form method="post" action="${at("/app/pay", host)}">${fields}</form>`, "/app/draft"),
  )
  await leaveTwice(() => run("send.click()"))
  // As text/plain, each pair takes a line of its own and the space in "a b" stays a space. The
  // second pair is there only if the button counts as the sender. One entry in the list means that
  // the refused try posted nothing.
  expect(requests.filter((request) => request.includes("/pay"))).toEqual(["/app/pay rel=a b\r\nhow=now\r\n"])
  expect(await run("navigator.serviceWorker.controller !== null")).toBe(true)
})

test("a reload posts a form again only when the user agrees, also by way of a service worker", async () => {
  await installWorker()
  const posts = () => requests.filter((request) => request.startsWith("/app/order")).length
  await page.load(
    withBody(`<form method="post" action="/app/order"><input name="what" value="wine"></form>`, "/app/cart"),
  )
  await run("document.forms[0].submit()")
  await eventually(() => page.title, "/app/order")
  // The first answer comes after 500 ms and is undefined, which posts nothing. Later ones are a
  // string, and the form is posted again.
  const asked = vi
    .fn()
    .mockImplementationOnce(() => wait(500))
    .mockResolvedValue("")
  pages.dialogHandler = asked
  // As by a double click.
  page.reload()
  page.reload()
  await eventually(() => asked.mock.calls.length, 1)
  await wait(500)
  expect(posts()).toBe(1)
  page.reload()
  await eventually(posts, 2)
  await page.load(at("/app/other"))
  // Emptied so that the FinishedLoad waited for is that of the reload. This page came without a
  // form, so its reload adds no third question.
  events.length = 0
  page.reload()
  await whenSeen("FinishedLoad")
  expect(asked).toHaveBeenCalledTimes(2)
})

test("a page's owner can deny what a service worker would answer", async () => {
  await installWorker()
  const navigate = vi.fn(() => "Deny" as const)
  page.handlers = { navigate }
  await run(`location.href = "/app/next"`)
  await eventually(() => navigate.mock.calls, [[at("/app/next")]])
  await whenSeen("LoadFailed")
  expect(page.url).toBe(at("/start"))

  page.handlers = {}
  await run(`location.href = "/app/next"`)
  await eventually(() => page.title, "Offline /app/next")
})

test("a window that its owner denies asks no server through a service worker", async () => {
  await installWorker()
  await page.load(withBody(`<a href="/app/once?ask" target="_blank">A link</a>`, "/app/mail"))
  const denied = vi.fn(() => "Deny" as const)
  page.handlers = { openWindow: denied }
  await click()
  await eventually(() => denied.mock.calls.length, 1)
  await open("/app/once?ask")
  // The window opened just above accounts for this one request. A second would have come from the
  // denied window.
  expect(requests.filter((request) => request === "/app/once")).toHaveLength(1)
})

test("every window has our scripts before its own, and before its opener can touch it", async () => {
  await installWorker()
  await installWorkerElsewhere()
  const popups: Array<NativePage> = []
  page.on("event", (event) => event._tag === "OpenedWindow" && popups.push(event.popup))
  // Chromium's own answer would be "denied".
  const look = "<script>atFirst = Notification.permission</script>"
  const body = `${look}<iframe src="${withBody(look, "/app/inner")}"></iframe>`
  const ways = [
    ["/app/window", "127.0.0.1", "width=300"],
    ["/app/window", "localhost", "width=300"],
    ["/app/window", "localhost", "width=300,noopener"],
    ["/window", "127.0.0.1", "width=300,noopener"],
  ] as const
  for (const [index, [path, host, features]] of ways.entries()) {
    // With noopener, open returns null, and the page's own window is asked instead. Otherwise the
    // opener reads from the new window in the same script that opens it, before its address has
    // loaded.
    const opened = `open("${withBody(body, path, host)}", "", "${features}")`
    expect(await run(`(${opened} ?? window).Notification.permission`)).toBe("default")
    await eventually(() => popups[index]?.title, path === "/window" ? path : `Offline ${path}`)
    const seen = () => Promise.all(popups[index]!.frames.map((frame) => runInFrame(frame, "globalThis.atFirst")))
    await eventually(seen, ["default", "default"])
  }
})

test("a worker leads a page of its site, and no page by a frame in it", async () => {
  await installWorker()
  const lead = `navigator.serviceWorker.controller.postMessage("/app/led")`
  const inner = `<script>navigator.serviceWorker.onmessage = ({ data }) => { top.document.title = data }; ${lead}</script>`
  await page.load(withBody(`<iframe src="${withBody(inner, "/app/inner")}"></iframe>`))
  await eventually(() => page.title, "TypeError")
  // The frame's wish came back as a TypeError, and the page around it has not moved. Below, the
  // page sends the same message for itself and is led.
  expect(await run("location.pathname")).toBe("/page")
  await page.load(at("/app/first"))
  await run(lead)
  await eventually(() => page.title, "Offline /app/led")
})
