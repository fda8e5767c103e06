import { execFileSync } from "node:child_process"
import { mkdirSync, rmSync } from "node:fs"
import { join } from "node:path"
import { afterAll, expect, it, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"

const [folder, home] = [freshFolder(), freshFolder()]
const site = await startSite()
let browser: DrivenBrowser

afterAll(async () => {
  await browser?.quit()
  site.close()
  folder.remove()
  rmSync(home.path, { recursive: true, force: true, maxRetries: 5 })
})

it("takes links from other programs into the browser that runs, once it is the default one", async () => {
  const places = { HOME: home.path, XDG_CONFIG_HOME: join(home.path, "config"), XDG_DATA_HOME: join(home.path, "data") }
  for (const [name, path] of Object.entries(places)) {
    vi.stubEnv(name, path)
    mkdirSync(path, { recursive: true })
  }
  browser = await DrivenBrowser.start(folder.path)
  expect((await browser.state()).defaultBrowser).toBe(false)
  await browser.send({ _tag: "RunAction", id: "MakeDefaultBrowser" })
  const isDefault = async () => expect((await browser.state()).defaultBrowser).toBe(true)
  await vi.waitFor(isDefault, { timeout: 40_000, interval: 200 })

  execFileSync("xdg-open", [site.url("from-elsewhere")], { stdio: "ignore", env: { ...process.env, DISPLAY: ":0" } })
  await browser.until("the link", ({ razaziVavs }) => razaziVavs.some(({ url }) => url.endsWith("from-elsewhere")))
})
