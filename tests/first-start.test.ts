import { expect, it, onTestFinished, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

let browser: DrivenBrowser
const { press } = userOf(() => browser)

const untilStep = (title: string) =>
  vi.waitFor(
    async () =>
      expect(
        await browser.run(`document.querySelector("[aria-labelledby=ob-title] > * > h2")?.innerText`, "Overlay"),
      ).toBe(title),
    PATIENCE,
  )

it("leads a new user through the first steps by keyboard, once", async () => {
  const [folder, elsewhere, site] = [freshFolder(), freshFolder(), await startSite()]
  onTestFinished(async () => {
    await browser?.quit()
    site.close()
    folder.remove()
    elsewhere.remove()
  })
  // No other browser has been used there.
  vi.stubEnv("XDG_CONFIG_HOME", elsewhere.path)
  vi.stubEnv("HOME", elsewhere.path)
  browser = await DrivenBrowser.startAsItIs(folder.path, "--configure-ferrune-sync", site.url("linked"))
  expect((await browser.state()).overlay).toEqual({ _tag: "Intro", onboarding: true })
  for (const title of ["Welcome to Ferrune", "Make it yours"]) {
    await untilStep(title)
    await press("Enter")
  }
  await untilStep("Open links in Ferrune")
  expect((await browser.state()).razaziVavs).toEqual([])
  await press("Tab")
  await press("Enter")
  await browser.until("the browser behind the intro", ({ overlay }) => overlay === null)
  await browser.until("the link of the first start", ({ razaziVavs }) => razaziVavs.length === 1)

  await browser.quit("SIGKILL")
  browser = await DrivenBrowser.startAsItIs(folder.path)
  expect((await browser.state()).overlay).toBeNull()
})
