/*
 * Starts the browser in fresh data folders and checks what a user meets at a first start: the
 * introductory steps, a link given at the start, desktop icons, early typing, a wallet's question
 * and the languages sent to sites. newcomer prepares the folders, the site and the environment,
 * and has to come before the start. The tests put the running browser into one shared variable,
 * which the helpers and the cleanup read when they are called. Tests that need a screen open it
 * themselves and are skipped without its tools.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect, it, onTestFinished, vi } from "vitest"
import { missingTools, openScreen } from "../bench/keys/screen.ts"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

let browser: DrivenBrowser
/**
 * Takes a function and not the browser itself, because the variable is still empty here and is set
 * anew at each start.
 */
const { press } = userOf(() => browser)

/**
 * While the overlay has no such heading, the script yields undefined, the comparison fails and the
 * wait goes on.
 */
const untilStep = (title: string) =>
  vi.waitFor(
    async () =>
      expect(
        await browser.run(`document.querySelector("[aria-labelledby=ob-title] > * > h2")?.innerText`, "Overlay"),
      ).toBe(title),
    PATIENCE,
  )

/** Where no other browser has been used. */
const newcomer = async () => {
  const [folder, elsewhere, site] = [freshFolder(), freshFolder(), await startSite()]
  // Callbacks of onTestFinished run in reverse order, so a screen that was opened earlier closes
  // after the browser has quit. The browser may be unset if its start failed, hence the question
  // mark.
  onTestFinished(async () => {
    await browser?.quit()
    site.close()
    folder.remove()
    elsewhere.remove()
  })
  vi.stubEnv("XDG_CONFIG_HOME", elsewhere.path)
  // homedir() follows HOME on Linux, so tests that write into the home folder reach this temporary
  // one, provided they call it after this line.
  vi.stubEnv("HOME", elsewhere.path)
  return { folder: folder.path, link: site.url("linked") }
}

/**
 * Exactly one entry ends the wait. A link that was opened twice would run into the timeout.
 */
const untilLinkOpens = () => browser.until("the link of the first start", ({ razaziVavs }) => razaziVavs.length === 1)

it.runIf(missingTools().length === 0)(
  "meets a new user with the first steps, once, and opens a link after them",
  async () => {
    const screen = await openScreen()
    onTestFinished(screen.close)
    const { folder, link } = await newcomer()
    browser = await DrivenBrowser.startIn(screen.env, folder, "--configure-ferrune-sync", link)
    await untilStep("Welcome to Ferrune")
    const { overlay, razaziVavs } = await browser.state()
    // The link is held back while the steps are shown: the list is still empty here and fills once
    // the overlay is closed.
    expect([overlay, razaziVavs]).toEqual([{ _tag: "Intro", onboarding: true }, []])
    await browser.send({ _tag: "CloseOverlay" })
    await untilLinkOpens()

    // SIGKILL leaves the process no chance to save anything on its way out, so the second start
    // can know of the finished steps only from what was already stored.
    await browser.quit("SIGKILL")
    browser = await DrivenBrowser.startIn(screen.env, folder)
    expect((await browser.state()).overlay).toBeNull()
  },
)

it("opens the link at once where nobody could end the first steps, and leads through them by keyboard when asked", async () => {
  const { folder, link } = await newcomer()
  browser = await DrivenBrowser.startAsItIs(folder, link)
  await untilLinkOpens()
  expect((await browser.state()).overlay).toBeNull()

  await browser.send({ _tag: "RunAction", id: "ShowOnboarding" })
  for (const title of ["Welcome to Ferrune", "Make it yours"]) {
    await untilStep(title)
    await press("Enter")
  }
  await untilStep("Open links in Ferrune")
  // The first two steps go on with Enter alone. Here the focus has to move by one before Enter
  // ends the steps.
  await press("Tab")
  await press("Enter")
  await browser.until("the browser behind the intro", ({ overlay }) => overlay === null)
})

it("leaves the desktop as it is, but for the icons that started Chromium on the browser's data", async () => {
  const { folder } = await newcomer()
  const desktop = join(homedir(), "Schreibtisch")
  mkdirSync(desktop)
  // XDG_CONFIG_HOME and HOME are the same folder here, so this settings file lies in the
  // configuration folder and its $HOME leads to the folder made above.
  writeFileSync(join(homedir(), "user-dirs.dirs"), 'XDG_DESKTOP_DIR="$HOME/Schreibtisch"\n')
  const icon = (data: string) => `[Desktop Entry]\nExec=/usr/bin/chromium "--user-data-dir=${data}" --app-id=a`
  writeFileSync(join(desktop, "earlier.desktop"), icon(join(folder, "Chromium")))
  // This path begins with the whole of the other one. A comparison by prefix would remove this
  // icon too, so its survival shows that the full path counts.
  writeFileSync(join(desktop, "other.desktop"), icon(join(folder, "Chromium 2")))
  // The second round shows that a later start leaves the remaining icon alone as well. The word is
  // the message of a failing check.
  for (const start of ["first", "second"]) {
    browser = await DrivenBrowser.start(folder)
    expect(readdirSync(desktop), start).toEqual(["other.desktop"])
    await browser.quit()
  }
})

