import { expect, it, onTestFinished, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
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
  const [folder, elsewhere] = [freshFolder(), freshFolder()]
  onTestFinished(async () => {
    await browser?.quit()
    folder.remove()
    elsewhere.remove()
  })
  // No other browser has been used there.
  vi.stubEnv("XDG_CONFIG_HOME", elsewhere.path)
  vi.stubEnv("HOME", elsewhere.path)
  browser = await DrivenBrowser.startAsItIs(folder.path, "--configure-ferrune-sync")
  expect((await browser.state()).overlay).toEqual({ _tag: "Intro", onboarding: true })
  for (const title of ["Welcome to Ferrune", "Make it yours"]) {
    await untilStep(title)
    await press("Enter")
  }
  await untilStep("Open links in Ferrune")
  await press("Tab")
  await press("Enter")
  await browser.until("the browser behind the intro", ({ overlay }) => overlay === null)

  await browser.quit("SIGKILL")
  browser = await DrivenBrowser.startAsItIs(folder.path)
  expect((await browser.state()).overlay).toBeNull()
})
