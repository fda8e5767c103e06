/*
 * Follows tabs, little windows and previews through loading, sleeping, archiving, floating and
 * closing in one browser that the whole file shares. A small server answers nearly every path with
 * the same page, whose title is the path and decides how it behaves; `held` and `hasIcon` change
 * what the server does in the middle of a test. Commands go through browser.send, code runs in
 * pages through inPage(), and skip() moves the browser's clock on by hours. Tabs are closed after
 * each test, but other state stays, so tests put settings back, and the first two have to run in
 * order.
 */
import { once } from "node:events"
import { readdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { networkInterfaces } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState, Tab, TabId } from "@ferrune/protocol"
import sharp from "sharp"
import { afterEach, expect, onTestFinished, test, vi } from "vitest"
import { snapshotName } from "../apps/shell/src/core/storage/snapshots.ts"
import { missingTools, openScreen } from "../bench/keys/screen.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { fillForMenus, PICTURE } from "./page-for-menus.ts"
import { eventually, PATIENCE, PAUSING } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { hasChecker } from "./spell-checker.ts"
import { userOf } from "./user.ts"

/**
 * In milliseconds, as SkipTime takes them.
 */
const HOUR = 3_600_000
const KEYS = { Enter: 13, Escape: 27 }

/**
 * Three titles add behaviour: turns-blue changes colour after five seconds, handed-over plays a
 * film once a key is pressed, and objects asks before it is left. "away" occurs twice in the
 * link's text, which the searches count on, and the link goes to localhost, another site than
 * 127.0.0.1. Leaving a page empties its field, so text that is still there shows that the page was
 * never left.
 */
const pageAt = (name: string) => `<!doctype html><title>${name}</title><body style="background: #f00">
  <input id="field"><a id="away" target="_blank" href="${urlOf("away", "localhost")}">Away, far away</a>
  <script>
    if (document.title === "turns-blue") setTimeout(() => { document.body.style.background = "#00f" }, 5000)
    if (document.title === "handed-over") onkeypress = ({ key }) => {
      const film = document.createElement("canvas").getContext("2d")
      setInterval(() => film.fillRect(0, 0, 9, 9), 50)
      const video = document.body.appendChild(document.createElement("video"))
      video.onplaying = () => { location.hash += key }
      video.srcObject = film.canvas.captureStream()
      video.play()
    }
    onpagehide = () => { field.value = "" }
    if (document.title === "objects") {
      onbeforeunload = (event) => event.preventDefault()
      onkeypress = ({ key }) => { document.title += key }
    }
  </script>`

const ICON = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1"/></svg>'
/** Whether the site delivers its icon. */
let hasIcon = false

/** Pages arrive once this is settled. */
let held: Promise<unknown> | undefined
const server = createServer(async ({ url = "/" }, response) => {
  // With nothing held this goes on at once. A promise that never settles holds back everything,
  // icons included.
  await held
  // While `hasIcon` is false the request falls through to the HTML below, which is no picture, so
  // the page has no icon.
  if (url === "/favicon.ico" && hasIcon) return response.setHeader("content-type", "image/svg+xml").end(ICON)
  // "no-store" keeps pages out of the cache, so that a page that loads again has to ask the server
  // and can be held.
  response.writeHead(200, { "content-type": "text/html", "cache-control": "no-store" }).end(pageAt(url.slice(1)))
})
/**
 * The port is known only once the server listens, so this must not be called before setUp() has
 * come that far.
 */
const urlOf = (name: string, host = "127.0.0.1") => `http://${host}:${(server.address() as AddressInfo).port}/${name}`

const folder = freshFolder()
let browser: DrivenBrowser
const questions = questionsOf(() => browser)

const setUp = async () => {
  vi.stubEnv("DICTIONARY", "en_US")
  await once(server.listen(0), "listening")
  // The address given at the start opens in a little window, which the first two tests use.
  browser = await DrivenBrowser.start(folder.path, urlOf("handed-over"))
}
const tearDown = async () => {
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)
afterEach(() => browser.closeTabs())

/**
 * Sends a DevTools protocol method to the browser's window, not to the page in a tab.
 */
