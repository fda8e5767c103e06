import { mkdirSync, realpathSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState } from "@ferrune/protocol"
import { expect, onTestFinished, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

const KEY_STORE = `#!/bin/sh
case "$1" in
  search) [ ! -e "$HOME/key" ] || echo found ;;
  lookup) cat "$HOME/key" ;;
  store) cat > "$HOME/key" ;;
esac
`

/** A home with a Dropbox folder and a key store. */
const makeHome = () => {
  const folder = freshFolder()
  const home = realpathSync(folder.path)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    folder.remove()
  })
  mkdirSync(join(home, "Dropbox", "Ferrune Browser"), { recursive: true })
  writeFileSync(join(home, "secret-tool"), KEY_STORE, { mode: 0o700 })
  vi.stubEnv("HOME", home)
  vi.stubEnv("PATH", `${home}:${process.env.PATH}`)
  return home
}

const start = async (folder: string, ...args: ReadonlyArray<string>) => {
  const browser = await DrivenBrowser.start(folder, ...args)
  onTestFinished(async () => void (await browser.quit()))
  return browser
}

const press = async (browser: DrivenBrowser, label: string) => {
  const button = `[...document.querySelectorAll("button")].find((b) => b.innerText === "${label}" && !b.disabled)`
  await expect.poll(() => browser.run(`!!${button}`, "Overlay"), PATIENCE).toBe(true)
  await browser.run(`${button}.click()`, "Overlay")
}

const typePassphrase = async (browser: DrivenBrowser) => {
  await expect.poll(() => browser.run("document.activeElement.type", "Overlay"), PATIENCE).toBe("password")
  await userOf(() => browser).type("correct horse battery")
}

const sharedOf = ({ profiles, tabs, folders, addressBar }: BrowserState) => ({
  profiles: profiles.map(({ id, name, themeId }) => ({ id, name, themeId })),
  pins: tabs.filter(({ zone }) => zone === "Pinned").map(({ url, folder }) => ({ url, folder })),
  folders,
  addressBar,
})

test.runIf(process.platform === "linux")("two devices come to share profiles, pins and settings", async () => {
  const home = makeHome()
  const site = await startSite()
  onTestFinished(() => void site.close())
  const first = await start(join(home, "first"))
  await first.send({ _tag: "RunAction", id: "NewProfile" })
  await first.until("a second profile", ({ overlay }) => overlay !== null)
  await first.send({ _tag: "OpenTab", input: site.url("pinned") })
  await first.until("the page", ({ tabs }) => tabs[0]?.title === "Page pinned")
  await first.send({ _tag: "RunAction", id: "TogglePin" })
  await first.send({ _tag: "SetAddressBar", place: "TopBar" })
  await first.send({ _tag: "OpenTab", input: "vesk://settings/profiles" })
  await press(first, "Configurer Dropbox")
  await typePassphrase(first)
  await userOf(() => first).press("Tab")
  await typePassphrase(first)
  await press(first, "Créer dans Dropbox")
  await first.untilShown("Dernière synchronisation à", "Overlay")

  const joining = await start(join(home, "second"), "--configure-ferrune-sync")
  await press(joining, "Rejoindre Dropbox")
  await typePassphrase(joining)
  await press(joining, "Rejoindre via Dropbox")
  await press(joining, "Activer")
  const joined = await joining.until("the pin", ({ tabs, sync }) => tabs.length === 1 && sync?.busy === false)
  expect(sharedOf(joined)).toEqual(sharedOf(await first.state()))

  // Who reads in a pinned tab leaves the pin where it is.
  await first.runInPage((await first.state()).tabs[0]!.id, `location.href = "/read"`)
  await first.until("the next page", ({ tabs }) => tabs[0]?.title === "Page read")
  const exchange = async () => {
    const { sync: before } = await joining.state()
    await press(joining, "Synchroniser")
    return joining.until("the exchange", ({ sync }) => sync?.busy === false && sync.lastSync !== before?.lastSync)
  }
  await joining.send({ _tag: "RenameProfile", id: joined.activeProfileId, name: "Atelier" })
  await exchange()
  await first.ask({ _tag: "SkipTime", milliseconds: 60_000 })
  const { tabs } = await first.until("the new name", ({ profiles }) => profiles[1]?.name === "Atelier")
  expect(tabs.map(({ url }) => url)).toEqual([site.url("read")])
  expect((await exchange()).tabs.map(({ url }) => url)).toEqual([site.url("pinned")])
})
