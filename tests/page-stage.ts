import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { pathToFileURL } from "node:url"
import {
  type Chromium,
  type NativePage,
  type NativePageEvent,
  Pages,
  runInFrame,
  startChromium,
  Windows,
} from "@ferrune/platform"
import { afterAll, beforeAll, beforeEach, expect, vi } from "vitest"
import { eventually, PATIENCE } from "./patience.ts"

export const FILL = { x: 0, y: 0, width: 800, height: 600 }
export const [CONTROL, SHIFT] = [2, 8]

export let folder: string
export let chromium: Chromium
export let windows: Windows
export let pages: Pages
/** Fresh for each test, at `/start`. */
export let page: NativePage
export let events: Array<NativePageEvent>
/** The paths that the server was asked for, with what was posted. */
export let requests: Array<string> = []
let server: Server

/** The same server under two sites. */
export const at = (path: string, host = "127.0.0.1") =>
  `http://${host}:${(server.address() as AddressInfo).port}${path}`

/** The address of a page with this body. */
export const withBody = (body: string, path = "/page", host?: string) =>
  at(`${path}?body=${encodeURIComponent(body)}`, host)

const WORKER = `
  onactivate = (event) => event.waitUntil(clients.claim())
  onmessage = ({ data, source }) => source.navigate(data).catch(({ name }) => source.postMessage(name))
  onfetch = (event) => event.respondWith(event.request.method === "POST" || event.request.url.endsWith("?ask") ? fetch(event.request) : new Response(
    "<!doctype html><title>Offline " + new URL(event.request.url).pathname + "</title>" + (new URL(event.request.url).searchParams.get("body") ?? ""),
    { headers: { "content-type": "text/html" } },
  ))`

const answer = async (request: IncomingMessage, response: ServerResponse, bodies: Record<string, () => string>) => {
  const { pathname: path, searchParams } = new URL(request.url ?? "", "http://site")
  const posted = await text(request)
  const policy = searchParams.get("opener")
  if (policy) response.setHeader("cross-origin-opener-policy", policy)
  if (!path.includes("icon.")) requests.push(posted ? `${path} ${posted}` : path)
  if (path === "/moved") return response.writeHead(302, { location: searchParams.get("to") ?? "/there" }).end()
  if (path === "/empty") return response.writeHead(204).end()
  if (path === "/never") return
  if (path === "/late") return void setTimeout(() => response.end(), 2_000)
  if (path === "/members") return response.writeHead(401, { "www-authenticate": 'Basic realm="Members"' }).end()
  if (path === "/app/worker.js") return response.writeHead(200, { "content-type": "text/javascript" }).end(WORKER)
  if (path === "/lasting.js") return response.writeHead(200, { "cache-control": "max-age=9999" }).end()
  const { cookie, "sec-fetch-site": from } = request.headers
  if (path === "/heard") return response.end(`<!doctype html><title>${from} ${cookie}</title>`)
  const body = searchParams.get("body") ?? bodies[path]?.() ?? ""
  response.setHeader("content-type", "text/html; charset=utf-8")
  response.end(`<!doctype html><title>${path}</title><link rel="icon" href="icon.png">${body}`)
}

/** The address of a PDF with a sheet for each text. Each is one large link, if that leads anywhere. */
export const pdfOf = (texts: ReadonlyArray<string>, link = ""): string => {
  const [first, later] = [3, 3 + texts.length]
  const sheets = texts.map(
    (line, nth) => `${first + nth} 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 600 2000]/Contents ${later + nth} 0 R${
      link && `/Annots[<</Type/Annot/Subtype/Link/Rect[0 0 600 2000]/A<</S/URI/URI(${link})>>>>]`
    }>> endobj
      ${later + nth} 0 obj <<>> stream\nBT /F 20 Tf 50 1000 Td (${line}) Tj ET\nendstream endobj`,
  )
  const kids = texts.map((_, nth) => `${first + nth} 0 R`).join(" ")
  const file = join(folder, "sheets.pdf")
  writeFileSync(
    file,
    `%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj 2 0 obj <</Type/Pages/Count ${texts.length}/Kids[${kids}]>> endobj
    ${sheets.join("\n")}\ntrailer <</Root 1 0 R>>`,
  )
  return pathToFileURL(file).href
}