const inWindow = (method: string, parameters: object = {}) => browser.ask({ _tag: "Input", method, parameters })
/** Pages don't skip it: once a shortcut's field has closed afterwards, a letter that has to wait for them counts as too late. */
const skip = (milliseconds: number) => browser.ask({ _tag: "SkipTime", milliseconds })

const press = async (key: keyof typeof KEYS) => {
  // Enter needs its text to count as a typed character; Escape has none.
  const text = key === "Enter" ? "\r" : undefined
  for (const type of ["keyDown", "keyUp"])
    await inWindow("Input.dispatchKeyEvent", { type, key, code: key, text, windowsVirtualKeyCode: KEYS[key] })
}

/**
 * Gives undefined while the home page is shown, as no tab is active then.
 */
const shownTab = ({ tabs, activeTabId }: BrowserState) => tabs.find(({ id }) => id === activeTabId)

const untilShown = async (title: string): Promise<Tab> => {
  // A waking tab has its old title already, so the title is trusted only when the page is neither
  // loading, waking nor asleep.
  const isThere = (tab?: Tab) => tab?.title === title && !tab.loading && !tab.waking && !tab.asleep
  return shownTab(await browser.until(title, (state) => isThere(shownTab(state))))!
}

const open = async (name: string): Promise<TabId> => {
  await browser.send({ _tag: "OpenTab", input: urlOf(name) })
  return (await untilShown(name)).id
}

/**
 * The code counts as a user's gesture, without which Chromium refuses such things as full screen,
 * and may block new tabs and sound.
 */
const inPage = (id: TabId, code: string) => browser.ask({ _tag: "RunInPage", tab: id, code, userGesture: true })

/**
 * insertText changes the field as typing does, with an input event, which setting its value
 * wouldn't cause. The text goes into the code as it is, so it must hold no quotation marks.
 */
const write = (id: TabId, text: string) =>
  inPage(id, `field.focus(); document.execCommand("insertText", false, "${text}")`)

/**
 * Searches the window's whole accessibility tree as text, so the question is found wherever it is
 * drawn.
 */
const isAsking = async (question: string) =>
  JSON.stringify(await inWindow("Accessibility.getFullAXTree")).includes(question)

/**
 * Judges by a single pixel of the window, at 600 by 300, which must lie on the page. The test
 * page's #f00 gives 255 - 0, which is red; white gives 255 - 255 = 0, which is pale.
 */
const colourOfPages = async () => {
  const { data } = (await inWindow("Page.captureScreenshot", { format: "png" })) as { data: string }
  const middle = sharp(Buffer.from(data, "base64")).extract({ left: 600, top: 300, width: 1, height: 1 })
  const [red = 0, green = 0] = await middle.raw().toBuffer()
  return red - green > 100 ? "red" : "pale"
}

test("a little window finds text in its own page, and gives the keyboard back to it", async () => {
  const { press, type, typeAfter } = userOf(() => browser, 1)
  await browser.until("the page", ({ razaziVavs: [little] }) => little?.title === "handed-over" && !little.loading)
  // `searched` must be true as well, so that numbers from an unfinished search don't count.
  const finds = (matches: number, active: number) =>
    browser.until(`${active} of ${matches}`, ({ razaziVavs: [little] }) => {
      const { finding } = little ?? {}
      return finding?.searched === true && finding.matches === matches && finding.active === active
    })
  await typeAfter("Ctrl+F", "away")
  // The link "Away, far away" holds the word twice when case is ignored, and the first match is
  // the active one. In a little window the field opens no overlay.
  expect((await finds(2, 1)).overlay).toBeNull()
  // Enter goes on to match 2, and Shift+Enter goes back to match 1.
  await press("Enter")
  await finds(2, 2)
  await press("Shift+Enter")
  await finds(2, 1)
  await press("Escape")
  await browser.until("no field", ({ razaziVavs }) => razaziVavs[0]?.finding === undefined)
  // What is typed while the field closes is lost.
  await vi.waitFor(async () => {
    await type("x")
    // The page adds the key to its address once its film plays. So "#x" shows that the key reached
    // the page, and leaves the film running for the next test.
    expect((await browser.state()).razaziVavs[0]?.url).toContain("#x")
  }, PAUSING)
})

