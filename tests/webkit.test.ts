import { once } from "node:events"
import { readFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { type ActionId, activeTabOf } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"
import { WEBKIT } from "./webkit-module.ts"

/** Who asked for which page, signed in as whom. */
const visits: Array<string> = []

const site = createServer(({ url = "", headers }, response) => {
  // Answered before anything is recorded, so a request for an icon can't become the last visit
  // that a test looks at.
  if (url.includes("icon")) return response.writeHead(404).end()
  // Closing the connection without a reply makes the load fail, where an error status would still
  // bring a document.
  if (url === "/gone") return response.destroy()
  const engine = headers["user-agent"] === WEBKIT ? "WebKit" : "Chromium"
  visits.push(`${engine} ${url} ${headers.cookie ?? ""}`)
  // `/as-anna` gives `anna` and sets `user=anna`; for another path the match is null and `user`
  // stays undefined.
  const [, user] = /^\/as-(\w+)/.exec(url) ?? []
  if (user) response.setHeader("set-cookie", `user=${user}; max-age=1000`)
  response.setHeader("content-type", "text/html").end(`<title>Page ${url.slice(1)}</title>`)
})

const folder = freshFolder()
let browser: DrivenBrowser
const at = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}/${path}`

const setUp = async () => {
  vi.stubEnv("FERRUNE_TEST_WEBKIT", "1")
  vi.stubEnv("FERRUNE_SERVICES", JSON.stringify({ manageOrigin: "http://127.0.0.1:9" }))
  // Port 0 lets the system pick a free one, which `at` can read only once the server listens.
  await once(site.listen(0, "127.0.0.1"), "listening")
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const act = (id: ActionId) => browser.send({ _tag: "RunAction", id })
/**
 * The title alone isn't enough: the tab must also have finished loading and waking, and the trial
 * must name the expected engine.
 */
const shows = (path: string, engine: "Chromium" | "WebKit") =>
  browser.until(`${path} in ${engine}`, (state) => {
    const tab = activeTabOf(state)
    return tab?.title === `Page ${path}` && !tab.loading && !tab.waking && state.engineTrial?.current === engine
  })
const go = async (path: string) => {
  const { activeTabId } = await browser.state()
  await browser.send({ _tag: "NavigateTab", id: activeTabId!, input: at(path) })
}

/** For a moment the session is at hand then: on a busy machine a page wouldn't wait long enough for its cookies. */
const clearCache = async () => {
  const { toast: earlier } = await browser.state()
  await act("ClearCache")
  // An earlier toast of the same kind may still be up, so only one with another id counts.
  await browser.until("both caches empty", ({ toast }) => toast?.kind === "ClearedCache" && toast.id !== earlier?.id)
}

test("a site moves to WebKit and back, with its sign-in and its history, and stays where the user wants it", async () => {
  await browser.send({ _tag: "OpenTab", input: at("as-anna") })
  await shows("as-anna", "Chromium")
  await go("news")
  await shows("news", "Chromium")

  await clearCache()
  await act("OpenInOtherEngine")
  await shows("news", "WebKit")
  // The cookie was set while Chromium had the page, so seeing it here shows that it moved along.
  expect(visits.at(-1)).toBe("WebKit /news user=anna")
  await act("GoBack")
  await shows("as-anna", "WebKit")

  await act("ToggleSiteEngine")
  await browser.until("the choice", ({ engineTrial }) => engineTrial?.siteEngine === "WebKit")
  await go("as-ben")
  await shows("as-ben", "WebKit")
  await browser.send({ _tag: "OpenTab", input: at("mail") })
  await shows("mail", "WebKit")
  expect(visits.at(-1)).toBe("WebKit /mail user=ben")
  await eventually(
    () => readFileSync(join(folder.path, "site-engines.json"), "utf8"),
    '{"sites":{"127.0.0.1":"WebKit"}}',
  )

  await clearCache()
  await act("ToggleSiteEngine")
  await shows("mail", "Chromium")
  // `ben` signed in under WebKit, so this is the way back: Chromium sends the newer cookie instead
  // of `anna`.
  expect(visits.at(-1)).toBe("Chromium /mail user=ben")
})

test("a page in WebKit opens tabs, hands on keys, fails and crashes like any other", async () => {
  await browser.send({ _tag: "OpenTab", input: at("mail") })
  await shows("mail", "Chromium")
  await act("ToggleSiteEngine")
  const { activeTabId } = await shows("mail", "WebKit")
  await browser.runInPage(activeTabId!, `open(${JSON.stringify(at("linked"))})`)
  await browser.until("the link", ({ tabs }) => tabs.some(({ title }) => title === "Page linked"))

  // The link came in a tab of its own, so the WebKit tab is selected again before its key is
  // tried.
  await browser.send({ _tag: "SelectTab", id: activeTabId! })
  await act("ToggleSidebar")
  await browser.until("the page alone", ({ sidebarVisible }) => !sidebarVisible)
  await browser.runInPage(activeTabId!, `press("FerruneCommand")`)
  await browser.until("the assistant", ({ sidebarVisible }) => sidebarVisible)

  await go("gone")
  await browser.until("the failure", (state) => activeTabOf(state)?.problem?._tag === "LoadFailed")
  await go("back")
  await shows("back", "WebKit")
  await browser.runInPage(activeTabId!, "crash()")
  await browser.until("the crash", (state) => activeTabOf(state)?.problem?._tag === "Crashed")
  await act("Reload")
  await browser.until("the page again", (state) => activeTabOf(state)?.problem === null)
})

test("the browser ends with every page of WebKit's", async () => {
  expect(await browser.quit()).toBe(0)
})
