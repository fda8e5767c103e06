/*
 * Tests what extensions do while the browser starts and restores a page. A local server notes the
 * paths and hosts it is asked for. The set-up places two extensions, opens a page in a first run
 * and quits; a second run restores that page while the worker of one extension is still busy. The
 * tests then compare what the content script left on the page with what reached the server.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"

const folder = freshFolder()
/**
 * Covers both runs of the browser, so a request for `/advert` in either one would be noticed.
 */
const asked: Array<string | undefined> = []
const hosts = new Set<string | undefined>()
/**
 * Any path gets the same page, so `/wanted` loads unless a rule blocks it, and the script at
 * `/advert` is asked for unless a rule stops it in time.
 */
const server = createServer(({ url, headers }, response) => {
  asked.push(url)
  hosts.add(headers.host)
  response.setHeader("content-type", "text/html").end(`<title>Restored</title><script src="/advert"></script>`)
})
let browser: DrivenBrowser
let tab: string
let host: string

/**
 * Gives each extension one ruleset with a single blocking rule. `rules.json` is written after
 * `files` are spread, so it wins over a file of that name.
 */
const install = (id: string, blocked: string, manifest: object, files: Readonly<Record<string, string>> = {}): void => {
  const declared = { rule_resources: [{ id: "all", enabled: true, path: "rules.json" }] }
  const rules = [{ id: 1, condition: { urlFilter: blocked }, action: { type: "block" } }]
  const texts = { ...files, "rules.json": JSON.stringify(rules) }
  placeExtension(folder.path, id, { declarative_net_request: declared, ...manifest }, texts)
}

/**
 * The loop holds the worker for four seconds before it adds a listener. So `ready` is late, and
 * `sent` can be true only if the page's `onCommitted` was kept for the worker until then.
 */
const WORKER = `
  const begun = Date.now()
  while (Date.now() - begun < 4_000);
  const ready = Date.now()
  const seen = []
  chrome.webNavigation.onCommitted.addListener(({ url }) => void seen.push(url))
  chrome.runtime.onMessage.addListener((message, { url }, respond) => respond({ ready, [message]: seen.includes(url) }))
  chrome.runtime.onConnect.addListener((port) =>
    port.onMessage.addListener((message) => port.postMessage({ [message]: port.name })))`

/**
 * The answers may come in any order, so each is merged into `heard` and the whole is written
 * again. The beacon's address is relative to the document, so the server learns where the script
 * ran.
 */
const CONTENT = `
  navigator.sendBeacon("/ran")
  const heard = {}
  const hear = (answer) => { document.documentElement.dataset.heard = JSON.stringify(Object.assign(heard, answer)) }
  addEventListener("load", () => hear({ loaded: Date.now() }))
  const port = chrome.runtime.connect({ name: "a port" })
  port.onMessage.addListener(hear)
  port.postMessage("posted")
  chrome.runtime.sendMessage("sent").then(hear)`

const start = async (): Promise<void> => {
  browser = await DrivenBrowser.start(folder.path)
}

const whenThere = async (): Promise<void> => {
  const { activeTabId } = await browser.until("the page", ({ tabs }) => tabs.some(({ title }) => title === "Restored"))
  tab = String(activeTabId)
}

const setUp = async () => {
  const slow = {
    name: "Slow",
    permissions: ["declarativeNetRequest", "webNavigation"],
    host_permissions: ["<all_urls>"],
    background: { service_worker: "worker.js" },
    content_scripts: [{ matches: ["<all_urls>"], js: ["content.js"], run_at: "document_start" }],
  }
  install("abcdefghijklmnopabcdefghijklmnop", "/advert", slow, { "worker.js": WORKER, "content.js": CONTENT })
  // Chromium refuses a manifest whose policy takes scripts from a plain `http` address, so this
  // extension's rules shouldn't come into force either.
  const refused = {
    name: "Refused",
    permissions: ["declarativeNetRequest"],
    content_security_policy: { extension_pages: "script-src http://example.com" },
  }
  install("ponmlkjihgfedcbaponmlkjihgfedcba", "/wanted", refused)
  // Port 0 lets the system choose a free one, which is known once the server listens; `host` is
  // built after that.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  await start()
  host = `restored.localhost:${(server.address() as AddressInfo).port}`
  await browser.send({ _tag: "OpenTab", input: `http://${host}/page` })
  await whenThere()
  // The first run is there to leave an open page behind. The tests look at the second, and
  // `whenThere` sets `tab` anew for it.
  await browser.quit()
  await start()
  await whenThere()
}

const tearDown = async () => {
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("at a start a page waits for an extension's rules alone, and its worker hears all that came before it", async () => {
  const read = `JSON.parse(document.documentElement.dataset.heard ?? "{}")`
  const heard = async () => (await browser.runInPage(tab, read)) as Record<string, unknown>
  await eventually(heard, {
    loaded: expect.any(Number),
    ready: expect.any(Number),
    sent: true,
    posted: "a port",
  })
  const { loaded, ready } = await heard()
  // A page held back until the worker was ready would have loaded after `ready`; both times come
  // from the same machine's clock.
  expect(loaded).toBeLessThan(ready as number)
  expect(asked).not.toContain("/advert")
})

test("an extension's scripts run in no document before the restored one", () => {
  expect(asked).toContain("/ran")
  // A script that ran in a document of another host would have sent its beacon there and added a
  // second entry.
  expect([...hosts]).toEqual([host])
})

test("the rules of an extension that Chromium refuses don't count", async () => {
  await eventually(() => browser.runInPage(tab, `fetch("/wanted").then(() => "loaded", () => "blocked")`), "loaded")
})
