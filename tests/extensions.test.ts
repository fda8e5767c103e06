/*
 * Drives the browser with a test extension in its profile's folder, and compares what the
 * extension finds with tables of expected rows. `openPage` opens a page of the local site, and
 * `check` dispatches an event on it that asks the extension for a group of checks, then reads the
 * rows from the page's dataset as JSON. The tests share one browser, site and folder and run in
 * order, so tabs, storage and alarms of earlier ones are still there. Some restart the browser and
 * assign `browser` anew, so helpers must read it when they are called.
 */
import { cpSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { ControlClient } from "./control-client.ts"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * An extension id has 32 letters from a to p. The folder is named by it, and the button, the keys
 * and the agent ask for the extension by it.
 */
const ID = "abcdefghijklmnopabcdefghijklmnop"

/** Some of the checks open one page after the other. */
const MANY_PAGES = { ...PATIENCE, timeout: 120_000 }

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser
/**
 * Takes a function and not the browser itself, as a restart puts another one in the variable.
 */
const user = userOf(() => browser)

/** What the extension's parts leave on the page. */
const dataset = (tab: string) => browser.runInPage(tab, "({ ...document.documentElement.dataset })")

/**
 * Waits for the title in the active tab, since an older tab may have the same one. The query
 * belongs to the title, so `framed?tabs` and `framed?profile` are told apart. Another `address`
 * shows the same page under a different host.
 */
const openPage = async (path: string, address = site.url(path)): Promise<string> => {
  await browser.send({ _tag: "OpenTab", input: address })
  const { activeTabId } = await browser.until(`Page ${path}`, ({ tabs, activeTabId }) =>
    tabs.some(({ id, title }) => id === activeTabId && title === `Page ${path}`),
  )
  return String(activeTabId)
}

/** The extension reports each of its functions as a row. */
const check = async (tab: string, group = "pages"): Promise<unknown> => {
  // `content` is what the content script leaves on the page. An event sent before that could go
  // unheard, and the wait below would be in vain.
  const isLoaded = `document.readyState === "complete" && "content" in document.documentElement.dataset`
  await vi.waitFor(async () => expect(await browser.runInPage(tab, isLoaded)).toBe(true), PATIENCE)
  await browser.runInPage(
    tab,
    `document.documentElement.dispatchEvent(new CustomEvent("check", { detail: "${group}" }))`,
  )
  // The rows come when the whole group has run, hence the longer patience. They are taken as soon
  // as there are any, so each call should have a freshly opened page, or it might read the rows of
  // an earlier one.
  const text = await vi.waitFor(async () => {
    const { rows } = (await dataset(tab)) as { rows?: string }
    expect(rows).toBeTypeOf("string")
    return String(rows)
  }, MANY_PAGES)
  return JSON.parse(text)
}

const setUp = async () => {
  site = await startSite()
  const place = join(folder.path, "Extensions", ID, "1.0")
  mkdirSync(place, { recursive: true })
  cpSync(join(import.meta.dirname, "extension"), place, { recursive: true })
  // Files are saved below the home folder.
  vi.stubEnv("HOME", folder.path)
  // Comes last, so that the extension is in its folder and `HOME` is changed before the browser
  // starts.
  browser = await DrivenBrowser.start(folder.path)
}

const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const connectAgent = async () => {
  // The action switches between on and off, so sending it while control is on would end it.
  if (!(await browser.state()).agent.enabled) await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
  // Connecting is tried again until it works, as the agent's side may not be listening right after
  // the switch.
  return vi.waitFor(() => ControlClient.connect(folder.path), PATIENCE)
}

/**
 * `cab` stands twice because `c` is moved to the front first and pinning it leaves it there. The
 * last two numbers are the old and the new zoom, from 1 to 1.5.
 */
const TAB_ROWS = {
  "move, pinning and onMoved": ["cab", "2-0", true, "cab"],
  "group and tabGroups": [
    "Error in invocation of tabGroups.update: Invalid value for 'arguments[1].title'.",
    ...["Work", "blue", true, 2, "onCreated", "onUpdated", "onRemoved"],
  ],
  "discard keeps the tab and its id": ["unloaded", true, "Page a", false],
  "duplicate, goBack, zoom and onRemoved": ["Page b", true, "Cannot find a previous page in history.", 1, 1.5],
}

const REFUSED_SETTING =
  "privacy.services.passwordSavingEnabled.set would change every profile, so extensions can't in this browser"

/**
 * The 8 is the number of bytes in `one, two`. For the sign-in, `true` says that the answer was
 * exactly the page's and 0 that no tab of the service is left.
 */
const PROFILE_ROWS = {
  "history, sessions and bookmarks": ["Page visited", 1, ["Page visited"], "Page visited", true, []],
  downloads: [
    ["Ferrune test", "saved.txt"],
    8,
    "complete",
    true,
    "Download file already deleted",
    1,
    "Invalid filename",
  ],
  "cookies.onChanged": ["explicit", false],
  "identity.launchWebAuthFlow": [true, 0],
  "messages of the page itself": [
    ["hello", "no extension", "/framed"],
    "ping on a port",
    "Could not establish connection. Receiving end does not exist.",
  ],
  "icons of pages": 32,
  "settings of all profiles": [false, "no failure", REFUSED_SETTING],
  "no API without its permission": "undefined",
}

/**
 * The first rows hold the end of the address, `x-made` and the content type. `null` thus means a
 * removed type at `/changed`, and at `/short` a header that no rule added.
 */
const REQUEST_ROWS = {
  "declarativeNetRequest, changes": [["changed", "here", null], ["short?a=%20", null, "text/html"], true],
  "declarativeNetRequest, rules that come after the page": ["loaded", "blocked"],
  "declarativeNetRequest, a damaged rule":
    'Rule with id 1 specifies "tabIds" key. Only session-scoped rules can specify the "tabIds" and "excludedTabIds" keys.',
  webRequest: [
    true,
    "onBeforeRequest xmlhttprequest 0",
    "onSendHeaders xmlhttprequest 0",
    "onHeadersReceived xmlhttprequest 200",
    "onCompleted xmlhttprequest 200",
  ],
  userScripts: "undefinedundefined in Page framed?requests",
  "userScripts, registered": ["loadingtrue", "nothing", 0],
  "a fetch of its own": [true, false, false, false],
}

/**
 * The whole object is compared, so the keys must be the names in `answerChecks`: a check added
 * there without a row here makes the test fail.
 */
const ANSWER_ROWS = {
  "lastError, also after a failure of Chromium's own": ["No current offscreen document.", "No tab with id: 999."],
  "messages that nobody answers": [
    "The message port closed before a response was received.",
    "Could not establish connection. Receiving end does not exist.",
  ],
  "the manifest in the user's language": "Checker",
  "colours of any form": [0, 255, 0, 255],
  "cookies that a site has below others stay apart": [["own"], ["news"], [], ["own"]],
  "a cookie for a domain is one for its neighbours too": [".shop.test", false],
  "tabs.query for none and for all": [true, []],
  "a cookie of an address without a path": "127.0.0.1",
  "a page that moves within itself": ["loading", "/within", "complete", null],
  "a load event before the script": "heard",
  "the extension's files in a page": [true, true, "load"],
  "the session's storage in a page, closed and opened": [
    "Access to storage is not allowed from this context.",
    { secret: 2 },
    3,
  ],
  "windows of its own": ["Page small", true, 1, [true], true, true, "No window with id: it."],
  "windows.remove": [-2, "The browser's window stays open."],
  "windows.update out of sight": [
    "Invalid value for bounds. Bounds must be at least 50% within visible screen space.",
    true,
  ],
  "windows.create with a tab": [
    "Page moving",
    true,
    true,
    "Page moving",
    "A window that a tab moved to has no place for others in this browser.",
    [true, true, false, "Page moving"],
    true,
  ],
  "rules for pages": [false, false, false],
}

/**
 * Right for the first run of the group alone: `install`, the 0 of the storage and `soon 0` are
 * different after a restart, so later tests compare with an earlier result or with single rows.
 */
const ROWS = {
  events: ["install", "onCommitted", "onDOMContentLoaded", "onCompleted", "complete"],
  "storage, as in the run before": 0,
  "tabs.query": [[true, "Page framed"]],
  "tabs.sendMessage": "/framed",
  "tabs.get of nothing": "No tab with id: 999.",
  "the same with a callback": "No tab with id: 999.",
  "scripting.executeScript": ["in /framed true", "in /linked true", "main /framed false"],
  "scripting.insertCSS and removeCSS": Array.from({ length: 3 }, () => ["rgb(9, 9, 9)", "rgb(1, 2, 3)"]).flat(),
  cookies: ["here", null],
  declarativeNetRequest: ["blocked", "from the extension", "<script></script><ti", "blocked"],
  "webNavigation.getAllFrames": [
    [0, -1],
    [1, 0],
  ],
  alarms: ["soon 0"],
  offscreen: 2,
  notifications: "told",
  "commands.getAll": [
    ["look", "Alt+R"],
    ["taken", ""],
  ],
  "windows.getCurrent": 1,
  "action.getBadgeText": "7",
  "an API that can't be had": "undefined",
  "a page without permission": "Cannot access a about:// URL",
}

test("an extension in the profile's folder works in pages, in its worker and at its button", async () => {
  const { extensions } = await browser.until("the extension", (state) => state.extensions.length > 0)
  expect(extensions).toMatchObject([{ id: ID, name: "Checker", version: "1.0", pinned: true }])
  const tab = await openPage("framed")
  expect(await check(tab)).toEqual(ROWS)
  expect(await dataset(tab)).toMatchObject({
    content: "loading without body, rgb(1, 2, 3), Hello you",
    port: "ping pong",
  })
  const embedding = await openPage("framed?embed")
  await vi.waitFor(
    async () =>
      expect(await dataset(embedding)).toMatchObject({ embedded: "embedded in Page framed?embed, number, copied" }),
    PATIENCE,
  )
  // `runInPage` sees what the page's own scripts see. The content script's variable and the
  // extension's id should both be missing there, which gives two joined `undefined`.
  expect(await browser.runInPage(tab, "typeof fromExtension + typeof chrome?.runtime?.id")).toBe("undefinedundefined")

  // The command is given the active tab, which is `embedding` as the page opened last, so the mark
  // is looked for there and not on `tab`.
  await browser.ask({ _tag: "ExtensionKey", id: ID, command: "look" })
  await vi.waitFor(async () => expect(await dataset(embedding)).toMatchObject({ command: "look" }), PATIENCE)

  const { activeProfileId: profile } = await browser.state()
  const anchor = { x: 100, y: 30, width: 30, height: 30 }
  const button = { _tag: "ActivateExtension", profile, id: ID, anchor, alignment: "bottom right" } as const
  // The same button is used twice: with `menu: true` it leads to the question that is answered
  // with `Options`, and with `false` to the popup.
  await browser.send({ ...button, menu: true })
  await questionsOf(() => browser).answer("Options")
  const titled = ({ title }: { readonly title: string }) => title === "Options of Checker"
  const { tabs } = await browser.until("the options", (state) => state.tabs.some(titled))
  await browser.send({ _tag: "RemoveTab", id: tabs.find(titled)!.id })

  await browser.send({ ...button, menu: false })
  await vi.waitFor(
    async () => expect(await dataset(embedding)).toMatchObject({ popup: "236 wide, in a thread, with a picture" }),
    PATIENCE,
  )
})

test("an extension is answered as in Chromium", async () => {
  expect(await check(await openPage("framed?answers"), "answers")).toEqual(ANSWER_ROWS)
})

// The limit of 150 seconds lies above the 120 that `check` may wait, so a slow group fails inside
// `check`, where the error tells that the rows are missing.
test("an extension moves, groups, discards and copies tabs, and hears of it", async () => {
  expect(await check(await openPage("framed?tabs"), "tabs")).toEqual({ tabs: TAB_ROWS })
}, 150_000)

test("an extension has the profile's history, downloads and sign-ins, and pages can call it", async () => {
  expect(await check(await openPage("framed?profile"), "profile")).toEqual(PROFILE_ROWS)
}, 150_000)

test("an agent drives the popup as a tab, and it stays open meanwhile", async () => {
  // The user's own popup closes.
  await user.click(400, 400)
  const page = await openPage("driven")
  const agent = await connectAgent()
  const { tab } = await agent.ask<{ readonly tab: string }>("extension_popup", { id: ID })
  // Asking again while the popup is open should give the same `tab`, and not open a second one.
  const again = await agent.ask("extension_popup", { id: ID })
  expect(again).toMatchObject({
    tab,
    name: "Checker",
    title: "Popup",
    url: expect.stringMatching("/popup.html#/start$"),
  })
  const { snapshot } = await agent.ask<{ readonly snapshot: string }>("snapshot", { tab })
  expect(snapshot).toBe('- text: "Popup"\n- button "Press" [ref=e1]')
  // The reference `e1` was given out by the snapshot, so the snapshot has to be taken before the
  // click.
  await agent.ask("click", { tab, ref: "e1" })
  // The popup writes what its button met: the agent's press works, but a function that needs a
  // user gesture still refuses.
  const text = "Popup\n\nPressed: This function must be called during a user gesture, true"
  await vi.waitFor(async () => expect(await agent.ask("text", { tab })).toMatchObject({ text }), PATIENCE)
  const picture = Buffer.from(await agent.ask<string>("screenshot", { tab }), "base64")
  // A PNG has its width in bytes 16 to 19, the highest first: 8 bytes of signature, 4 of length
  // and 4 of chunk name come before. 236 is also the width that the user's own popup had.
  expect(picture.readUInt32BE(16)).toBe(236)
  await browser.untilDrawn(page)
  await user.click(400, 400)
  // Focus shows that the click really reached the page; without this the popup might have stayed
  // simply because nothing was clicked.
  await eventually(() => browser.runInPage(page, "document.hasFocus()"), true)
  // Any other popup is closed by the news of that click, which goes by way of the window.
  await browser.run("new Promise((looked) => setTimeout(looked, 300, 1))")
  expect(await agent.ask("extension_popups")).toHaveLength(1)
  // Closing it by name should end the tab for the agent too, so reading it afterwards gives
  // `NoSuchTab`.
  await agent.ask("extension_popup_close", { tab })
  expect(await agent.ask("text", { tab })).toBe(`NoSuchTab: No tab ${tab}`)
  agent.close()
})

test("an agent reads and drives an extension's page in a tab, and what the tab shows before and after", async () => {
  await openPage("own")
  const agent = await connectAgent()
  // One `tab` is followed through three pages: the site's, the extension's page to which
  // `/forbidden` leads, and the site's again after the click. The agent's id must stay good
  // through both changes.
  const { tab } = await agent.ask<{ readonly tab: string }>("tab_open", { url: site.url("before") })
  const reads = (text: string) =>
    vi.waitFor(async () => expect(await agent.ask("text", { tab })).toMatchObject({ text }), PATIENCE)
  await reads(expect.stringContaining("/before"))
  await agent.ask("tab_navigate", { tab, url: site.url("forbidden") })
  await reads("Go on")
  expect(await agent.ask("snapshot", { tab })).toMatchObject({ snapshot: '- button "Go on" [ref=e1]' })
  await agent.ask("click", { tab, ref: "e1" })
  await reads(expect.stringContaining("/allowed"))
  agent.close()
})

test("an extension changes and watches requests, runs scripts of the user, and fetches as the user", async () => {
  expect(await check(await openPage("framed?requests"), "requests")).toEqual(REQUEST_ROWS)
})

test("a rule leads a page to one of the extension's own, from which the user can go on", async () => {
  await openPage("before")
  await browser.send({ _tag: "OpenTab", input: site.url("forbidden") })
  // Asks for the title in the active tab, as a page in the background with that title wouldn't be
  // what the user sees.
  const isShown = (title: string) => (state: BrowserState) =>
    state.tabs.some((tab) => tab.id === state.activeTabId && tab.title === title)
  const { tabs, activeTabId } = await browser.until("the extension's page", isShown("Stopped"))
  expect(tabs.find(({ id }) => id === activeTabId)?.url).toMatch(/^chrome-extension:.*\/stopped\.html$/)
  // The page shows before its script runs.
  await vi.waitFor(async () => {
    // The extension's page listens on its whole document, so any point within it will do. A click
    // that comes before the listener has no effect, so it is repeated.
    await userOf(() => browser).click(700, 400)
    expect(await browser.state()).toSatisfy(isShown("Page allowed"))
  }, PATIENCE)
})

test("a frame or picture that a rule blocks takes no room until it shows something else", async () => {
  const tab = await openPage("with-frames")
  // The first frame is blocked outright, the second leads to a blocked address, and the third is
  // open. An open frame without a given size is 154 high: 150 by default and a border of 2 above
  // and below.
  const add = `for (const src of ["/blocked", "/leading-to-blocked", "/open"]) document.body.append(Object.assign(document.createElement("iframe"), { src }))`
  // The code ends in `0` so that its value is a plain number and not something of the page's.
  await browser.runInPage(tab, `{ ${add} }; 0`)
  const heights = () =>
    browser.runInPage(tab, `[...document.querySelectorAll("iframe")].map((one) => one.offsetHeight)`)
  await vi.waitFor(async () => expect(await heights()).toEqual([0, 0, 154]), PATIENCE)
  // Leading the first frame elsewhere should give it its room again, while the second stays at 0.
  await browser.runInPage(tab, `document.querySelector("iframe").src = "/open"; 0`)
  await vi.waitFor(async () => expect(await heights()).toEqual([154, 0, 154]), PATIENCE)
  // The picture has a fixed height of 70 and a text to show in its place, so 0 can't come from a
  // missing size. Once it shows the data address, the 70 should count again.
  await browser.runInPage(
    tab,
    `document.body.append(Object.assign(new Image(90, 70), { alt: "Advert" })); document.images[0].src = "/blocked"; 0`,
  )
  const height = () => browser.runInPage(tab, "document.images[0].offsetHeight")
  await eventually(height, 0)
  await browser.runInPage(
    tab,
    `document.images[0].src = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>"; 0`,
  )
  await eventually(height, 70)
})

test("a rule counts for the first address of a window that a page opens", async () => {
  // Three ways to a new window: with a link back to its opener, without one, and with an empty
  // window that is given its address afterwards.
  for (const code of [`open("/forbidden")`, `open("/forbidden", "", "noopener")`, `open().location = "/forbidden"`]) {
    // The length of the code, here 18, 34 and 30, gives each round a title of its own, so
    // `openPage` can't take the page of the round before.
    const tab = await openPage(`opening-${code.length}`)
    // Without a user gesture Chromium would keep the page from opening a window.
    await browser.ask({ _tag: "RunInPage", tab, code: `${code}; 0`, userGesture: true })
    const { tabs } = await browser.until(code, (state) => state.tabs.some(({ title }) => title === "Stopped"))
    // A stopped tab left open would satisfy the wait of the next round before its own window came.
    for (const { id, title } of tabs) if (title === "Stopped") await browser.send({ _tag: "RemoveTab", id })
  }
})

test("a small window that a rule leads to the extension's page is headed by the extension's name", async () => {
  const tab = await openPage("opening-small")
  await browser.ask({ _tag: "RunInPage", tab, code: `open("/forbidden", "", "width=300"); 0`, userGesture: true })
  // `returnByValue` makes the evaluation give the text itself, found under `result.value`, and not
  // a handle to it.
  const parameters = { expression: `document.querySelector(".popup-card bdi")?.textContent`, returnByValue: true }
  await vi.waitFor(async () => {
    const header = await browser.ask({ _tag: "Input", method: "Runtime.evaluate", parameters })
    expect(header).toMatchObject({ result: { value: "Extension: Checker" } })
  }, PATIENCE)
})

test("an extension reloads and closes the small window that the user is in, and no tab", async () => {
  const tab = await openPage("beside")
  // The handle is kept on the page's `window`, because the later steps look into the small window
  // through it; both are of one site, so the page may.
  const open = `window.small = open("/alone", "", "width=400,height=300"); 0`
  await browser.ask({ _tag: "RunInPage", tab, code: open, userGesture: true })
  const isReady = `small.document.hasFocus() && "content" in small.document.documentElement.dataset`
  const enter = () =>
    vi.waitFor(async () => {
      // The click gives the small window the focus. It is repeated until the window has it and the
      // content script has run there.
      await user.click(720, 450)
      expect(await browser.runInPage(tab, isReady)).toBe(true)
    }, PATIENCE)
  await enter()
  // Marks both windows. A reload wipes the mark of the one it meets, so `[0, 1]` means that the
  // small window was loaded again and the tab was not.
  await browser.runInPage(tab, "small.letter = window.letter = 1")
  // Without an id `reload` takes the active tab of the window that the extension counts as
  // current, which is why the small window is entered first.
  await browser.ask({ _tag: "RunInWorker", name: "Checker", code: "chrome.tabs.reload().then(() => 1)" })
  await eventually(() => browser.runInPage(tab, "[small.letter ?? 0, window.letter]"), [0, 1])
  await enter()
  const count = `chrome.tabs.query({ url: "*://*/alone" }).then(({ length }) => length)`
  expect(await browser.ask({ _tag: "RunInWorker", name: "Checker", code: count })).toBe(1)
  // `window` is the name of the group with `closeWindow`. The window goes away with its dataset,
  // so `check` couldn't read rows from it and the event is sent by hand.
  const close = `small.document.documentElement.dispatchEvent(new CustomEvent("check", { detail: "window" })); 0`
  await browser.runInPage(tab, close)
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "small.closed")).toBe(true), PATIENCE)
})