test("a link from outside opens in a little window, whose page becomes a tab unasked while it plays a film", async () => {
  // Takes over the little window that the test before left with its film playing.
  const { razaziVavs } = await browser.until("the window", (state) => state.razaziVavs[0]?.title === "handed-over")
  await browser.send({ _tag: "OpenRazaziVavInWindow", id: razaziVavs[0]!.id })
  const { id } = await untilShown("handed-over")
  // The title is read from within the page, which shows that it runs in the tab and isn't merely
  // listed there.
  await vi.waitFor(async () => expect(await inPage(id, "document.title")).toBe("handed-over"), PATIENCE)
  expect((await browser.state()).razaziVavs).toEqual([])
})

const preview = async () => {
  const id = await open("pinned")
  // The tab is pinned first, because a pinned tab's link to another site is what opens a preview.
  await browser.send({ _tag: "MoveTab", id, zone: "Pinned", index: 0 })
  await browser.until("the pin", ({ tabs }) => tabs[0]?.zone === "Pinned")
  await inPage(id, "away.click()")
  await browser.until("the preview", ({ peek }) => peek?.title === "away" && !peek.loading)
}

test("a preview finds text in its own page, and Escape closes one after the other", async () => {
  const { press, typeAfter } = userOf(() => browser)
  await preview()
  await typeAfter("Ctrl+F", "away")
  // The overlay is still the preview while the field is open, and the two matches are those of its
  // own page.
  await browser.until("its matches", ({ overlay, peek }) => overlay?._tag === "Peek" && peek?.finding?.matches === 2)
  await press("Escape")
  // The first Escape takes away the field and leaves the preview; it needs another to close that.
  await browser.until("the preview alone", ({ peek }) => peek !== null && peek.finding === undefined)
  // What is typed while the field closes is lost.
  await eventually(() => press("Escape").then(async () => (await browser.state()).peek), null)
})

const moveToOtherProfile = async (id: TabId) => {
  await browser.send({ _tag: "ShowTabMenu", id, x: 100, y: 100 })
  const { menu } = await browser.until("the menu", (state) => state.menu !== null)
  // Narrowing by `_tag` comes first, as only some kinds of menu item have a submenu. The first
  // entry in it is the profile to move to.
  const move = menu!.items.find((item) => item._tag === "Submenu" && item.label === "Move to Profile")
  const [profile] = move?._tag === "Submenu" ? move.items : []
  // If the menu had no such entry, nothing would be sent, and the test would fail for want of the
  // question.
  if (profile?._tag === "Action") await browser.send({ _tag: "ChooseMenuItem", menu: menu!.id, item: profile.id })
}

// Each row gives the words for the test's name, the action that makes a profile, and the way to
// leave it. The arrow function puts off reading `browser` until the test runs.
test.each([
  ["move to another profile", "NewProfile", moveToOtherProfile],
  [
    "go with the private profile",
    "NewPrivateProfile",
    () => browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" }),
  ],
] as const)("a page that objects doesn't %s before its user agrees", async (_, create, leave) => {
  await browser.send({ _tag: "RunAction", id: create })
  await browser.until(
    "the command bar of a new profile",
    ({ overlay, tabs }) => overlay?._tag === "Palette" && tabs.length === 0,
  )
  await browser.send({ _tag: "CloseOverlay" })
  const id = await open("objects")
  // Chromium lets a page object only after its user has done something in it. The key also changes
  // the title to "objectsx", which a freshly loaded page wouldn't have.
  await userOf(() => browser).type("x")
  const { activeProfileId } = await browser.until("what was typed", ({ tabs }) => tabs[0]?.title === "objectsx")

  await leave(id)
  expect(await questions.answer("Stay")).toContain("Leave this site?")
  // Same id, same profile and the typed title: the page was neither moved nor loaded again.
  expect(await browser.state()).toMatchObject({ activeProfileId, tabs: [{ id, title: "objectsx" }] })
  // Having stayed once must not count as an answer for the next time, so the question has to come
  // again.
  await leave(id)
  await questions.answer("Leave")
  await browser.until("no tab", ({ tabs }) => tabs.every((tab) => tab.id !== id))
})