export const open = async (path: string, partition = "persist:test"): Promise<NativePage> => {
  const opened = pages.create(partition)
  opened.view.setBounds(FILL)
  windows.all[0]?.addView(opened.view)
  const told = new Set<string>()
  const stop = opened.on("event", ({ _tag }) => told.add(_tag))
  await opened.load(at(path))
  await vi.waitFor(() => expect(told).toContain("FaviconsChanged"), PATIENCE)
  stop()
  // The frame's blank document leaves its history a moment later, and takes along whatever came meanwhile.
  await eventually(() => opened.navigation.history.isGuessed, false)
  return opened
}

/** Runs as if the user had a hand in it. */
export const run = async (code: string, on = page): Promise<unknown> =>
  runInFrame((await on.opened()).tree.main, code, true)

export const whenSeen = <Tag extends NativePageEvent["_tag"]>(tag: Tag, on = events) =>
  vi.waitFor(() => {
    const found = on.findLast((event) => event._tag === tag)
    if (found === undefined) throw new Error(`The page did not tell ${tag}: ${on.map(({ _tag }) => _tag).join(", ")}`)
    return found as Extract<NativePageEvent, { _tag: Tag }>
  }, PATIENCE)

export const press = async (key: string, modifiers = 0, code = `Key${key.toUpperCase()}`): Promise<void> => {
  const typed = modifiers === 0 && key.length === 1 ? { text: key } : {}
  const pressed = { key, code, modifiers, windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0) }
  const type = key.length === 1 ? "keyDown" : "rawKeyDown"
  await page.frame?.session.send("Input.dispatchKeyEvent", { type, ...pressed, ...typed })
  await page.frame?.session.send("Input.dispatchKeyEvent", { type: "keyUp", ...pressed })
}

export const mouse = (type: "mouseMoved" | "mousePressed" | "mouseReleased", more: object = {}) =>
  page.frame?.session.send("Input.dispatchMouseEvent", { type, x: 14, y: 16, ...more })

/** Moves the pointer near the page's top left corner, until it has been noticed there. */
export const hover = (): Promise<void> =>
  eventually(async () => {
    await mouse("mouseMoved")
    return runInFrame((await page.opened()).tree.main, `document.documentElement.matches(":hover")`)
  }, true)

export const click = async (button: "left" | "middle" | "right" | "back" = "left", modifiers = 0): Promise<void> => {
  await hover()
  await mouse("mousePressed", { button, modifiers, clickCount: 1 })
  await mouse("mouseReleased", { button, modifiers, clickCount: 1 })
}

/** Gives the page the keyboard, at this element. */
export const focus = async (element: string): Promise<void> => {
  page.focus()
  // A document that has just come takes no keys for a moment.
  await eventually(async () => [await run("document.hasFocus()"), page.gaps.isOpen], [true, false])
  await run(`${element}.focus()`)
}

/** From now on a service worker answers everything under `/app/`. */
export const installWorker = async (on = page): Promise<void> => {
  const state = `navigator.serviceWorker.register("/app/worker.js").then(({ active }) => active?.state)`
  await eventually(() => run(state, on), "activated")
}

/** Has the tests of a file run in one window of the real Chromium, with a site that serves these bodies by their paths. */
export const stagePages = (bodies: Record<string, () => string> = {}): void => {
  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), "ferrune-pages-"))
    server = createServer((request, response) => void answer(request, response, bodies)).listen(0, "127.0.0.1")
    await once(server, "listening")
    chromium = await startChromium({
      profileFolder: join(folder, "profile"),
      interfaceFiles: folder,
      headless: true,
      // It would try a failed page again a second later, in the midst of what a test expects of the failure.
      flags: ["--disable-auto-reload"],
    })
    windows = new Windows(chromium)
    pages = new Pages(windows)
    windows.createWindow(FILL).show()
  })

  afterAll(async () => {
    await chromium.stop()
    server.closeAllConnections()
    server.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })

  beforeEach(async () => {
    for (const other of pages.all) other.close()
    pages.dialogHandler = undefined
    page = await open("/start")
    const told: Array<NativePageEvent> = []
    page.on("event", (event) => told.push(event))
    events = told
    requests = []
  })
}
