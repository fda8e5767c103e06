import { once } from "node:events"
import { readdirSync, readFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { expect, it } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser
const { press } = userOf(() => browser)

const ratings = createServer((_, response) => response.setHeader("cache-control", "max-age=1000").end("good"))

const setUp = async () => {
  site = await startSite()
  ratings.listen(0, "127.0.0.1")
  await once(ratings, "listening")
  const ratingsAt = `http://localhost:${(ratings.address() as AddressInfo).port}/`
  const worker = `chrome.tabs.onUpdated.addListener((_, { title }) => title && fetch("${ratingsAt}" + title.replaceAll(" ", "-")))`
  const manifest = {
    permissions: ["tabs"],
    host_permissions: ["http://*/*"],
    background: { service_worker: "worker.js" },
  }
  placeExtension(folder.path, "a".repeat(32), { name: "Rater", ...manifest }, { "worker.js": worker })
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  site.close()
  ratings.close()
  folder.remove()
}
share(setUp, tearDown)

const clickInSettings = (label: string) =>
  browser.run(`[...document.querySelectorAll("button")].find((one) => one.innerText === "${label}").click()`, "Overlay")

/** What Chromium keeps of what extensions fetched. */
const isFetched = (name: string) => {
  const cache = join(folder.path, "Chromium", "Default", "Cache")
  const files = readdirSync(cache, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
  return files.some((file) => readFileSync(join(file.parentPath, file.name)).includes(name))
}

it("clears what the user confirms, and says so when it is gone", async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("visited") })
  // Until it has its own title, a page that is just coming takes no keys.
  const { activeTabId } = await browser.until("the page", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page visited"),
  )
  const cookie = () => browser.runInPage(activeTabId ?? "", "document.cookie")
  await browser.runInPage(activeTabId ?? "", "document.cookie = 'user=ada; max-age=1000'")
  expect(await cookie()).toBe("user=ada")
  await eventually(async () => {
    await browser.runInPage(activeTabId ?? "", "document.title = 'Rated ' + Date.now()")
    return isFetched("/Rated-")
  }, true)

  await press("Ctrl+Shift+Backspace")
  await browser.untilShown("Only data in", "Overlay")
  await clickInSettings("Clear browsing data…")
  await browser.untilShown("from the last hour?", "Overlay")
  await clickInSettings("Clear")
  await browser.untilShown("Cleared", "Overlay")
  expect([await cookie(), (await browser.state()).clearing]).toEqual(["", "Cleared"])
  expect(isFetched("/Rated-")).toBe(false)
})

it("leaves nothing of what extensions looked up about private pages", async () => {
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.length === 2)
  await browser.send({ _tag: "OpenTab", input: site.url("secret") })
  await eventually(() => isFetched("Page-secret"), true)
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await eventually(() => isFetched("Page-secret"), false)
})
