/*
 * Drives a real browser through quits, kills, crashes and damaged files, and checks what its data
 * folder gives back at the next start. The hooks give every test a fresh folder and a running
 * browser; restart() puts a new browser on the same folder once the old one has ended, so
 * `browser` and `folder` are shared state that helpers read at call time. lasting() reduces a
 * state to what has to outlive the process, and arrangeDay() returns such a reduction for
 * comparison after a restart. filesHolding() looks at the folder itself, to show which text did or
 * didn't reach the disk.
 */
import { once } from "node:events"
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join, relative } from "node:path"
import { isDeepStrictEqual } from "node:util"
import {
  type ActionId,
  activeTabOf,
  type BrowserState,
  LayoutPrefs,
  PRESET_THEMES,
  type ShellCommand,
  type TabId,
} from "@ferrune/protocol"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { chromiumOf, DrivenBrowser, freshFolder, networkProcessOf, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

let site: Awaited<ReturnType<typeof startSite>>
let folder: ReturnType<typeof freshFolder>
/**
 * One home serves all tests here and goes in afterAll, while `folder` is made anew for each test.
 */
const home = freshFolder()
let browser: DrivenBrowser

beforeAll(async () => {
  site = await startSite()
  // beforeAll runs ahead of beforeEach, so both variables are set before the first browser starts.
  vi.stubEnv("GITHUB_API_URL", site.url("github"))
  // Files are saved below the home folder.
  vi.stubEnv("HOME", home.path)
})
afterAll(() => {
  site.close()
  home.remove()
})
beforeEach(async () => {
  folder = freshFolder()
  browser = await DrivenBrowser.start(folder.path)
})
afterEach(async () => {
  // The browser ends before its folder is removed, so that nothing still writes there. Some tests
  // have quit it by then, so quit() has to put up with a browser that is already gone.
  await browser.quit()
  folder.remove()
})

/**
 * Takes a function instead of the browser, because beforeEach and restart() replace `browser`.
 */
const user = userOf(() => browser)
const act = (id: ActionId) => browser.send({ _tag: "RunAction", id })
const showing = async (name: string): Promise<TabId> => {
  // The title alone isn't enough: a tab that sleeps or wakes can carry its title while its page
  // isn't there to run code in.
  const shows = (state: BrowserState) => {
    const tab = activeTabOf(state)
    return tab?.title === `Page ${name}` && !tab.loading && !tab.waking && !tab.asleep
  }
  // The `!` rests on the condition above, which accepts no state without an active tab.
  return (await browser.until(name, shows)).activeTabId!
}
const open = async (name: string, host = "127.0.0.1") => {
  // Another host name leads to the same server but counts as a different site, and gives a word
  // that can be searched for on the disk.
  await browser.send({ _tag: "OpenTab", input: site.url(name).replace("127.0.0.1", host) })
  return showing(name)
}
const addProfile = async (action: "NewProfile" | "NewPrivateProfile") => {
  // Counted before the action, so that the wait below sees one more profile than there was. It
  // waits for the overlay too, or CloseOverlay could be sent before there is one to close.
  const { profiles } = await browser.state()
  await act(action)
  await browser.until("a profile", (state) => state.profiles.length > profiles.length && state.overlay !== null)
  await browser.send({ _tag: "CloseOverlay" })
}
/**
 * With max-age the cookie is a lasting one; without it, it would be a session cookie. localStorage
 * is filled as well, since the two are stored separately.
 */
const signIn = (tab: TabId, name: string) =>
  browser.runInPage(tab, `document.cookie = "user=${name}; max-age=1000"; localStorage.user = "${name}"`)
const signedIn = (tab: TabId) => browser.runInPage(tab, "[document.cookie, localStorage.user]")

/** All that is to last, without what is new in every run. */
const lasting = (state: BrowserState) => ({
  ...Object.fromEntries(Object.keys(LayoutPrefs.fields).map((name) => [name, state[name as keyof BrowserState]])),
  windowButtonsShown: state.windowButtons !== "Hidden",
  agents: state.agent.enabled,
  usageSharing: state.usageSharing,
  archiveAfter: state.archive.after,
  themes: state.themes,
  profiles: state.profiles.map(({ id, name, icon, themeId }) => ({ id, name, icon, themeId })),
  permissions: state.site?.permissions,
  liveFolders: state.liveFolders.map(({ id, name, collapsed }) => ({ id, name, collapsed })),
  folders: state.folders,
  tabs: state.tabs.map(({ url, zone, name, folder }) => ({ url, zone, name, folder })),
  active: activeTabOf(state)?.url,
  splits: state.splits.map(({ id, sizes }) => ({ id, sizes })),
  closedTabs: state.closedTabs,
})
type Lasting = ReturnType<typeof lasting>

/** Changes every setting from what it is at first. */
const choose = async ({ activeProfileId: id }: BrowserState) => {
  // Each value has to differ from the one at the start, because arrangeDay() fails for any key of
  // lasting() that stayed the same. A field added to LayoutPrefs turns up in lasting() by itself,
  // so it needs a change here as well.
  const choices: ReadonlyArray<ShellCommand> = [
    { _tag: "ResizeSidebar", width: 300 },
    { _tag: "EndSidebarResize" },
    { _tag: "SetAddressBar", place: "TopBar" },
    { _tag: "SetWindowOpacity", opacity: 0.8 },
    { _tag: "SetConfirmQuit", confirm: false },
    { _tag: "SetMemorySaver", mode: "Maximum" },
    { _tag: "SetBetaUpdates", enabled: true },
    { _tag: "SetSearchEngine", engine: { _tag: "Custom", template: "https://search.example/?q=%s" } },
    { _tag: "SetWindowButtonsShown", shown: false },
    { _tag: "SetAppIcon", icon: "Ember" },
    { _tag: "SetArchiveAfter", after: "7Days" },
    { _tag: "SetUsageSharing", enabled: true },
    { _tag: "SetSitePermission", permission: "Camera", setting: "Allow" },
    { _tag: "RenameProfile", id, name: "Renamed" },
    { _tag: "SetProfileIcon", id, icon: { _tag: "Emoji", emoji: "🦊" } },
    { _tag: "SelectTheme", id: PRESET_THEMES[4]!.id },
    { _tag: "SetThemeMode", mode: "Dark" },
  ]
  // Sent one after the other, as some build on the one before: EndSidebarResize ends the resize
  // that ResizeSidebar began.
  for (const choice of choices) await browser.send(choice)
  // ToggleSidebar comes last, so the hidden sidebar that arrangeDay() waits for shows that the
  // choices before it were sent.
  for (const action of ["ToggleAgentControl", "NewPullRequestsFolder", "ToggleSidebar"] as const) await act(action)
}

const arrangeDay = async (): Promise<Lasting> => {
  // Taken before any tab opens, so that tabs, folders, splits and the active address have to
  // differ afterwards, too.
  const before = lasting(await browser.state())
  // The elements are awaited from left to right, so the four tabs open in this order and each id
  // belongs to its page.
  const [first, second, closed, left] = [await open("a"), await open("b"), await open("c"), await open("d")]
  // Opened last, e is the shown tab, which SplitWithTab further down puts d beside. Afterwards d
  // is the active one, which is why the tests wait for showing("d").
  await open("e")
  await browser.send({ _tag: "MoveTab", id: first, zone: "Pinned", index: 0 })
  await browser.send({ _tag: "CreateFolder", at: first, add: second })
  await browser.send({ _tag: "RenameTab", id: second, name: "Named" })
  await browser.send({ _tag: "SplitWithTab", id: left, side: "Left" })
  await browser.send({ _tag: "CloseTab", id: closed })
  await choose(await browser.state())
  const day = await browser.until("the day's work", (state) => state.closedTabs === 1 && !state.sidebarVisible)
  // Of the five tabs a to e, c was closed, which leaves four; a and b share the folder, d and e
  // the split.
  expect([day.folders.length, day.splits.length, day.tabs.length]).toEqual([1, 1, 4])
  const after = lasting(day)
  // Collects the names that are equal before and after. Comparing that list with an empty one
  // makes a failure name the settings that were missed.
  const isSame = (name: string) => isDeepStrictEqual(after[name as keyof Lasting], before[name as keyof Lasting])
  expect(Object.keys(after).filter(isSame)).toEqual([])
  return after
}

/**
 * Doesn't end the old browser: the caller must have quit or killed it first, or two would use one
 * folder. The new one takes its place in `browser`, so afterEach quits that.
 */
const restart = async () => {
  browser = await DrivenBrowser.start(folder.path)
}

/**
 * Searches the raw bytes of each file below the data folder in both encodings, since Chromium's
 * stores hold some strings with two bytes to a character. The results are relative paths such as
 * "history.json".
 */
const filesHolding = (text: string) =>
  readdirSync(folder.path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => ["utf8", "utf16le"].some((as) => readFileSync(file).includes(text, 0, as as BufferEncoding)))
    .map((file) => relative(folder.path, file))

test("quitting at once loses nothing, and each profile keeps its own logins; the private one keeps none", async () => {
  await signIn(await open("home"), "ada")
  await addProfile("NewPrivateProfile")
  // The host name holds "confidential-", so one search after the quit covers this page and the
  // download below.
  await open("confidential-login", "confidential-site.localhost")
  // Chromium remembers zoom by host, which is one more place where the private host name could be
  // written down.
  await act("ZoomIn")
  // This address leads to a download and not to a page, so the wait is for the file and not for a
  // title.
  await browser.send({ _tag: "OpenTab", input: site.url("saved").replace("127.0.0.1", "confidential-files.localhost") })
  await browser.until("the file", ({ downloads }) => downloads[0]?.state === "Completed")
  await addProfile("NewProfile")
  const day = await arrangeDay()
  // The sign-in is the last thing before the quit, with no wait for it to reach the disk; quit()
  // itself has to see to that.
  await signIn(await showing("d"), "grace")
  expect(await browser.quit()).toBe(0)
  expect(filesHolding("confidential-")).toEqual([])
  // The counterpart of the empty result above: an ordinary address is found, so the search does
  // work on these files.
  expect(filesHolding(site.url("home"))).toContain("history.json")

  await restart()
  expect(await signedIn(await showing("d"))).toEqual(["user=grace", "grace"])
  // The private profile comes last of the three, though it was made second. slice(0, 2) keeps the
  // two that are expected back.
  expect(lasting(await browser.state())).toEqual({ ...day, profiles: day.profiles.slice(0, 2) })
  // The tab of page c was closed before the quit, so its title has to come from what was saved.
  await user.typeAfter("Ctrl+T", "page c")
  await browser.untilShown("Page c", "Overlay")
  await act("PreviousProfile")
  expect(await signedIn(await showing("home"))).toEqual(["user=ada", "ada"])
  // The choices were made in the other profile. This one still has "12Hours" and "Ask" where that
  // one has "7Days" and "Allow".
  const { archive, site: shown } = await browser.state()
  expect([archive.after, shown?.permissions.Camera]).toEqual(["12Hours", "Ask"])
})

test("who logs out of the desktop with the browser open stays signed in", async () => {
  // Chromium writes its own cookies after half a minute, or as it ends.
  await browser.quit()
  await restart()
  // Without max-age this is a session cookie, which a browser normally drops when it ends. Here it
  // has to outlast the restart.
  await browser.runInPage(await open("home"), `document.cookie = "session=1"`)
  await open("other")
  // The signal waits for exactly one such file, so that the cookie doesn't depend on what Chromium
  // still manages to write as it ends.
  const files = () => readdirSync(join(folder.path, "Chromium")).filter((name) => name.startsWith("Ending Cookies"))
  await vi.waitFor(() => expect(files()).toHaveLength(1), PATIENCE)
  // A negative number addresses the whole process group, so the signal reaches Chromium's helpers
  // along with it. The main process then still has to end with code 0.
  process.kill(-chromiumOf(browser), "SIGTERM")
  expect(await browser.quit()).toBe(0)
  await restart()
  expect(await browser.runInPage(await showing("other"), "document.cookie")).toBe("session=1")
})

test("the password in a page's address is neither shown nor kept", async () => {
  for (const address of [site.url("secret"), "http://127.0.0.1:1/"])
    await browser.send({ _tag: "OpenTab", input: address.replace("//", "//ann:hush-hush@") })
  // Waits for both outcomes, because the icon's address and the title of a failed page are each
  // derived from the address.
  const state = await browser.until("an icon and a failure", ({ tabs }) =>
    [tabs.some(({ favicon }) => favicon !== null), tabs.some(({ title }) => title.endsWith("127.0.0.1:1"))].every(
      Boolean,
    ),
  )
  // The state is searched as one string, so no field has to be named here.
  expect(JSON.stringify(state)).not.toContain("hush-hush")
  await browser.quit()
  expect(filesHolding("hush-hush")).toEqual([])
  // The visit itself was kept, icon included, so the password isn't missing merely because nothing
  // was written.
  expect(filesHolding("/icon.svg")).toContain("history.json")
})

/**
 * The note is put together from two parts, so that "confidential-note" doesn't stand in worker.js,
 * which lies in the folder that filesHolding() searches. The store is created in onupgradeneeded,
 * which comes before onsuccess when the database is new.
 */
const NOTING = `
  const opening = indexedDB.open("notes", 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore("notes")
  opening.onsuccess = () => {
    const note = (chrome.extension.inIncognitoContext ? "confidential" : "public") + "-note"
    opening.result.transaction("notes", "readwrite").objectStore("notes").put(note, 1)
  }`

test("what a private profile's extension stored, and a deleted profile, are gone at the start after a kill", async () => {
  await browser.quit()
  // Chromium's extension ids have 32 letters from a to p, and this folder name keeps to that form,
  // with the version below it.
  const extension = join(folder.path, "Extensions", "abcdefghijklmnopabcdefghijklmnop", "1.0")
  mkdirSync(extension, { recursive: true })
  const manifest = { manifest_version: 3, version: "1.0", name: "Notes", background: { service_worker: "worker.js" } }
  writeFileSync(join(extension, "manifest.json"), JSON.stringify(manifest))
  writeFileSync(join(extension, "worker.js"), NOTING)
  await restart()
  await addProfile("NewPrivateProfile")
  // The note has to be on the disk before the kill, or finding none after the restart would prove
  // nothing.
  await vi.waitFor(() => expect(filesHolding("confidential-note")).toHaveLength(1), PATIENCE)
  await browser.quit("SIGKILL")
  // Recreates a deletion that was cut short: the profile's folder is still there, and
  // pending-clearings.json says that it is to go.
  const deleted = join(folder.path, "profiles", "deleted")
  mkdirSync(deleted, { recursive: true })
  const clearing = { profile: "deleted", deleted: true, since: 0, history: true, cookies: true, cache: true }
  writeFileSync(join(folder.path, "pending-clearings.json"), JSON.stringify([clearing]))
  await restart()
  // Polled, as the clearing may still be under way when the start returns.
  await vi.waitFor(
    () => expect([filesHolding("confidential-note"), existsSync(deleted)]).toEqual([[], false]),
    PATIENCE,
  )
})

test("a pinned tab that leads to a file downloads it when it is asked for, not at each start, and rests", async () => {
  await browser.quit()
  // The fragment makes two different addresses of one file, so the two pins can be told apart.
  const pins = ["saved", "saved#again"].map((path) => ({ url: site.url(path), zone: "Pinned" }))
  writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(pins))
  // At rest no tab is active and all are asleep. This is the state both after the start and after
  // the download.
  const rested = () =>
    browser.until("rest", ({ activeTabId, tabs }) => activeTabId === null && tabs.every(({ asleep }) => asleep))
  await restart()
  const { tabs } = await rested()
  expect((await browser.state()).downloads).toEqual([])
  await browser.send({ _tag: "SelectTab", id: tabs[0]!.id })
  await browser.until("the file", ({ downloads }) => downloads[0]?.state === "Completed")
  // It hands on to the other one, which the user has not asked for.
  const { tabs: after, downloads } = await rested()
  // Both pins kept their addresses, and the count is still 1, so the second pin fetched nothing.
  expect([after.map(({ url }) => url), downloads.length]).toEqual([pins.map(({ url }) => url), 1])
})