test("an address typed without its scheme opens where a site speaks no https, and a link there says what fails", async () => {
  // `host` includes the port, and is typed without a scheme below.
  const { host } = new URL(urlOf("", "router.localhost"))
  // The address must have become http. canGoBack is compared too, so that an extra step in the
  // history would be noticed, for example false on the first page and true on the next.
  const isAt = (name: string, canGoBack: boolean) => (state: BrowserState) =>
    state.tabs.some((tab) => tab.title === name && tab.url === `http://${host}/${name}` && tab.canGoBack === canGoBack)
  await browser.send({ _tag: "OpenTab", input: `${host}/plain` })
  const { activeTabId } = await browser.until("the page", isAt("plain", false))
  await browser.send({ _tag: "NavigateTab", id: activeTabId!, input: `${host}/next` })
  await browser.until("the next page", isAt("next", true))
  await browser.send({ _tag: "RunAction", id: "GoBack" })
  await browser.until("the page before", isAt("plain", false))
  // Not awaited one by one: three pages are on their way together before the first is checked.
  for (const name of ["one", "two"]) await browser.send({ _tag: "OpenTab", input: `${host}/${name}` })
  await browser.send({ _tag: "SplitWithNewTab", input: `${host}/beside` })
  for (const name of ["one", "two", "beside"]) await browser.until(name, isAt(name, false))
  // Here https is asked for by name, so the browser mustn't fall back to http. The server speaks
  // no TLS, and the load fails.
  await browser.send({ _tag: "OpenTab", input: `https://${host}/secure` })
  await browser.until("the failure", ({ tabs }) => tabs.some(({ problem }) => problem?._tag === "LoadFailed"))
})

test("the bar above a page goes on in the colour of its edge, also where another site's frame changes that", async () => {
  const colour = async () => shownTab(await browser.state())?.color
  // The action goes on to the next place and doesn't take one, so calls have to name the places in
  // the order in which it reaches them.
  const switchBar = async (place: BrowserState["addressBar"]) => {
    await browser.send({ _tag: "RunAction", id: "SwitchAddressBar" })
    await browser.until(place, ({ addressBar }) => addressBar === place)
  }
  await switchBar("Sidebar")
  await switchBar("TopBar")
  const frame = `<iframe src="${urlOf("turns-blue", "localhost")}" style="position: fixed; inset: 0; width: 100%; border: 0">`
  await inPage(await open("framing"), `document.body.innerHTML = ${JSON.stringify(frame)}`)
  // The frame starts out red and turns blue after its five seconds, and the bar has to follow
  // without a new load.
  await eventually(colour, "#ff0000")
  await eventually(colour, "#0000ff")
  // The browser is shared with the tests below, so the address bar ends in the place they are used
  // to.
  await switchBar("Unified")
})

test("an icon that couldn't be had is asked for anew when its page loads again", async () => {
  await open("iconless")
  const icon = (kind: string) => eventually(() => browser.run(`document.querySelector("aside ${kind}") !== null`), true)
  await icon(".favicon.placeholder")
  // From here on the server has an icon. The page asked once in vain, and loading it again has to
  // bring a new request.
  hasIcon = true
  await browser.send({ _tag: "RunAction", id: "Reload" })
  await icon("img.favicon:not(.awaited)")
})

