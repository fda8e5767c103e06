/*
 * Runs Chromium through the platform's own classes and checks what sites may get from the machine:
 * devices, the location and addresses on the local network. Two local servers stand for the two
 * sides, one reached as a proxy for sites of the internet and one directly as this machine. The
 * session's handlers play the user: they note each question in asked, wait for answered and refuse
 * the origin in refused. Tests set these variables before they let a page or a frame ask, and
 * beforeEach sets them back.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import {
  type Chromium,
  type NativePage,
  type NativeSession,
  Pages,
  runInFrame,
  runIsolated,
  Sessions,
  startChromium,
  Windows,
} from "@ferrune/platform"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { freshFolder } from "./driver.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
/**
 * Starting pages and questions in a real browser takes time, so waits get up to 20 seconds.
 */
const PATIENCE = { timeout: 20_000, interval: 50 }
/** Sites of the internet, as far as Chromium can tell: they are reached through a proxy. */
const [SITE, BANK] = ["http://site.test", "http://bank.test"]

/** What was asked for, and as whom. */
let requests: Array<string> = []

/**
 * The same server plays internet and machine. An address with "to" is redirected there, /signed-in
 * leaves a cookie that is sent only to its own site, and requests for paths that begin with /icon
 * are noted.
 */
const listen = async () => {
  const server = createServer(({ url = "", headers }, response) => {
    // A request through a proxy names its whole address, while a direct one has only the path; the
    // base serves the second kind.
    const { pathname, searchParams } = new URL(url, "http://here")
    const from = headers["sec-fetch-site"]
    // Noted before the redirect is answered, so both ends of a redirect appear. Headers that are
    // missing drop out: without a cookie the entry is just "/icon-1 cross-site".
    if (pathname.startsWith("/icon")) requests.push([pathname, from, headers.cookie].filter(Boolean).join(" "))
    if (searchParams.has("to")) return response.writeHead(302, { location: searchParams.get("to") ?? "" }).end()
    if (pathname === "/signed-in") response.setHeader("set-cookie", "user=ada; SameSite=Strict")
    // Every origin may read the answers, so a refused fetch of this machine isn't due to missing
    // CORS headers.
    response.setHeader("access-control-allow-origin", "*").setHeader("content-type", "text/html")
    response.end(`<!doctype html><title>Here</title>`)
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  return { server, port: (server.address() as AddressInfo).port }
}
const [proxy, machine] = [await listen(), await listen()]
/**
 * Names that end in .test go to the proxy, whatever they are, and everything else is reached
 * directly.
 */
const PROXIES = `function FindProxyForURL(url, host) { return host.endsWith(".test") ? "PROXY 127.0.0.1:${proxy.port}" : "DIRECT" }`

const folder = freshFolder()
let chromium: Chromium
let session: NativeSession
let open: (url?: string) => Promise<NativePage>
let asked: Array<string> = []
/** The site that the user refuses everything. */
let refused = ""
/** Until when the user thinks about a question. */
let answered = Promise.resolve()

beforeAll(async () => {
  // The proxy listens on this machine too, so the second flag makes its port count as a public
  // address; otherwise its sites would already be local. The third makes both sites count as
  // secure though they use http, because the location is given to secure pages alone.
  // insecure.test isn't in that list, which a later test needs.
  chromium = await startChromium({
    profileFolder: join(folder.path, "profile"),
    interfaceFiles: folder.path,
    headless: true,
    flags: [
      `--proxy-pac-url=data:application/x-ns-proxy-autoconfig;base64,${btoa(PROXIES)}`,
      `--ip-address-space-overrides=127.0.0.1:${proxy.port}=public`,
      `--unsafely-treat-insecure-origin-as-secure=${SITE},${BANK}`,
    ],
  })
  const windows = new Windows(chromium)
  const pages = new Pages(windows)
  const sessions = new Sessions(windows, pages, join(folder.path, "arriving"))
  const window = windows.createWindow(FILL)
  window.show()
  session = sessions.from("persist:test")
  // Set before the first page is made, so no question can come without someone to answer it.
  session.handlers = {
    requestPermission: async ({ permission, url }) => {
      const { origin } = new URL(url)
      // Noted before the wait, so a test can see that a question has come while it is still
      // unanswered.
      asked.push(`${permission} ${origin}`)
      await answered
      return permission !== "clipboard-read" && origin !== refused
    },
    checkPermission: ({ url }) => new URL(url).origin !== refused,
  }
  // Waits for the focus because Chromium ties some calls, such as reading the clipboard, to a
  // focused document.
  open = async (url = `${SITE}/`) => {
    const page = pages.create("persist:test")
    page.view.setBounds(FILL)
    window.addView(page.view)
    await page.load(url)
    page.focus()
    await vi.waitFor(async () => expect(await run(page, "document.hasFocus()")).toBe(true), PATIENCE)
    return page
  }
})
afterAll(async () => {
  await chromium.stop()
  for (const { server } of [proxy, machine]) {
    // Connections that are kept alive would hold up close().
    server.closeAllConnections()
    server.close()
  }
  folder.remove()
})
beforeEach(() => {
  requests = []
  refused = ""
  answered = Promise.resolve()
  asked = []
})

/**
 * Gives the name of the error when the code fails, so a test compares one value in either case.
 * Code in braces becomes the body of a function, which returns nothing; code without them is an
 * expression whose result is awaited.
 */
const run = async (page: NativePage, code: string): Promise<unknown> =>
  runInFrame((await page.opened()).tree.main, `(async () => ${code})().catch(({ name }) => name)`, true)

// Each row has the permission, what it is in words and a try that gives 'allowed' on success
// alone. An empty list of fonts counts as not allowed.
test.each([
  ["midi", "MIDI devices", "navigator.requestMIDIAccess().then(() => 'allowed')"],
  ["local-fonts", "fonts", "queryLocalFonts().then(({ length }) => length > 0 && 'allowed')"],
  ["window-management", "screens", "getScreenDetails().then(() => 'allowed')"],
  [
    "idle-detection",
    "the user's presence",
    "IdleDetector.requestPermission().then((answer) => answer === 'granted' && 'allowed')",
  ],
  ["clipboard-read", "the clipboard", "navigator.clipboard.readText().then(() => 'allowed')"],
  ["local-network-access", "this machine", `fetch("http://127.0.0.1:${machine.port}/").then(() => "allowed")`],
])("of %s, no site gets at %s, and the user is not asked", async (name, _, code) => {
  const page = await open()
  expect(await run(page, code)).not.toBe("allowed")
  // The page must also be told "denied" when it merely looks, and not that it might still ask.
  expect(await run(page, `navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`)).toBe("denied")
  // Chromium asks about the clipboard, which the application then refuses.
  expect(asked.filter((question) => !question.startsWith("clipboard-read"))).toEqual([])
  page.close()
})

/**
 * Ends with "found" or with the number of the error, so a refusal can be told from a timeout,
 * which has the code 3.
 */
const LOCATE = `new Promise((done) => navigator.geolocation.getCurrentPosition(() => done("found"), ({ code }) => done(code), { timeout: 3000 }))`
const DENIED = 1

/** A page that lets a frame of another site ask for the location, which the machine knows. */
const openWithFrame = async () => {
  const page = await open()
  const { main } = (await page.opened()).tree
  const place = { latitude: 1, longitude: 2, accuracy: 3 }
  // Overrides the location in the main frame's session. A position has to be set before anyone
  // asks, hence the first call below.
  const move = (latitude: number) => main.session.send("Emulation.setGeolocationOverride", { ...place, latitude })
  await move(1)
  await run(
    page,
    `document.body.append(Object.assign(document.createElement("iframe"), { src: "${BANK}/", allow: "geolocation" }))`,
  )
  // The frame appears in page.frames some time after its element is added, so the lookup throws
  // until then.
  const inner = await vi.waitFor(() => {
    const found = page.frames.find(({ url }) => url.startsWith(BANK))
    if (found === undefined) throw new Error("There is no frame yet")
    return found
  }, PATIENCE)
  return { page, inner, move }
}

test("the location is had by the frame that the user allowed it, however many ask at once", async () => {
  const { page, inner } = await openWithFrame()
  refused = BANK
  // Both ask before either has an answer, and which question comes first can differ, so one round
  // wouldn't show a mix-up. The frame must get 1 and the page "found" every time.
  for (let round = 0; round < 12; round++) {
    const answers = [runInFrame(inner, LOCATE, true), run(page, LOCATE)]
    expect(await Promise.all(answers)).toEqual([DENIED, "found"])
  }
  // Compared as sets, because the number of questions isn't fixed.
  expect(new Set(asked)).toEqual(new Set([`geolocation ${BANK}`, `geolocation ${SITE}`]))
  page.close()
})

test("a frame that gets at Chromium's own function doesn't get the answer that is meant for the page", async () => {
  const { page, inner } = await openWithFrame()
  refused = BANK
  // Our functions aren't in this world.
  const tryOn = `(globalThis.answers = [], (async () => { for (;;) answers.push(await ${LOCATE}) })(), 1)`
  // The loop inside never ends. The code therefore finishes with the value 1, so that this call
  // returns while the loop goes on collecting answers.
  await runIsolated(inner, "other", tryOn)
  for (let round = 0; round < 10; round++) await run(page, LOCATE)
  const answers = await runIsolated(inner, "other", "answers")
  // While the page is allowed ten times, the frame must hear nothing but refusals. One "found"
  // among its answers would mean that it got the page's.
  expect(new Set(answers as ReadonlyArray<unknown>)).toEqual(new Set([DENIED]))
  page.close()
})

test("a frame that is too busy to be refused in time isn't taken for the page", async () => {
  const { page, inner } = await openWithFrame()
  refused = BANK
  // Chromium doesn't ask for the page's next call.
  await run(page, "new Promise((done) => navigator.geolocation.watchPosition(done))")
  // Blocks the frame's thread for 3,150 ms, during which it can't handle a refusal.
  const beBusy = "setTimeout(() => { for (const end = Date.now() + 3150; Date.now() < end; ); })"
  // With the usual 3 seconds the frame's own timeout would end its call during the block, and 9
  // leave room for the refusal to arrive.
  const patient = LOCATE.replace("3000", "9000")
  const answer = runInFrame(inner, `(() => { const answer = ${patient}; ${beBusy}; return answer })()`, true)
  // One question for the page's watch and one for the frame: from here on, the frame waits for its
  // answer.
  await vi.waitFor(() => expect(asked).toHaveLength(2), PATIENCE)
  // The braces keep run from waiting for a position.
  await run(page, "{ navigator.geolocation.getCurrentPosition(() => {}) }")
  expect(await answer).toBe(DENIED)
  page.close()
})

test("a page goes on hearing where it is after it was hidden", async () => {
  const { page, move } = await openWithFrame()
  await run(
    page,
    "{ globalThis.heard = []; navigator.geolocation.watchPosition(({ coords }) => heard.push(coords.latitude)) }",
  )
  const hears = (latitude: number) =>
    vi.waitFor(async () => expect(await run(page, "heard.at(-1)")).toBe(latitude), PATIENCE)
  await hears(1)
  page.view.setVisible(false)
  await vi.waitFor(async () => expect(await run(page, "document.hidden")).toBe(true), PATIENCE)
  // Moves while the page is hidden. The page must hear of latitude 5 once it is shown again, by
  // the watch that it began before.
  await move(5)
  page.view.setVisible(true)
  await hears(5)
  page.close()
})

test("the time that a page gives for the location runs while the user is asked, which they are once they see the page", async () => {
  const { page } = await openWithFrame()
  // Nothing is answered until this is resolved, like a user who thinks about it.
  const answer = Promise.withResolvers<void>()
  answered = answer.promise
  page.view.setVisible(false)
  await vi.waitFor(async () => expect(await run(page, "document.hidden")).toBe(true), PATIENCE)
  await run(
    page,
    `{ globalThis.heard = []
      for (const name of ["getCurrentPosition", "watchPosition"])
        navigator.geolocation[name](() => heard.push(name), (error) => heard.push(error.message), { timeout: 300 }) }`,
  )
  const hears = (news: ReadonlyArray<string>) =>
    vi.waitFor(async () => expect(await run(page, "heard")).toEqual(news), PATIENCE)
  // Longer than the 300 ms that the page gave. Nothing may be heard yet, because the time doesn't
  // run while the page is hidden.
  await run(page, "new Promise((done) => setTimeout(done, 500))")
  await hears([])
  page.view.setVisible(true)
  const late = ["Timeout expired", "Timeout expired"]
  // Now the question is on screen and unanswered, and both calls run out of time.
  await hears(late)
  answer.resolve()
  // The late permission still serves the watch, which lives on after an error. The single request
  // ended with its timeout and must not be heard again.
  await hears([...late, "watchPosition"])
  page.close()
})

test("a call for the location that Chromium would refuse is refused by it, and the user isn't asked", async () => {
  const page = await open()
  const wrong = [
    "getCurrentPosition()",
    "getCurrentPosition(f, 4)",
    "getCurrentPosition(f, null, 4)",
    "getCurrentPosition(f, null, { timeout: Symbol() })",
    "getCurrentPosition.call({}, f)",
    "watchPosition(f, 4)",
  ]
  // Makes a function of each call and gives it a callback as f. The errors are thrown at once, so
  // their messages can be collected without waiting.
  const failures = `[${wrong.map((call) => `(f) => navigator.geolocation.${call}`)}].map((call) => { try { call(() => {}) } catch (error) { return error.message } })`
  const FAILED = "Failed to execute 'getCurrentPosition' on 'Geolocation':"
  expect(await run(page, failures)).toEqual([
    `${FAILED} 1 argument required, but only 0 present.`,
    `${FAILED} parameter 2 is not of type 'Function'.`,
    `${FAILED} The provided value is not of type 'PositionOptions'.`,
    "Cannot convert a Symbol value to a number",
    "Illegal invocation",
    "Failed to execute 'watchPosition' on 'Geolocation': parameter 2 is not of type 'Function'.",
  ])
  page.close()

  const insecure = await open("http://insecure.test/")
  // On a page that isn't secure both ways of asking end with the code for a refusal, and asked
  // stays empty.
  for (const locate of [LOCATE, LOCATE.replace("getCurrentPosition", "watchPosition")])
    expect(await run(insecure, locate)).toBe(DENIED)
  insecure.close()
  expect(asked).toEqual([])
})

test("a page that our functions call on their way can't get hold of them", async () => {
  const page = await open()
  // The getter runs while the location function reads its options, so the functions that called it
  // are on the stack at that moment. It then asks V8 for each of them, leaving out itself. V8
  // gives undefined for strict functions; anything else would put one of them in the page's hands.
  const lookAround = `new Promise((done) => {
    const options = { get timeout() {
      Error.prepareStackTrace = (_, sites) => sites.slice(1).map((site) => typeof site.getFunction())
      done(new Error().stack)
    } }
    navigator.geolocation.getCurrentPosition(() => {}, () => {}, options)
  })`
  expect(new Set((await run(page, lookAround)) as ReadonlyArray<string>)).toEqual(new Set(["undefined"]))
  page.close()
})

test("what a page names, such as its icon, is had as the page itself would have it", async () => {
  const local = `http://127.0.0.1:${machine.port}`
  // Gives the status, or "refused" where the session doesn't fetch at all, so both outcomes
  // compare as values.
  const get = (url: string, forPage = `${SITE}/`) =>
    session.fetch(url, { forPage, cached: true }).then(
      ({ status }) => status,
      () => "refused",
    )
  // Leaves the bank's cookie in the session. It may go along only where the fetch is for a page of
  // the bank.
  const bank = await open(`${BANK}/signed-in`)
  bank.close()
  expect(await get(`${BANK}/icon-1`)).toBe(200)
  expect(await get(`${SITE}/icon-2?to=${BANK}/icon-3`)).toBe(200)
  expect(await get(`${local}/icon-4`)).toBe("refused")
  // The first address is allowed and is asked for; its redirect leads to this machine and is
  // stopped there.
  expect(await get(`${SITE}/icon-5?to=${local}/icon-6`)).toBe("refused")
  expect(await get(`${BANK}/icon-7`, BANK)).toBe(200)
  expect(await get(`${BANK}/icon-9?to=${local}/icon-10`, BANK)).toBe("refused")
  // A page of this machine may have what lies beside it, though pages of the internet may not.
  expect(await get(`${local}/icon-11`, local)).toBe(200)
  // Numbers 4, 6 and 10 are absent: what was refused never reached the server. The cookie comes
  // with 7 and 9, which were fetched for the bank, and not with 1 or 3, which were fetched for the
  // other site.
  expect(requests).toEqual([
    "/icon-1 cross-site",
    "/icon-2 none",
    "/icon-3 cross-site",
    "/icon-5 none",
    "/icon-7 none user=ada",
    "/icon-9 none user=ada",
    "/icon-11 none",
  ])
})
