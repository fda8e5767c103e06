/*
 * Drives a real headless Chromium through the platform package and checks how windows, views,
 * interface documents and restarts behave. The tests run in order and share one temporary folder,
 * one Chromium and one `Windows`, so a test that stops or kills the shared Chromium for good must
 * start it again before it ends. Most tests open a window whose document says hello over its port,
 * then look at it from two sides: through the window object, and through expressions evaluated
 * inside Chromium. Anything written to `console.error` during a test makes that test fail.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import { createServer as createSecureServer } from "node:https"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import {
  type Chromium,
  type InterfaceMessage,
  type InterfaceView,
  type NativeWindow,
  Pages,
  startChromium,
  Windows,
} from "@ferrune/platform"
import sharp from "sharp"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { createCertificate } from "../packages/platform/src/chromium/serving/certificate.ts"
import { PATIENCE } from "./patience.ts"

/**
 * The content size that most tests ask for. `FILL` puts a view over all of it, from 0,0 to
 * 800,600.
 */
const SIZE = { width: 800, height: 600 }
const FILL = { x: 0, y: 0, ...SIZE }

/** Tells its query and what it kept from earlier starts, and runs what it is sent. */
const SCRIPT = `
  const starts = Number(localStorage.starts ?? 0) + 1
  localStorage.starts = starts
  port.on("run", (code) => { document.body.append(Object.assign(document.createElement("p"), { id: "told", textContent: code })) })
  port.send("hello", { query: location.search, starts })
`

/**
 * Serves as the root of the interface files and also holds the profile, so a test can write a new
 * document here while Chromium is running.
 */
let folder: string
/**
 * `start` replaces this and `windows` together. Objects taken from either before a restart belong
 * to the Chromium that has ended.
 */
let chromium: Chromium
let windows: Windows
/**
 * The spy has no implementation of its own, so errors are still printed while their calls are
 * collected.
 */
const errors = vi.spyOn(console, "error")

/**
 * Repeats the check until it stops throwing or the patience runs out. It also takes async checks,
 * and its promise has to be awaited or a failure goes unnoticed by the test.
 */
const soon = (check: () => unknown) => vi.waitFor(check, PATIENCE)

/**
 * Doesn't stop a Chromium that is already running: callers do that first, since each start uses
 * the same profile folder. That shared folder is also what lets stored data outlive a restart.
 */
const start = async (firstWindow?: typeof SIZE, firstFile?: string, ...flags: ReadonlyArray<string>) => {
  chromium = await startChromium({
    profileFolder: join(folder, "profile"),
    interfaceFiles: folder,
    headless: true,
    firstWindow,
    flags,
    ...(firstFile === undefined ? {} : { firstFile }),
  })
  // The second argument is source text that runs in the interface documents. It makes the port a
  // global, which is how the test scripts can use `port` without importing it.
  windows = new Windows(chromium, "(port) => { globalThis.port = port }")
}

/** A window with one interface document that fills it and has said hello. */
const openWindow = async (query = "?view=main") => {
  // The query travels the whole way round: it is part of the loaded address, the script reads it
  // from `location.search`, and it comes back in the payload of the hello.
  const window = windows.createWindow(SIZE)
  const ui = windows.createInterfaceView()
  // Listens before the document is loaded, because a hello that came earlier would be lost and the
  // wait would not end.
  const hello = nextMessage(ui, "hello")
  ui.view.setBounds(FILL)
  window.addView(ui.view)
  ui.load(`/index.html${query}`)
  return { window, ui, hello: await hello }
}

const nextMessage = (ui: InterfaceView, channel: string): Promise<InterfaceMessage> =>
  new Promise((resolve) => {
    // Messages on other channels are passed over. The listener takes itself off at the first
    // match, so a later wait on the same channel gets a new message and not this one.
    const stop = ui.on("message", (message) => {
      if (message.channel !== channel) return
      stop()
      resolve(message)
    })
  })

/**
 * Evaluates in the window's own document, the one that holds the views as iframes, whereas
 * `ui.run` evaluates in an interface document. Results come back by value, so arrays can be
 * compared with `toEqual`. Without a host the answer is undefined.
 */
const inWindow = async (window: NativeWindow, expression: string): Promise<unknown> => {
  const { result } = (await window.host?.session.send("Runtime.evaluate", { expression, returnByValue: true })) ?? {}
  return result?.value
}

/**
 * Reads the process table under /proc, so it works on Linux only. A process that has been
 * collected has no status file, and the failed read counts as not running.
 */
const isRunning = (pid: number): boolean => {
  try {
    // A process that ended but was not yet collected is gone too.
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"))
  } catch {
    return false
  }
}

// The document and its script must be on disk before a test loads them. The script is a module, so
// it runs after the document has been parsed and `document.body` exists.
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "platform-windows-"))
  writeFileSync(
    join(folder, "index.html"),
    '<!doctype html><title>Test</title><script type="module" src="/test.js"></script>',
  )
  writeFileSync(join(folder, "test.js"), SCRIPT)
  await start()
})