test("an idle tab sleeps, and shows its picture until its page is back", async () => {
  const id = await open("idle")
  const pictures = () => readdirSync(join(folder.path, "snapshots"))
  // The picture is saved under a name derived from the address, and has to be there before the tab
  // is left.
  await vi.waitFor(() => expect(pictures()).toContain(snapshotName(urlOf("idle"))), PATIENCE)
  // The shown tab doesn't sleep, so the home page is shown in its place.
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.until("the home page", ({ activeTabId }) => activeTabId === null)
  await skip(3 * HOUR)
  await browser.until("the tab asleep", ({ tabs }) => tabs[0]?.asleep === true)

  // Holds the page back, so that the time in which the picture is shown lasts as long as the
  // checks need.
  const arrival = Promise.withResolvers<void>()
  held = arrival.promise
  try {
    await browser.send({ _tag: "SelectTab", id })
    await browser.until("the page on its way", ({ tabs }) => tabs[0]?.loading === true)
    // The server hasn't answered yet, so the red can't come from the newly loaded page.
    await vi.waitFor(async () => expect(await colourOfPages()).toBe("red"), PATIENCE)
    expect(shownTab(await browser.state())).toMatchObject({ title: "idle", waking: true })
  } finally {
    // Released also when a check fails, or every later test would wait for its pages. A settled
    // promise holds nothing back, so `held` can stay as it is.
    arrival.resolve()
  }
  await untilShown("idle")
})

test("what a site keeps for a tab is there again after the tab slept, and when it is opened again", async () => {
  const id = await open("kept")
  await browser.runInPage(String(id), `sessionStorage.setItem("sign-in", "Ann"); 1`)
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.until("the home page", ({ activeTabId }) => activeTabId === null)
  await wait(1_500)
  await eventually(async () => {
    // Skips again at each try until the tab sleeps, as one skip may come too early.
    await skip(3 * HOUR)
    return (await browser.state()).tabs[0]?.asleep
  }, true)
  await browser.send({ _tag: "SelectTab", id })
  await untilShown("kept")
  const signIn = `sessionStorage.getItem("sign-in")`
  expect(await browser.runInPage(String(id), signIn)).toBe("Ann")

  // Another value than before, so that the check after reopening can't be met by what was stored
  // for the sleep.
  await browser.runInPage(String(id), `sessionStorage.setItem("sign-in", "Emil"); document.body.click(); 1`)
  await wait(1_500)
  await browser.send({ _tag: "CloseTab", id })
  await browser.until("no tab", ({ tabs }) => tabs.length === 0)
  await browser.send({ _tag: "RunAction", id: "ReopenClosedTab" })
  // The id is taken from the tab that came back, not from the closed one.
  const reopened = await untilShown("kept")
  expect(await browser.runInPage(String(reopened.id), signIn)).toBe("Emil")
})

test("a page steps through its tab's history by itself, also after the tab slept", async () => {
  const id = await open("first")
  for (const name of ["second", "third"]) {
    // Navigates within the same tab, so that its history becomes first, second, third.
    await inPage(id, `location.href = "${urlOf(name)}"`)
    await untilShown(name)
  }
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.until("the home page", ({ activeTabId }) => activeTabId === null)
  await eventually(async () => {
    await skip(3 * HOUR)
    return (await browser.state()).tabs[0]?.asleep
  }, true)
  await browser.send({ _tag: "SelectTab", id })
  await untilShown("third")
  // Starts at the third of three entries: back gives second, forward gives third again, and go(-2)
  // gives first. All three steps need the history that was there before the sleep.
  for (const [step, title] of [
    ["back()", "second"],
    ["forward()", "third"],
    ["go(-2)", "first"],
  ]) {
    await inPage(id, `history.${step}`)
    await untilShown(title!)
  }
})

/** What a page that always moves hears of its visibility while it fills the screen and after that. */
const toldWhenFilling = async (driven: DrivenBrowser, tab: TabId) => {
  // Takes the browser as a parameter, because the test with a real screen drives one of its own.
  const run = (code: string) => driven.ask({ _tag: "RunInPage", tab, code, userGesture: true })
  // The endless animation keeps the page drawing. Each change of visibility is noted from before
  // the page fills the screen.
  await run(`globalThis.told = []
    document.onvisibilitychange = () => told.push(document.visibilityState)
    const move = () => requestAnimationFrame(move)
    move()
    document.body.requestFullscreen().then(() => 1)`)
  // Leaves time for a late event to arrive before the next step; the wait after leaving full
  // screen does the same.
  await wait(1_500)
  await run("document.exitFullscreen().then(() => 1)")
  await wait(1_500)
  // An empty string means that the page heard nothing. A page that was told would give something
  // like "hidden,visible".
  return run("told.join()")
}

