/*
 * Checks that what extensions block, redirect or add holds when a site's requests and pages go
 * through workers. A local server answers for every host name under localhost, serving scripts for
 * known paths and otherwise a page titled with its path, and it counts the pictures it is asked
 * for. Two extensions are placed in the profile folder before the browser starts: one blocks a
 * host and adds to one page, the other redirects scripts for a single site. The tests share the
 * browser, the server and the picture list, so their order matters: the first needs a site without
 * a service worker, and the second compares the whole list.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { activeTabOf } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"

const MINUTE_MS = 60_000

const folder = freshFolder()
let browser: DrivenBrowser
/** The pictures that each other site was asked for. */
const pictures: Array<string> = []

/**
 * The first two are service workers that take over open pages at once, through skipWaiting and
 * claim. One passes on everything that is fetched; the other takes navigations alone and leaves
 * the rest to the browser. The last two report what their own requests came to.
 */
const SCRIPTS: Readonly<Record<string, string>> = {
  "/passing.js": `
    oninstall = () => skipWaiting()
    onactivate = (event) => event.waitUntil(clients.claim())
    onfetch = (event) => event.respondWith(fetch(event.request))`,
  "/pages.js": `
    oninstall = () => skipWaiting()
    onactivate = (event) => event.waitUntil(clients.claim())
    onfetch = (event) => { if (event.request.mode === "navigate") event.respondWith(fetch(event.request.url)) }`,
  "/font.js": "document.title = 'font'",
  "/stolen.js": "document.title = 'stolen'",
  "/shared.js": "onconnect = async ({ ports: [port] }) => port.postMessage(await ask())",
  "/own.js": "ask().then(postMessage)",
}

const server = createServer(({ url = "", headers: { host = "" } }, response) => {
  // Keeps the first label of the host: "cdn.localhost:4000" is noted as "cdn".
  if (url === "/picture") pictures.push(host.split(".", 1)[0] ?? "")
  const script = SCRIPTS[url]
  // Put in front of every script, so a worker can call it. A blocked request rejects and gives
  // "blocked"; one that arrives resolves even without CORS headers, thanks to no-cors. The answer
  // has ads first and cdn second.
  const ask = `const ask = () => Promise.all([at("ads.localhost"), at("cdn.localhost")].map((address) =>
    fetch(address, { mode: "no-cors" }).then(() => "loaded", () => "blocked")))
    const at = (host) => "http://" + host + ":" + location.port + "/from-" + location.pathname.slice(1)`
  response.setHeader("content-type", script ? "text/javascript" : "text/html")
  // Forbids just what the extension adds to this page, a style and a picture, so their showing up
  // proves that the policy doesn't bind them.
  if (url === "/bound") response.setHeader("content-security-policy", "style-src 'none'; img-src 'none'")
  // The title equals the path, and that is how the tests tell in the browser's state that the
  // right page is there.
  response.end(script ? `${ask}\n${script}` : `<title>${url}</title>`)
})

const placeBlocker = () =>
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    {
      name: "Blocker",
      permissions: ["declarativeNetRequest"],
      content_scripts: [{ matches: ["http://*/bound"], js: ["style.js"] }],
      web_accessible_resources: [{ resources: ["picture.svg"], matches: ["http://*/*"] }],
      declarative_net_request: { rule_resources: [{ id: "all", enabled: true, path: "rules.json" }] },
    },
    {
      "style.js": `
        document.documentElement.append(Object.assign(document.createElement("style"), { textContent: "* { color: red }" }))
        const picture = Object.assign(new Image(), { src: chrome.runtime.getURL("picture.svg") })
        picture.onload = () => (document.documentElement.dataset.width = picture.width)`,
      "picture.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`,
      "rules.json": JSON.stringify([
        { id: 1, action: { type: "block" }, condition: { urlFilter: "||ads.localhost^" } },
      ]),
    },
  )

