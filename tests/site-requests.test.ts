/*
 * Checks what sites may ask of the browser and of its user: permissions, sign-ins, notifications,
 * icons, protected media and downloads. A local server plays the site, and the browser keeps its
 * data in a temporary folder. Calling quit and then start opens the same data again, which is how
 * tests see what is remembered. This replaces the browser variable, so the user and question
 * helpers get a function that reads it and not the browser itself. Permissions are kept by origin
 * and outlast a test, so some tests set theirs first.
 */
import { once } from "node:events"
import { mkdirSync, readdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState, Download, TabId } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { createCertificate } from "../packages/platform/src/chromium/serving/certificate.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { type MisbehavingServer, startServer } from "./misbehaving-server.ts"
import { PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * Made while the module loads, because start and the stubbed environment both need its path.
 */
const folder = freshFolder()
let server: MisbehavingServer
let browser: DrivenBrowser

const start = async () => {
  // The same path each time, so a second start finds what the first one stored. The running
  // browser has to be quit before, as its variable is overwritten here.
  browser = await DrivenBrowser.start(join(folder.path, "data"))
}

/** Opens an address in a new tab, which waits to be asked or for its title. */
const open = async (path: string, isOpen: (state: BrowserState) => boolean): Promise<TabId> => {
  await browser.send({ _tag: "OpenTab", input: `${server.origin}${path}` })
  const { activeTabId } = await browser.until(`${path} is open`, isOpen)
  // The new tab is known only by being the active one when isOpen holds, so the condition must not
  // fit a tab that was in front before.
  return activeTabId!
}

const isShown = ({ tabs, activeTabId }: BrowserState) =>
  tabs.some(({ id, title }) => id === activeTabId && title === "Site")

const setUp = async () => {
  // The downloads go where the desktop says, which is below the home folder.
  vi.stubEnv("HOME", folder.path)
  // Puts the user's configuration into the test's folder as well, where the Widevine test later
  // lays out a Chromium profile. It has to be set before the browser starts.
  vi.stubEnv("XDG_CONFIG_HOME", join(folder.path, "config"))
  server = await startServer()
  await start()
}

const tearDown = async () => {
  // The browser goes first, as it still uses the server and writes to the folder.
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("a site asks once for the place, and gets the same answer after a restart", async () => {
  // The time that the question takes counts too.
  const locate = `new Promise((done) => navigator.geolocation.getCurrentPosition(() => done("found"), ({ code }) => done(code), { timeout: 3000 }))`
  // Codes of the web's GeolocationPositionError. No position arrives here within the three
  // seconds, so a permission that was given shows as 3 and one that was refused as 1.
  const [DENIED, TIMED_OUT] = [1, 3]
  const tab = await open("/", isShown)
  // Not awaited yet: the page's promise stays open until the prompt is answered below.
  const answer = browser.runInPage(tab, locate)
  const { prompt, overlay } = await browser.until("the prompt shows", (state) => state.prompt !== null)
  expect([prompt, overlay]).toMatchObject([
    { origin: server.origin, permissions: ["Location"] },
    { _tag: "PermissionPrompt" },
  ])
  await browser.send({ _tag: "AnswerPermissionPrompt", id: prompt!.id, answer: "Allow" })
  expect(await answer).toBe(TIMED_OUT)
  expect((await browser.state()).site?.permissions.Location).toBe("Allow")

  await browser.quit()
  await start()
  const again = await open("/", isShown)
  expect(await browser.runInPage(again, locate)).toBe(TIMED_OUT)
  // A question that nobody answers ends in the same way.
  expect(await browser.state()).toMatchObject({ prompt: null, site: { permissions: { Location: "Allow" } } })
  await browser.send({ _tag: "SetSitePermission", permission: "Location", setting: "Block" })
  await browser.until("it is blocked", ({ site }) => site?.permissions.Location === "Block")
  expect(await browser.runInPage(again, locate)).toBe(DENIED)
  expect((await browser.state()).prompt).toBeNull()
})

test("a row of fast clicks that comes to lie on a prompt allows nothing, and a click after a rest does", async () => {
  const user = userOf(() => browser)
  const tab = await open("/", isShown)
  // An earlier test may have left an answer for this origin, and with one there would be no
  // prompt.
  await browser.send({ _tag: "SetSitePermission", permission: "Location", setting: "Ask" })
  await browser.runInPage(tab, "navigator.geolocation.getCurrentPosition(() => {}, () => {}); 1")
  await browser.until("the prompt shows", (state) => state.prompt !== null)
  await browser.untilShown("Allow Once", "Overlay")
  const place = "document.querySelector('.prompt .primary').getBoundingClientRect().toJSON()"
  const { x, y } = (await browser.run(place, "Overlay")) as DOMRect
  const isAllowed = async () => (await browser.state()).site?.permissions.Location === "Allow"
  // Eight clicks with 150 ms after each last at least 1.2 seconds, longer than the rest that is
  // enough below. So it is the pause since the last click that counts, and not how long the prompt
  // has been there.
  for (let clicks = 0; clicks < 8; clicks++) {
    await user.click(x + 9, y + 9)
    await wait(150)
  }
  expect(await isAllowed()).toBe(false)
  await wait(1000)
  await user.click(x + 9, y + 9)
  await vi.waitFor(async () => expect(await isAllowed()).toBe(true), PATIENCE)
  // Takes the answer back, so that it doesn't decide for the tests that follow.
  await browser.send({ _tag: "SetSitePermission", permission: "Location", setting: "Ask" })
})

test("a page's icon is no request in the user's name to another site", async () => {
  const asked: Array<string> = []
  const bank = createServer(({ url, headers }, response) => {
    // Notes for each request how it was made, from where and with which cookie, for instance
    // "no-cors cross-site undefined" for one without a cookie.
    if (url === "/pay") asked.push(`${headers["sec-fetch-mode"]} ${headers["sec-fetch-site"]} ${headers.cookie}`)
    response.setHeader("set-cookie", "user=ada; SameSite=Strict").setHeader("content-type", "text/html")
    response.end("<title>Site</title>")
  }).listen(0, "127.0.0.1")
  await once(bank, "listening")
  const bankUrl = `http://localhost:${(bank.address() as AddressInfo).port}`
  await browser.send({ _tag: "OpenTab", input: bankUrl })
  const { activeTabId: signedIn } = await browser.until("the bank", isShown)
  // The bank's page has the title Site too, so isShown alone would also fit the tab that is
  // already in front.
  const tab = await open("/", (state) => state.activeTabId !== signedIn && isShown(state))
  const iconOf = ({ tabs }: BrowserState) => tabs.find(({ id }) => id === tab)?.favicon
  const before = iconOf(await browser.state())
  const link = `Object.assign(document.createElement("link"), { rel: "icon", href: "${bankUrl}/pay" })`
  await browser.runInPage(tab, `document.head.append(${link}); 1`)
  const icon = iconOf(await browser.until("the icon", (state) => iconOf(state) !== before))
  const address = icon?.replace("vesk-icon://", "https://vesk-icon.invalid/")
  // Settles on an error as well, since what matters is that the interface has tried to show the
  // icon, not that it is a picture.
  const shown = `new Promise((done) => { const image = new Image(); image.onload = image.onerror = done; image.src = "${address}" })`
  await browser.run(`${shown}.then(() => 1)`)
  // Chromium itself may have asked for it as the page.
  expect(asked.filter((request) => request !== "no-cors cross-site undefined")).toEqual([])
  // Connections that are kept alive would hold up the closing of the server.
  bank.closeAllConnections()
  bank.close()
})

test("a click on a notification leads to its site: to the page that it is from, or to the one that a worker opens", async () => {
  const site = await open("/notifying", ({ tabs }) => tabs.some(({ title }) => title.endsWith("/notifying")))
  const asked = browser.runInPage(site, "Notification.requestPermission()")
  const { prompt } = await browser.until("the prompt shows", (state) => state.prompt !== null)
  await browser.send({ _tag: "AnswerPermissionPrompt", id: prompt!.id, answer: "Allow" })
  expect(await asked).toBe("granted")

  // Puts another tab in front, so that the click on the notification has something to change.
  await open("/", isShown)
  // Resolves when the notification is shown, as a click before that would find none.
  await browser.runInPage(
    site,
    `new Promise((shown) => Object.assign(new Notification("Hello"), { onshow: () => shown(), onclick: () => focus() }))`,
  )
  await browser.ask({ _tag: "ClickNotifications" })
  await browser.until("the page is shown", ({ activeTabId }) => activeTabId === site)

  await browser.runInPage(site, "everywhere(true)")
  await browser.ask({ _tag: "ClickNotifications" })
  await browser.until("the worker's page is shown", ({ tabs, activeTabId }) =>
    tabs.some(({ id, url }) => id === activeTabId && url.endsWith("/opened")),
  )
})

test("the menu of a notification blocks its site alone, also while another one's is on the screen", async () => {
  const notify = `Notification.requestPermission().then(
    () => new Promise((shown) => Object.assign(new Notification("Hello"), { onshow: () => shown(1) })),
  )`
  // One server under two host names gives two origins, each with permissions of its own.
  const sites = [server.origin, server.origin.replace("127.0.0.1", "localhost")]
  const tabs: Array<TabId> = []
  for (const input of sites) {
    await browser.send({ _tag: "OpenTab", input })
    const { activeTabId } = await browser.until(input, (state) => state.site?.origin === input && isShown(state))
    tabs.push(activeTabId!)
    await browser.send({ _tag: "SetSitePermission", permission: "Notifications", setting: "Allow" })
    await browser.runInPage(activeTabId!, notify)
  }
  await browser.ask({ _tag: "BlockNotifications" })
  // The state tells of the active tab's site alone, so each tab is selected before its setting is
  // read: the first must be blocked and the second still allowed.
  for (const [at, setting] of ["Block", "Allow"].entries()) {
    await browser.send({ _tag: "SelectTab", id: tabs[at]! })
    const isSet = ({ site }: BrowserState) => site?.origin === sites[at] && site?.permissions.Notifications === setting
    await browser.until(setting, isSet)
  }
  // Resolves only if a notification is really shown, so it proves that the second site can still
  // send them.
  await browser.runInPage(tabs[1]!, notify)
})

test("Escape stops a page from loading, once that has no use for the key", async () => {
  const tab = await open("/", isShown)
  const isLoading = ({ tabs }: BrowserState) => tabs.some(({ id, loading }) => id === tab && loading)
  const user = userOf(() => browser)
  await user.click(700, 500)
  // The page uses up the first Escape and then drops its handler. The navigation waits for a
  // timer, so that the script can return its 1 before the page begins to leave.
  await browser.runInPage(
    tab,
    `onkeydown = (event) => { onkeydown = null; event.preventDefault() }
    setTimeout(() => { location = "/never" }); 1`,
  )
  await browser.until("it is on its way", isLoading)
  // At first a page that leaves takes no input.
  await wait(1500)
  await user.press("Escape")
  await wait(1500)
  // The page has taken the first key, so the loading must go on; only the second Escape is left to
  // the browser.
  expect(isLoading(await browser.state())).toBe(true)
  await user.press("Escape")
  await browser.until("it stays", (state) => !isLoading(state))
})

test("Escape stops the first page of a tab too, which can then be tried again", async () => {
  const user = userOf(() => browser)
  const isLoading = ({ tabs, activeTabId }: BrowserState) =>
    tabs.some(({ id, loading }) => id === activeTabId && loading)
  const tab = await open("/never", isLoading)
  // The first round stops the page and loads it again, and the second one shows that the new
  // attempt can be stopped too.
  for (const again of [true, false]) {
    await wait(1500)
    await user.press("Escape")
    await browser.until("it has stopped", (state) => !isLoading(state))
    if (again) await browser.send({ _tag: "ReloadTab", id: tab })
    if (again) await browser.until("it is on its way again", isLoading)
  }
})

/** All that Chromium looks at before a page asks for keys. */
const fakeWidevine = (userFolder: string) => {
  // Written with a capital because the same name becomes the key in the hint file below.
  const Path = join(userFolder, "WidevineCdm", "4.10.0.0")
  const libraries = join(Path, "_platform_specific", `linux_${process.arch}`)
  const versions = { "x-cdm-module-versions": "4", "x-cdm-interface-versions": "10", "x-cdm-host-versions": "10" }
  mkdirSync(libraries, { recursive: true })
  // Empty, as it only has to be found: the test asks for access to the key system and never plays
  // anything.
  writeFileSync(join(libraries, "libwidevinecdm.so"), "")
  writeFileSync(
    join(Path, "manifest.json"),
    JSON.stringify({ version: "4.10.0.0", "x-cdm-codecs": "vp8", ...versions }),
  )
  // Lies beside the folder of the version and points to it, which is how Chromium finds the
  // version to load.
  writeFileSync(join(Path, "..", "latest-component-updated-widevine-cdm"), JSON.stringify({ Path }))
}

test("pages get Widevine where the user's Chromium has it, and the engine says whether they do", async () => {
  const access = `navigator.requestMediaKeySystemAccess("com.widevine.alpha", [
    { videoCapabilities: [{ contentType: 'video/webm; codecs="vp8"' }] },
  ]).then(() => "Ready", () => "Unsupported")`
  const isTold = (widevine: unknown) =>
    vi.waitFor(async () => expect(await browser.ask({ _tag: "Capabilities" })).toMatchObject({ widevine }), PATIENCE)
  // Before anything is laid out, the answer depends on the machine, so the engine is held to
  // whatever a page really gets.
  await isTold(await browser.runInPage(await open("/", isShown), access))

  fakeWidevine(join(folder.path, "config", "chromium"))
  // The module is looked for at the start, so the running browser wouldn't notice the new files.
  await browser.quit()
  await start()
  await isTold("Ready")
  expect(await browser.runInPage(await open("/", isShown), access)).toBe("Ready")
})

test("a server that wants a name and password gets them from the user", async () => {
  const tab = await open("/members", (state) => state.signIn !== null)
  const { signIn } = await browser.state()
  expect(signIn).toMatchObject({ realm: "Members", proxy: false })
  await browser.send({ _tag: "AnswerSignIn", id: signIn!.id, credentials: { username: "ada", password: "secret" } })
  await vi.waitFor(
    async () => expect(await browser.runInPage(tab, "document.body.textContent")).toBe("Welcome"),
    PATIENCE,
  )
  expect((await browser.state()).signIn).toBeNull()
})

test("a sign-in may have no realm, and goes when its tab goes elsewhere", async () => {
  const tab = await open("/", isShown)
  // With void the script returns at once. The promise of the fetch stays open for as long as the
  // question does.
  await browser.runInPage(tab, "void fetch('/intranet')")
  const { signIn } = await browser.until("it is asked", (state) => state.signIn !== null)
  expect(signIn?.realm).toBe("")
  await browser.runInPage(tab, "location.href = '/elsewhere'")
  await browser.until("it is gone", (state) => state.signIn === null && state.overlay === null)
})

type User = ReturnType<typeof userOf>

const click = (user: User) => user.click(700, 400)
/**
 * A new query each time makes this a real navigation, which brings the next 401 and with it the
 * next question.
 */
const AGAIN = "<script>setTimeout(() => { location.href = '?' + Math.random() })</script>"
/**
 * Reloads as soon as it is refused, and so asks again from a new document.
 */
const LOCATING = "<script>navigator.geolocation.getCurrentPosition(() => {}, () => location.reload())</script>"
/** To ever new servers, without waiting for an answer. */
const GOING_ON = `<script>
  const lead = () => { location.href = "https://" + String(Math.random()).slice(2) + ".localhost:" + location.search.slice(1) }
  setInterval(lead, 1000)
</script>`

test.each([
  ["a sign-in", { "www-authenticate": "Basic" }, AGAIN, click],
  ["the place", {}, LOCATING, click],
  ["trust in a certificate", {}, GOING_ON, (user: User) => user.press("F5")],
])(
  "a page that asks for %s again and again lets its user go, and may ask when they come back to it",
  async (_, headers, body, comeBack) => {
    // Only the pages that go on to ever new hosts use this server. Its own certificate is what the
    // browser asks about.
    const secure = await startServer(createCertificate())
    const pushy = createServer((_, response) => {
      response
        .writeHead("www-authenticate" in headers ? 401 : 200, { "content-type": "text/html", ...headers })
        .end(body)
    }).listen(0, "127.0.0.1")
    await once(pushy, "listening")
    const questions = questionsOf(() => browser)
    const asked = async () => {
      const { signIn, prompt } = await browser.state()
      // Something that differs from one question to the next: the id of a sign-in or a prompt, or
      // else the text that is shown. Undefined means that nothing is asked.
      return signIn?.id ?? prompt?.id ?? (await questions.shownText())
    }
    // Answers sign-ins and prompts only. The question about a certificate needs no answer here, as
    // its page moves on by itself every second.
    const refuse = async () => {
      const { signIn, prompt } = await browser.state()
      if (signIn) await browser.send({ _tag: "AnswerSignIn", id: signIn.id, credentials: null })
      if (prompt) await browser.send({ _tag: "AnswerPermissionPrompt", id: prompt.id, answer: "Dismiss" })
    }
    const { port } = pushy.address() as AddressInfo
    // The query carries the port of the secure server to the page's script, which cuts off the
    // question mark: "?45123" leads to a random name below localhost at port 45123.
    await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${port}/?${new URL(secure.origin).port}` })
    const seen = new Set<string>()
    // Thirty looks take at least 7.5 seconds, enough for a page without a limit to ask more often
    // than the five times expected below.
    for (let looks = 0; looks < 30; looks++) {
      const question = await asked()
      if (question !== undefined) {
        seen.add(question)
        await wait(200)
        await refuse()
      }
      await wait(250)
    }
    expect(seen.size).toBe(5)
    // A click between two documents goes nowhere.
    const isAskedAgain = async () => (await asked()) !== undefined || void (await comeBack(userOf(() => browser)))
    // Two seconds between the looks leave a question time to come up before the next click or key.
    await vi.waitUntil(isAskedAgain, { ...PATIENCE, interval: 2000 })
    // The pages would go on asking and navigating during the tests that follow.
    await browser.closeTabs()
    pushy.close()
    secure.close()
  },
)

test("a tab that was opened for a file closes", async () => {
  const tab = await open("/", isShown)
  const { tabs } = await browser.state()
  await browser.send({ _tag: "OpenTab", input: `${server.origin}/file` })
  const state = await browser.until("it is whole", ({ downloads }) => downloads[0]?.state === "Completed")
  // The tab for the file is gone again: there are as many as before, and the earlier one is back
  // in front.
  expect([state.tabs.length, state.activeTabId]).toEqual([tabs.length, tab])
})

test("a tab's files are listed, tried again, and remembered over a restart", async () => {
  const tab = await open("/", isShown)
  await browser.runInPage(tab, "location.href = '/slow-file'")
  const isBegun = ({ downloads }: BrowserState) => downloads[0]?.state === "Progressing"
  const { downloads } = await browser.until("the file arrives", isBegun)
  await browser.send({ _tag: "CancelDownload", id: downloads[0]!.id })
  await browser.until("it is cancelled", (state) => state.downloads[0]?.state === "Cancelled")
  await browser.send({ _tag: "RetryDownload", id: downloads[0]!.id })
  // Waits for bytes of the second attempt before the server may finish, so that the retry is seen
  // to run and not just its end.
  await browser.until("it arrives again", (state) => (state.downloads[0]?.receivedBytes ?? 0) > 0)
  server.finish()
  const done = await browser.until("it is whole", (state) => state.downloads[0]?.state === "Completed")
  expect(done.downloads[0]).toMatchObject({
    name: "slow.bin",
    receivedBytes: 200_000,
    url: `${server.origin}/slow-file`,
  })
  expect(readdirSync(join(folder.path, "Downloads"))).toContain("slow.bin")
  await browser.quit()
  await start()
  expect((await browser.state()).downloads).toEqual(done.downloads)
})

test("a download is dragged as its file", async () => {
  const input = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })
  const mouse = (type: string, x: number, y: number) =>
    input("Input.dispatchMouseEvent", { type, x, y, button: "left", buttons: 1, clickCount: 1 })
  const { downloads: earlier } = await browser.state()
  await browser.send({ _tag: "OpenTab", input: `${server.origin}/file` })
  // Files of earlier tests are in the list too, so a new one is told by an id that wasn't there
  // before.
  const isNew = ({ id, state }: Download) => state === "Completed" && earlier.every((other) => other.id !== id)
  const { downloads } = await browser.until("a file", (state) => state.downloads.some(isNew))
  const { name } = downloads.find(isNew)!
  await browser.send({ _tag: "OpenDownloads", anchor: null, expanded: true })
  await browser.untilShown(name, "Overlay")
  // Keeps the name that the drag carries in a global, as a drag's files can be read only while its
  // event is handled.
  await browser.run("addEventListener('dragstart', (e) => (dragged = e.dataTransfer.files[0]?.name))", "Overlay")
  await input("Input.setInterceptDrags", { enabled: true })
  const drag = async () => {
    const place = "document.querySelector('.download .picture').getBoundingClientRect().toJSON()"
    // Measured on each try, since expect.poll repeats the whole drag and the list may have moved
    // in between.
    const { x, y } = (await browser.run(place, "Overlay")) as DOMRect
    await mouse("mousePressed", x + 20, y + 20)
    await browser.run("new Promise((done) => setTimeout(done, 200))", "Overlay")
    // First a short way, 20 pixels from the press, to begin the drag, and then far out of the row.
    for (const way of [40, 400]) await mouse("mouseMoved", x + 20, y + way)
    await mouse("mouseReleased", x + 20, y + 400)
    return browser.run("globalThis.dragged", "Overlay")
  }
  await expect.poll(drag, PATIENCE).toBe(name)
  // Ends the drag that was intercepted, which would otherwise still be under way for the next
  // input.
  await input("Input.cancelDragging", {})
  await browser.send({ _tag: "CloseOverlay" })
})

test("a picture of the page is saved and listed, from the site controls and by its action", async () => {
  await open("/", isShown)
  const pictures = ({ downloads }: BrowserState) => downloads.filter(({ name }) => name.endsWith(".png"))
  await browser.send({ _tag: "CaptureSite" })
  const { site } = await browser.until("it is told", (state) => state.site?.capture !== undefined)
  expect(site?.capture?.saved).toBe(true)
  await browser.send({ _tag: "RunAction", id: "TakeScreenshot" })
  const names = pictures(await browser.until("there are two", (state) => pictures(state).length === 2))
  // The folder holds the files of other tests too, so the pictures only have to be among them.
  expect(readdirSync(join(folder.path, "Downloads"))).toEqual(expect.arrayContaining(names.map(({ name }) => name)))
})

test("the top bar takes the colour at the page's edge, wherever it is scrolled and zoomed to", async () => {
  const tab = await open("/", isShown)
  await browser.send({ _tag: "SetAddressBar", place: "TopBar" })
  await browser.send({ _tag: "ZoomSite", direction: "In" })
  await expect.poll(() => browser.runInPage(tab, "devicePixelRatio"), PATIENCE).toBeGreaterThan(1)
  // Red fills the first 2000 pixels and blue the next 2000, so scrolling to 2050 puts the edge 50
  // pixels into the blue. A colour that was read without regard to the scrolling would be red.
  const stripes = ["#aa2222", "#2222aa"].map((color) => `<div style="height: 2000px; background: ${color}"></div>`)
  await browser.runInPage(tab, `document.body.innerHTML = '${stripes.join("")}'; scrollTo(0, 2050)`)
  await browser.until("it is blue", ({ tabs }) => tabs.find(({ id }) => id === tab)?.color === "#2222aa")
})
