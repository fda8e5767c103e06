import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import {
  type Chromium,
  capturePng,
  FindInPage,
  forceReload,
  type NativePage,
  type NativePageEvent,
  Pages,
  ProtocolClient,
  runInFrame,
  runIsolated,
  startChromium,
  Windows,
} from "@ferrune/platform"
import sharp from "sharp"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
const PATIENCE = { timeout: 10_000, interval: 20 }

let folder: string
let server: Server
let requests: Array<string>
let chromium: Chromium
let windows: Windows
let pages: Pages
let page: NativePage
let events: Array<NativePageEvent>

/** The same server under two sites. */
const at = (path: string, host = "127.0.0.1") => `http://${host}:${(server.address() as AddressInfo).port}${path}`

const BODIES: Record<string, () => string> = {
  "/links": () => `<a id="link" href="/there">There</a><a id="tab" href="/tab" target="_blank">Tab</a>`,
  "/frames": () => `apple <iframe src="${at("/inner", "localhost")}"></iframe><iframe src="/inner"></iframe> apple`,
  "/prose": () => `<meta charset="utf-8"><p>Crème <b>brû</b>lée, cre\u0300me\n   bru&shy;lee, l’été (1+1)<p>one <p>two
    <p hidden>secret</p><script>"secret"</script><input type="password" value="secret"><input value="typed">
    <p><template shadowrootmode="open">shadow <slot></slot></template>slotted</p>
    <div style="margin-top: 3000px; height: 100px; overflow: auto">
      <details style="margin-top: 900px"><summary>More</summary><span id="far">far away</span></details></div>`,
  "/inner": () => `<input> apple`,
  "/red": () => `<body style="margin: 0; background: red">`,
  "/objects": () => `<input id="field"><script>onbeforeunload = (event) => event.preventDefault()</script>`,
  "/asks": () =>
    `<script>addEventListener("load", () => setTimeout(() => { document.title = confirm("Sure?") }))</script>`,
  "/keys": () => `<input id="field"><script>heard = []; onkeydown = (event) => {
    heard.push(event.key)
    if (event.key === "p") event.preventDefault()
  }</script>`,
}

const serve = (): Server =>
  createServer((request, response) => {
    const path = request.url ?? ""
    requests.push(path)
    if (path === "/moved") return response.writeHead(302, { location: "/there" }).end()
    if (path === "/empty") return response.writeHead(204).end()
    response.setHeader("content-type", "text/html; charset=utf-8")
    response.end(`<!doctype html><title>${path}</title><link rel="icon" href="icon.png">${BODIES[path]?.() ?? ""}`)
  })

const open = async (path: string, partition = "persist:test"): Promise<NativePage> => {
  const opened = pages.create(partition)
  opened.view.setBounds(FILL)
  windows.all[0]?.addView(opened.view)
  const told = new Set<string>()
  const stop = opened.on("event", ({ _tag }) => told.add(_tag))
  await opened.load(at(path))
  await vi.waitFor(() => expect(told).toContain("FaviconsChanged"), PATIENCE)
  stop()
  return opened
}

const run = async (code: string, on = page): Promise<unknown> => runInFrame((await on.opened()).tree.main, code, true)

const whenSeen = <Tag extends NativePageEvent["_tag"]>(tag: Tag, on = events) =>
  vi.waitFor(() => {
    const found = on.findLast((event) => event._tag === tag)
    if (found === undefined) throw new Error(`The page did not tell ${tag}: ${on.map(({ _tag }) => _tag).join(", ")}`)
    return found as Extract<NativePageEvent, { _tag: Tag }>
  }, PATIENCE)

const press = async (key: string, modifiers = 0, code = `Key${key.toUpperCase()}`): Promise<void> => {
  const text = modifiers === 0 && key.length === 1 ? { text: key } : {}
  const pressed = { key, code, modifiers, windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0) }
  const type = key.length === 1 ? "keyDown" : "rawKeyDown"
  await page.frame?.session.send("Input.dispatchKeyEvent", { type, ...pressed, ...text })
  await page.frame?.session.send("Input.dispatchKeyEvent", { type: "keyUp", ...pressed })
}

/** Gives the page the keyboard, at this element. */
const focus = async (element: string): Promise<void> => {
  page.focus()
  await vi.waitFor(async () => expect(await run("document.hasFocus()")).toBe(true), PATIENCE)
  await run(`${element}.focus()`)
}

const startAll = async (): Promise<void> => {
  chromium = await startChromium({ profileFolder: join(folder, "profile"), interfaceFiles: folder, headless: true })
  windows = new Windows(chromium)
  pages = new Pages(windows)
  windows.createWindow(FILL).show()
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-pages-"))
  requests = []
  server = serve().listen(0, "127.0.0.1")
  await once(server, "listening")
  await startAll()
})