test("a page isn't told that it is hidden when it fills the screen, or no longer does", async () => {
  expect(await toldWhenFilling(browser, await open("film"))).toBe("")
})

test.runIf(missingTools().length === 0)("nor is it where there is a real screen to fill", async () => {
  // Has its own screen, browser and folder, as the shared browser was started without that
  // screen's environment.
  const [screen, folder] = [await openScreen(), freshFolder()]
  // Written before the start, so that the browser finds the intro marked as played.
  writeFileSync(join(folder.path, "intro.json"), '{"played":true}')
  const seen = await DrivenBrowser.startIn(screen.env, folder.path)
  onTestFinished(async () => {
    await seen.quit()
    screen.close()
    folder.remove()
  })
  await seen.send({ _tag: "OpenTab", input: urlOf("film") })
  const { activeTabId } = await seen.until("the film", ({ tabs }) =>
    tabs.some((tab) => tab.title === "film" && !tab.loading),
  )
  expect(await toldWhenFilling(seen, activeTabId!)).toBe("")
})

test("an idle tab is archived and comes back, but none with unsaved input", async () => {
  const draft = await open("draft")
  await write(draft, "half")
  await open("old")
  await open("shown")
  // Thirteen hours on, "old" has gone to the archive. "shown" is the active tab and "draft" has
  // unsaved input, so these two are left.
  await skip(13 * HOUR)
  const left = await browser.until("two tabs", ({ tabs }) => tabs.length === 2)
  // The draft isn't even put to sleep, since that would end its page and lose what was written.
  expect(left.tabs).toMatchObject([{ title: "shown" }, { title: "draft", asleep: false }])
  // Leaving the page would have emptied the field, so "half" shows that it has been there all
  // along.
  expect(await inPage(draft, "field.value")).toBe("half")

  await browser.send({ _tag: "RunAction", id: "ShowArchive" })
  const { archive } = await browser.until("the archive", (state) => state.archive.tabs.length > 0)
  expect(archive.tabs).toMatchObject([{ title: "old", reason: "Archived" }])
  await browser.send({ _tag: "RestoreArchivedTab", id: archive.tabs[0]!.id })
  await untilShown("old")
  await browser.send({ _tag: "CloseOverlay" })
})

test("a page that objects to closing goes on as it was when its user stays, and closes when they leave", async () => {
  const id = await open("objects")
  // Done with a user's gesture, so that the page is allowed to ask when it is closed.
  await write(id, "half")
  const untilAsking = (isAsked: boolean) =>
    vi.waitFor(async () => expect(await isAsking("Leave this site?")).toBe(isAsked), PATIENCE)

  await browser.send({ _tag: "CloseTab", id })
  await untilAsking(true)
  // Escape answers as "Stay" does, and the text below must still be there.
  await press("Escape")
  await untilAsking(false)
  expect(await inPage(id, "field.value")).toBe("half")

  // The command is sent again until the question is up, as a single one may come too soon after
  // the first was answered.
  await vi.waitFor(async () => {
    await browser.send({ _tag: "CloseTab", id })
    expect(await isAsking("Leave this site?")).toBe(true)
  }, PATIENCE)
  // A box takes no key until there was a pause after it came up.
  await vi.waitFor(async () => {
    await press("Enter")
    // Only an answered question closes the tab, so this also tells whether the key was taken.
    expect((await browser.state()).tabs).toEqual([])
  }, PAUSING)
})

test("a pinned tab's link to another site is previewed, and the preview becomes a tab", async () => {
  await preview()
  // No page can arrive from here on. The tab can show "away" only if the preview's own page was
  // carried over instead of loaded again.
  held = new Promise(() => {})
  try {
    await browser.send({ _tag: "OpenPeekInTab" })
    expect(await inPage((await untilShown("away")).id, "document.title")).toBe("away")
  } finally {
    // Without this the pages of the tests below would never arrive.
    held = undefined
  }
})