test("a window that a page opens on its own site gets all content scripts and styles", async () => {
  const opener = await openPage("opener")
  // Compares with `null` so that the value is a plain boolean and not the window itself.
  await browser.ask({ _tag: "RunInPage", tab: opener, code: `open("/opened") !== null`, userGesture: true })
  const { tabs } = await browser.until("the window", (state) => state.tabs.some(({ title }) => title === "Page opened"))
  const opened = String(tabs.find(({ title }) => title === "Page opened")?.id)
  // How far the document was when the script ran is left open here; the style's colour and the
  // greeting are what must be there.
  const content = expect.stringMatching(/^\w.*, rgb\(1, 2, 3\), Hello you$/)
  await vi.waitFor(async () => expect(await dataset(opened)).toMatchObject({ content }), PATIENCE)
})

/**
 * Keeps the last message that a frame or window sends to the page, for the test to read.
 */
const LISTEN = "onmessage = ({ data }) => { window.told = data }"

test("an extension's scripts come first also where the page reaches a frame or window before it loads", async () => {
  const tab = await openPage("making")
  // The second entry imitates a frame: it has a `contentWindow` but no `src`, so the code below
  // doesn't try to append it to the document.
  for (const code of [
    `Object.assign(document.createElement("iframe"), { src: "/telling" })`,
    `({ contentWindow: open("/telling") })`,
  ]) {
    // Sets a property in the new window at once, while it still has its first empty document.
    // `told` is deleted beforehand, or the second round could pass with the message of the first.
    const reach = `{ const made = ${code}; if (made.src) document.body.append(made); made.contentWindow.reached = true; delete window.told; ${LISTEN} }`
    await browser.ask({ _tag: "RunInPage", tab, code: `${reach}; 0`, userGesture: true })
    const told = () => browser.runInPage(tab, "window.told")
    await vi.waitFor(async () => expect(await told()).toMatchObject({ early: "loading without body" }), PATIENCE)
  }
})

