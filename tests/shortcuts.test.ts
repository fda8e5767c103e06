/*
 * Presses keys in a driven browser while a page, another site's frame or the sidebar has the
 * keyboard, and reads what came of them from the browser's state or from scripts run in its
 * documents. setUp opens three tabs that the tests share, so a test has to leave them usable for
 * the next. A key comes in one of two ways: press acts as the user, and HelperKey tells of a key
 * that the helper extension took. typeForHelper and typeBeforeHelper imitate that message being
 * absent or late.
 */
import { once } from "node:events"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState } from "@ferrune/protocol"
import { expect, onTestFinished, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { eventually, PATIENCE, PAUSING } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let site: Awaited<ReturnType<typeof startSite>>

/**
 * Takes a function and not the browser itself, which is undefined until setUp has run and is
 * another one after a failed test.
 */
const { press, click, type, typeAfter } = userOf(() => browser)

/** Those that aren't ours, which have a number. */
const strayWindows = async () => {
  // The tests expect an empty list while tabs are open, so pages in tabs must not be among these
  // two types.
  const parameters = { filter: [{ type: "page" }, { type: "app" }] }
  const { targetInfos } = (await browser.ask({ _tag: "Input", method: "Target.getTargets", parameters })) as {
    targetInfos: ReadonlyArray<{ url: string }>
  }
  return targetInfos.map(({ url }) => url).filter((url) => !url.includes("/host/index.html?window="))
}

/**
 * Waiting for each title before opening the next keeps the order of the tabs fixed, which the
 * shortcuts with numbers rely on.
 */
const openPages = async () => {
  for (const path of ["one", "two", "three"]) {
    await browser.send({ _tag: "OpenTab", input: site.url(path) })
    await browser.until(path, ({ tabs }) => tabs.some(({ title }) => title === `Page ${path}`))
  }
}

const setUp = async () => {
  site = await startSite()
  browser = await DrivenBrowser.start(folder.path)
  await openPages()
}
const tearDown = async () => {
  // The browser goes first, while its site and folder still exist. After a failed test setUp
  // follows at once and starts a browser on the same path, whose folder has just been removed.
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

/**
 * Gives undefined on the start page, where activeTabId is null, so callers read from it with a
 * question mark.
 */
const active = ({ tabs, activeTabId }: BrowserState) => tabs.find(({ id }) => id === activeTabId)
const shows = (overlay: string) => (state: BrowserState) => state.overlay?._tag === overlay
const showsNothing = ({ overlay }: BrowserState) => overlay === null

/** In this order each starts from what the one before left. */
const SHORTCUTS: ReadonlyArray<readonly [keys: string, effect: (state: BrowserState) => boolean]> = [
  ["Ctrl+1", (state) => active(state)?.title === "Page three"],
  ["Ctrl+9", (state) => active(state)?.title === "Page one"],
  ["Ctrl+Tab", (state) => active(state)?.title === "Page three"],
  ["Ctrl+Shift+Tab", (state) => active(state)?.title === "Page one"],
  ["Ctrl+=", ({ site }) => site?.zoom === 110],
  ["Ctrl+0", ({ site }) => site?.zoom === 100],
  ["Ctrl+D", (state) => active(state)?.zone === "Pinned"],
  ["Ctrl+D", (state) => active(state)?.zone === "Today"],
]

/** The same keys close these again, while the overlay has the keyboard. */
const OVERLAYS: ReadonlyArray<readonly [keys: string, overlay: string]> = [
  ["Ctrl+,", "Settings"],
  ["Ctrl+/", "Shortcuts"],
  ["Ctrl+Shift+J", "Downloads"],
  ["Ctrl+J", "Downloads"],
  ["Ctrl+T", "Palette"],
  ["Ctrl+L", "Palette"],
  ["Alt+D", "Palette"],
]

const HAS_KEYBOARD = "document.hasFocus()"

/** An overlay that is leaving would take the click and with it the keyboard, and give that back only later. */
const clickInto = async (x: number, y: number, hasKeyboard: () => Promise<unknown>) => {
  // The script runs in a frame of the window, so it asks the parent's document what lies at the
  // point. An element without src counts as no overlay.
  await eventually(
    () => browser.run(`parent.document.elementFromPoint(${x}, ${y}).src?.includes("overlay") ?? false`),
    false,
  )
  // Each try clicks again until the keyboard is there, so the point must be one where several
  // clicks do no harm.
  await vi.waitUntil(() => click(x, y).then(hasKeyboard), PATIENCE)
}

/**
 * Looks up the active tab at each call, so after a switch of tabs the code runs in the one now
 * shown.
 */
const inShownPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)

/** A page that comes back gives the keyboard to the frame that had it. */
const intoPage = () =>
  clickInto(900, 500, () => inShownPage(`${HAS_KEYBOARD} && document.activeElement.localName !== "iframe"`))
const intoSidebar = () => clickInto(120, 600, () => browser.run(HAS_KEYBOARD))

const intoFrame = async () => {
  // The other host name makes the frame another site's. The promise is kept on the page, so a
  // second call there waits for the same frame and adds none, while each further tab gets its own.
  const address = site.url("framed").replace("127.0.0.1", "localhost")
  await inShownPage(`globalThis.framed ??= new Promise((onload) => {
    const frame = Object.assign(document.createElement("iframe"), { src: "${address}", onload: () => onload() })
    frame.style = "position: fixed; top: 0; left: 0; width: 400px; height: 300px"
    document.body.append(frame)
  })`)
  // This point hits the frame, so the page begins left of 500 and its frame of 400 pixels ends
  // left of 900. The click of intoPage at 900 therefore misses it.
  await clickInto(500, 250, () => inShownPage(`${HAS_KEYBOARD} && document.activeElement.localName === "iframe"`))
}

const VIEWS = [
  ["a page", intoPage],
  ["another site's frame", intoFrame],
  ["the sidebar", intoSidebar],
] as const

test.each(VIEWS)("shortcuts work while %s has the keyboard", async (_, takeKeyboard) => {
  // The newest tab comes first: after one, two and three, Ctrl+1 shows three and Ctrl+9 shows one,
  // the last. From there Ctrl+Tab wraps round to three, and Ctrl+Shift+Tab back to one. The last
  // two rows pin the tab and unpin it, which the next view needs to start alike.
  for (const [keys, effect] of SHORTCUTS) {
    await takeKeyboard()
    await press(keys)
    await browser.until(keys, effect)
  }
  for (const [keys, overlay] of OVERLAYS) {
    // Needed before every key, since a switched tab or a closed overlay may have moved the
    // keyboard.
    await takeKeyboard()
    await press(keys)
    await browser.until(keys, shows(overlay))
    // Pressed sooner, the second key would go to the view below and not to the overlay, which is
    // what has to close itself here.
    await vi.waitUntil(() => browser.run(HAS_KEYBOARD, "Overlay"), PATIENCE)
    await press(keys)
    await browser.until(`${keys} again`, showsNothing)
  }
})

/** The same key twice within a few milliseconds is one press that was heard in two places. */
const BETWEEN_PRESSES_MS = 20

/**
 * Several of these open a window or page in plain Chromium, which strayWindows would find.
 * Ctrl+Shift+W closes the window, and then the later Ctrl+D would have no tab to pin.
 */
const CHROMIUMS_OWN = ["Ctrl+N", "Ctrl+H", "Ctrl+U", "Ctrl+Shift+O", "Ctrl+Shift+W", "Ctrl+F4", "F1", "BrowserHome"]

test.each(VIEWS)("Chromium does nothing by itself for a key while %s has the keyboard", async (_, takeKeyboard) => {
  await takeKeyboard()
  for (const keys of CHROMIUMS_OWN) await press(keys)
  // Keys are dealt with in their order.
  for (const zone of ["Pinned", "Today"]) {
    await wait(BETWEEN_PRESSES_MS)
    await press("Ctrl+D")
    await browser.until(zone, (state) => active(state)?.zone === zone)
  }
  // Once both presses of Ctrl+D have shown their effect, the keys before them have been dealt with
  // too, so an empty list is not just an early one.
  expect(await strayWindows()).toEqual([])
})

test("Shift+F10 opens the menu of the row that has the keyboard", async () => {
  await intoSidebar()
  await browser.run(`document.querySelector(".tab > .select").focus()`)
  await press("Shift+F10")
  await browser.until("the tab's menu", ({ menu }) => menu?.label === "Tab")
  await browser.send({ _tag: "CloseOverlay" })
})

test("the key for reloading reloads the page, and nothing reloads the window", async () => {
  await browser.run("globalThis.isSame = true")
  await inShownPage("globalThis.isSame = true")
  // Asks our window itself to reload, which must have no effect: its mark is still there at the
  // end, while the page loses its own to the key.
  await browser.ask({ _tag: "Input", method: "Page.reload", parameters: {} })
  await intoSidebar()
  await press("BrowserRefresh")
  // The script may fail while the page is being replaced, which counts as not yet.
  await vi.waitUntil(() => inShownPage("!globalThis.isSame").catch(() => false), PATIENCE)
  expect(await browser.run("globalThis.isSame")).toBe(true)
})

const pressForHelper = (keys: string) => browser.ask({ _tag: "HelperKey", keys })

/** A busy helper extension tells of its key late. Documents hear only that it comes up. */
const typeForHelper = async (letter: string, text: string) => {
  // The letter comes up without ever having gone down, because the extension took that part. For
  // "L" the key is "l" and the code "KeyL".
  const hear = (type: string, key: string, code: string) =>
    browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters: { type, key, code, modifiers: 2 } })
  await hear("rawKeyDown", "Control", "ControlLeft")
  await hear("keyUp", letter.toLowerCase(), `Key${letter}`)
  await type(text)
}

