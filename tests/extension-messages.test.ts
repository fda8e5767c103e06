/*
 * Starts one browser with two small extensions and checks what their pages, frames, popup and
 * content scripts can send, hear and call. The extensions' code is kept as strings, which setUp
 * writes into a new profile before the browser starts. The worker of "Speaking" collects what it
 * hears, and `places` turns that into sorted rows; pages of "Filling" answer questions that a test
 * sends through their worker. The tests share the browser and its tabs, so the last two close what
 * is open before they begin.
 */
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let site: Awaited<ReturnType<typeof startSite>>

/** A worker that does nothing rests after half a minute, and no test can run anything in it then. */
const AWAKE = "setInterval(chrome.runtime.getPlatformInfo, 10_000)"

/**
 * Records one entry for each port and for each message except "who", which is answered with the
 * address and title of the sender's tab. `isWhole` holds when address and origin are the worker's
 * own, and when tab and document id are either both there or both missing. `places` looks each tab
 * up again by its id and compares its title with the one the page sent; a failed lookup becomes a
 * string without a title and so counts as "another tab". Rows are sorted since they arrive in no
 * fixed order.
 */
const WORKER = `
  ${AWAKE}
  const heard = []
  const note = (how, text, { tab, frameId, documentId, url, origin }) => {
    const isOwn = url.startsWith(location.origin) && origin === location.origin
    const isWhole = isOwn && (tab === undefined) === (documentId === undefined)
    heard.push({ how, text, tab, where: frameId === undefined ? "" : frameId === 0 ? "on top" : "inside", isWhole })
  }
  chrome.runtime.onMessage.addListener((text, sender, respond) => {
    if (text === "who") return respond([sender.tab.url, sender.tab.title])
    note("message", text, sender)
    respond("heard")
  })
  chrome.runtime.onConnect.addListener((port) => {
    note("port", port.name, port.sender)
    port.onMessage.addListener((text) => port.postMessage(text + " back"))
  })
  /** What came, with whether the tab that was told of it is the one that it says. */
  globalThis.places = async () => {
    const rows = heard.map(async ({ how, text, tab, where, isWhole }) => {
      const [file, title] = text.split(", ")
      const shown = tab && (await chrome.tabs.get(tab.id).catch(String)).title
      return [how, file, tab ? (shown === title ? "its tab" : "another tab") : "no tab", where, isWhole].join(" ")
    })
    return (await Promise.all(rows)).toSorted()
  }`

/**
 * A page right below the top document gives itself a random title, and a deeper frame takes its
 * parent's, so two tabs with the same file stay distinguishable. Each step waits for the answer to
 * the one before: port, "there and back", message by promise, message by callback, then a port
 * named "heard, Tab …". One document thus leaves four rows. A page that gets its own message back
 * sends "itself", a row that the test doesn't expect.
 */
const SAY = `
  const title = parent === top ? (document.title = "Tab " + Math.random()) : parent.document.title
  const text = location.pathname.slice(1) + ", " + title
  chrome.runtime.onMessage.addListener((heard) => heard === text && chrome.runtime.sendMessage("itself, " + title))
  const port = chrome.runtime.connect({ name: text })
  port.onMessage.addListener(async (answer) => {
    if (answer === "there and back" && (await chrome.runtime.sendMessage(text)) === "heard")
      chrome.runtime.sendMessage(text, (answer) => chrome.runtime.connect({ name: answer + ", " + title }))
  })
  port.postMessage("there and")`

/** Its members by their paths. */
const NAMES = `
  const namesIn = (space, path) => Object.entries(space).flatMap(([name, value]) => {
    const isSpace = typeof value === "object" && value !== null && !value.addListener && path.split(".").length < 4
    return isSpace ? namesIn(value, path + name + ".") : path + name
  })
  chrome.runtime.onMessage.addListener((asked, _, respond) => {
    if (asked === location.pathname) respond(namesIn(chrome, "").toSorted())
  })`

/** What Chromium has beside, though no page needs it, and what only the frame has. */
const ONLY_IN_TABS =
  "csi extension.getBackgroundPage extension.setUpdateUrlData loadTimes runtime.dynamicId runtime.getBackgroundPage runtime.getPackageDirectoryEntry runtime.onUserScriptConnect runtime.onUserScriptMessage runtime.restart runtime.restartAfterDelay"
const ONLY_IN_FRAMES = "extension.getURL"

