import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { Pages, Sessions, startChromium, Windows } from "@ferrune/platform"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import type { DevToolsSession } from "../packages/platform/src/devtools.ts"
import { freshFolder } from "./driver.ts"
import { startPlainChromium } from "./plain-chromium.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
/**
 * Loading, going back and restoring the scroll position all finish at a time of their own, so they
 * are polled for up to 20 seconds.
 */
const PATIENCE = { timeout: 20_000, interval: 50 }

/** The cookies that came with each request for a frame or a post, and who asked for what is shared. */
let heard: Array<string> = []

/**
 * Both may go to another site's frame, but the second is partitioned: it is kept per top-level
 * site, so the one set while localhost is the page itself isn't sent when localhost is framed by
 * 127.0.0.1.
 */
const COOKIES = ["shared=1; SameSite=None; Secure", "own=1; SameSite=None; Secure; Partitioned"]

/** Two sites from one server: one is reached by its number, the other by its name. */
const answer = ({ url = "/", headers, method }: IncomingMessage, response: ServerResponse) => {
  const { pathname, searchParams } = new URL(url, "http://site")
  // A 307 keeps the method, so a POST arrives at the other site as a POST; a 302 would turn it
  // into a GET.
  if (pathname === "/moved") return response.writeHead(307, { location: `${OTHER}/shared` }).end()
  if (pathname === "/shared") {
    heard.push(`${headers["sec-fetch-dest"]} ${method} ${headers.origin}`)
    // The redirect ends at another origin, so without this header the page couldn't read the text,
    // and a CORS fetch would fail.
    if (headers.origin) response.setHeader("access-control-allow-origin", headers.origin)
    return response.end("shared")
  }
  response.setHeader("content-type", "text/html")
  if (pathname === "/frame") response.setHeader("set-cookie", COOKIES)
  // A request without cookies leaves the method and a space, as in "POST ", which a later test
  // expects literally.
  if (pathname === "/frame" || method === "POST") heard.push(`${method} ${headers.cookie ?? ""}`)
  response.end(`<!doctype html><title>${pathname}</title>${searchParams.get("body") ?? ""}`)
}
const server = createServer(answer).listen(0, "127.0.0.1")
// The port has to be known before the addresses below are put together, so the module itself waits
// here.
await once(server, "listening")
const { port } = server.address() as AddressInfo
const OTHER = `http://localhost:${port}`
/**
 * The body travels in the query and comes back as the page, so a test can bring its own HTML
 * without a route for it.
 */
const withBody = (body: string) => `http://127.0.0.1:${port}/start?body=${encodeURIComponent(body)}`

const folder = freshFolder()
/** Each opens an address in a new tab and gives the protocol's way to it. */
let browsers: ReadonlyArray<(url: string) => Promise<DevToolsSession>>
/**
 * Filled along with the browsers, in the same order: plain Chromium first, the platform's second.
 */
let quit: ReadonlyArray<() => Promise<void>>

beforeAll(async () => {
  // Chromium keeps no page alive in a frame: what is compared is a page that loads again.
  const plain = startPlainChromium(join(folder.path, "plain"), "--disable-features=BackForwardCache")
  const chromium = await startChromium({
    profileFolder: join(folder.path, "ours"),
    interfaceFiles: folder.path,
    headless: true,
  })
  const windows = new Windows(chromium)
  const pages = new Pages(windows)
  new Sessions(windows, pages, join(folder.path, "arriving"))
  const window = windows.createWindow(FILL)
  window.show()
  quit = [plain.quit, () => chromium.stop()]
  browsers = [
    async (url) => {
      // The target exists before its page has loaded, which is why tests wait for the address and
      // the ready state after opening.
      const { targetId } = await plain.devtools.browser.send("Target.createTarget", { url }, { timeout: 0 })
      return plain.devtools.attach(targetId)
    },
    async (url) => {
      const page = pages.create("persist:test")
      page.view.setBounds(FILL)
      window.addView(page.view)
      await page.load(url)
      // The session belongs to the page's frame, so it is read only after the load.
      return page.frame!.session
    },
  ]
})
afterAll(async () => {
  // Both browsers end first: their connections would keep the server open, and their profiles lie
  // in the folder that is removed last.
  await Promise.all(quit.map((end) => end()))
  server.closeAllConnections()
  server.close()
  folder.remove()
})

const run = async (page: DevToolsSession, expression: string): Promise<unknown> => {
  // A promise is awaited and its value is copied back, so an expression has to end in something
  // that can be sent; many end in 1 for that reason. The user gesture lets a page do what needs
  // one, such as opening a window.
  const { result } = await page.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  return result.value
}

/** Once this is answered: the page that leaves could take the answer along. */
const leaveBy = (page: DevToolsSession, code: string) => run(page, `setTimeout(() => { ${code} }); 1`)

