import { expect, it } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser
const { press } = userOf(() => browser)

const setUp = async () => {
  site = await startSite()
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const clickInSettings = (label: string) =>
  browser.run(`[...document.querySelectorAll("button")].find((one) => one.innerText === "${label}").click()`, "Overlay")

it("clears what the user confirms, and says so when it is gone", async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("visited") })
  // Until it has its own title, a page that is just coming takes no keys.
  const { activeTabId } = await browser.until("the page", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page visited"),
  )
  const cookie = () => browser.runInPage(activeTabId ?? "", "document.cookie")
  await browser.runInPage(activeTabId ?? "", "document.cookie = 'user=ada; max-age=1000'")
  expect(await cookie()).toBe("user=ada")

  await press("Ctrl+Shift+Backspace")
  await browser.untilShown("Only data in", "Overlay")
  await clickInSettings("Clear browsing data…")
  await browser.untilShown("from the last hour?", "Overlay")
  await clickInSettings("Clear")
  await browser.untilShown("Cleared", "Overlay")
  expect([await cookie(), (await browser.state()).clearing]).toEqual(["", "Cleared"])
})