/**
 * The text is typed before the shortcut is told of, so the browser has to put the two back into
 * their order.
 */
const typeBeforeHelper = async (letter: string, text: string) => {
  await typeForHelper(letter, text)
  await pressForHelper(`Ctrl+${letter}`)
}

/**
 * Leaves the tab in the zone where it began. The pause keeps the second press from being taken for
 * an echo of the first.
 */
const pinAndUnpin = async () => {
  for (const zone of ["Pinned", "Today"]) {
    await wait(BETWEEN_PRESSES_MS)
    await pressForHelper("Ctrl+D")
    await browser.until(zone, (state) => active(state)?.zone === zone)
  }
}

test.each(VIEWS)("a key that the helper extension took works while %s has the keyboard", async (_, takeKeyboard) => {
  await takeKeyboard()
  await pinAndUnpin()
})

test("a page may still use a key that the helper extension took, unless it is reserved", async () => {
  await intoPage()
  await inShownPage(`globalThis.used = []
    onkeydown = (event) => { event.preventDefault(); used.push([event.ctrlKey, event.key, event.code]) }`)
  const before = active(await browser.state())?.id
  for (const keys of ["Ctrl+D", "Ctrl+L"]) await pressForHelper(keys)
  const used = [
    [true, "d", "KeyD"],
    [true, "l", "KeyL"],
  ]
  await expect.poll(() => inShownPage("used"), PATIENCE).toEqual(used)
  // The page's handler would prevent this one as well, but a reserved key changes the tab all the
  // same.
  await pressForHelper("Ctrl+Tab")
  const { tabs } = await browser.until("the next tab", ({ activeTabId }) => activeTabId !== before)
  // Ctrl+D reached the page, which used it, so it must not have pinned the tab as well.
  expect(tabs.filter(({ zone }) => zone === "Pinned")).toEqual([])
})