/**
 * Asks for both in one string, such as "complete/start", so the ready state can't come from one
 * page and the path from the next. A question that fails while the page changes is simply asked
 * again.
 */
const whenAt = (page: DevToolsSession, path: string) =>
  vi.waitFor(
    async () => expect(await run(page, "document.readyState + location.pathname")).toBe(`complete${path}`),
    PATIENCE,
  )

/** What the same steps lead to in plain Chromium and here. */
const inBoth = async <Result>(
  steps: (open: (url: string) => Promise<DevToolsSession>) => Promise<Result>,
): Promise<ReadonlyArray<Result>> => {
  const results: Array<Result> = []
  // One browser after the other, not both at once, as they share the server and its list.
  for (const open of browsers) {
    // A new array instead of an emptied one: steps may return the list itself, and the first
    // result would otherwise change with the second run.
    heard = []
    results.push(await steps(open))
  }
  return results
}

test("frames of other sites get the cookies that the installed Chromium gives them", async () => {
  const [plain, ours] = await inBoth(async (open) => {
    // Visits the other site as a page of its own first, so its cookies exist before it is framed.
    // That request is the first of the three and brings none.
    await whenAt(await open(`${OTHER}/frame`), "/frame")
    const page = await open(withBody(`<iframe src="${OTHER}/frame"></iframe>`))
    await whenAt(page, "/start")
    // The frame has set its partitioned cookie under this page's site by now, so this third
    // request should carry "own=1".
    await run(page, `fetch("${OTHER}/frame", { credentials: "include", mode: "no-cors" }).then(() => 1)`)
    return heard
  })
  expect(plain).toHaveLength(3)
  expect(plain?.at(-1)).toContain("own=1")
  expect(ours).toEqual(plain)
})

/**
 * Uses the full origin because a worker made from a blob has no base that a plain path could be
 * resolved against. A failure becomes text, and so shows up in the comparison.
 */
const FETCHES = `Promise.all(["GET", "POST"].map((method) =>
  fetch(origin + "/moved", { method }).then((answer) => answer.text()))).catch(String)`
/**
 * The answer is plain text and neither a font, a script nor an image, so these loads fail. That
 * doesn't matter: what counts is that the requests reach the server, and allSettled waits for all
 * three.
 */
const LOADS = `Promise.allSettled([
  new FontFace("moved", "url(/moved)").load(),
  import(origin + "/moved"),
  Object.assign(new Image(), { crossOrigin: "", src: "/moved" }).decode(),
]).then(() => 1)`

test("what a page or a worker asks for comes from another site too, when a redirect leads there", async () => {
  // The worker's code is quoted into a blob in the page, and posts the result of its fetches back.
  const worker = `URL.createObjectURL(new Blob([${JSON.stringify(`${FETCHES}.then(postMessage)`)}]))`
  const [plain, ours] = await inBoth(async (open) => {
    const page = await open(withBody(""))
    await whenAt(page, "/start")
    const ofPage = await run(page, FETCHES)
    const ofWorker = await run(
      page,
      `new Promise((told) => { new Worker(${worker}).onmessage = ({ data }) => told(data) })`,
    )
    await run(page, LOADS)
    // The requests run side by side and arrive in no fixed order, so they are sorted before
    // comparing.
    return { ofPage, ofWorker, heard: heard.toSorted() }
  })
  const fetched = ["shared", "shared"]
  // Page and worker each fetch once by GET and once by POST, which gives two of each; the font,
  // the image and the script come from the page alone.
  const asked = ["empty GET", "empty GET", "empty POST", "empty POST", "font GET", "image GET", "script GET"]
  const heardOf = asked.map((request) => `${request} http://127.0.0.1:${port}`)
  expect(plain).toEqual({ ofPage: fetched, ofWorker: fetched, heard: heardOf })
  expect(ours).toEqual(plain)
})

/**
 * The tall box at the end is what makes scrolling to 1234 possible in a window 600 high.
 */
const FORM = `<form method="post" action="/posted"><input id="name"><input id="secret" type="password"><textarea id="text"></textarea>
  <select id="choice"><option>a<option>b</select></form><div style="height: 5000px">`