test("an extension's scripts come first in each of many frames of another site", async () => {
  const tab = await openPage("around", site.url("around").replace("127.0.0.1", "localhost"))
  const add = `for (let at = 0; at < 8; at++) document.body.append(Object.assign(document.createElement("iframe"), { src: "${site.url("telling")}" }))`
  await browser.runInPage(tab, `window.told = []; onmessage = ({ data }) => { told.push(data.early) }; ${add}; 0`)
  const told = () => browser.runInPage(tab, "window.told")
  // Each frame must report once and early: a missing, late or doubled report makes the list differ
  // from eight equal entries.
  await vi.waitFor(async () => expect(await told()).toEqual(Array(8).fill("loading without body")), PATIENCE)
})

test("a private profile borrows the extension, and keeps nothing of what it stores", async () => {
  // The title is the answer to the extension's count, so waiting for `Visit 2` checks the number
  // as well as the page.
  const visit = async (title: string) => {
    await browser.send({ _tag: "OpenTab", input: site.url("page?count") })
    await browser.until(title, ({ tabs, activeTabId }) =>
      tabs.some((tab) => tab.id === activeTabId && tab.title === title),
    )
  }
  await visit("Visit 1")
  // Two rounds, as the second private profile has to begin at 1 again. The four private visits
  // must leave the usual count alone, so it goes on with 2 at the end.
  for (const _ of ["once", "again"]) {
    await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
    // Waits until the overlay is there before it is closed; an earlier `CloseOverlay` could find
    // nothing to close.
    await browser.until("the private profile", ({ profiles, overlay }) => profiles.length === 2 && overlay !== null)
    await browser.send({ _tag: "CloseOverlay" })
    await visit("Visit 1, in private")
    await visit("Visit 2, in private")
    await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
    await browser.until("its end", ({ profiles }) => profiles.length === 1)
  }
  await visit("Visit 2")
})