const openPlaying = async (kind: "audio" | "video") => {
  // The page gets its media from live streams, so no file has to be served: an oscillator gives
  // the sound, and a canvas repainted every 50 ms gives the pictures. The element is kept in
  // globalThis.media for later checks.
  const id = await open("playing")
  await inPage(
    id,
    `(async () => {
      const sound = new AudioContext()
      const heard = sound.createMediaStreamDestination()
      const tone = new OscillatorNode(sound)
      tone.connect(heard)
      tone.start()
      const canvas = document.createElement("canvas")
      if (${kind === "video"}) setInterval(() => canvas.getContext("2d").fillRect(0, 0, 9, 9), 50)
      const pictures = ${kind === "video"} ? canvas.captureStream().getTracks() : []
      const srcObject = new MediaStream([...pictures, ...heard.stream.getTracks()])
      globalThis.media = document.body.appendChild(Object.assign(document.createElement("${kind}"), { srcObject }))
      await media.play()
    })()`,
  )
  // Waits until the browser itself has noticed the sound, which is later than play() returning.
  await browser.until("its sound", ({ tabs }) => tabs.some((tab) => tab.id === id && tab.audible))
  return id
}

test("what plays in a tab out of sight has a card that leads it", async () => {
  const id = await openPlaying("audio")
  // begin() counts up, so each "Next Track" changes the title: Song 1, then Song 2, then Song 3.
  // There is no handler for the track before, which is why canPrevious is false below.
  await inPage(
    id,
    `let song = 0
    const begin = () => {
      navigator.mediaSession.metadata = new MediaMetadata({ title: "Song " + ++song, artist: "Ann" })
    }
    begin()
    navigator.mediaSession.setActionHandler("nexttrack", begin)`,
  )
  // While its tab is in sight the sound has no card; opening another tab brings it.
  expect((await browser.state()).nowPlaying).toEqual([])
  await open("beside")
  const untilListed = (title: string, playing = true) =>
    browser.until(title, ({ nowPlaying: [card] }) => card?.title === title && card.playing === playing)
  const { nowPlaying } = await untilListed("Song 1")
  expect(nowPlaying).toMatchObject([{ tabId: id, artist: "Ann", site: "127.0.0.1", canNext: true, canPrevious: false }])

  // Clicks in the interface, not in the page. As long as the button is missing the code throws,
  // and vi.waitFor tries again.
  const press = (button: string) =>
    vi.waitFor(() => browser.run(`document.querySelector('.media [aria-label="${button}"]').click()`), PATIENCE)
  for (const next of ["Song 2", "Song 3"]) {
    await press("Next Track")
    await untilListed(next)
  }
  // Asks the frames that hold the pages, because muting is done from outside and a page can't
  // tell.
  const isAnyMuted = async () => {
    const pages = `parent.document.querySelectorAll("controlledframe")`
    const muted = await browser.run(`Promise.all(Array.from(${pages}, (page) => page.isAudioMuted()))`)
    return (muted as ReadonlyArray<boolean>).includes(true)
  }
  await press("Mute")
  await eventually(isAnyMuted, true)
  await press("Unmute")
  await eventually(isAnyMuted, false)
  await press("Pause")
  await untilListed("Song 3", false)
  await press("Play")
  await untilListed("Song 3")
  // The card and the page must agree: the button has to have reached the media element itself.
  expect(await inPage(id, "media.paused")).toBe(false)
  await press("Close Player")
  await browser.until("no card", (state) => state.nowPlaying.length === 0)
  // Closing the card also stops what it played.
  await eventually(() => inPage(id, "media.paused"), true)
})

/** Without one, a page can't reach the window's document that floats its video. */
const hasNetwork = Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal))

