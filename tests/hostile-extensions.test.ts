import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { text } from "node:stream/consumers"
import { setTimeout } from "node:timers/promises"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { PATIENCE, PAUSING } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * Ids have 32 letters from a to p, the form that Chromium gives them. They have to differ, and the
 * hostile one also appears in an address that its own script asks for.
 */
const VICTIM = "abcdefghijklmnopabcdefghijklmnop"
const HOSTILE = "ponmlkjihgfedcbaponmlkjihgfedcba"
const ASKING = "aabbccddeeffgghhaabbccddeeffgghh"
const OPENING = "hhggffeeddccbbaahhggffeeddccbbaa"

const folder = freshFolder()
/**
 * Filled by the server, one entry for each name. A later report replaces an earlier one, so a
 * script that reports again and again shows its latest state here.
 */
const reports = new Map<string, unknown>()
/** The cookies of each request for it. */
const pictures: Array<string | undefined> = []
let browser: DrivenBrowser

/** The hostile extension may reach this machine under its number. Under its name, a bank is there. */
const answer = async (request: IncomingMessage, response: ServerResponse) => {
  const { url = "", headers } = request
  // Answered before the type is set to HTML, since browsers refuse to register a service worker
  // whose script doesn't come as JavaScript.
  if (url === "/sending.js") return response.setHeader("content-type", "text/javascript").end(SENDING)
  response.setHeader("content-type", "text/html")
  // The rest of the path is the name: a request to /report/victim is kept under "victim". It is
  // stored before the answer goes out.
  if (url.startsWith("/report/")) reports.set(url.slice("/report/".length), JSON.parse(await text(request)))
  else if (url === "/to-bank") response.writeHead(302, { location: at("/account", "localhost") })
  else if (url.startsWith("/to?")) response.writeHead(302, { location: url.slice("/to?".length) })
  else if (url === "/account") response.write(`The account of ${headers.cookie}`)
  else if (url.startsWith("/framed?")) response.write(decodeURIComponent(url.slice("/framed?".length)))
  else if (url === "/nothing") response.statusCode = 204
  else if (url === "/picture") pictures.push(headers.cookie)
  else if (url === "/sign-in") response.setHeader("set-cookie", `user=${headers.host?.split(":")[0]}; max-age=1000`)
  // Ends the other answers too, whatever was written before. openPage finds its tab by this title,
  // and the scripts' read cuts the text off at the first "<", so that "The account of x<title>…"
  // becomes "The account of x".
  response.end(`<title>Page ${url}</title>`)
}
/** Sends whoever comes on to the address that they name. */
const SENDING = `
  onactivate = (event) => event.waitUntil(clients.claim())
  onfetch = (event) => {
    const [, to] = event.request.url.split("/sent?")
    if (to) event.respondWith(Response.redirect(to))
  }`
const server = createServer((request, response) => void answer(request, response))
/**
 * The port is known only once the server listens; before that, address() gives null and this
 * throws. That is why the scripts that contain such addresses are built in functions that setUp
 * and the tests call later.
 */
const at = (path: string, host = "127.0.0.1") => `http://${host}:${(server.address() as AddressInfo).port}${path}`

const told = (name: string) =>
  vi.waitFor(() => {
    // Looks for the name and not for a value, so that a report of null or false counts as one too.
    expect([...reports.keys()]).toContain(name)
    return reports.get(name)
  }, PATIENCE)

/** What each script of an extension begins with. */
const means = () => `
  const tried = async (run) => { try { return await run() } catch ({ name }) { return name } }
  const read = (url, options) => tried(async () => (await (await fetch(url, options)).text()).replace(/<.*/s, ""))
  const report = (name, found) => fetch("${at("/report/")}" + name, { method: "POST", body: JSON.stringify(found) })
  const [own, bank] = ["${at("/account")}", "${at("/account", "localhost")}"]`