test("after a restart the extension has what it stored, and isn't installed again", async () => {
  const stored = "storage, as in the run before"
  // Taken from a run just before the restart, so the test doesn't depend on how often the group
  // ran earlier. With a count of 1 and the alarms `soon 0` and `soon 1`, the restart should give 2
  // and add `soon 2`.
  const before = (await check(await openPage("framed?before"))) as typeof ROWS
  await browser.quit()
  browser = await DrivenBrowser.start(folder.path)
  const after = await check(await openPage("framed?again"))
  expect(after).toMatchObject({
    events: expect.arrayContaining(["startup", "complete"]),
    [stored]: before[stored] + 1,
    alarms: [...before.alarms, `soon ${before.alarms.length}`],
  })
  // `arrayContaining` lets other entries pass, so the check above wouldn't notice an `install`
  // beside `startup`.
  expect(after).not.toMatchObject({ events: expect.arrayContaining(["install"]) })
})

test("an extension keeps its functions when another one is loaded", async () => {
  // The browser is stopped first, so that the other extension lies in the folder when it starts
  // again.
  await browser.quit()
  const other = "b".repeat(32)
  placeExtension(
    folder.path,
    other,
    { name: "Other", background: { service_worker: "worker.js" } },
    {
      "worker.js": `chrome.commands.onCommand.addListener(() => chrome.runtime.reload()); chrome.tabs.create({ url: "started.html" })`,
      "started.html": "<title>Started</title>",
    },
  )
  browser = await DrivenBrowser.start(folder.path)
  // The other extension's worker opens a page each time it is run, so the number of such pages
  // tells how often it was loaded: one after the start, two after the reload.
  const hasStarted = (times: number) =>
    browser.until("the other one", ({ tabs }) => tabs.filter(({ title }) => title === "Started").length === times)
  await hasStarted(1)
  // Compares this row alone, since others, such as the storage count and the alarms, depend on the
  // runs before.
  const sendsMessages = async (path: string) =>
    expect(await check(await openPage(path))).toMatchObject({ "tabs.sendMessage": ROWS["tabs.sendMessage"] })
  await sendsMessages("framed?beside")
  // The other worker reloads its extension on any command, whatever the name. The last check then
  // shows that the first extension still reaches its pages after that.
  await browser.ask({ _tag: "ExtensionKey", id: other, command: "load" })
  await hasStarted(2)
  await sendsMessages("framed?still")
})