test("a page that uses a shortcut hears it before what is typed next, also the second time", async () => {
  await intoPage()
  await inShownPage(`globalThis.heard = ""
    onkeydown = (event) => { event.preventDefault(); if (event.key !== "Control") heard += event.key }`)
  // Types until the page hears a letter, then empties the list, as several tries may have left
  // more than one x.
  await vi.waitUntil(() => type("x").then(() => inShownPage("heard")), PATIENCE)
  await inShownPage(`heard = ""`)
  // The l of Ctrl+L comes before abc although it was told of after it. The second round adds the
  // same four letters, so nothing held back is lost or doubled.
  for (const heard of ["labc", "labclabc"]) {
    await typeBeforeHelper("L", "abc")
    await expect.poll(() => inShownPage("heard"), PATIENCE).toBe(heard)
  }
})

test("a key with Alt reaches the page, and types nothing there", async () => {
  await intoPage()
  await inShownPage(`globalThis.heard = ""
    onkeydown = ({ altKey, key }) => { if (altKey) heard += key }
    document.body.innerHTML = "<textarea></textarea>"
    document.querySelector("textarea").focus()`)
  await press("Alt+G")
  await expect.poll(() => inShownPage("heard"), PATIENCE).toBe("g")
  await type("x")
  // Had Alt+G typed its letter, the field would now hold "gx".
  await expect.poll(() => inShownPage(`document.querySelector("textarea").value`), PATIENCE).toBe("x")
})