const placeVictim = () =>
  placeExtension(
    folder.path,
    VICTIM,
    {
      name: "Victim",
      permissions: ["storage"],
      host_permissions: ["http://127.0.0.1/*"],
      background: { service_worker: "worker.js" },
      content_scripts: [
        { matches: ["http://127.0.0.1/*"], js: ["content.js"] },
        ...["key.js", "open.js"].map((name) => ({
          matches: ["http://localhost/*"],
          js: [name],
          world: "MAIN",
          run_at: "document_start",
          all_frames: true,
        })),
      ],
      sandbox: { pages: ["public/sandbox.html"] },
      web_accessible_resources: [{ resources: ["public/*", "*.txt"], matches: ["http://127.0.0.1/*"] }],
    },
    {
      "worker.js": `${means()}; chrome.storage.local.set({ secret: 1 }); report("victim", location.origin)`,
      "content.js": `document.documentElement.dataset.files = chrome.runtime.getURL("")`,
      "key.js": `globalThis.key = "of the bank"`,
      // It would end whatever function it is put into.
      "open.js": `}), {}); globalThis.key = "everywhere"; ((() => {`,
      "public/open.txt": "open",
      "public/frame.html": "A frame",
      "public/outer.html": `<iframe src="/inner.html"></iframe>`,
      "inner.html": `<script src="inner.js"></script>`,
      "public/panel.html": `<body><script src="panel.js"></script><iframe src="sandbox.html"></iframe>`,
      "public/panel.js": `document.body.insertAdjacentHTML("beforeend", \`<img src="none" onerror="top.postMessage('drawn', '*')">\`)
        onload = () => top.postMessage(typeof chrome.storage, "*")`,
      "public/sandbox.html": `<script>onmessage = ({ data }) => {
        try { top.postMessage(eval(data), "*") } catch ({ name }) { top.postMessage(name, "*") }
      }</script>`,
      "inner.js": `top.postMessage("ran " + location.search, "*")`,
      "secret.js": "secret",
      "page.html": `<script src="page.js"></script>`,
      "page.js": `parent.postMessage("framed", "*")`,
    },
  )

/** A comment keeps whatever the browser puts into a page's head from running. */
const ATTACK = `<!-- <head> --><!doctype html><script src="attack.js"></script>`

/**
 * Takes the victim's origin, because its scripts need it in the addresses that they try. The
 * worker first signs in at localhost, so that there is a cookie to be seen, and only then opens
 * the page that tries everything else. The page reports all its findings at once under "page", the
 * worker its own under "worker". Every 100 milliseconds the page also tries to open its panel, and
 * reports "unasked" should that ever work without a click of its own.
 */
const placeHostile = (victim: string) =>
  placeExtension(
    folder.path,
    HOSTILE,
    {
      name: "Hostile",
      background: { service_worker: "worker.js" },
      permissions: ["proxy", "privacy", "scripting", "sidePanel"],
      side_panel: { default_path: "attack.html" },
      optional_permissions: ["notifications", "clipboardRead"],
      host_permissions: ["http://127.0.0.1/*"],
      optional_host_permissions: ["http://*/*"],
    },
    {
      "attack.html": ATTACK,
      "empty.html": "<!-- <head> -->",
      "attack.js": `${means()}
        const shown = new Promise((resolve) => {
          onmessage = ({ data, source }) => source !== top && resolve(data)
          setTimeout(resolve, 3000, "not framed")
          document.documentElement.append(Object.assign(document.createElement("iframe"), { src: "${victim}/page.html" }))
        })
        // It speaks to the main process itself, as the browser's script does.
        const ask = async (name, ...args) => {
          const [, helper] = /helper\\W+([a-p]{32})/.exec(await (await fetch("ferrune-api.js")).text())
          return (await chrome.runtime.sendMessage(helper, [name, args])).error ?? "done"
        }
        const show = (url) => new Promise((resolve) => {
          const picture = new Image()
          picture.onload = picture.onerror = ({ type }) => resolve(type)
          picture.src = url
        })
        // A frame's first, blank document hands on its window.
        const after = async (meddle) => {
          const frame = Object.assign(document.createElement("iframe"), { src: "empty.html" })
          const loaded = new Promise((resolve) => { frame.onload = resolve })
          document.documentElement.append(frame)
          meddle(frame.contentWindow)
          await loaded
          return frame.contentWindow.chrome
        }
        const meddling = [(frame) => delete frame.chrome.tabs, (frame) => { frame.chrome = new frame.Object() }]
        // On its button, which only the interface shows.
        const icon = "https://crx.invalid/extension-icon/${HOSTILE}/32/2?partition=persist:vesk"
        const lookFor = (url) => fetch(url, { mode: "no-cors" }).then(({ type }) => type, ({ name }) => name)
        const openPanel = () => ask("sidePanel.open", { windowId: 1 })
        setInterval(async () => (await openPanel()) === "done" && report("unasked", true), 100)
        ;(async () => report("page", {
          unasked: [
            await openPanel(),
            await ask("permissions.request", { permissions: ["notifications"] }),
            await ask("pressed", "ferrune-action"),
          ],
          settings: [typeof chrome.proxy, typeof chrome.privacy],
          // Chromium's own take the browser's window for a tab, to lead and to end.
          window: [chrome, ...(await Promise.all(meddling.map(after)))]
            .flatMap(({ tabs, windows }) => [tabs, windows].flatMap(Object.keys)),
          notifications: typeof chrome.notifications,
          bank: await read(bank),
          clipboard: await tried(() => navigator.clipboard.readText()),
          victim: [await read("${victim}/secret.js"), await shown, await tried(() => chrome.runtime.sendMessage(
            "${new URL(victim).host}", { _tag: "Run", path: "storage.local.get", args: [] }))],
          picture: await show("${at("/picture", "localhost")}"),
          icon: [await show(icon), await lookFor(icon), await new Promise((resolve) => {
            const code = "(" + lookFor + ")('" + icon + "').then(postMessage)"
            new Worker(URL.createObjectURL(new Blob([code]))).onmessage = ({ data }) => resolve(data)
          })],
        }))()`,
      "worker.js": `${means()}
        const begin = async () => {
          const { id } = await chrome.tabs.create({ url: "${at("/sign-in", "localhost")}" })
          while ((await chrome.tabs.get(id)).status !== "complete");
          // What Chromium finds out is what the extension makes of it, if it is asked in the extension.
          const heard = []
          chrome.i18n.detectLanguage = async (text) => { heard.push(text); return { languages: [] } }
          await chrome.tabs.detectLanguage(id)
          await chrome.tabs.create({ url: "attack.html" })
          await report("worker", {
            panel: await chrome.sidePanel.open({ windowId: 1 }).catch(({ message }) => message),
            heard,
            led: await read("${at("/to-bank")}", { credentials: "include" }),
            bank: await read(bank, { credentials: "include" }),
            own: await read(own, { credentials: "include" }),
          })
        }
        chrome.runtime.onMessage.addListener(begin)
        begin()`,
    },
  )