test("after Chromium dies a hidden page loads when it is shown, with what was filled in; that is never on the disk", async () => {
  const text = "confidential-draft"
  await browser.send({ _tag: "OpenTab", input: site.url("form") })
  const tab = await showing("form 0")
  await user.type(text)
  // The page counts the characters in its title: "confidential-draft" has 18, so this waits for
  // "Page form 18" and thus for the last key.
  await showing(`form ${text.length}`)
  await browser.runInPage(tab, "field.blur()")
  await open("other")
  // The page must be hidden before the crash, since the shown page is treated differently: it
  // comes back without being selected.
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.hidden")).toBe(true), PATIENCE)
  // Ends Chromium alone. The main process lives on and has to start it again, so `browser` stays
  // in use.
  process.kill(chromiumOf(browser), "SIGKILL")
  await browser.until("the crash", ({ tabs }) => tabs.some(({ id, problem }) => id === tab && problem !== null))
  await browser.until("the shown page", (state) => activeTabOf(state)?.problem === null)
  // Repeated until the command goes through, as the interface may still be on its way back.
  await vi.waitFor(() => browser.send({ _tag: "SelectTab", id: tab }), PATIENCE)
  await browser.until("the form", (state) => state.activeTabId === tab && activeTabOf(state)?.problem === null)
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "field.value")).toBe(text), PATIENCE)
  await browser.quit()
  expect(filesHolding(text)).toEqual([])
})