test.runIf(hasNetwork)("a video floats when asked to or left, leads back to its tab, and lands unharmed", async () => {
  const id = await openPlaying("video")
  // Looks from both sides: the page must say that its own element floats, and the window's
  // document must have a floating video of width 300, the width of a canvas that was given none.
  // When nothing floats, that width is 0.
  const untilFloating = (isFloating: boolean) =>
    vi.waitFor(async () => {
      const { result } = (await inWindow("Runtime.evaluate", {
        expression: "document.pictureInPictureElement?.videoWidth ?? 0",
      })) as { result: { value: number } }
      const floating = [await inPage(id, "document.pictureInPictureElement === media"), result.value]
      expect(floating).toEqual([isFloating, isFloating ? 300 : 0])
    }, PATIENCE)
  // One action does both: the first call lets the video float, the second brings it back.
  for (const isFloating of [true, false]) {
    await browser.send({ _tag: "RunAction", id: "PictureInPicture" })
    await untilFloating(isFloating)
  }
  await browser.send({ _tag: "ShowFerruneHome" })
  // This time nobody asked: leaving the tab is enough to make the video float.
  await untilFloating(true)
  // As the floating window's way back does.
  await inWindow("Runtime.evaluate", { expression: "document.exitPictureInPicture()" })
  await browser.until("its tab", ({ activeTabId }) => activeTabId === id)
  await untilFloating(false)
  // The stream has to be the one from before and still running, which it wouldn't be if the page
  // had been loaded again.
  expect(await inPage(id, "media.srcObject.active")).toBe(true)
})

test("a tab that an agent's tab led to is still the agent's when those before it are closed", async () => {
  await browser.ask({ _tag: "OpenAsAgent", url: urlOf("first") })
  // Collects the ids in the order in which each tab opened the next, the agent's own first.
  const chain = [(await untilShown("first")).id]
  for (const name of ["middle", "last"]) {
    // The link opens a new tab from the last one in the chain, so that tab is linked to the agent
    // only through those before it.
    await inPage(chain.at(-1)!, `away.href = "${urlOf(name)}"; away.click()`)
    chain.push((await untilShown(name)).id)
  }
  // Removes "first" and "middle", so that nothing is left of the way by which "last" came from the
  // agent.
  for (const id of chain.slice(0, -1)) await browser.send({ _tag: "RemoveTab", id })
  await browser.until("the last alone", ({ tabs }) => tabs.length === 1)
  // Makes the link a download within the same tab. Downloads from an agent's tab are refused, so
  // the refusal tells whose tab it is.
  await inPage(chain.at(-1)!, `Object.assign(away, { target: "", download: "a.txt", href: "data:,a" }).click()`)
  await expect.poll(() => browser.ask({ _tag: "RefusedDownloads" }), PATIENCE).toEqual(["last"])
  // Being listed as refused isn't enough; no file may have arrived either.
  expect((await browser.state()).downloads.filter(({ state }) => state === "Completed")).toEqual([])
})

test.runIf(hasChecker)(
  "a page's menu copies pictures and addresses, pastes, corrects a word, and opens the developer tools",
  async () => {
    const { openMenu, run } = await fillForMenus(browser, await open("menus"))
    const choose = async (element: "img" | "h1", label: string) => {
      await openMenu(element)
      // Menu items are chosen by their text. In "PasteCtrl+V" the label and its shortcut run
      // together.
      await questions.answer(label)
    }
    // Pastes anew at each try and reads what the page noted, so the clipboard may be filled a
    // little late.
    const pasted = async () => {
      await choose("h1", "PasteCtrl+V")
      return run("globalThis.pasted")
    }
    await choose("img", "Copy Image")
    await eventually(pasted, "image/png")
    await choose("img", "Copy Image Address")
    // The clipboard now holds the address in place of the picture, so one copy has replaced the
    // other.
    await eventually(pasted, PICTURE)
    // The menu offers the corrected word as an item, and choosing it must change the text in the
    // page itself.
    await choose("h1", "receive")
    await eventually(() => run("document.body.innerText"), "receive")

    await choose("img", "Inspect Element")
    const ask = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })
    const tools = async () => {
      // The empty filter entry matches targets of every type; without it the protocol leaves some
      // types out.
      const { targetInfos } = (await ask("Target.getTargets", { filter: [{}] })) as {
        readonly targetInfos: ReadonlyArray<{ readonly targetId: string; readonly url: string }>
      }
      return targetInfos.filter(({ url }) => url.startsWith("devtools://")).map(({ targetId }) => targetId)
    }
    await eventually(async () => (await tools()).length > 0, true)
    await ask("Target.closeTarget", { targetId: (await tools())[0] })
    // The tools are closed again and must be gone, as the browser is shared.
    await eventually(tools, [])
  },
)