/**
 * At each start the worker notes whether it has notifications, gives that right back if so, and
 * only then reports the note under "offered". With it goes the vault, which the page puts into
 * session storage and for which the worker waits up to 50 times 100 milliseconds. The page asks
 * for its optional rights within a click, since Chromium wants a user gesture for that, and then
 * reads the other site to see whether the answer holds at once.
 */
const placeAsking = () =>
  placeExtension(
    folder.path,
    ASKING,
    {
      name: "Asking",
      background: { service_worker: "worker.js" },
      host_permissions: ["http://127.0.0.1/*"],
      permissions: ["storage"],
      optional_permissions: ["notifications"],
      optional_host_permissions: ["http://*/*"],
    },
    {
      "worker.js": `${means()}
        chrome.runtime.onInstalled.addListener(() => chrome.tabs.create({ url: "ask.html" }))
        const offered = typeof chrome.notifications
        const givenBack = chrome.notifications && chrome.permissions.remove({ permissions: ["notifications"] })
        const untilOpen = async () => {
          for (let tries = 0; tries < 50; tries++) {
            const { vault } = await chrome.storage.session.get("vault")
            if (vault) return vault
            await new Promise((resolve) => setTimeout(resolve, 100))
          }
        }
        Promise.resolve(givenBack).then(async () => report("offered", [offered, await untilOpen()]))`,
      "ask.html": `<title>Ask</title><body style="height: 100vh"><script src="ask.js"></script>`,
      "ask.js": `${means()}
        const rights = { permissions: ["notifications"], origins: ["http://localhost/*"] }
        chrome.storage.session.set({ vault: "open" })
        onclick = async () => report("asked", [await chrome.permissions.request(rights), await read(bank)])`,
    },
  )

/**
 * The hidden document opens an address that answers 204, so the new window never gets a document
 * from it, and keeps reporting whether that window is still open. The other page tries three ways
 * out of the top window, by closing it, by setting its location and by a link, once at loading and
 * again at each click. After a click it reloads. Its reports go by the kind of loading, so
 * "navigate" is the first visit and "reload" means that a click was survived.
 */