const untilTyped = (text: string) => {
  const typed = () => browser.run(`document.querySelector("input")?.value`, "Overlay")
  return vi.waitFor(async () => expect(await typed()).toBe(text), PATIENCE)
}
it("types a letter with its accent from the start page into the command bar", async () => {
  const { folder } = await newcomer()
  browser = await DrivenBrowser.start(folder)
  // Keys sent before the page listens and has the focus would be lost, so both are awaited.
  const hasKeyboard = `document.querySelector("[data-typing-opens]") !== null && parent.document.hasFocus()`
  await vi.waitUntil(() => browser.run(hasKeyboard), PATIENCE)
  // The key that goes down is the bare letter, while the text that arrives has the accent. For ê,
  // NFD gives e and a combining circumflex, so the events carry e and then ê; for t, both carry t.
  const letters = [..."être"].flatMap((text) => [
    { type: "rawKeyDown", key: text.normalize("NFD").charAt(0) },
    { type: "char", key: text, text },
  ])
  for (const parameters of [{ type: "rawKeyDown", key: "Dead", code: "BracketLeft" }, ...letters])
    await browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters })
  await untilTyped("être")
})

it.runIf(missingTools().length === 0)("loses no letter that is the first thing typed in a new window", async () => {
  const screen = await openScreen()
  onTestFinished(screen.close)
  const { folder } = await newcomer()
  writeFileSync(join(folder, "intro.json"), '{"played":true}')
  browser = await DrivenBrowser.startIn(screen.env, folder)
  // A script that ran there first would hide the fault.
  const window = () => screen.xdotool("getwindowfocus", "getwindowname").catch(() => "")
  // The call fails while no window has the focus. That becomes an empty text, which doesn't
  // contain the name, and the wait goes on.
  await vi.waitUntil(async () => (await window()).includes("Ferrune"), PATIENCE)
  await screen.xdotool("key", "a")
  await untilTyped("a")
})

/** A desktop whose wallet answers nobody until its user does. */
const lockWallet = async (folder: string) => {
  // The bus starts the script when somebody calls the wallet's name. The script never takes that
  // name, so callers are left waiting. It writes its process number under another name and then
  // renames the file, so that a reader never finds it half written, and exec keeps that number for
  // the sleep.
  const [services, wallet] = [join(folder, "dbus-1", "services"), join(folder, "wallet")]
  mkdirSync(services, { recursive: true })
  writeFileSync(wallet, `#!/bin/sh\necho $$ > "$0.new"; mv "$0.new" "$0.pid"; exec sleep 600\n`, { mode: 0o700 })
  writeFileSync(
    join(services, "org.kde.kwalletd5.service"),
    `[D-BUS Service]\nName=org.kde.kwalletd5\nExec="${wallet}"\n`,
  )
  const bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"], {
    stdio: ["ignore", "pipe", "ignore"],
    env: { ...process.env, XDG_DATA_HOME: folder, XDG_DATA_DIRS: folder },
  })
  onTestFinished(() => void bus.kill())
  const [address] = await once(bus.stdout, "data")
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: String(address).trim(), XDG_CURRENT_DESKTOP: "KDE", KDE_SESSION_VERSION: "5" },
    untilAsked: () => vi.waitUntil(() => existsSync(`${wallet}.pid`), PATIENCE),
    // Ends the sleeping process, after which the bus can tell the waiting callers that the service
    // failed.
    refuse: () => process.kill(Number(readFileSync(`${wallet}.pid`, "utf8"))),
  }
}

it.runIf(missingTools("dbus-daemon").length === 0)(
  "puts no window over the question for the wallet's password",
  async () => {
    const screen = await openScreen()
    onTestFinished(screen.close)
    const { folder, link } = await newcomer()
    writeFileSync(join(folder, "intro.json"), '{"played":true}')
    const wallet = await lockWallet(folder)
    const windows = () => screen.xdotool("search", "--onlyvisible", "--name", "Ferrune").catch(() => "")
    // Not awaited yet, because the windows have to be counted while the wallet still keeps its
    // caller waiting.
    const starting = DrivenBrowser.startIn({ ...screen.env, ...wallet.env }, folder, link)
    await wallet.untilAsked()
    await wait(2_000)
    const early = await windows()
    wallet.refuse()
    browser = await starting
    // Checked only now, when the variable holds the new browser, so that the cleanup can quit it
    // even if this fails.
    expect(early).toBe("")
    await browser.until("the page", ({ razaziVavs }) => razaziVavs[0]?.title === "Page linked")
    // Shows that the same search does find the window once there is one, so the empty result above
    // means something.
    expect(await windows()).not.toBe("")
  },
)

it("asks sites for the languages of the system", async () => {
  const { folder, link } = await newcomer()
  vi.stubEnv("LC_ALL", "de_DE.UTF-8")
  vi.stubEnv("LANGUAGE", "de_AT:de")
  browser = await DrivenBrowser.start(folder)
  await browser.send({ _tag: "OpenTab", input: new URL("/headers", link).href })
  const { activeTabId } = await browser.until("the page", ({ tabs }) => tabs.some(({ loading }) => !loading))
  const asked = `[navigator.languages.join(), JSON.parse(document.body.innerText)["accept-language"]]`
  // LANGUAGE decides and not LC_ALL, or de-DE would be in the list. In the header, each language
  // after the first weighs 0.1 less: 0.9, 0.8, 0.7.
  const languages = ["de-AT,de,en-US,en", "de-AT,de;q=0.9,en-US;q=0.8,en;q=0.7"]
  await vi.waitFor(async () => expect(await browser.runInPage(activeTabId ?? "", asked)).toEqual(languages), PATIENCE)
})