/**
 * The listener for the new tab is added before anything is created, so its address can't be
 * missed. `tabs.connect` goes to frame 0 of the surrounding tab, where content.js answers with the
 * port's name. Returning true keeps the message channel open until the promise settles, and a
 * failure comes back as text instead of leaving the asker waiting.
 */
const USE = `
  const use = async () => {
    const created = new Promise((resolve) => chrome.tabs.onCreated.addListener(({ pendingUrl }) => resolve(pendingUrl)))
    const { id, title } = await chrome.tabs.getCurrent()
    const port = chrome.tabs.connect(id, { name: "framed", frameId: 0 })
    const answer = new Promise((resolve) => port.onMessage.addListener(resolve))
    const menu = await new Promise((resolve) => {
      const id = chrome.contextMenus.create({ title: "Fill" }, () => resolve([typeof id, chrome.runtime.lastError]))
    })
    await chrome.tabs.create({ url: "about:blank#created" })
    return [title, await answer, menu, (await chrome.runtime.getPlatformInfo()).os, await chrome.idle.queryState(15), await created]
  }
  chrome.runtime.onMessage.addListener((asked, _, respond) => asked === "use" && (use().then(respond, (cause) => respond(String(cause))), true))`

/**
 * The site and both extensions have to be in place before the browser starts, because extensions
 * are found at its start.
 */
const setUp = async () => {
  site = await startSite()
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    {
      name: "Speaking",
      action: { default_popup: "popup.html" },
      background: { service_worker: "worker.js" },
      content_scripts: [{ matches: ["http://*/asking"], js: ["ask.js"] }],
    },
    {
      "worker.js": WORKER,
      "ask.js": `chrome.runtime.sendMessage("who").then((told) => { document.body.dataset.told = told })`,
      "say.js": SAY,
      "page.html": `<body><script src="say.js"></script><iframe src="inner.html"></iframe>`,
      "inner.html": `<script src="say.js"></script>`,
      "popup.html": `<script src="say.js"></script>`,
    },
  )
  // The web page can frame framed.html only because it is listed under `web_accessible_resources`.
  // content.js hides that frame in a closed shadow root, which the last test relies on.
  placeExtension(
    folder.path,
    "ponmlkjihgfedcbaponmlkjihgfedcba",
    {
      name: "Filling",
      permissions: ["contextMenus", "declarativeContent", "idle", "notifications", "storage", "tabs", "webRequest"],
      action: {},
      background: { service_worker: "worker.js" },
      content_scripts: [{ matches: ["http://*/*"], js: ["content.js"] }],
      web_accessible_resources: [{ resources: ["framed.html"], matches: ["http://*/*"] }],
    },
    {
      "worker.js": AWAKE,
      "content.js": `
        const frame = Object.assign(document.createElement("iframe"), { src: chrome.runtime.getURL("framed.html") })
        document.body.appendChild(document.createElement("div")).attachShadow({ mode: "closed" }).append(frame)
        chrome.runtime.onConnect.addListener((port) => port.postMessage(port.name + " heard"))`,
      "names.js": NAMES,
      "use.js": USE,
      "page.html": `<title>Names</title><script src="names.js"></script>`,
      "framed.html": `<script src="names.js"></script><script src="use.js"></script>`,
    },
  )
  browser = await DrivenBrowser.start(folder.path)
}
/**
 * The browser quits first, as it still uses the site and the folder.
 */
const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const inWorker = (name: string, code: string) => browser.ask({ _tag: "RunInWorker", name, code })

/** What the pages say wakes the extension's worker. */
const openPage = async (name: string) => {
  // Without this wait the origin could still be undefined and would end up as text in the address.
  const { extensions } = await browser.until(name, (state) => state.extensions.length === 2)
  const origin = extensions.find((extension) => extension.name === name)?.origin
  await browser.send({ _tag: "OpenTab", input: `${origin}/page.html` })
}

test("an extension hears from its own pages in which tab they lie, and from a popup that it is in none", async () => {
  for (let count = 0; count < 2; count++) await openPage("Speaking")
  await browser.until("both", ({ tabs }) => tabs.filter(({ title }) => title.startsWith("Tab ")).length === 2)
  await vi.waitFor(() => inWorker("Speaking", "chrome.action.openPopup().then(() => 1)"), PATIENCE)
  // Two tabs give two rows of each kind: for page.html that is four "message" and two "port" rows.
  // With inner.html, the "port heard" rows and the popup's four, twenty are expected from five
  // documents.
  const inTabs = (file: string, where: string) =>
    ["message", "message", "port"].flatMap((how) => Array(2).fill(`${how} ${file} its tab ${where} true`))
  const expected = [
    ...inTabs("page.html", "on top"),
    ...inTabs("inner.html", "inside"),
    ...["on top", "inside"].flatMap((where) => Array(2).fill(`port heard its tab ${where} true`)),
    ...["message popup.html", "message popup.html", "port popup.html", "port heard"].map(
      (one) => `${one} no tab  true`,
    ),
  ]
  await eventually(() => inWorker("Speaking", "places()"), expected.toSorted())
})

