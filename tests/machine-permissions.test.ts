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
  Sessions,
  startChromium,
  Windows,
} from "@ferrune/platform"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { freshFolder } from "./driver.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
const PATIENCE = { timeout: 20_000, interval: 50 }
/** Sites of the internet, as far as Chromium can tell: they are reached through a proxy. */
const [SITE, BANK] = ["http://site.test", "http://bank.test"]

/** What was asked for, and as whom. */
let requests: Array<string> = []

const listen = async () => {
  const server = createServer(({ url = "", headers }, response) => {
    const { pathname, searchParams } = new URL(url, "http://here")
    const from = headers["sec-fetch-site"]
    if (pathname.startsWith("/icon")) requests.push([pathname, from, headers.cookie].filter(Boolean).join(" "))
    if (searchParams.has("to")) return response.writeHead(302, { location: searchParams.get("to") ?? "" }).end()
    if (pathname === "/signed-in") response.setHeader("set-cookie", "user=ada; SameSite=Strict")
    response.setHeader("access-control-allow-origin", "*").setHeader("content-type", "text/html")
    response.end(`<!doctype html><title>Here</title>`)
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  return { server, port: (server.address() as AddressInfo).port }
}
const [proxy, machine] = [await listen(), await listen()]
const PROXIES = `function FindProxyForURL(url, host) { return host.endsWith(".test") ? "PROXY 127.0.0.1:${proxy.port}" : "DIRECT" }`

const folder = freshFolder()
let chromium: Chromium
let session: NativeSession
let open: (url?: string) => Promise<NativePage>
let asked: Array<string> = []
/** The site that the user refuses everything. */
let refused = ""

beforeAll(async () => {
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
  session.handlers = {
    requestPermission: async ({ permission, url }) => {
      const { origin } = new URL(url)
      asked.push(`${permission} ${origin}`)
      return permission !== "clipboard-read" && origin !== refused
    },
  }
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
    server.closeAllConnections()
    server.close()
  }
  folder.remove()
})
beforeEach(() => {
  requests = []
  refused = ""
  asked = []
})

const run = async (page: NativePage, code: string): Promise<unknown> =>
  runInFrame((await page.opened()).tree.main, `(async () => ${code})().catch(({ name }) => name)`, true)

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
  expect(await run(page, `navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`)).toBe("denied")
  // Chromium asks about the clipboard, which the application then refuses.
  expect(asked.filter((question) => !question.startsWith("clipboard-read"))).toEqual([])
  page.close()
})

test("a frame of another site asks for the location in its own name", async () => {
  const page = await open()
  const locate = `new Promise((done) => navigator.geolocation.getCurrentPosition(() => done("found"), ({ code }) => done(code), { timeout: 3000 }))`
  await run(
    page,
    `document.body.append(Object.assign(document.createElement("iframe"), { src: "${BANK}/", allow: "geolocation" }))`,
  )
  const inner = await vi.waitFor(() => {
    const found = page.frames.find(({ url }) => url.startsWith(BANK))
    if (found === undefined) throw new Error("There is no frame yet")
    return found
  }, PATIENCE)
  const [DENIED, TIMED_OUT] = [1, 3]
  refused = BANK
  expect(await runInFrame(inner, locate, true)).toBe(DENIED)
  // Nothing on this machine knows where it is.
  expect([TIMED_OUT, 2]).toContain(await run(page, locate))
  expect(asked).toEqual([`geolocation ${BANK}`, `geolocation ${SITE}`])
  page.close()
})

test("what a page names, such as its icon, is had as the page itself would have it", async () => {
  const local = `http://127.0.0.1:${machine.port}`
  const get = (url: string, forPage = `${SITE}/`) =>
    session.fetch(url, { forPage, cached: true }).then(
      ({ status }) => status,
      () => "refused",
    )
  const bank = await open(`${BANK}/signed-in`)
  bank.close()
  expect(await get(`${BANK}/icon-1`)).toBe(200)
  expect(await get(`${SITE}/icon-2?to=${BANK}/icon-3`)).toBe(200)
  expect(await get(`${local}/icon-4`)).toBe("refused")
  expect(await get(`${SITE}/icon-5?to=${local}/icon-6`)).toBe("refused")
  expect(await get(`${BANK}/icon-7`, BANK)).toBe(200)
  expect(await get(`${BANK}/icon-9?to=${local}/icon-10`, BANK)).toBe("refused")
  expect(await get(`${local}/icon-11`, local)).toBe(200)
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
