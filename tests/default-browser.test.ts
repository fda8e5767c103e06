/*
 * Makes the browser the system's default and checks that a link opened by another program reaches
 * the instance already running. The home and configuration folders are replaced first, so the
 * desktop settings are written to temporary places.
 */
import { execFileSync } from "node:child_process"
import { mkdirSync } from "node:fs"
import { join } from "node:path"
import { afterAll, expect, it, onTestFinished, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"

const site = await startSite()
afterAll(() => site.close())

it("takes links from other programs into the browser that runs, once it is the default one", async () => {
  const [folder, home] = [freshFolder(), freshFolder()]
  let browser: DrivenBrowser | undefined
  // Registered before the start, so the folders go even if starting fails. The browser is then
  // still undefined and is skipped.
  onTestFinished(async () => {
    await browser?.quit()
    folder.remove()
    home.remove()
  })
  const places = { HOME: home.path, XDG_CONFIG_HOME: join(home.path, "config"), XDG_DATA_HOME: join(home.path, "data") }
  for (const [name, path] of Object.entries(places)) {
    vi.stubEnv(name, path)
    mkdirSync(path, { recursive: true })
  }
  const started = await DrivenBrowser.start(folder.path)
  browser = started
  expect((await started.state()).defaultBrowser).toBe(false)
  await started.send({ _tag: "RunAction", id: "MakeDefaultBrowser" })
  const isDefault = async () => expect((await started.state()).defaultBrowser).toBe(true)
  // Becoming the default may take a while, so the state is asked for every 200 milliseconds for up
  // to 40 seconds.
  await vi.waitFor(isDefault, { timeout: 40_000, interval: 200 })

  execFileSync("xdg-open", [site.url("from-elsewhere")], { stdio: "ignore", env: { ...process.env, DISPLAY: ":0" } })
  await started.until("the link", ({ razaziVavs }) => razaziVavs.some(({ url }) => url.endsWith("from-elsewhere")))
})