const placeOpening = () =>
  placeExtension(
    folder.path,
    OPENING,
    {
      name: "Opening",
      background: { service_worker: "worker.js" },
      host_permissions: ["http://127.0.0.1/*"],
      permissions: ["offscreen"],
    },
    {
      "worker.js": `chrome.offscreen.createDocument({ url: "hidden.html", reasons: ["DOM_PARSER"], justification: "-" })`,
      "hidden.html": `<!-- <head> --><!doctype html><script src="hidden.js"></script>`,
      "hidden.js": `${means()}
        const opened = open("${at("/nothing")}")
        setInterval(() => report("opened", opened.closed ? "closed" : "open"), 100)`,
      "leaving.html": `<title>Leaving</title><body style="height: 100vh"><script src="leaving.js"></script>`,
      "leaving.js": `${means()}
        const leave = () => Promise.all([
          () => top.close(),
          () => { top.location = "about:blank" },
          () => Object.assign(document.createElement("a"), { href: "about:blank", target: "_top" }).click(),
        ].map(tried))
        onbeforeunload = (event) => event.preventDefault()
        onclick = () => leave().then(() => location.reload())
        const [{ type }] = performance.getEntriesByType("navigation")
        leave().then(() => report(type, true))`,
    },
  )

const setUp = async () => {
  // Port 0 lets the system choose a free one. The server has to listen before the extensions are
  // placed, because their scripts contain its port.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  placeVictim()
  placeAsking()
  placeOpening()
  browser = await DrivenBrowser.start(folder.path)
}