test("after a kill a tab goes on to a server that never answers, and one that has to load shows its last picture", async () => {
  let answers = true
  const server = createServer((_, response) => {
    // Once `answers` is false the request is neither answered nor closed, so the page stays on its
    // way for good.
    if (answers) response.setHeader("content-type", "text/html").end("<title>Page pictured</title>")
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  await browser.send({ _tag: "OpenTab", input: url })
  await showing("pictured")
  // The picture has to be on the disk before the kill, as the restarted browser can't get it from
  // the server any more.
  await vi.waitFor(() => expect(readdirSync(join(folder.path, "snapshots"))).toHaveLength(1), PATIENCE)
  const id = await open("home")
  answers = false
  await browser.send({ _tag: "NavigateTab", id, input: `${url}next` })
  // SIGKILL allows no last write, so the new address must have been saved while its page was still
  // loading.
  await vi.waitFor(() => expect(readFileSync(join(folder.path, "sidebar.json"), "utf8")).toContain("/next"), PATIENCE)
  await browser.quit("SIGKILL")
  await restart()
  const { tabs } = await browser.until("the address", (state) => activeTabOf(state)?.url === `${url}next`)
  // This tab's page has to be loaded from the silent server, so the saved picture is all there is
  // to show.
  await browser.send({ _tag: "SelectTab", id: tabs.find((tab) => tab.url === url)!.id })
  // A width above 100 shows that the picture was really decoded. Without an image the comparison
  // is with undefined, which gives false.
  const picture = `document.querySelector(".pane img")?.naturalWidth > 100`
  await vi.waitFor(async () => expect(await browser.run(picture)).toBe(true), PATIENCE)
  // close() waits for open connections, and the unanswered requests hold some.
  server.closeAllConnections()
  server.close()
})

test("when Chromium's network process dies, a page on its way still arrives, and the interface gets its files", async () => {
  let asked = 0
  const late = createServer(({ url }, response) => {
    // The first request for /late makes `asked` 1 and gets no answer; the second makes it 2 and
    // gets the page. Other paths aren't counted.
    if (url === "/late" && ++asked > 1) response.setHeader("content-type", "text/html").end("<title>Page late</title>")
  }).listen(0, "127.0.0.1")
  await open("home")
  await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${(late.address() as AddressInfo).port}/late` })
  // The request has reached the server, so the page is truly on its way when the process dies.
  await vi.waitFor(() => expect(asked).toBe(1), PATIENCE)
  process.kill(networkProcessOf(browser), "SIGKILL")
  await showing("late")
  // "no-store" passes by the cache, so the file has to come through the new network process.
  const file = `fetch("/icon.svg", { cache: "no-store" }).then(({ ok }) => ok)`
  await vi.waitFor(async () => expect(await browser.run(file)).toBe(true), PATIENCE)
  late.closeAllConnections()
  late.close()
})

test("what was on the disk when the main process was killed comes back, also from damaged files", async () => {
  const day = await arrangeDay()
  await signIn(await showing("d"), "ada")
  const file = (name: string) => join(folder.path, name)
  const read = (name: string) => readFileSync(file(name), "utf8")
  // The kill leaves no time for a last write, so each file must already hold the day's work.
  await vi.waitFor(() => {
    expect(JSON.parse(read("sidebar.json"))).toHaveLength(5)
    expect(read("sidebar.json")).toContain("split")
    expect(JSON.parse(read("closed-tabs.json"))).toHaveLength(1)
    expect(read("themes.json")).toContain("custom-")
  }, PATIENCE)
  await browser.quit("SIGKILL")

  await restart()
  expect(await signedIn(await showing("d"))).toEqual(["user=ada", "ada"])
  expect(lasting(await browser.state())).toEqual(day)
  await browser.quit()

  // Three kinds of damage: JSON cut off after 100 characters, a file of the right size full of
  // zero bytes, and valid JSON of a foreign shape.
  const damage = {
    "sidebar.json": read("sidebar.json").slice(0, 100),
    "profiles.json": "\0".repeat(statSync(file("profiles.json")).size),
    "themes.json": '{"version":2,"looks":{}}',
  }
  for (const [name, text] of Object.entries(damage)) {
    // The sound text goes to the backup before the file is overwritten. The other way round the
    // backup would hold the damage, too.
    writeFileSync(file(`${name}.bak`), read(name))
    writeFileSync(file(name), text)
  }
  writeFileSync(file("Chromium/interface-app.json"), "")
  rmSync(file("Chromium/Default/Sync Data"), { recursive: true })
  await restart()
  expect(await signedIn(await showing("d"))).toEqual(["user=ada", "ada"])
  expect(lasting(await browser.state())).toEqual(day)
  // Damaged files are kept under a name with ".corrupt-" in it. Cutting there gives back the old
  // name, so the result must match `damage` file by file, with the texts unchanged.
  const keptAside = readdirSync(folder.path).filter((name) => name.includes(".corrupt-"))
  expect(Object.fromEntries(keptAside.map((name) => [name.split(".corrupt-")[0], read(name)]))).toEqual(damage)
})
