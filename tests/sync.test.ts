/*
 * Runs whole browsers that share their profiles, pins and settings through a Dropbox folder in a
 * temporary home. makeHome() lays out that home, createInDropbox() sets up the first device by way
 * of the interface, and then either a second device joins it or the first one comes back after
 * losing files. The helpers press buttons by their French labels and wait for the interface at
 * each step. Cleanup is registered where a thing is made and runs in reverse order, so browsers
 * quit before their home is removed.
 */
import { mkdirSync, realpathSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { type BrowserState, DEFAULT_PROFILE_ID, DEFAULT_THEME_ID } from "@ferrune/protocol"
import { expect, onTestFinished, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

const isLinux = process.platform === "linux"

/**
 * Answers the three calls of secret-tool with one file. search succeeds either way but prints
 * "found" only if there is a key, lookup fails without one, and store reads the key from its
 * input. Further arguments are ignored, so there is one key per home.
 */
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
  // Resolves symbolic links, so that HOME and the paths built from it name the real folder.
  const home = realpathSync(folder.path)
  // Registered before any browser starts and therefore run last, when the browsers no longer use
  // the folder.
  onTestFinished(() => {
    vi.unstubAllEnvs()
    folder.remove()
  })
  mkdirSync(join(home, "Dropbox", "Ferrune Browser"), { recursive: true })
  writeFileSync(join(home, "secret-tool"), KEY_STORE, { mode: 0o700 })
  vi.stubEnv("HOME", home)
  // The home comes first in PATH, so its secret-tool is found before one that the system may have.
  vi.stubEnv("PATH", `${home}:${process.env.PATH}`)
  return home
}

const start = async (folder: string, ...args: ReadonlyArray<string>) => {
  const browser = await DrivenBrowser.start(folder, ...args)
  // Runs also after a test has quit the browser itself, so a second quit() must do no harm.
  onTestFinished(async () => void (await browser.quit()))
  return browser
}

const press = async (browser: DrivenBrowser, label: string) => {
  // The expression is kept as text and evaluated anew for the check and for the click, so the
  // click doesn't rest on an element found earlier. A disabled button counts as absent.
  const button = `[...document.querySelectorAll("button")].find((b) => b.innerText === "${label}" && !b.disabled)`
  await expect.poll(() => browser.run(`!!${button}`, "Overlay"), PATIENCE).toBe(true)
  await browser.run(`${button}.click()`, "Overlay")
}

const typePassphrase = async (browser: DrivenBrowser) => {
  // Keys go to whatever has the focus, so typing waits until that is a password field.
  await expect.poll(() => browser.run("document.activeElement.type", "Overlay"), PATIENCE).toBe("password")
  await userOf(() => browser).type("correct horse battery")
}

const createInDropbox = async (browser: DrivenBrowser) => {
  await browser.send({ _tag: "OpenTab", input: "vesk://settings/profiles" })
  await press(browser, "Configurer Dropbox")
  await typePassphrase(browser)
  // The passphrase is asked for twice, and Tab leads to the second field.
  await userOf(() => browser).press("Tab")
  await typePassphrase(browser)
  await press(browser, "Créer dans Dropbox")
  // The time of the last synchronisation appears once the first exchange is through.
  await browser.untilShown("Dernière synchronisation à", "Overlay")
}

/**
 * What two devices have to agree on. Tabs outside the pinned zone belong to one device and are
 * left out; ids are compared, so a joined profile must be the same one and not a copy.
 */
const sharedOf = ({ profiles, tabs, folders, addressBar }: BrowserState) => ({
  profiles: profiles.map(({ id, name, themeId }) => ({ id, name, themeId })),
  pins: tabs.filter(({ zone }) => zone === "Pinned").map(({ url, folder }) => ({ url, folder })),
  folders,
  addressBar,
})

test.runIf(isLinux)("two devices come to share profiles, pins and settings", async () => {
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
  await createInDropbox(first)

  // Both devices live in one home, and so share the Dropbox folder and the key store.
  const joining = await start(join(home, "second"), "--configure-ferrune-sync")
  await press(joining, "Rejoindre Dropbox")
  await typePassphrase(joining)
  await press(joining, "Rejoindre via Dropbox")
  await press(joining, "Activer")
  // One tab and an idle sync mean that the pin has arrived and the exchange is over.
  const joined = await joining.until("the pin", ({ tabs, sync }) => tabs.length === 1 && sync?.busy === false)
  expect(sharedOf(joined)).toEqual(sharedOf(await first.state()))

  // Who reads in a pinned tab leaves the pin where it is.
  await first.runInPage((await first.state()).tabs[0]!.id, `location.href = "/read"`)
  await first.until("the next page", ({ tabs }) => tabs[0]?.title === "Page read")
  // The time of the last exchange is noted before the button is pressed, so an idle state from
  // before isn't taken for the new one.
  const exchange = async () => {
    const { sync: before } = await joining.state()
    await press(joining, "Synchroniser")
    return joining.until("the exchange", ({ sync }) => sync?.busy === false && sync.lastSync !== before?.lastSync)
  }
  await joining.send({ _tag: "RenameProfile", id: joined.activeProfileId, name: "Atelier" })
  await exchange()
  // Nobody presses the button on this device. A skipped minute has to be enough for it to fetch
  // the new name by itself.
  await first.ask({ _tag: "SkipTime", milliseconds: 60_000 })
  const { tabs } = await first.until("the new name", ({ profiles }) => profiles[1]?.name === "Atelier")
  // The first device stays on the page it went to, while the next exchange still gives the other
  // the pin's own address.
  expect(tabs.map(({ url }) => url)).toEqual([site.url("read")])
  expect((await exchange()).tabs.map(({ url }) => url)).toEqual([site.url("pinned")])
})

test.runIf(isLinux)(
  "what lost files held of the profiles and pins comes back, however late the folder does",
  async () => {
    const home = makeHome()
    const site = await startSite()
    onTestFinished(() => void site.close())
    const folder = join(home, "first")
    // The default profile's files lie in the data folder itself, those of any other below
    // profiles/ under its id.
    const other = join(folder, "profiles", "0123abcd")
    mkdirSync(other, { recursive: true })
    const icon = { _tag: "Glyph", name: "home" }
    const profiles = ["default", "0123abcd"].map((id) => ({ id, name: `Named ${id}`, themeId: DEFAULT_THEME_ID, icon }))
    writeFileSync(join(folder, "profiles.json"), JSON.stringify({ profiles, active: "default" }))
    const tab = (zone: string, name: string) => ({ zone, url: site.url(name) })
    writeFileSync(join(folder, "sidebar.json"), JSON.stringify([tab("Pinned", "home")]))
    writeFileSync(join(other, "sidebar.json"), JSON.stringify([tab("Pinned", "work"), tab("Today", "today")]))
    const before = await start(folder)
    await createInDropbox(before)
    await before.quit()

    // The list of profiles is lost, but the second profile's own sidebar.json stays where it is.
    for (const name of ["profiles.json", "sidebar.json", "layout.json"]) rmSync(join(folder, name))
    // Without the folder this start has nothing to restore from, and reports a problem instead.
    renameSync(join(home, "Dropbox"), join(home, "away"))
    const alone = await start(folder)
    await alone.until("a failure", ({ sync }) => sync?.problem !== null)
    // Changed while the folder is away. Both this name and the address bar have to win over the
    // older values that come back with it.
    await alone.send({ _tag: "RenameProfile", id: DEFAULT_PROFILE_ID, name: "Renamed" })
    await alone.until("the name", ({ profiles }) => profiles[0]?.name === "Renamed")
    await alone.send({ _tag: "SetAddressBar", place: "TopBar" })
    await alone.quit()

    renameSync(join(home, "away"), join(home, "Dropbox"))
    const after = await start(folder)
    const urls = ({ tabs }: BrowserState) => tabs.map(({ url }) => url)
    const back = await after.until("all profiles", ({ profiles, tabs }) => profiles.length === 2 && tabs.length > 0)
    // "Renamed" is the name given meanwhile, and "Named 0123abcd" comes from before the loss.
    expect([back.profiles.map(({ name }) => name), urls(back)]).toEqual([
      ["Renamed", "Named 0123abcd"],
      [site.url("home")],
    ])
    expect(back.addressBar).toBe("TopBar")
    await after.send({ _tag: "SelectProfile", id: back.profiles[1]!.id })
    const shown = await after.until("the other profile", ({ activeProfileId }) => activeProfileId === "0123abcd")
    // The Today tab returns beside the pin, since this profile's file wasn't among the lost ones.
    expect(urls(shown)).toEqual([site.url("work"), site.url("today")])
  },
)