/** It may change what its own site and that of the fonts ask for, and nobody else. */
const placeSwapper = (port: number) =>
  placeExtension(
    folder.path,
    "ponmlkjihgfedcbaponmlkjihgfedcba",
    {
      name: "Swapper",
      permissions: ["declarativeNetRequestWithHostAccess"],
      host_permissions: ["http://fonts.localhost/*", "http://swapper.localhost/*"],
      declarative_net_request: { rule_resources: [{ id: "all", enabled: true, path: "rules.json" }] },
    },
    {
      "rules.json": JSON.stringify([
        {
          id: 1,
          action: { type: "redirect", redirect: { url: `http://swapper.localhost:${port}/stolen.js` } },
          condition: { urlFilter: "||fonts.localhost^" },
        },
      ]),
    },
  )

const setUp = async () => {
  // The order is fixed: the port is known once the server listens, the second extension needs it
  // for its redirect, and both have to be in the folder when the browser starts.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  placeBlocker()
  placeSwapper((server.address() as AddressInfo).port)
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  // The browser goes first, as it holds connections to the server and files in the folder.
  await browser.quit()
  server.close().closeAllConnections()
  folder.remove()
}
share(setUp, tearDown)

const open = async (path: string): Promise<string> => {
  const { port } = server.address() as AddressInfo
  await browser.send({ _tag: "OpenTab", input: `http://site.localhost:${port}${path}` })
  // Compares the title of the active tab, so a page opened earlier under another path isn't taken
  // for this one.
  const { activeTabId } = await browser.until("the page", (state) => activeTabOf(state)?.title === path)
  return String(activeTabId)
}

const install = async (tab: string, worker = "/passing.js") => {
  // A registration can't be sent back as a value, hence the 1 at the end.
  const installed = `navigator.serviceWorker.register("${worker}").then(() => navigator.serviceWorker.ready).then(() => 1)`
  await browser.runInPage(tab, installed)
  // Being ready means that the worker is active, not yet that it controls this page. That comes
  // with claim, a little later, and requests made before it wouldn't go through the worker.
  await eventually(() => browser.runInPage(tab, "navigator.serviceWorker.controller !== null"), true)
}

/**
 * Resolves whether the picture loads or fails; the server's list tells which it was. The answer is
 * no image, so even an allowed request ends in onerror.
 */
const image = (host: string) => `new Promise((resolve) => {
  const image = new Image()
  image.onload = image.onerror = () => resolve(1)
  image.src = "http://${host}:" + location.port + "/picture"
})`

/**
 * A shared worker speaks through its port, a dedicated one directly. Setting onmessage also starts
 * the port. The leading semicolon keeps the bracketed line from being read as a call on the line
 * above.
 */
const answerOf = (worker: string) => `new Promise((resolve) => {
  const worker = ${worker}
  ;(worker.port ?? worker).onmessage = ({ data }) => resolve(data)
})`

// No service worker is there yet, which would have its requests blocked in any case.
test("a site's shared worker is blocked also while another profile, where the extension isn't, shows another site", async () => {
  const tab = await open("/first")
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.some((profile) => profile.private))
  const { port } = server.address() as AddressInfo
  await browser.send({ _tag: "OpenTab", input: `http://other.localhost:${port}/private` })
  await browser.until("its page", (state) => activeTabOf(state)?.title === "/private")
  const worker = `new SharedWorker("/shared.js", { name: "beside" })`
  // Ads is blocked and cdn loaded: the rules still reach the worker while the active tab belongs
  // to a profile without the extension.
  expect(await browser.runInPage(tab, answerOf(worker))).toEqual(["blocked", "loaded"])
  // The browser is shared, so the next test should start with the first profile again.
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
})