afterAll(async () => {
  // Stops Chromium before its folder is removed, as the profile lies in there. The retries cover
  // files that are still busy for a moment.
  await chromium.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

// Forgets the calls but keeps the spy, so errors logged between tests aren't blamed on the next
// one.
beforeEach(() => errors.mockClear())
afterEach(() => expect(errors.mock.calls, "errors in the log").toEqual([]))

test("a window stays hidden until it is shown, keeps its size and follows what happens to it", async () => {
  const { window } = await openWindow()
  // Subscribes after the window has opened, so the list holds only what follows. No step maximises
  // the window, so the exact comparison at the end also proves that `maximized` isn't told by
  // mistake.
  const events: Array<string> = []
  for (const name of [
    "focused",
    "maximized",
    "enteredFullScreen",
    "leftFullScreen",
    "hidden",
    "minimized",
    "closed",
  ] as const)
    window.on(name, () => events.push(name))
  // Until it is shown, the window lies minimised in Chromium, which its document can see through
  // the display state.
  expect(await inWindow(window, "matchMedia('(display-state: minimized)').matches")).toBe(true)
  expect(window.isVisible).toBe(false)

  window.show()
  await soon(() => expect(events).toEqual(["focused"]))
  expect(await inWindow(window, "[innerWidth, innerHeight]")).toEqual([SIZE.width, SIZE.height])
  window.setFullScreen(true)
  await soon(() => expect(window.isFullScreen).toBe(true))
  window.setFullScreen(false)
  await soon(() => expect(window.isFullScreen).toBe(false))
  window.setContentBounds({ x: 40, y: 50, width: 700, height: 500 })
  // `screenX` is the outer edge of the window, while the bounds are those of its content. The edge
  // is 4 pixels wide, so content at 40 means a `screenX` of 36.
  await soon(async () => expect(await inWindow(window, "[innerWidth, screenX + 4]")).toEqual([700, 40]))
  // Plays a change of visibility by covering `document.hidden` with a property of its own and
  // sending the event by hand. The property is configurable because the second call defines it
  // again with another value, which would throw otherwise.
  const setHidden = (hidden: boolean) =>
    inWindow(
      window,
      `Object.defineProperty(document, "hidden", { value: ${hidden}, configurable: true })
       document.dispatchEvent(new Event("visibilitychange"))`,
    )
  await setHidden(true)
  await soon(() => expect(events.at(-1)).toBe("hidden"))
  await setHidden(false)
  window.minimize()
  await soon(() => expect(window.isMinimized).toBe(true))
  window.close()
  await soon(() => expect(window.isDestroyed).toBe(true))
  // Compares the whole list, so an event that is told twice or out of order fails here, even
  // though the steps above only looked at the latest state.
  expect(events).toEqual(["focused", "enteredFullScreen", "leftFullScreen", "hidden", "minimized", "closed"])
})

test("a second window of the same size stays hidden until it is shown, and then lies beside the first", async () => {
  const { window: first } = await openWindow()
  const { window: second } = await openWindow()
  // Joins the corner into one string because `not.toBe` compares identity: two arrays would differ
  // even with equal numbers, and the check would prove nothing.
  const corner = (window: NativeWindow) => inWindow(window, "screenX + ' ' + screenY")
  first.show()
  await soon(() => expect(first.hasFocus).toBe(true))
  // Looked at only after the first window has focus, so showing one window must not have brought
  // up its twin.
  expect(second.isVisible).toBe(false)
  second.show()
  await soon(async () => expect(await corner(second)).not.toBe(await corner(first)))
})

test("a minimized window draws when it is told to", async () => {
  const { window } = await openWindow()
  window.show()
  window.minimize()
  // Counts animation frames in a global of the window's document, which goes up only while
  // Chromium draws.
  await inWindow(window, "drawn = 0; (function draw() { drawn++; requestAnimationFrame(draw) })()")
  // Compares the count over 200 ms. Drawing may go on briefly after a change, so the callers
  // repeat this until it gives the expected answer.
  const draws = async () => {
    const before = await inWindow(window, "drawn")
    await wait(200)
    return (await inWindow(window, "drawn")) !== before
  }
  await soon(async () => expect(await draws()).toBe(false))
  // `keepDrawing` hands back the function that ends it. The last check shows that the window falls
  // still again after that call.
  const rest = window.keepDrawing()
  await soon(async () => expect(await draws()).toBe(true))
  rest()
  await soon(async () => expect(await draws()).toBe(false))
})

test("a maximised window goes to full screen and back, and leaves later ones alone", async () => {
  const window = windows.createWindow({ ...SIZE, appearsEmpty: true })
  window.show()
  await soon(() => expect(window.hasFocus).toBe(true))
  window.minimize()
  await soon(() => expect(window.isMinimized).toBe(true))
  window.show()
  // Waits for the document itself to report the normal state, so the maximising that follows
  // starts from a window that has really been restored.
  await soon(async () => expect(await inWindow(window, "matchMedia('(display-state: normal)').matches")).toBe(true))
  window.setMaximized(true)
  await soon(() => expect(window.isMaximized).toBe(true))

  // Opened while the first window is maximised: it must get its own 800 by 600 and not take over
  // that state.
  const later = windows.createWindow({ ...SIZE, appearsEmpty: true })
  later.show()
  await soon(async () => expect(await inWindow(later, "[innerWidth, innerHeight]")).toEqual([SIZE.width, SIZE.height]))

  window.setFullScreen(true)
  await soon(() => expect(window.isFullScreen).toBe(true))
  window.setFullScreen(false)
  await soon(() => expect(window.isFullScreen).toBe(false))
  for (const each of [window, later]) each.close()
})

test("a new window gets its size after it was a dot, though its document is slow to act on that", async () => {
  const window = windows.createWindow({ ...SIZE, minimumWidth: 420, minimumHeight: 320, appearsEmpty: true })
  await new Promise((opened) => window.on("opened", opened))
  // Makes the document's `resizeTo` act 200 ms late. The braces keep `resize` local, so the name
  // doesn't stay behind in the document.
  await inWindow(window, "{ const resize = resizeTo; resizeTo = (...size) => setTimeout(resize, 200, ...size) }")
  const content = () => inWindow(window, "[innerWidth, innerHeight]")
  // Goes straight to the browser, past the window object and its minimum size. The 8 pixels are
  // the two edges of 4, so a content of 1 by 1 is asked for as 9 by 9.
  const resize = (width: number, height: number) =>
    chromium.devtools.browser.send("Browser.setWindowBounds", {
      windowId: window.chromiumId!,
      bounds: { width: width + 8, height: height + 8 },
    })
  await resize(1, 1)
  await soon(async () => expect(await content()).toEqual([1, 1]))
  await resize(SIZE.width, SIZE.height)
  // Waits longer than the 200 ms delay and then looks once. Repeating the check could succeed
  // early and overlook a late resize that spoils the size afterwards.
  await wait(400)
  expect(await content()).toEqual([SIZE.width, SIZE.height])
  window.close()
})

test("views lie in the order that they are given", async () => {
  const { window, ui } = await openWindow()
  window.show()
  const overlay = windows.createInterfaceView()
  overlay.load("/index.html")
  overlay.view.setBounds({ x: 100, y: 100, width: 50, height: 50 })
  window.addView(overlay.view)
  // Each view is an iframe whose name is the id of the view, so the element on top tells which
  // view it belongs to. The overlay covers 100 to 150 both ways: the point 120,120 lies inside it,
  // and 200,120 lies beside it.
  const topAt = (x: number) => inWindow(window, `document.elementFromPoint(${x}, 120).name`)
  await soon(async () => expect(await topAt(120)).toBe(String(overlay.view.id)))
  expect(await topAt(200)).toBe(String(ui.view.id))

  // Adding a view that the window already has moves it. Index 0 is the bottom, so the overlay goes
  // below the view that fills the window, and the list still has two entries.
  window.addView(overlay.view, 0)
  expect(window.views).toEqual([overlay.view, ui.view])
  await soon(async () => expect(await topAt(120)).toBe(String(ui.view.id)))
  ui.view.setVisible(false)
  await soon(async () => expect(await topAt(120)).toBe(String(overlay.view.id)))

  ui.view.setVisible(true)
  await soon(async () => expect(await topAt(120)).toBe(String(ui.view.id)))
  // Notes what is on top after each change to the document, so a wrong view that surfaces only for
  // a moment is caught as well. A check made afterwards would see just the end state.
  await inWindow(
    window,
    `globalThis.tops = new Set()
    const look = () => tops.add(document.elementFromPoint(120, 120).name)
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true, attributes: true })`,
  )
  overlay.view.destroy()
  await soon(async () =>
    expect(await inWindow(window, `document.getElementsByName(${overlay.view.id}).length`)).toBe(0),
  )
  // One name in the set means that the lower view's removal left the upper one on top throughout.
  expect(await inWindow(window, "[...tops]")).toEqual([String(ui.view.id)])
  window.close()
})

test("a window closes only when every guard agrees, also when the user closes it", async () => {
  const { window } = await openWindow()
  const log: Array<string> = []
  let agrees = false
  // Reads `agrees` when it is asked, so the same guard first refuses and later consents.
  window.guardClose(() => {
    log.push("asked")
    return agrees
  })
  window.beforeClose(() => log.push("closing"))
  window.on("closed", () => log.push("closed"))
  // Calls `close()` inside the window's document as a user gesture, which takes the way of a
  // user's close and not that of `window.close()`.
  const closeByHand = () => window.host?.session.send("Runtime.evaluate", { expression: "close()", userGesture: true })

  window.close()
  await closeByHand()
  // One question for each of the two attempts. Neither `closing` nor `closed` may follow while the
  // guard refuses.
  await soon(() => expect(log).toEqual(["asked", "asked"]))
  expect(window.isDestroyed).toBe(false)
  agrees = true
  await closeByHand()
  // Gives the order: the guard is asked, then the work before closing is done, and only then is
  // the window told to be closed.
  await soon(() => expect(log).toEqual(["asked", "asked", "asked", "closing", "closed"]))
})

test("an interface document is told, asks, and is known by its frame", async () => {
  const { window, ui, hello } = await openWindow("?view=overlay")
  expect(hello.payload).toMatchObject({ query: "?view=overlay" })
  expect(hello.url).toBe(`${chromium.origin}/index.html?view=overlay`)

  // Computed, the key becomes a property of its own; written plainly it would set the prototype
  // and vanish from the JSON. The text holds a line separator and a closing script tag, which
  // would break a message that was pasted into a script unescaped.
  const strange = { ["__proto__"]: "kept", text: "\u2028</script>" }
  ui.handle("double", async (value) => Number(value) * 2)
  ui.send("run", JSON.stringify(strange))
  // Read once, without waiting, so a message that was sent before must have been handled before
  // the expression runs.
  expect(await ui.run("document.getElementById('told').textContent")).toBe(JSON.stringify(strange))
  expect(await ui.run("port.invoke('double', 21)")).toBe(42)
  await expect(ui.run("port.invoke('unknown')")).rejects.toThrow("Nobody answers unknown")
  // Neither a frame in it nor the document itself gets hold of what connects them to the main process.
  expect(
    await ui.run(`{
      const frame = document.body.appendChild(document.createElement("iframe"));
      [typeof ferruneSend, typeof frame.contentWindow.ferruneSend, typeof parent.ferruneSend, typeof parent.ferruneCall]
    }`),
  ).toEqual(["undefined", "undefined", "undefined", "undefined"])
  window.close()
})

test("interface documents load what is served to them, and nothing of the web", async () => {
  const asked: Array<string> = []
  const framed: Array<string> = []
  // Only the address ending in `box/` may be framed. The frame named `other` has the same scheme
  // and is there to be turned down.
  windows.schemes.allowFrames((url) => url === "test-frame://box/")
  windows.schemes.serve("test-icon", async ({ url }) => {
    asked.push(url)
    return new Response('<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>', {
      headers: { "content-type": "image/svg+xml" },
    })
  })
  windows.schemes.serve("test-frame", async ({ url }) => {
    framed.push(url)
    // The frame reports to its parent and then tries to leave for the web. Its policy sandboxes it
    // without an origin of its own, which is why the message arrives with the origin "null".
    const script = `parent.postMessage("framed", "*"); setTimeout(() => location.href = "https://example.com/")`
    return new Response(`<script>${script}</script>`, {
      headers: { "content-type": "text/html", "content-security-policy": "sandbox allow-scripts" },
    })
  })
  const { window, ui } = await openWindow()
  // Gives the natural width once the image has loaded and 0 when it fails, so 7 proves that the
  // served picture arrived.
  const imageWidth = (url: string) =>
    ui.run(`new Promise((done) => {
      const image = new Image()
      image.onload = () => done(image.naturalWidth)
      image.onerror = () => done(0)
      image.src = "${url}"
    })`)
  expect(await imageWidth("https://test-icon.invalid/host/a%20b?size=2")).toBe(7)
  expect(asked).toEqual(["test-icon://host/a%20b?size=2"])
  expect(await imageWidth("https://other.invalid/host/")).toBe(0)
  await ui.run(`
    globalThis.heard = []
    addEventListener("message", ({ data, origin }) => heard.push([data, origin]))
    for (const name of ["other", "box"])
      document.body.append(Object.assign(document.createElement("iframe"), { src: "https://test-frame.invalid/" + name + "/" }))
  `)
  await soon(async () => expect(await ui.run("heard")).toEqual([["framed", "null"]]))
  expect(framed).toEqual(["test-frame://box/"])
  expect(await ui.run("open('https://example.com/')")).toBe(null)

  const page = new Pages(windows).create("test")
  const server = createServer((_, response) =>
    response.setHeader("content-type", "text/html").end("<title>Web</title>"),
  )
  await once(server.listen(0, "127.0.0.1"), "listening")
  await page.load(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  // Asks from a web page. With `no-cors` an answered request would resolve even though its content
  // can't be read, so "refused" means that the page got no answer at all.
  const fetched = await page.frame?.session.send("Runtime.evaluate", {
    expression: `fetch("https://test-icon.invalid/host/", { mode: "no-cors" }).then(() => "reached", () => "refused")`,
    awaitPromise: true,
  })
  expect(fetched?.result.value).toBe("refused")
  // Still the one request from the image above: the handler wasn't even asked on behalf of the
  // page.
  expect(asked).toHaveLength(1)
  server.close()
  window.close()
})

/**
 * Gives a shape but no width or height. Chromium then falls back on a height of 150, and the
 * square view box makes the width 150 too, the number that the checks below expect.
 */
const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">${inside}</svg>`

/** Each layer shows the one below ten times. */
const nested = (layers: number, deepest: string) =>
  `<defs><g id="a0">${deepest}</g>${Array.from(
    { length: layers },
    (_, nth) => `<g id="a${nth + 1}">${`<use href="#a${nth}"/>`.repeat(10)}</g>`,
  ).join("")}</defs><use href="#a${layers}"/>`

/**
 * In five layers of ten this small line is drawn 10 × 10 × 10 × 10 × 10 = 100,000 times, though
 * the picture itself stays short.
 */
const LINE = '<path d="M0 0L16 16M3 2L9 12" stroke="red"/>'
/**
 * The same line with a stroke that changes for nine seconds, so the costly drawing would have to
 * be done again and again.
 */
const MOVING = LINE.replace(
  "/>",
  '><animate attributeName="stroke-width" from="1" to="4" dur="1s" repeatCount="9"/></path>',
)

test("a picture of others never holds up the interface, and an ordinary one looks as it was drawn", async () => {
  // One flat colour packs into a small file, but unpacked it is 256 million pixels.
  const wide = await sharp({ create: { width: 16000, height: 16000, channels: 3, background: "red" } })
    .png()
    .toBuffer()
  const scheme = "<style>rect{fill:#f00}@media(prefers-color-scheme:dark){rect{fill:#0f0}}</style>"
  const pictures: Record<string, readonly [type: string, picture: string | Buffer]> = {
    laugh: ["image/svg+xml", svg(nested(5, LINE))],
    moving: ["image/svg+xml", svg(nested(5, MOVING))],
    wide: ["image/png", wide],
    adaptive: ["image/svg+xml", svg(`${scheme}<rect width="16" height="8"/>`)],
    dot: ["image/gif", Buffer.from("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7", "base64")],
  }
  windows.schemes.serve("test-icon", async ({ url }) => {
    const [type, picture] = pictures[new URL(url).pathname.slice(1)]!
    return new Response(Buffer.from(picture), { headers: { "content-type": type } })
  })
  // Offers the same pictures over the web, so both ways in are held to the same limits. The header
  // allows a document of another origin to embed them.
  const server = createSecureServer(createCertificate(), ({ url = "" }, response) => {
    const [type, picture] = pictures[url.slice(1)]!
    response.writeHead(200, { "content-type": type, "cross-origin-resource-policy": "cross-origin" }).end(picture)
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  const web = `https://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { window, ui } = await openWindow()
  window.show()
  // The server's certificate was made on the spot and no authority vouches for it, so Chromium
  // would refuse the connection otherwise.
  await window.host?.session.send("Security.setIgnoreCertificateErrors", { ignore: true })
  /** Its width, and whether the document was free all the while. */
  const show = (url: string, scheme = "light") =>
    ui.run(`new Promise((done) => {
      const image = Object.assign(new Image(), { src: "${url}" })
      image.style = "position: fixed; inset: 0; width: 80px; height: 80px; color-scheme: ${scheme}"
      let [last, longest] = [performance.now(), 0]
      const beat = setInterval(() => {
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }, 10)
      const end = () => setTimeout(() => done([image.naturalWidth, longest < 700]), 1000)
      Object.assign(image, { onload: end, onerror: end })
      document.body.replaceChildren(image)
    })`)
  // Takes one pixel from a screenshot as six hex digits. The picture is 80 pixels square and its
  // rectangle fills the upper half, so 20 from the top shows the rectangle and 60 shows the white
  // ground.
  const colourAt = async (top: number) => {
    const { data = "" } = (await window.host?.session.send("Page.captureScreenshot")) ?? {}
    const pixel = sharp(Buffer.from(data, "base64")).extract({ left: 40, top, width: 1, height: 1 })
    return (await pixel.removeAlpha().raw().toBuffer()).toString("hex")
  }
  // A width of 0 means that the picture was turned down. The second value comes from a timer in
  // the document that should beat every 10 ms: a gap of 700 ms or more, up to a second after the
  // outcome, counts as being held up.
  for (const from of ["https://test-icon.invalid/a", web])
    for (const name of ["laugh", "moving", "wide"])
      expect(await show(`${from}/${name}`), `${from}/${name}`).toEqual([0, true])
  // The picture follows the colour scheme of the element that shows it: red in light and green in
  // dark.
  for (const [scheme, colour] of Object.entries({ light: "ff0000", dark: "00ff00" })) {
    expect(await show("https://test-icon.invalid/a/adaptive", scheme)).toEqual([150, true])
    await soon(async () => expect([await colourAt(20), await colourAt(60)]).toEqual([colour, "ffffff"]))
  }
  expect(await show("https://test-icon.invalid/a/dot")).toEqual([1, true])
  expect(await show(`${web}/adaptive`)).toEqual([150, true])
  server.close()
  window.close()
})

test("when Chromium is killed, windows come back with their views, bounds and documents", async () => {
  const { window, ui } = await openWindow("?view=main")
  window.show()
  window.setContentBounds({ x: 60, y: 70, width: 640, height: 480 })
  const crashed = vi.fn()
  ui.on("crashed", crashed)
  const place = () => inWindow(window, "[innerWidth, innerHeight, screenX + 4]")
  // Waits until both the real window and the window object have the new bounds, so the kill can't
  // come before they are known.
  await soon(async () => expect([await place(), window.contentBounds.x]).toEqual([[640, 480, 60], 60]))
  // Listens before the kill, as the reloaded document says hello without being asked.
  const again = nextMessage(ui, "hello")
  process.kill(chromium.processId ?? 0, "SIGKILL")
  expect((await again).payload).toMatchObject({ query: "?view=main" })
  expect(crashed).toHaveBeenCalledOnce()
  // Looked at once, so the bounds must be in place by the time the document is back.
  expect(await place()).toEqual([640, 480, 60])
  expect(window.isDestroyed).toBe(false)

  const afterRenderer = nextMessage(ui, "hello")
  // Ends only the document's process this time, not the whole of Chromium. The command may fail
  // because what should answer it has died, so that failure is dropped.
  window.host?.session.send("Page.crash").catch(() => {})
  expect((await afterRenderer).payload).toMatchObject({ query: "?view=main" })
  window.close()
})

test("no port is open, the profile is private, and what the interface stores lasts", async () => {
  const commandLine = readFileSync(`/proc/${chromium.processId}/cmdline`, "utf8")
  expect(commandLine).toContain("--remote-debugging-pipe")
  expect(commandLine).not.toContain("--remote-debugging-port")
  // The mask leaves the permission bits and drops those for the kind of file; 700 means that only
  // the owner gets in.
  expect(statSync(join(folder, "profile")).mode & 0o777).toBe(0o700)

  const { hello, window } = await openWindow()
  // Kept for after the restart. Browser storage belongs to an origin, so the count of starts can
  // last only if the origin stays the same.
  const { origin } = chromium
  const { starts } = hello.payload as { starts: number }
  expect(await inWindow(window, "navigator.webdriver")).toBe(false)
  await chromium.stop()
  await start()
  expect(chromium.origin).toBe(origin)
  const later = await openWindow()
  // Earlier tests have raised the count by an unknown number, so only the step of one is compared.
  expect(later.hello.payload).toMatchObject({ starts: starts + 1 })
})

test("a window that was made together with Chromium serves as the first one, however late it is asked for", async () => {
  await chromium.stop()
  await start(SIZE)
  const targets = async () =>
    (await chromium.devtools.browser.send("Target.getTargets", { filter: [{ type: "app" }] })).targetInfos
  // Waits until the window made at the start has loaded its document, so that it is asked for
  // late, as the test wants.
  await soon(async () => {
    const early = await chromium.devtools.attach((await targets())[0]?.targetId ?? "")
    const { result } = await early.send("Runtime.evaluate", { expression: "document.title" })
    expect(result.value).toBe("Ferrune Browser")
  })
  const { window, ui } = await openWindow()
  // Still a single app window, and it is the one that `createWindow` gave out: no second one was
  // opened.
  expect((await targets()).map(({ targetId }) => targetId)).toEqual([window.host?.targetId])
  // Registered long after Chromium started and the window was made; the scheme must be served to
  // it all the same.
  windows.schemes.serve("test-text", async () => new Response(""))
  const served = `fetch("https://test-text.invalid/x/", { mode: "no-cors" }).then(({ type }) => type)`
  expect(await ui.run(served)).toBe("opaque")
})

test("a window that finds less room on a scaled screen tells the size that it got", async () => {
  await chromium.stop()
  // The screen has 900 by 750 device pixels. At a ratio of 1.5 that leaves 600 by 500 for the
  // page, too little for the 800 by 600 that is asked for.
  await start(SIZE, undefined, "--screen-info={900x750 devicePixelRatio=1.5}")
  const window = windows.createWindow(SIZE)
  // Subscribes before the window opens and compares the full list after, so the size must be told
  // exactly once and match what the document measures.
  const told: Array<unknown> = []
  window.on("resized", () => told.push([window.contentBounds.width, window.contentBounds.height]))
  await new Promise((opened) => window.on("opened", opened))
  expect(told).toEqual([await inWindow(window, "[innerWidth, innerHeight]")])
  expect(await inWindow(window, "[devicePixelRatio, outerWidth, outerHeight]")).toEqual([1.5, 600, 500])
})

test("a window shows what its first view is asked for, and nothing of the file that came with it for another", async () => {
  await chromium.stop()
  // The window comes with a document that has another query than the one `openWindow` asks for
  // later.
  await start(SIZE, "/index.html?view=carried")
  const { window, ui } = await openWindow()
  await soon(async () => expect(await ui.run("location.search")).toBe("?view=main"))
  // One iframe, named after the view that was asked for, shows that nothing is left of the
  // document that came with the window.
  expect(await inWindow(window, `[...document.querySelectorAll("iframe")].map(({ name }) => name)`)).toEqual([
    String(ui.view.id),
  ])
})

// Each row leaves out a different link of the chain: the document itself, its script, a module
// that the script imports, or its style sheet. The third value is what the lost file will contain
// once it exists.
test.each([
  ["document", "", `<!doctype html><script type="module" src="/there.js"></script>`],
  ["script", `<script type="module" src="/lost"></script>`, "port.send('there')"],
  ["part", `<script type="module" src="/importing.js"></script>`, "port.send('there')"],
  ["style", `<link rel="stylesheet" href="/lost"><script type="module" src="/styled.js"></script>`, "p { color: red }"],
])("an interface document that didn't get its %s is loaded again at once", async (what, markup, content) => {
  // Gives `document.html`, `script.js`, `part.js` or `style.css`. In the first row the page is
  // itself the lost file; the others get a page such as `without-script.html` that refers to it.
  const file = `${what}.${{ document: "html", style: "css" }[what] ?? "js"}`
  const page = markup === "" ? file : `without-${what}.html`
  if (markup !== "") writeFileSync(join(folder, page), `<!doctype html>${markup.replace("/lost", `/${file}`)}`)
  writeFileSync(join(folder, "there.js"), "port.send('there')")
  writeFileSync(join(folder, "importing.js"), "await import('/part.js')")
  // Reports only if the sheet has rules, so a document that came up without its style stays
  // silent.
  writeFileSync(join(folder, "styled.js"), "if (document.styleSheets[0]?.cssRules.length) port.send('there')")
  // The file is written at the moment of the first warning. The first load therefore has to fail,
  // and the one after it can succeed.
  const warned = vi.spyOn(console, "warn").mockImplementationOnce(() => writeFileSync(join(folder, file), content))
  const { window } = await openWindow()
  const ui = windows.createInterfaceView()
  const there = nextMessage(ui, "there")
  window.addView(ui.view)
  ui.load(`/${page}`)
  await there
  // Exactly one warning: a second failed load would add another call.
  expect(warned.mock.calls).toEqual([[expect.stringMatching(`lost .*/${file}, and is loaded again$`)]])
  warned.mockRestore()
  window.close()
})

test("a window that shows an error in place of its document is opened again at once, but not for ever", async () => {
  // Stands in for the real opening and returns a result of the same form, but the address leads to
  // a document that doesn't exist in the folder.
  const openError = async () => {
    const url = `${chromium.origin}/none.html`
    const { targetId } = await chromium.devtools.browser.send("Target.createTarget", { url, newWindow: true })
    return { targetId, bounds: FILL, isDot: false }
  }
  // Only the first call gets the error; the next one goes through to the real method. Hence two
  // calls for one window.
  const opened = vi.spyOn(chromium, "openWindow").mockImplementationOnce(openError)
  const { window } = await openWindow()
  expect(opened).toHaveBeenCalledTimes(2)

  // From here each attempt ends in an error, so the window must be given up and not be opened
  // without end.
  opened.mockImplementation(openError)
  const hopeless = windows.createWindow(SIZE)
  await soon(() => expect(hopeless.isDestroyed).toBe(true))
  opened.mockRestore()
  window.close()
})

test("a window of a dark theme, which doesn't dazzle before it is painted, has its size as soon as it is open", async () => {
  chromium.ground.keep("#102030")
  const window = windows.createWindow({ ...SIZE, appearsEmpty: true })
  await new Promise((opened) => window.on("opened", opened))
  // Goes back to white at once, because the ground belongs to the shared Chromium and later tests
  // use it too.
  chromium.ground.keep("#ffffff")
  // Looked at once and without waiting: the size must be right already when `opened` is told.
  expect(await inWindow(window, "[innerWidth, innerHeight]")).toEqual([SIZE.width, SIZE.height])
  window.close()
})

test("a window that closes while pages are being made in it takes nothing else along", async () => {
  const { devtools } = chromium
  // The different delays let the close fall at different moments in the making of the pages. The
  // delay is also part of the partition's name, such as `one40`, so each round asks for new ones.
  for (const delay of [0, 5, 10, 20, 40, 80]) {
    const { window } = await openWindow()
    for (const frame of ["one", "two"])
      window.host?.call("pages.create", { frame, partition: frame + delay, blank: "about:blank" }).catch(() => {})
    await wait(delay)
    window.host?.tell("pages.remove", { frame: "two" })
    window.close()
    await soon(() => expect(window.isDestroyed).toBe(true))
  }
  // The same connection, still open, shows that Chromium itself lived through all the rounds.
  expect(chromium.devtools).toBe(devtools)
  expect(devtools.browser.isClosed).toBe(false)
})

test("a window that closes while Chromium looks for the storage of its pages takes nothing else along", async () => {
  const { devtools, manifestId } = chromium
  const opened = await Promise.all(["a", "b", "c"].map((view) => openWindow(`?view=${view}`)))
  // They wait at the same lock.
  for (let sent = 0; sent < 6_000; sent++)
    devtools.browser.send("PWA.getOsAppState", { manifestId }, { timeout: 0 }).catch(() => {})
  // The pages are asked for while the requests above are still queued, and 100 ms later the window
  // closes under them.
  for (const [nth, { window }] of opened.entries()) {
    window.host
      ?.call("pages.create", { frame: `late${nth}`, partition: `late${nth}`, blank: "about:blank" })
      .catch(() => {})
    await wait(100)
    window.close()
  }
  await soon(() => expect(opened.every(({ window }) => window.isDestroyed)).toBe(true))
  // One more request of the same kind has to be answered before the connection is judged, which
  // shows that Chromium still works through them.
  await devtools.browser.send("PWA.getOsAppState", { manifestId }, { timeout: 0 })
  expect([chromium.devtools === devtools, devtools.browser.isClosed]).toEqual([true, false])
})

test("a window that closes doesn't wait for the pages that are being made in it", async () => {
  const { window } = await openWindow()
  const make = (frame: string) => window.host?.call("pages.create", { frame, partition: frame, blank: "about:blank" })
  // Both expectations are attached before anything can fail, so neither rejection goes unhandled.
  // Their texts keep the two causes apart: a page that was removed is given up, and one whose
  // window went is closed.
  const isGivenUp = expect(make("one")).rejects.toThrow("given up")
  const isClosed = expect(make("two")).rejects.toThrow("closed")
  window.host?.tell("pages.remove", { frame: "one" })
  await isGivenUp
  await window.host?.call("pages.finish")
  window.close()
  await isClosed
})

test("a window that is closing doesn't come back when its document or Chromium dies meanwhile", async () => {
  // Stays open through both deaths, so there is a window that has to live on while the closing
  // ones must not.
  const other = await openWindow()
  const deaths = [
    (window: NativeWindow) => void window.host?.session.send("Page.crash").catch(() => {}),
    () => process.kill(chromium.processId ?? 0, "SIGKILL"),
  ]
  for (const die of deaths) {
    const { window } = await openWindow()
    // Nothing is awaited between the close and the death, so the death strikes while the window is
    // still closing.
    window.close()
    die(window)
    await soon(() => expect(window.isDestroyed).toBe(true))
  }
  other.window.close()
})

test("a window that the user closes while it is still empty ends like any other", async () => {
  await chromium.stop()
  await start(SIZE)
  const { browser } = chromium.devtools
  const targets = async () => (await browser.send("Target.getTargets", { filter: [{ type: "app" }] })).targetInfos
  await soon(async () => expect(await targets()).toHaveLength(1))
  // Closes the empty window behind the back of `Windows`, before a window was asked for.
  await browser.send("Target.closeTarget", { targetId: (await targets())[0]!.targetId })
  await soon(async () => expect(await targets()).toEqual([]))
  const window = windows.createWindow(SIZE)
  const log: Array<string> = []
  window.beforeClose(() => log.push("closing"))
  window.on("closed", () => log.push("closed"))
  // The window asked for afterwards still goes through the usual end, in the usual order, so code
  // that waits for it isn't left hanging.
  await soon(() => expect(log).toEqual(["closing", "closed"]))
})

test("Chromium isn't started again where the display has gone", async () => {
  // Listens before the kill, so the event can't slip by.
  const gone = new Promise((resolve) => chromium.on("displayGone", resolve))
  vi.stubEnv("DISPLAY", ":987")
  process.kill(chromium.processId ?? 0, "SIGKILL")
  await gone
  vi.unstubAllEnvs()
  // The killed Chromium wasn't replaced, so a new one is started for the tests that follow and for
  // the final stop.
  await start()
})

test("Chromium ends with its main process, and one that hangs on gives way to the next start", async () => {
  const profile = join(folder, "other")
  // Runs a main process of its own, which writes the process id of its Chromium as its first
  // output.
  const startOther = async () => {
    const child = spawn(process.execPath, [join(import.meta.dirname, "platform-fixture.ts"), profile])
    const [text] = (await once(child.stdout, "data")) as [Buffer]
    return { child, pid: Number(text) }
  }
  const first = await startOther()
  // SIGKILL leaves the main process no chance to clean up, so its Chromium has to end without
  // being told.
  first.child.kill("SIGKILL")
  await soon(() => expect(isRunning(first.pid)).toBe(false))

  const second = await startOther()
  // Frozen first, this Chromium can't react when its main process is killed, and so it hangs on to
  // the profile.
  process.kill(second.pid, "SIGSTOP")
  second.child.kill("SIGKILL")
  const next = await startChromium({ profileFolder: profile, interfaceFiles: folder, headless: true })
  // Checked once: the old process must be gone by the time the new start on the same profile is
  // done.
  expect(isRunning(second.pid)).toBe(false)
  await next.stop()
})
