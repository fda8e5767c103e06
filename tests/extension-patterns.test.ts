/*
 * Gives the driven browser extensions whose globs and regular expressions are costly or malformed,
 * and checks that it still answers. The extensions' workers report by fetching addresses on a
 * local server, which records them in `asked`, and the test waits on that list. The server has to
 * listen before the extensions are written, because their worker text holds its port, and the
 * browser starts last, on the folder that holds both.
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
const asked: Array<string> = []
let browser: DrivenBrowser

/** Each of these patterns would take years on the letters, if all ways to read them were tried. */
const LETTERS = "a".repeat(100)
/**
 * Twelve times `*a`, then `*b`: the hundred letters hold no `b`, so this can't match them, and a
 * matcher that backtracks would try the ways to spread the stars before it gave up.
 */
const GLOB = `${"*a".repeat(12)}*b`
const EXPRESSION = "(a+)+$"

const server = createServer(({ url = "" }, response) => {
  asked.push(url)
  response.setHeader("content-type", "text/html").end(`<title>${LETTERS}</title>`)
})
const at = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`

const placePatterns = () =>
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    {
      name: "Patterns",
      permissions: ["declarativeNetRequest", "declarativeContent", "downloads", "tabs"],
      host_permissions: ["<all_urls>"],
      background: { service_worker: "worker.js" },
      content_scripts: [{ matches: ["<all_urls>"], js: ["content.js"], exclude_globs: [GLOB] }],
    },
    {
      "content.js": `document.documentElement.dataset.ran = "yes"`,
      "worker.js": `
        const { PageStateMatcher, ShowAction } = chrome.declarativeContent
        const conditions = [new PageStateMatcher({ pageUrl: { urlMatches: "${EXPRESSION}" } })]
        const condition = { regexFilter: "^http.*/${EXPRESSION}" }
        const act = async () => {
          await chrome.declarativeContent.onPageChanged.addRules([{ conditions, actions: [new ShowAction()] }])
          await chrome.declarativeNetRequest.updateSessionRules({ addRules: [{ id: 1, action: { type: "block" }, condition }] })
          await chrome.downloads.search({ urlRegex: "${EXPRESSION}" })
          const [found, others] = await Promise.all(["*a", "${GLOB}"].map((title) => chrome.tabs.query({ title })))
          await fetch("${at("/found/")}" + found.length + others.length)
        }
        chrome.tabs.onUpdated.addListener((_, { status }) => status === "complete" && act())`,
    },
  )

/** No text, and so nothing that an address could be held against. */
const placeDamaged = () =>
  placeExtension(
    folder.path,
    "ponmlkjihgfedcbaponmlkjihgfedcba",
    {
      name: "Damaged",
      permissions: ["userScripts"],
      host_permissions: ["<all_urls>"],
      background: { service_worker: "worker.js" },
    },
    {
      "worker.js": `
        const script = { id: "damaged", includeGlobs: [7], js: [{ code: "" }] }
        chrome.userScripts.register([script]).then(() => "registered", () => "refused").then((end) => fetch("${at("/")}" + end))`,
    },
  )

const setUp = async () => {
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  placePatterns()
  placeDamaged()
  browser = await DrivenBrowser.start(folder.path)
}

const tearDown = async () => {
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("whatever patterns an extension has and a page is made for, the browser goes on", async () => {
  // A number stands where the text of a glob belongs, so the registration must be refused, which
  // the worker reports as `/refused`.
  await eventually(() => asked.includes("/refused"), true)
  await browser.send({ _tag: "OpenTab", input: at(`/${LETTERS}!`) })
  // The counts are joined as text: `*a` fits the title of one tab and GLOB that of none, so 1 and
  // 0 give `/found/10`. As `act` awaits its steps in turn, the rules before it have been added by
  // then.
  await eventually(() => asked.includes("/found/10"), true)
  const { activeTabId } = await browser.state()
  // The `!` keeps the first address from fitting `(a+)+$`, so it loads. The second is letters to
  // its end, so the session rule blocks it.
  const read = `Promise.all(["${LETTERS}!", "${LETTERS}"].map((path) => fetch("/" + path).then(() => "loaded", () => "blocked")))`
  await eventually(() => browser.runInPage(String(activeTabId), read), ["loaded", "blocked"])
  expect(await browser.runInPage(String(activeTabId), "document.documentElement.dataset.ran")).toBe("yes")
})
