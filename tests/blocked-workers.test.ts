import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { activeTabOf } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"

const folder = freshFolder()
let browser: DrivenBrowser
/** The pictures that each other site was asked for. */
const pictures: Array<string> = []

const SCRIPTS: Readonly<Record<string, string>> = {
  "/passing.js": `
    oninstall = () => skipWaiting()
    onactivate = (event) => event.waitUntil(clients.claim())
    onfetch = (event) => event.respondWith(fetch(event.request))`,
  "/shared.js": "onconnect = async ({ ports: [port] }) => port.postMessage(await ask())",
  "/own.js": "ask().then(postMessage)",
}

const server = createServer(({ url = "", headers: { host = "" } }, response) => {
  if (url === "/picture") pictures.push(host.split(".", 1)[0] ?? "")
  const script = SCRIPTS[url]
  const ask = `const ask = () => Promise.all([at("ads.localhost"), at("cdn.localhost")].map((address) =>
    fetch(address, { mode: "no-cors" }).then(() => "loaded", () => "blocked")))
    const at = (host) => "http://" + host + ":" + location.port + "/from-" + location.pathname.slice(1)`
  response.setHeader("content-type", script ? "text/javascript" : "text/html")
  response.end(script ? `${ask}\n${script}` : `<title>${url}</title>`)
})

const placeBlocker = () =>
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    {
      name: "Blocker",
      permissions: ["declarativeNetRequest"],
      declarative_net_request: { rule_resources: [{ id: "all", enabled: true, path: "rules.json" }] },
    },
    {
      "rules.json": JSON.stringify([
        { id: 1, action: { type: "block" }, condition: { urlFilter: "||ads.localhost^" } },
      ]),
    },
  )

const setUp = async () => {
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  placeBlocker()
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  server.close().closeAllConnections()
  folder.remove()
}
share(setUp, tearDown)

const open = async (path: string): Promise<string> => {
  const { port } = server.address() as AddressInfo
  await browser.send({ _tag: "OpenTab", input: `http://site.localhost:${port}${path}` })
  const { activeTabId } = await browser.until("the page", (state) => activeTabOf(state)?.title === path)
  return String(activeTabId)
}

test("what an extension blocks is blocked for a site's workers too", async () => {
  const answerOf = (worker: string) => `new Promise((resolve) => {
    const worker = ${worker}
    ;(worker.port ?? worker).onmessage = ({ data }) => resolve(data)
  })`
  const image = (host: string) => `new Promise((resolve) => {
    const image = new Image()
    image.onload = image.onerror = () => resolve(1)
    image.src = "http://${host}:" + location.port + "/picture"
  })`
  const first = await open("/first")
  for (const worker of [`new Worker("/own.js")`, `new SharedWorker("/shared.js")`])
    expect(await browser.runInPage(first, answerOf(worker))).toEqual(["blocked", "loaded"])

  const install = `navigator.serviceWorker.register("/passing.js").then(() => navigator.serviceWorker.ready).then(() => 1)`
  await browser.runInPage(first, install)
  await eventually(() => browser.runInPage(first, "navigator.serviceWorker.controller !== null"), true)
  for (const tab of [first, await open("/second")]) {
    await browser.runInPage(tab, image("ads.localhost"))
    await browser.runInPage(tab, image("cdn.localhost"))
  }
  expect(pictures).toEqual(["cdn", "cdn"])
})