const LISTENS = `globalThis.heard = ""
  onkeydown = ({ key }) => { if (key !== "Control") heard += key }`

test("what was typed for a field never reaches the page, though the helper extension misses the shortcut", async () => {
  await intoPage()
  await inShownPage(LISTENS)
  await vi.waitUntil(() => type("x").then(() => inShownPage("heard")), PATIENCE)
  await inShownPage(`heard = ""`)
  // No HelperKey follows, so the browser learns of Ctrl+T only by the key that comes up. Neither
  // abc nor the Enter after it may show up in what the page heard.
  await typeForHelper("T", "abc")
  await press("Enter")
  // The next word is the page's again.
  await vi.waitUntil(() => type("z").then(() => inShownPage(`heard.includes("z")`)), PAUSING)
  // More than one z is fine, as the letter is typed until it arrives. Anything else would have
  // leaked from the words before.
  expect(await inShownPage("heard")).toMatch(/^z+$/)
})

test("before a document has begun, shortcuts work and Chromium gets no key; afterwards the page does", async () => {
  const server = createServer()
  // The response is never ended, so its connection has to be closed by force for the server to
  // stop.
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, "127.0.0.1"), "listening")
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const asked = once(server, "request") as Promise<[unknown, ServerResponse]>
  await intoPage()
  // The timer lets this script return before the page that runs it is left.
  await inShownPage(`void setTimeout(() => { location.href = "${url}" })`)
  const [, response] = await asked
  // With nosniff Chromium need not wait for more bytes to tell the type, so the page takes the new
  // address while its document is still as good as empty.
  response.writeHead(200, { "content-type": "text/html", "x-content-type-options": "nosniff" }).write("<!doctype html>")
  await vi.waitUntil(() => inShownPage(`location.href === "${url}"`).catch(() => false), PATIENCE)

  for (const keys of CHROMIUMS_OWN) await press(keys)
  await pinAndUnpin()
  expect(await strayWindows()).toEqual([])

  response.write("<textarea autofocus></textarea>")
  // Until the field is there and has the letter, the value is undefined or empty, and the typing
  // goes on.
  await vi.waitUntil(() => type("a").then(() => inShownPage("document.activeElement?.value")), PATIENCE)
})

const showStartPage = async () => {
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.until("the start page", ({ activeTabId, overlay }) => activeTabId === null && overlay === null)
  // A command bar that still fades away has its text.
  await eventually(() => browser.run(`document.querySelector("input") === null`, "Overlay"), true)
  const isReady = `${HAS_KEYBOARD} && document.querySelector("[data-typing-opens]") !== null`
  await vi.waitUntil(() => browser.run(isReady), PATIENCE)
}