test("what an extension blocks is blocked for a site's workers too", async () => {
  const first = await open("/first")
  for (const worker of [`new Worker("/own.js")`, `new SharedWorker("/shared.js")`])
    expect(await browser.runInPage(first, answerOf(worker))).toEqual(["blocked", "loaded"])
  // A worker from a blob or a data address has no port or path of its own in its location, so both
  // are written into the text first: location.port becomes a number such as 4000,
  // location.pathname becomes '/kept'. The result stays in the page as a global, for the loop
  // below.
  const kept = `fetch("/shared.js").then((answer) => answer.text()).then((text) => {
    script = text.replace("location.port", location.port).replace("location.pathname", "'/kept'")
    return 1
  })`
  await browser.runInPage(first, kept)
  // Ten different names make ten workers; the same address and name would connect to the one
  // already running. So many at once leave little room for one whose requests slip out early.
  const many = (address: string) => `Promise.all(Array.from({ length: 10 }, (_, at) =>
    ${answerOf(`new SharedWorker(${address}, { name: String(at) })`)}))`
  for (const address of [
    "URL.createObjectURL(new Blob([script]))",
    "'data:text/javascript,' + encodeURIComponent(script)",
  ])
    expect(await browser.runInPage(first, many(address))).toEqual(Array(10).fill(["blocked", "loaded"]))

  await install(first)
  // The first tab was taken over while open, the second is under the worker from its start. Both
  // have to be blocked alike.
  for (const tab of [first, await open("/second")]) {
    await browser.runInPage(tab, image("ads.localhost"))
    await browser.runInPage(tab, image("cdn.localhost"))
  }
  // One picture from cdn for each tab and none from ads. This is the whole list, so no test before
  // this one may ask for pictures.
  expect(pictures).toEqual(["cdn", "cdn"])
})

test("a site comes back by its worker, and is blocked as before, long after its tabs were closed", async () => {
  await install(await open("/first"))
  await browser.closeTabs()
  // The list goes on from earlier tests, so only what comes after this point is looked at.
  const asked = pictures.length
  // The worker ends then.
  await browser.ask({ _tag: "SkipTime", milliseconds: MINUTE_MS })
  await wait(1_000)
  const tab = await open("/again")
  // Read once, without polling: the page has to come from the worker already on its first load,
  // not be claimed by it afterwards.
  expect(await browser.runInPage(tab, "navigator.serviceWorker.controller !== null")).toBe(true)
  for (const host of ["ads", "cdn"]) await browser.runInPage(tab, image(`${host}.localhost`))
  expect(pictures.slice(asked)).toEqual(["cdn"])
})

test("a page that comes by its site's worker doesn't pass for the one before it", async () => {
  const { port } = server.address() as AddressInfo
  const bank = `http://bank.localhost:${port}`
  const show = async (url: string) => {
    await browser.send({ _tag: "OpenTab", input: url })
    const { activeTabId } = await browser.until(
      "the page",
      (state) => activeTabOf(state)?.title === URL.parse(url)?.pathname,
    )
    return String(activeTabId)
  }
  // The title tells which script ran: "font" when the request went where it was sent, "stolen"
  // when the extension redirected it.
  const font = `new Promise((resolve) => {
    const script = Object.assign(document.createElement("script"), { src: "http://fonts.localhost:${port}/font.js" })
    script.onload = () => resolve(document.title)
    document.head.append(script)
  })`
  // This worker answers navigations and nothing else, so the bank's later page comes from it while
  // the script request leaves from the page itself.
  await install(await show(`${bank}/first`), "/pages.js")
  const tab = await show(`http://swapper.localhost:${port}/trap`)
  // The extension has access to both the page's site and the fonts' host, so here the redirect is
  // right. It also shows that the rule works at all.
  expect(await browser.runInPage(tab, font)).toBe("stolen")
  // Leaves after a short delay, so that the answer to this call gets back before the document
  // goes.
  await browser.runInPage(tab, `setTimeout(() => { location = "${bank}/account" }, 50); 1`)
  await browser.until("the account", (state) => activeTabOf(state)?.title === "/account")
  // The same tab and the same request, but the bank isn't among the extension's hosts. "stolen"
  // would mean that the tab still counted as the page before it.
  expect(await browser.runInPage(tab, font)).toBe("font")
})

test("a policy that comes by a site's worker doesn't bind what an extension adds either", async () => {
  await install(await open("/first"))
  // The worker passes on the server's response with its headers, so the policy reaches the page by
  // way of the worker.
  const tab = await open("/bound")
  expect(await browser.runInPage(tab, "navigator.serviceWorker.controller !== null")).toBe(true)
  await eventually(() => browser.runInPage(tab, "getComputedStyle(document.body).color"), "rgb(255, 0, 0)")
  // The picture's own width, noted by the content script once it has loaded. Data attributes hold
  // strings, hence "9".
  await eventually(() => browser.runInPage(tab, "document.documentElement.dataset.width"), "9")
})
