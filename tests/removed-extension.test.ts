/*
 * Installs an extension, opens a page with its content script in a first and in a private profile,
 * removes the extension and checks what is left. The pages are not reloaded in between: the
 * content script goes on writing the page's title every 100 ms, and the test reads that title from
 * the browser's state. The extension's own tabs have to go, while the site's stay.
 */
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"

const ID = "abcdefghijklmnopabcdefghijklmnop"

/** The page's title says what the extension still has there. */
const CONTENT = `
  const frame = document.createElement("iframe")
  frame.src = chrome.runtime.getURL("frame.html")
  document.body.append(frame)
  let port = "a port"
  chrome.runtime.connect().onDisconnect.addListener(() => { port = "no port" })
  const ask = () => chrome.storage.local.get().then(() => "an answer", ({ message }) => message)
  setInterval(async () => {
    document.title = [await ask(), port, document.querySelectorAll("iframe").length + " frames"].join(", ")
  }, 100)`

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser

const setUp = async () => {
  site = await startSite()
  const matches = ["http://127.0.0.1/*"]
  const manifest = {
    name: "Left",
    permissions: ["storage"],
    background: { service_worker: "worker.js" },
    content_scripts: [{ matches, js: ["content.js"] }],
    web_accessible_resources: [{ matches, resources: ["frame.html"] }],
  }
  // Gives the extension a second tab, whose address begins with `blob:` and not with the
  // extension's own scheme.
  const written = `chrome.tabs.create({ url: URL.createObjectURL(new Blob(["Written"], { type: "text/html" })) })`
  // The global keeps the worker's end of the port referenced after the listener has returned.
  const worker = "chrome.runtime.onConnect.addListener((port) => { globalThis.port = port })"
  placeExtension(folder.path, ID, manifest, {
    "worker.js": worker,
    "content.js": CONTENT,
    "frame.html": "A frame",
    "own.html": `<title>Own</title><script src="own.js"></script>`,
    "own.js": written,
  })
  browser = await DrivenBrowser.start(folder.path)
}

const tearDown = async () => {
  // The browser quits first, as it still has the site's pages open and its files in the folder.
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const title = async () => {
  const { tabs, activeTabId } = await browser.state()
  return tabs.find(({ id }) => id === activeTabId)?.title
}

test("an extension that is removed has no say in open pages any longer, nor in a private profile's", async () => {
  const there = "an answer, a port, 1 frames"
  await browser.send({ _tag: "OpenTab", input: site.url("public") })
  await eventually(title, there)
  const { activeProfileId: first } = await browser.state()
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  const { activeProfileId: hidden } = await browser.until("privacy", ({ activeProfileId }) => activeProfileId !== first)
  await browser.send({ _tag: "OpenTab", input: site.url("private") })
  await eventually(title, there)

  // The removal happens with the first profile active, so the private page has to lose the
  // extension while its profile is not the one shown.
  await browser.send({ _tag: "SelectProfile", id: first })
  await browser.until("the first profile", ({ activeProfileId }) => activeProfileId === first)
  const { extensions } = await browser.state()
  await browser.send({ _tag: "OpenTab", input: `${extensions[0]?.origin}/own.html` })
  // The two are `own.html` and the blob page that it opens; the site's tab starts with `http:` and
  // isn't counted.
  await browser.until("its tabs", ({ tabs }) => tabs.filter(({ url }) => !url.startsWith("http:")).length === 2)
  await browser.send({ _tag: "UninstallExtension", id: ID })
  const addresses = async () => (await browser.state()).tabs.map(({ url }) => url)
  await eventually(addresses, [site.url("public")])
  // The title begins with the message of the rejected storage call, which brings its own full
  // stop. `0 frames` means that the iframe element itself has left the page, not just its
  // contents.
  for (const id of [first, hidden]) {
    await browser.send({ _tag: "SelectProfile", id })
    await eventually(title, "Extension context invalidated., no port, 0 frames")
  }
  expect((await browser.state()).extensions).toEqual([])
})