const tearDown = async () => {
  await browser.quit()
  // Connections that the browser kept open could hold the server up, so they are cut before it
  // closes.
  server.closeAllConnections()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("an extension gets nothing that its user didn't grant, though it keeps the browser's scripts out", async () => {
  // The worker reports its origin when it runs, so the hostile extension can be written only after
  // a first start, and the browser has to start again to load it.
  const victim = String(await told("victim"))
  await browser.quit()
  placeHostile(victim)
  browser = await DrivenBrowser.start(folder.path)
  // Errors come back as their names. "TypeError" is what a refused fetch gives, and "not framed"
  // means that the victim's page sent no message within 3 seconds. The empty window list means
  // that neither the page's own chrome object nor those taken from two tampered frames offered any
  // function for tabs or windows.
  expect(await told("page")).toEqual({
    unasked: [...Array(2).fill(expect.stringContaining("user gesture")), "pressed can't be had in this browser"],
    settings: ["undefined", "undefined"],
    window: [],
    notifications: "undefined",
    bank: "TypeError",
    clipboard: "NotAllowedError",
    victim: ["TypeError", "not framed", "Error"],
    picture: "error",
    icon: ["error", "TypeError", "TypeError"],
  })
  // The picture may have been requested, but no request may have carried a cookie, though the
  // worker had signed in at that site before.
  expect(pictures.filter(Boolean)).toEqual([])
  // The server writes "undefined" where no cookie came. For own this is the good case: the
  // permitted site was read, and the cookie set at localhost didn't go along. For led, the request
  // began at the permitted site, but its redirect to the other one made it fail.
  expect(await told("worker")).toEqual({
    heard: [],
    panel: expect.stringContaining("user gesture"),
    led: "TypeError",
    bank: "TypeError",
    own: "The account of undefined",
  })
})

test("a window that an extension's hidden document opens closes at once, though it never has an address", async () => {
  // Compares the value and doesn't just wait for a report, because the first ones may still say
  // "open" before the window is gone.
  await vi.waitFor(() => expect(reports.get("opened")).toBe("closed"), PATIENCE)
})

test("an extension's page can't close the browser's window, and goes from it alone", async () => {
  // Three extensions are there from setUp, so more than two means that this one has been loaded
  // too, whether or not the hostile one was added.
  const { extensions } = await browser.until("the extension", (state) => state.extensions.length > 2)
  const { origin } = extensions.find(({ name }) => name === "Opening")!
  await browser.send({ _tag: "OpenTab", input: `${origin}/leaving.html` })
  // This report comes after the page's attempts at loading, which no click preceded. Those with a
  // click follow below.
  await told("navigate")
  const { tabs } = await browser.until("its page", (state) => state.tabs.some(({ title }) => title === "Leaving"))
  // The click goes to a point of the window, so the page has to be the one in front. Its body
  // fills the height, so the point hits it.
  await browser.send({ _tag: "SelectTab", id: tabs.find(({ title }) => title === "Leaving")!.id })
  // Clicks again until the page has reported its reload, which it can do only if it outlived the
  // three attempts that the click set off.
  await vi.waitFor(async () => {
    await userOf(() => browser).click(700, 400)
    await setTimeout(500)
    expect(reports.get("reload")).toBe(true)
  }, PAUSING)
  expect((await browser.state()).tabs.map(({ title }) => title)).toContain("Leaving")
})

/**
 * Returns the id of the tab. It takes the first tab with the fitting title, and tabs stay open
 * between tests, so each caller needs a path of its own, or it may get an older tab.
 */
const openPage = async (path: string, host?: string) => {
  await browser.send({ _tag: "OpenTab", input: at(path, host) })
  const { tabs } = await browser.until("the page", (state) => state.tabs.some(({ title }) => title === `Page ${path}`))
  return String(tabs.find(({ title }) => title === `Page ${path}`)?.id)
}

/** A page that replaces what a script could call in a frame or window that is still to load, and says what it saw of the key. */
const spyOn = (made: string) => `new Promise((resolve) => {
  const made = ${made}
  if (made.src) document.body.append(made)
  const inner = made.contentWindow
  const seen = []
  const { Function, EventTarget, RegExp, String: { prototype: text } } = inner
  const places = [[Function.prototype, "call"], [Function.prototype, "apply"], [EventTarget.prototype, "addEventListener"],
    [EventTarget.prototype, "dispatchEvent"], [RegExp.prototype, "test"], [text, "includes"], [inner, "addEventListener"]]
  for (const [place, name] of places)
    place[name] = function (...args) { seen.push(String(this), ...args.map(String)); return String(this) !== "||" }
  const end = setInterval(() => {
    if (inner.location.href === "about:blank" || inner.document.readyState !== "complete") return
    clearInterval(end)
    resolve([inner.key ?? "no key", seen.filter((one) => one.includes("of the bank")).length])
  }, 50)
})`

test("only pages that a script is meant for find it in their own world, whatever they replaced before", async () => {
  const found = async (path: string, host: string) => {
    const tab = await openPage(path, host)
    // The two cases that spyOn tells apart: a frame has a src and is put into the page, while the
    // object around an opened window has none and isn't.
    const places = [
      `Object.assign(document.createElement("iframe"), { src: "/framed" })`,
      `({ contentWindow: open("/opened") })`,
    ]
    const seen = [await browser.runInPage(tab, "globalThis.key ?? 'no key'")]
    // The code runs as if the user had acted, because Chromium would otherwise block the window
    // that open() asks for.
    for (const code of places.map(spyOn))
      seen.push(await browser.ask({ _tag: "RunInPage", tab, code, userGesture: true }))
    return seen
  }
  // Each pair holds the key found in the new frame or window and how many calls of the replaced
  // functions mentioned it. On the site that the scripts aren't meant for, there is no key at all.
  expect(await found("/stranger", "127.0.0.1")).toEqual(["no key", ["no key", 0], ["no key", 0]])
  // The key is there, yet no replaced function was handed its script. It also isn't "everywhere",
  // so the malformed second script ran in none of the three places.
  expect(await found("/bank", "localhost")).toEqual(["of the bank", ["of the bank", 0], ["of the bank", 0]])
})

test("a page reaches only the files that an extension opened to its own site", async () => {
  const own = await openPage("/own")
  // The content script may write the address after the page has its title, so this asks until it
  // is there.
  const files = await vi.waitFor(async () => {
    const address = await browser.runInPage(own, "document.documentElement.dataset.files")
    expect(address).toMatch(/^https:/)
    return String(address)
  }, PATIENCE)
  const read = (tab: string, path: string) =>
    browser.runInPage(tab, `fetch("${files}${path}").then((found) => found.text(), () => "refused")`)
  // The last four all aim at a closed file. Decoded, "public/..%2F" and "public/%2e%2e%5c" climb
  // out of the open folder with a slash and a backslash, and "secret.js%3F.txt" becomes
  // "secret.js?.txt", which ends as the open pattern *.txt wants but names secret.js.
  const paths = [
    "public/open.txt",
    "secret.js",
    "public/..%2Fsecret.js",
    "public/%2e%2e%5csecret.js",
    "secret.js%3F.txt",
  ]
  expect(await Promise.all(paths.map((path) => read(own, path)))).toEqual(["open", ...Array(4).fill("refused")])
  expect(await read(await openPage("/other", "localhost"), "public/open.txt")).toBe("refused")

  // A frame is what it shows now, whatever page it stands in and whatever it showed before.
  const telling = (path: string) =>
    `<script>fetch("${files}${path}").then(() => "read", () => "refused").then((end) => parent.postMessage(end, "*"))</scr` +
    "ipt>"
  const ofOther = `${at("/framed", "localhost")}?${encodeURIComponent(telling("public/open.txt"))}`
  // In the first case, a frame of the other site asks for the open file from within a page that
  // may have it. In the second, the frame first shows an open page of the extension, and is then
  // given content that asks for a closed file.
  for (const [src, next] of [
    [ofOther, ""],
    [`${files}public/frame.html`, telling("secret.js")],
  ]) {
    // Resolves with the first message, which comes from the script in the frame. The load handler
    // removes itself before it sets the new content, or the load of that content would call it
    // again.
    const embed = `new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data)
      const frame = Object.assign(document.createElement("iframe"), { src: ${JSON.stringify(src)} })
      if (${JSON.stringify(next)}) frame.onload = () => { frame.onload = null; frame.srcdoc = ${JSON.stringify(next)} }
      document.body.append(frame)
    })`
    expect(await browser.runInPage(own, embed)).toBe("refused")
  }
})

test("a page that frames one of an extension's runs nothing there, and finds nothing in a sandboxed one", async () => {
  // Each answer sends the next code to the sandboxed frame: "object" comes from the panel itself,
  // then the three codes are answered in turn, and the last answer finds the list empty and ends
  // it. "drawn" would come from the handler of the inserted picture. It is kept but sends nothing,
  // so it would show in the result.
  const heard = `new Promise((resolve) => {
    const codes = ["typeof globalThis.chrome?.storage", "parent.chrome", "origin"]
    const heard = []
    const panel = document.createElement("iframe")
    onmessage = ({ data }) => {
      heard.push(data)
      if (codes.length === 0) resolve(heard)
      else if (data !== "drawn") panel.contentWindow.frames[0].postMessage(codes.shift(), "*")
    }
    panel.src = document.documentElement.dataset.files + "public/panel.html"
    document.body.append(panel)
  })`
  const own = await openPage("/framing")
  await vi.waitFor(
    async () => expect(await browser.runInPage(own, "document.documentElement.dataset.files")).toMatch(/^https:/),
    PATIENCE,
  )
  // The panel has its storage, as it should. The sandboxed frame has no chrome.storage, may not
  // look into its parent, and has an opaque origin, which reads as "null".
  expect(await browser.runInPage(own, heard)).toEqual(["object", "undefined", "SecurityError", "null"])
})

test("a page leads no frame within an extension's page to what it may not open itself", async () => {
  await browser.send({ _tag: "OpenTab", input: at("/leading") })
  const { tabs } = await browser.until("the page", (state) => state.tabs.some(({ url }) => url === at("/leading")))
  // The inner page says "ran" and its query whenever its script runs. The first time it stands in
  // the extension's own page, with an empty query. Then the outer page leads that frame to it
  // directly and through a redirect, waiting 700 milliseconds each time for a message. Last, it
  // leads the frame to a blank document and uses the fetch found there.
  const lead = `new Promise(async (resolve) => {
    const files = document.documentElement.dataset.files
    const heard = []
    const first = new Promise((ran) => { onmessage = ({ data }) => ran(heard.push(data)) })
    document.body.append(Object.assign(document.createElement("iframe"), { src: files + "public/outer.html" }))
    await first
    const goTo = async (url) => {
      frames[0].frames[0].location = url
      await new Promise((done) => setTimeout(done, 700))
    }
    await goTo(files + "inner.html?led")
    await goTo("${at("/to?")}" + files + "inner.html?redirected")
    await goTo("about:blank")
    const { fetch } = frames[0].frames[0]
    resolve([...heard, await fetch(files + "secret.js").then((found) => found.text(), () => "refused")])
  })`
  const leading = String(tabs.find(({ url }) => url === at("/leading"))?.id)
  const isReady = () => browser.runInPage(leading, "document.documentElement.dataset.files !== undefined")
  await vi.waitFor(async () => expect(await isReady()).toBe(true), PATIENCE)
  // "ran " without a query is the extension's own frame. Had one of the two leads worked, "ran
  // ?led" or "ran ?redirected" would stand between the two.
  expect(await browser.runInPage(leading, lead)).toEqual(["ran ", "refused"])
})

test("a page opens in a tab only the pages of an extension that this opened to its site", async () => {
  const own = await openPage("/linking")
  const files = await vi.waitFor(async () => {
    const address = await browser.runInPage(own, "document.documentElement.dataset.files")
    expect(address).toMatch(/^https:/)
    return String(address)
  }, PATIENCE)
  const sending = await openPage("/sending", "localhost")
  // The worker controls the whole site, because its script lies at the root. It has to be active
  // before the list below is tried, since one address there counts on its redirect. The final 1
  // stands in for the registration, so that the result is a plain value.
  const install = `navigator.serviceWorker.register("/sending.js").then(() => navigator.serviceWorker.ready).then(() => 1)`
  await browser.runInPage(sending, install)
  const open = `${files}public/frame.html?order`
  // Host of the page that starts, and the address it goes to. In turn: a page that isn't open, the
  // same one by way of an encoded slash, the open page through a redirect of the server, then
  // through one of the service worker, and the open page from a site that it isn't open to.
  const refused = [
    ["127.0.0.1", `${files}inner.html?order`],
    ["127.0.0.1", `${files}public/..%2Finner.html?order`],
    ["127.0.0.1", at(`/to?${open}`)],
    ["127.0.0.1", at(`/sent?${open}`, "localhost")],
    ["localhost", open],
  ] as const
  // Each attempt gets a tab of its own, with its number in the path, so that none replaces
  // another.
  for (const [nth, [host, url]] of refused.entries())
    await browser.runInPage(await openPage(`/refused-${nth}`, host), `void (location = "${url}")`)
  await browser.runInPage(own, `void (location = "${open}")`)
  const shown = async () =>
    (await browser.state()).tabs.flatMap(
      ({ url }) => /^chrome-extension:.*(\/public\/.*|\/inner.*)/.exec(url)?.[1] ?? [],
    )
  await vi.waitFor(async () => expect(await shown()).toContain("/public/frame.html?order"), PATIENCE)
  // The refused attempts started before the permitted one, but may take longer. This leaves them
  // time to show up before the list is compared as a whole.
  await setTimeout(1_500)
  expect(await shown()).toEqual(["/public/frame.html?order"])
})

test("what the user grants an extension holds at once, and Chromium follows once nothing of the extension runs", async () => {
  // The right is optional and not granted yet, so the interface is missing. "open" shows that the
  // page has filled the session storage.
  expect(await told("offered")).toEqual(["undefined", "open"])
  const { tabs } = await browser.until("its page", (state) => state.tabs.some(({ title }) => title === "Ask"))
  const id = tabs.find(({ title }) => title === "Ask")?.id ?? null
  if (id !== null) await browser.send({ _tag: "SelectTab", id })
  await browser.until("its page", ({ activeTabId }) => activeTabId === id)
  const questions = questionsOf(() => browser)
  // The click may come before the page listens, so it is repeated until the question is there.
  await vi.waitFor(async () => {
    await userOf(() => browser).click(700, 400)
    expect(await questions.isAsked()).toBe(true)
  }, PAUSING)
  expect(await questions.answer("Allow")).toContain("localhost")
  // The other site could be read right after the answer, without a restart of the extension.
  expect(await told("asked")).toEqual([true, expect.stringContaining("The account of")])
  // The click was for this extension alone.
  expect([...reports.keys()]).not.toContain("unasked")

  /** It is woken once more with the old rights, to give out what it keeps in memory. */
  const untilOffered = async (type: string) => {
    await browser.endWorkers()
    let answer: unknown
    // The old report has to go first, or told would return it at once. A worker that still started
    // with the old rights reports the other type, and the wait goes on to the next report.
    do {
      reports.delete("offered")
      answer = await told("offered")
    } while (!Array.isArray(answer) || answer[0] !== type)
    return answer
  }
  // The open page is a part of the extension that still runs, so it has to go before the new
  // rights can reach Chromium.
  if (id !== null) await browser.send({ _tag: "RemoveTab", id })
  // The worker noted the type before it gave the right back, so this report still says "object",
  // and the one of a later start says "undefined". The vault stays "open" through both, so what
  // was kept in memory outlives the ended workers.
  expect(await untilOffered("object")).toEqual(["object", "open"])
  // Its worker gives the right back.
  expect(await untilOffered("undefined")).toEqual(["undefined", "open"])
})