test("going back shows a page as it was left, and posts no form again", async () => {
  const [plain, ours] = await inBoth(async (open) => {
    const page = await open(withBody(FORM))
    await whenAt(page, "/start")
    await run(
      page,
      `for (const id of ["name", "secret", "text", "choice"]) document.getElementById(id).value = "b"; scrollTo(0, 1234)`,
    )
    // Lets the page draw once and gives it half a second more, so that its fields and scroll
    // position can be recorded before it leaves.
    await run(page, `new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 500)))`)
    await leaveBy(page, "document.forms[0].submit()")
    await whenAt(page, "/posted")
    await leaveBy(page, `location.href = "/next"`)
    await whenAt(page, "/next")
    await leaveBy(page, "history.back()")
    await whenAt(page, "/posted")
    await leaveBy(page, "history.back()")
    await whenAt(page, "/start")
    const fields = `["name", "secret", "text", "choice"].map((id) => document.getElementById(id).value)`
    // The scroll position may be restored after the page counts as complete, so it is polled for;
    // the fields are read after that.
    await vi.waitFor(async () => expect(await run(page, "scrollY")).toBe(1234), PATIENCE)
    return [await run(page, fields), heard]
  })
  // The password comes back empty, the other three fields as they were set. A single "POST " means
  // that going back through /posted didn't send the form again.
  expect(plain).toEqual([["b", "", "b", "b"], ["POST "]])
  expect(ours).toEqual(plain)
})

const PERMISSIONS = [
  ...["camera", "microphone", "geolocation", "notifications", "clipboard-read", "clipboard-write", "pointer-lock"],
  ...["display-capture", "background-sync", "payment-handler", "screen-wake-lock", "local-fonts"],
]
const STATES = `Promise.all(${JSON.stringify(PERMISSIONS)}.map((name) => navigator.permissions.query({ name }).then(({ state }) => state)))`

/** No site gets these here. */
const REFUSED = ["clipboard-read", "local-fonts"]

test("a page and a frame in it hear of each permission what the installed Chromium tells them, or that they don't get it", async () => {
  // The frame answers when it is asked instead of on loading, so its answer can't come before the
  // page listens. It is loaded by then, as the page isn't complete without it.
  const frame = `<script>onmessage = async ({ source }) => source.postMessage(await ${STATES}, "*")</script>`
  const [plain, ours] = await inBoth(async (open) => {
    const page = await open(withBody(`<iframe src="${OTHER}/frame?body=${encodeURIComponent(frame)}"></iframe>`))
    await whenAt(page, "/start")
    const ofFrame = `new Promise((told) => { onmessage = ({ data }) => told(data); frames[0].postMessage("", "*") })`
    return [await run(page, STATES), await run(page, ofFrame)]
  })
  const [ofPage, ofFrame] = plain as ReadonlyArray<ReadonlyArray<string>>
  // Guards against a plain browser that denies everything, which would make the comparison
  // worthless.
  expect(ofPage).toContain("prompt")
  // The page should hear "denied" for the refused names and plain Chromium's state for the others.
  // The frame's states have to be the same without any change.
  expect(ours).toEqual([
    ofPage?.map((state, at) => (REFUSED.includes(PERMISSIONS[at] ?? "") ? "denied" : state)),
    ofFrame,
  ])
})

test("a page that closes its window and opens it anew by its name gets one each time", async () => {
  // Shop and login are different origins under one parent domain, so the windows are opened both
  // at the opener's own origin and at another one.
  const shop = `http://shop.localhost:${port}`
  const login = `http://login.shop.localhost:${port}`
  const told = encodeURIComponent(`<script>opener.postMessage(name, "*")</script>`)
  const [plain, ours] = await inBoth(async (open) => {
    const page = await open(`${shop}/start`)
    await whenAt(page, "/start")
    const windows: Array<unknown> = []
    // The order covers the same origin twice, the step to another origin, repeats there, and the
    // way back. In each round the old window is closed and the same name used at once: a new
    // window tells its name and is open, ["login", false], while none within five seconds gives
    // "none".
    for (const site of [shop, shop, login, login, login, shop])
      windows.push(
        await run(
          page,
          `new Promise((done) => {
            onmessage = ({ data }) => done([data, opened.closed])
            setTimeout(done, 5000, "none")
            globalThis.opened?.close()
            opened = open("${site}/window?body=${told}", "login")
          })`,
        ),
      )
    return windows
  })
  expect(plain).toEqual(Array(6).fill(["login", false]))
  expect(ours).toEqual(plain)
})

/**
 * Notes the width when the script first runs, then again on load and on each resize. A page that
 * had its size from the start notes two equal widths, which become [0, 0]; a late resize would add
 * a third entry or a difference.
 */
const SIZES = `<script>sizes = [innerWidth]; onresize = onload = () => sizes.push(innerWidth)</script>`

test("a page has its size from the start, also in the frames that wait for pages", async () => {
  const told = await inBoth(async (open) => {
    const changes: Array<unknown> = []
    // Three tabs in a row, because a later one may get a frame that was made ahead of time, and
    // that has to have the right size as well.
    for (let tab = 0; tab < 3; tab++) {
      const page = await open(withBody(SIZES))
      await whenAt(page, "/start")
      await run(page, `new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 500)))`)
      changes.push(await run(page, "sizes.map((width) => width - innerWidth)"))
    }
    return changes
  })
  expect(told[0]).toEqual(Array(3).fill([0, 0]))
  expect(told[1]).toEqual(told[0])
})