afterAll(async () => {
  await chromium.stop()
  server.closeAllConnections()
  server.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

beforeEach(async () => {
  page?.view.destroy()
  page = await open("/start")
  events = []
  requests = []
  page.on("event", (event) => events.push(event))
})

test("a load is told from its start to its end, with title and icon", async () => {
  await page.load(at("/there"))
  await vi.waitFor(() => expect(page.title).toBe("/there"), PATIENCE)
  await whenSeen("FaviconsChanged")
  const told = events.map(({ _tag }) => _tag)
  const order = ["StartedNavigation", "StartedLoading", "Navigated", "DomReady", "FinishedLoad", "StoppedLoading"]
  expect(told.filter((tag) => order.includes(tag))).toEqual(order)
  expect(await whenSeen("TitleChanged")).toMatchObject({ title: "/there", explicit: true })
  expect(await whenSeen("FaviconsChanged")).toMatchObject({ favicons: [at("/icon.png")] })
  expect([page.url, page.title, page.isLoading]).toEqual([at("/there"), "/there", false])
})

test.each([
  ["http://127.0.0.1:1/", -312, false],
  ["http://nowhere.invalid/", -105, false],
  ["chrome://version/", -301, false],
  [() => `${chromium.origin}/host/index.html`, -301, false],
  ["no address", -300, false],
  [() => at("/empty"), -3, true],
])("a load of %s fails with its code", async (address, code, aborted) => {
  const url = typeof address === "string" ? address : address()
  await page.load(url)
  expect(await whenSeen("LoadFailed")).toMatchObject({ code, aborted, mainFrame: true })
  expect(events.some(({ _tag }) => _tag === "Navigated")).toBe(false)
})

test("a page goes only where its owner lets it, also by a redirect", async () => {
  const asked: Array<string> = []
  page.handlers = {
    navigate: (url) => {
      asked.push(new URL(url).pathname)
      return url.endsWith("/there") ? "Deny" : "Allow"
    },
  }
  await page.load(at("/links"))
  await run("link.click()")
  expect(await whenSeen("LoadFailed")).toMatchObject({ aborted: true })
  await page.load(at("/moved"))
  expect([asked, page.url, requests.includes("/there")]).toEqual([["/there", "/there"], at("/links"), false])
})

test("a restored history is there at once, and each entry loads when someone goes there", async () => {
  const entries = ["/a", "/b", "/c"].map((path) => ({ url: at(path), title: `Saved ${path}` }))
  page.restore({ entries, index: 1 })
  expect(page.history).toEqual({ entries, index: 1 })
  expect([page.url, page.title]).toEqual([at("/b"), "Saved /b"])
  await whenSeen("StoppedLoading")
  expect(requests.filter((path) => path.length === 2)).toEqual(["/b"])

  const goTo = async (delta: -1 | 1, path: string) => {
    page.step(delta)
    await vi.waitFor(() => expect([page.title, page.isLoading]).toEqual([path, false]), PATIENCE)
  }
  await goTo(-1, "/a")
  await goTo(1, "/b")
  await run("location.hash = 'part'")
  await vi.waitFor(() => expect(page.history.index).toBe(2), PATIENCE)
  expect(page.history.entries.map(({ url }) => url)).toEqual([at("/a"), at("/b"), at("/b#part")])
  page.forgetHistory()
  expect(page.history).toMatchObject({ entries: [{ url: at("/b#part") }], index: 0 })
  expect(await run("history.length")).toBe(1)
})

test("a file shows itself and reads no other", async () => {
  writeFileSync(join(folder, "secret.txt"), "secret")
  writeFileSync(
    join(folder, "letter.html"),
    `<script>fetch("secret.txt").then(() => { document.title = "read" }, () => { document.title = "refused" })</script>`,
  )
  const url = pathToFileURL(join(folder, "letter.html")).href
  await page.load(url)
  await vi.waitFor(() => expect(page.title).toBe("refused"), PATIENCE)
  expect([page.url, page.history.entries.at(-1)?.url]).toEqual([url, url])
  const served = await run("location.href")
  await page.load(at("/start"))
  await run(`location.href = ${JSON.stringify(served)}`)
  expect(await whenSeen("LoadFailed")).toMatchObject({ aborted: true })
  expect(page.url).toBe(at("/start"))
})

test("a window that a page opens keeps its opener, and a denied one asks no server", async () => {
  page.handlers = { openWindow: (url) => (url.endsWith("/denied") ? "Deny" : "Allow") }
  expect(await run(`open("/denied") !== null`)).toBe(true)
  await run(`opened = open("/window", "", "width=300,height=200"); 1`)
  const { popup } = await whenSeen("OpenedWindow")
  await vi.waitFor(() => expect(popup.title).toBe("/window"), PATIENCE)
  await run(`opener.document.title = "Changed by the window"; close()`, popup)
  await vi.waitFor(() => expect([page.title, popup.isDestroyed]).toEqual(["Changed by the window", true]), PATIENCE)
  expect([await run("opened.closed"), requests.includes("/denied")]).toEqual([true, false])
})

test("without the user's hand no window opens", async () => {
  const asked = vi.fn(() => "Allow" as const)
  const other = await open("/start")
  other.handlers = { openWindow: asked }
  await runInFrame(other.frame!.tree.main, `opened = open("/window"); 1`)
  await vi.waitFor(async () => expect(await runInFrame(other.frame!.tree.main, "opened.closed")).toBe(true), PATIENCE)
  expect(asked).not.toHaveBeenCalled()
  other.view.destroy()
})

test("dialogs of pages on screen are answered, others cancelled, and too many silenced", async () => {
  const asked = vi.fn(async () => "")
  pages.dialogHandler = asked
  await page.load(at("/asks"))
  await vi.waitFor(() => expect(page.title).toBe("true"), PATIENCE)
  expect(asked).toHaveBeenCalledWith(
    page,
    { kind: "confirm", message: "Sure?", defaultText: "", url: at("/asks") },
    expect.anything(),
  )

  page.view.setVisible(false)
  await page.load(at("/asks"))
  await vi.waitFor(() => expect(page.title).toBe("false"), PATIENCE)
  page.view.setVisible(true)
  asked.mockClear()
  await run("for (let count = 0; count < 100; count++) alert(count)")
  expect(asked.mock.calls.length).toBeLessThan(10)
  pages.dialogHandler = undefined
})

test("a page that objects is left only when its owner agrees", async () => {
  const answers = [false, true, false, true]
  page.handlers = { beforeUnload: async () => answers.shift() ?? false }
  await page.load(at("/objects"))
  await focus("field")
  await press("x")
  await page.load(at("/there"))
  expect([page.url, await run("field.value")]).toEqual([at("/objects"), "x"])
  expect(page.isInUse).toBe(true)
  await page.load(at("/there"))
  expect(page.url).toBe(at("/there"))

  await page.load(at("/objects"))
  await focus("field")
  await press("y")
  page.close(true)
  await vi.waitFor(() => expect(answers).toHaveLength(1), PATIENCE)
  expect(await run("field.value")).toBe("y")
  page.close(true)
  await whenSeen("Destroyed")
  expect(events.at(-1)).toEqual({ _tag: "Destroyed" })
  expect([page.url, page.title, page.history]).toEqual(["", "", { entries: [], index: 0 }])
})

test("keys reach their owner first, then the page, then the application", async () => {
  const CONTROL = 2
  const ran: Array<string> = []
  const asked: Array<string> = []
  windows.shortcuts.set(
    ["Ctrl+T", "Ctrl+P", "Ctrl+D"].map((accelerator) => ({ accelerator, run: () => ran.push(accelerator) })),
  )
  page.handlers = { keyDown: (key) => asked.push(key) > 0 && key === "FerruneCommand" }
  await page.load(at("/keys"))
  await focus("field")
  for (const key of ["k", "t", "p", "d"]) await press(key, CONTROL)
  await press("a")
  await vi.waitFor(async () => expect(await run("heard.join()")).toBe("p,d,a"), PATIENCE)
  await vi.waitFor(() => expect(ran).toEqual(["Ctrl+T", "Ctrl+D"]), PATIENCE)
  expect(asked).toEqual(["FerruneCommand", "t", "p", "d"])
})

/** Searches the page, and gives the number of matches and the one that is shown. */
const searching = () => {
  const search = new FindInPage(page)
  const find = (text: string, forward = true, isStep = false) => {
    const request = search.find(text, forward, isStep)
    return vi.waitFor(async () => {
      const { requestId, matches, active } = await whenSeen("FoundInPage")
      expect(requestId).toBe(request)
      return [matches, active]
    }, PATIENCE)
  }
  return { search, find }
}

test("a search counts the matches in all frames and steps through them", async () => {
  await page.load(at("/frames"))
  const { search, find } = searching()
  expect(await find("APPLE")).toEqual([4, 1])
  for (const active of [4, 3, 2]) expect(await find("APPLE", false, true)).toEqual([4, active])
  search.stop("Keep")
  await vi.waitFor(async () => expect(await run("getSelection().toString()")).toBe("apple"), PATIENCE)
  expect(await run("CSS.highlights.size + document.adoptedStyleSheets.length")).toBe(0)
  expect(await find("pear")).toEqual([0, 0])
})

test("a search finds what a reader sees, and brings it into view", async () => {
  await page.load(at("/prose"))
  const { find } = searching()
  const counts = { "creme brulee": 2, "l'été (1+1)": 1, "one two": 0, secret: 0, typed: 1, "shadow slotted": 1 }
  for (const [text, count] of Object.entries(counts)) expect([text, (await find(text))[0]]).toEqual([text, count])
  await find("far away")
  expect(
    await run(
      "far.contains(document.elementFromPoint(far.getBoundingClientRect().x + 2, far.getBoundingClientRect().y + 2))",
    ),
  ).toBe(true)
})

test("a hidden page can be pictured", async () => {
  await page.load(at("/red"))
  page.view.setVisible(false)
  const png = await capturePng(page)
  const { dominant } = await sharp(png).stats()
  const { width, height } = await sharp(png).metadata()
  expect([width, height, dominant.r > 200, dominant.g < 50]).toEqual([FILL.width, FILL.height, true, true])
})

test("scripts run in every frame, and in worlds that the page doesn't see", async () => {
  await page.load(at("/frames"))
  expect(page.frames.map(({ url }) => url).sort()).toEqual(
    [at("/frames"), at("/inner"), at("/inner", "localhost")].sort(),
  )
  for (const frame of page.frames) {
    await runInFrame(frame, "seen = 1")
    expect(await runIsolated(frame, "own", "hidden = typeof seen; Promise.resolve(location.href)")).toBe(frame.url)
    expect(await runInFrame(frame, "typeof hidden + typeof ferrune + seen")).toBe("undefinedundefined1")
  }
  await expect(run("missing()")).rejects.toThrow("missing is not defined")
})

test("a page can't tell that it is driven", async () => {
  const own = "navigator.webdriver + JSON.stringify(navigator.userAgentData?.brands) + Object.keys(window).join()"
  expect(await run(own)).not.toMatch(/true|ControlledFrame|ferrune|vesk/i)
})

test("others drive a page without noticing us, and answer its dialogs", async () => {
  const client = new ProtocolClient(page, () => chromium.devtools)
  const heard: Array<string> = []
  client.on("message", ({ method, params }) => heard.push(`${method} ${JSON.stringify(params)}`))
  await client.attach()
  await Promise.all([client.send("Page.enable"), client.send("Runtime.enable")])
  await client.send("Page.reload")
  await whenSeen("StoppedLoading")
  const answer = client.send("Runtime.evaluate", { expression: `prompt("Name?")`, returnByValue: true })
  await vi.waitFor(() => expect(heard.join()).toContain("Page.javascriptDialogOpening"), PATIENCE)
  await client.send("Page.handleJavaScriptDialog", { accept: true, promptText: "Anna" })
  expect(await answer).toMatchObject({ result: { value: "Anna" } })
  await expect(client.send("Target.getTargets")).rejects.toThrow()
  expect(heard.join()).not.toContain("ferrune")
  client.detach()
  expect(client.isAttached).toBe(false)
})

test("one hanging page is ended and comes back, and no other notices", async () => {
  const other = await open("/there", "persist:other")
  const others: Array<NativePageEvent> = []
  other.on("event", (event) => others.push(event))
  run("for (;;);").catch(() => {})
  forceReload(page)
  expect(await whenSeen("RendererGone")).toMatchObject({ crashed: true })
  await whenSeen("StoppedLoading")
  expect([page.url, await run("1 + 1"), await run("2 + 2", other), others]).toEqual([at("/start"), 2, 4, []])
  other.view.destroy()
})

test("fifty pages leave nothing behind", async () => {
  const targets = async () => {
    const { targetInfos } = await chromium.devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })
    return targetInfos.filter(({ url }) => !url.startsWith("about:blank#")).length
  }
  const before = [await targets(), pages.all.length]
  for (let round = 0; round < 5; round++) {
    const opened = await Promise.all(Array.from({ length: 10 }, () => open("/there")))
    for (const { view } of opened) view.destroy()
  }
  await vi.waitFor(async () => expect([await targets(), pages.all.length]).toEqual(before), PATIENCE)
})

test("when Chromium dies its pages have crashed, not closed, and load again when asked", async () => {
  process.kill(chromium.processId!, "SIGKILL")
  expect(await whenSeen("RendererGone")).toMatchObject({ crashed: true })
  expect([page.url, page.isDestroyed]).toEqual([at("/start"), false])
  page.reload()
  await whenSeen("FinishedLoad")
  expect(await run("document.title")).toBe("/start")
  expect(events.some(({ _tag }) => _tag === "Destroyed")).toBe(false)
})