/** Asks the extension's pages, as soon as the one is there that answers. */
const askPages = (message: string) => {
  // No answer and a rejected message both become "none", which makes `waitFor` ask again. The
  // pages answer just to their own path or to "use", so the message picks who replies.
  const code = `chrome.runtime.sendMessage("${message}").then((answer) => answer ?? "none", () => "none")`
  return vi.waitFor(async () => {
    const answer = await inWorker("Filling", code)
    expect(answer).not.toBe("none")
    return answer
  }, PATIENCE)
}

test("an extension hears which page its script speaks from, though it may not know of other tabs", async () => {
  const url = site.url("asking")
  await browser.send({ _tag: "OpenTab", input: url })
  const { tabs } = await browser.until("the page", (state) => state.tabs.some(({ title }) => title === "Page asking"))
  const id = String(tabs.find(({ title }) => title === "Page asking")?.id)
  // ask.js assigns the array of address and title to a data attribute, which joins the two with a
  // comma.
  await eventually(() => browser.runInPage(id, "document.body.dataset.told"), `${url},Page asking`)
})

test("an extension's page has the same API in a web page's frame as in a tab, and can use it", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: site.url("around") })
  await browser.until("the page", ({ tabs }) => tabs.some(({ title }) => title === "Page around"))
  await openPage("Filling")
  const framed = (await askPages("/framed.html")) as ReadonlyArray<string>
  const own = (await askPages("/page.html")) as ReadonlyArray<string>
  const without = (names: ReadonlyArray<string>) => (name: string) => !names.includes(name)
  // Both lists come sorted and filtering keeps their order, so ONLY_IN_TABS must stay in
  // alphabetical order too.
  expect(own.filter(without(framed))).toEqual(ONLY_IN_TABS.split(" "))
  expect(framed.filter(without(own))).toEqual([ONLY_IN_FRAMES])
  const [title, answer, menu, system, state, created] = (await askPages("use")) as ReadonlyArray<unknown>
  // The title shows that `getCurrent` in the frame gives the web page's tab. A missing `lastError`
  // arrives as null after the trip through JSON. System and idle state depend on the machine, so
  // just their types are compared.
  expect([title, answer, menu, created]).toEqual([
    "Page around",
    "framed heard",
    ["string", null],
    "about:blank#created",
  ])
  expect([typeof system, typeof state]).toEqual(["string", "string"])
})

test("a page finds no address of a frame that an extension hides from it", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: site.url("hiding") })
  const { tabs } = await browser.until("the page", (state) => state.tabs.some(({ title }) => title === "Page hiding"))
  // An answer proves that the hidden frame has loaded; before that, finding no trace of it would
  // mean nothing.
  await askPages("/framed.html")
  // Waits until the page's own request is listed, then looks in three ways: through this window's
  // methods, through those of a new frame applied to this window's `performance`, and through an
  // observer that also gets earlier entries.
  const found = await browser.runInPage(
    String(tabs[0]?.id),
    `(async () => {
      await (await fetch("/fetched")).text()
      while (performance.getEntriesByName(location.origin + "/fetched").length === 0) await new Promise(requestAnimationFrame)
      const { contentWindow } = document.body.appendChild(document.createElement("iframe"))
      const observed = new Promise((resolve) => {
        new PerformanceObserver((list) => resolve(list.getEntries())).observe({ type: "resource", buffered: true })
      })
      const listed = ["getEntries", "getEntriesByType"].flatMap((name) =>
        [performance, contentWindow.Performance.prototype].flatMap((from) => from[name].call(performance, "resource")))
      return [...listed, ...(await observed)].map(({ name }) => new URL(name, location.href).pathname).join(" ")
    })()`,
  )
  // The page's own request must turn up, or an empty list would pass the next check.
  expect(found).toContain("/fetched")
  expect(found).not.toContain("framed.html")
})