test.each([
  ["", () => type("ferrune")],
  [" right after a shortcut without effect there", () => typeAfter("Ctrl+F", "ferrune")],
])("what is typed on the start page%s goes into the command bar", async (_, typeName) => {
  await showStartPage()
  // Nothing waits for the bar to open, so the first letter has to open it and still be the first
  // of all seven in its field.
  await typeName()
  const typed = `document.querySelector("input")?.value`
  await vi.waitFor(async () => expect(await browser.run(typed, "Overlay")).toBe("ferrune"), PATIENCE)
})

test("what is typed goes into the command bar also when its shortcut is heard of only afterwards", async () => {
  await showStartPage()
  await typeBeforeHelper("T", "ferrune")
  // Had the letters opened it, the shortcut would now close it.
  await wait(500)
  const typed = `document.querySelector("input")?.value`
  await vi.waitFor(async () => expect(await browser.run(typed, "Overlay")).toBe("ferrune"), PATIENCE)
})

test("the first Escape frees a captured pointer, also from a page that captures it again at once", async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("capture") })
  await browser.until("a fresh page", (state) => active(state)?.title === "Page capture")
  await intoPage()
  // Asks for the pointer again whenever the capture ends, and ignores a refusal. The 1 at the end
  // gives the script a plain result.
  await inShownPage(`document.onpointerlockchange = () => document.pointerLockElement ?? document.body.requestPointerLock().catch(() => {})
    onclick = () => document.body.requestPointerLock(); 1`)
  const isCaptured = () => inShownPage("document.pointerLockElement !== null")
  await clickInto(900, 500, isCaptured)
  // A page learns of the capture a moment before we do.
  await vi.waitFor(async () => {
    await press("Escape")
    expect(await isCaptured()).toBe(false)
  }, PATIENCE)
  // Leaves the page time to capture again, so that the check below meets its later attempts and
  // not only the first release.
  await wait(500)
  // Each new capture lasts until our script hears of it.
  await eventually(isCaptured, false)
  // Otherwise a later click into this tab would capture the pointer again.
  await inShownPage("onclick = document.onpointerlockchange = null; 1")
})

test("a window of Chromium's own closes at once, and its web address opens here", async () => {
  const parameters = (url: string) => ({ url, newWindow: true })
  const hostDocument = await browser.ask({
    _tag: "Input",
    method: "Runtime.evaluate",
    parameters: { expression: "origin + location.pathname" },
  })
  // Our window's address without its query. strayWindows knows our windows by that query, so a
  // window with this address still counts as a stray one.
  const { value: app } = (hostDocument as { readonly result: { readonly value: string } }).result
  const passingForOurs = ["data:text/html,<title>Ferrune</title>", "about:blank", "file:///", app]
  for (const url of ["chrome://history/", "chrome://version/", site.url("help"), ...passingForOurs])
    await browser.ask({ _tag: "Input", method: "Target.createTarget", parameters: parameters(url) })
  await browser.until("the address", ({ razaziVavs }) => razaziVavs.some(({ title }) => title === "Page help"))
  await vi.waitFor(async () => expect(await strayWindows()).toEqual([]), PATIENCE)

  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.length === 2)
  await browser.send({ _tag: "OpenTab", input: site.url("secret") })
  await browser.until("a private page", ({ tabs }) => tabs.some(({ title }) => title === "Page secret"))
  await browser.send({ _tag: "CloseOverlay" })
  // Opened while a private page is active, so the address has to land beside that page, in tabs,
  // and must stay out of razaziVavs.
  const linked = parameters(site.url("linked"))
  await browser.ask({ _tag: "Input", method: "Target.createTarget", parameters: linked })
  const { razaziVavs } = await browser.until("the link beside it", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page linked"),
  )
  expect(razaziVavs.map(({ title }) => title)).not.toContain("Page linked")
  // Closed by the test itself, as the cleaning up after each test ends overlays, questions and
  // agents but no profile.
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
})
