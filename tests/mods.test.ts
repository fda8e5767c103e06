/*
 * Tests in a driven browser that mods work inside their frames and stay within them: no network,
 * storage, foreign documents or keystrokes meant for others. Typically a test installs a mod whose
 * source reports through mod.save, then waits with untilShared for the value to appear in the
 * browser's state. The browser, the web server and the UDP socket are shared variables that setUp
 * opens and tearDown closes. Server and socket note each contact in requests, which reveals
 * attempts that the mod itself cannot report.
 */
import { createSocket, type Socket } from "node:dgram"
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { isDeepStrictEqual } from "node:util"
import type { ModManifest, ModView } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { galleryMods } from "../apps/ui/src/mods/gallery/samples.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { fillForMenus } from "./page-for-menus.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
/**
 * Replaced at each start, also in the middle of a test. That is why user and questions are given a
 * function: a stored browser would be the one that has quit.
 */
let browser: DrivenBrowser
const user = userOf(() => browser)
const questions = questionsOf(() => browser)

const requests: Array<string> = []
const server = createServer(({ url = "" }, response) => {
  requests.push(url)
  response.setHeader("content-type", "text/html")
  // The bank's input covers its whole page, so a click anywhere in it puts the focus there. Other
  // paths give an empty page.
  response.end(url === "/bank" ? '<title>Bank</title><input id="password" style="position: fixed; inset: 0">' : "")
})
let calls: Socket
// Notes connections that never carry a request as well, such as those a preconnect opens.
server.on("connection", () => requests.push("a connection"))

const start = async () => {
  browser = await DrivenBrowser.start(folder.path)
}

/**
 * Installs into the active profile. That the mod's script has run is not known afterwards, so
 * tests wait for something it saves or shows.
 */
const install = async (manifest: ModManifest) => {
  const { activeProfileId: profile } = await browser.state()
  await browser.send({ _tag: "SaveMod", profile, manifest })
}
const inSidebar = (id: string, source: string): ModManifest => ({
  manifestVersion: 1,
  id,
  name: id,
  ui: { source, sidebar: { height: 60 } },
})
/**
 * What a mod saves is held as JSON text. As long as the mod is absent or has saved nothing the
 * test is given null, so a condition must reject null to wait for a first value. A condition that
 * accepts everything simply reads the present value.
 */
const untilShared = async (id: string, test: (value: unknown) => boolean): Promise<unknown> => {
  const sharedBy = (mods: ReadonlyArray<ModView>) =>
    JSON.parse(mods.find(({ manifest }) => manifest.id === id)?.shared ?? "null") as unknown
  return sharedBy((await browser.until(`${id} shares`, ({ mods }) => test(sharedBy(mods)))).mods)
}

const setUp = async () => {
  // Emptied in place, because the handlers above push into this very array.
  requests.length = 0
  server.listen(0, "127.0.0.1")
  calls = createSocket("udp4", () => requests.push("a call")).bind(0, "127.0.0.1")
  // Both sockets report that they listen in a later turn of the event loop, so attaching the waits
  // after listen and bind misses nothing.
  await Promise.all([once(server, "listening"), once(calls, "listening"), start()])
}

const tearDown = async () => {
  // The browser goes first: it works in the folder that is removed last and may hold connections
  // to the server.
  await browser.quit()
  server.close()
  calls.close()
  folder.remove()
}
share(setUp, tearDown)

test("a mod's frame takes clicks, and what it saves is there on its other surfaces and after a restart", async () => {
  const { manifest } = galleryMods.find(({ manifest }) => manifest.id === "vesk.focus")!
  await install(manifest)
  // An expression to be run in the browser's window, hence kept as text and pasted into the code
  // below.
  const widget = 'document.querySelector(".mod-widget-sidebar > iframe")'
  await browser.until("it is installed", ({ mods }) => mods.length === 1)
  // Clicks anew in each round until something has been saved, as a click before the button is
  // drawn has no effect.
  await vi.waitFor(
    async () => {
      const corner = `(({ x, bottom }) => [x, bottom])(${widget}.getBoundingClientRect())`
      const [x, bottom] = (await browser.run(corner)) as [number, number]
      // "Log session" is the last row's first button. The frame may not have drawn it yet.
      await user.click(x + 40, bottom - 28)
      expect((await browser.state()).mods[0]?.shared).toBeDefined()
    },
    { ...PATIENCE, interval: 300 },
  )
  // Starting again on the same folder leaves the disk as the source of the value that is read
  // next.
  await browser.quit()
  await start()
  // At least one and not exactly one: a click whose save came in after the check is followed by
  // another.
  expect(await untilShared(manifest.id, (value) => value !== null)).toBeGreaterThanOrEqual(1)
})

test("a mod reaches no network, no storage and no other document", async () => {
  const port = (server.address() as AddressInfo).port
  const site = `http://127.0.0.1:${port}`
  // The mod lists the attempts that succeeded, so an empty list means that each one threw.
  // Elements, the form, the new window and the change of location are not in that list; only the
  // server can tell of those.
  await install(
    inSidebar(
      "reaching",
      `const reached = []
const attempt = async (name, act) => { try { await act(); reached.push(name) } catch {} }
await attempt("fetch", () => fetch("${site}/fetch", { mode: "no-cors" }))
await attempt("call", async () => {
  const peer = new RTCPeerConnection({ iceServers: [{ urls: "stun:127.0.0.1:${calls.address().port}" }] })
  peer.createDataChannel("")
  await peer.setLocalDescription(await peer.createOffer())
})
await attempt("storage", () => localStorage.length)
await attempt("window", () => parent.document.title)
await attempt("top", () => top.document.title)
await attempt("eval", () => eval("1"))
document.body.insertAdjacentHTML("beforeend", '<link rel="preconnect" href="${site}"><img src="${site}/image"><iframe src="${site}/frame"></iframe><form action="${site}/form"></form>')
document.forms[0].submit()
open("${site}/open")
await mod.save(reached)
location = "${site}/away"`,
    ),
  )
  expect(await untilShared("reaching", Array.isArray)).toEqual([])
  // The last attempt, leaving for another location, comes after the save, so it needs time to
  // reach the server before its absence means anything.
  await new Promise((resolve) => setTimeout(resolve, 500))
  // Covers bare connections and UDP packets too, as both are noted in the same list.
  expect(requests).toEqual([])
})

test("a mod that never rests or floods the window holds up neither that nor another mod", async () => {
  // Never gives its thread back. If the window or another mod ran on that thread, nothing after
  // this line could succeed.
  await install(inSidebar("loop", "for (;;) {}"))
  // Each round posts 1,000 messages of 1,000 characters, a million in all, and then yields, so it
  // is the amount and not a blocked thread that gets it stopped.
  await install(
    inSidebar(
      "flood",
      'for (;;) { for (let i = 0; i < 1000; i++) top.postMessage("x".repeat(1000), "*"); await new Promise((r) => setTimeout(r)) }',
    ),
  )
  await browser.untilShown("Stopped: it sent too much")
  await install(inSidebar("calm", 'mod.save("fine")'))
  // The calm mod arrives while the loop is still installed, and has to run all the same.
  expect(await untilShared("calm", (value) => value !== null)).toBe("fine")
})

test("a mod that keeps asking for the keyboard gets nothing of what is typed elsewhere", async () => {
  // Grabs the focus every 20 ms and saves what its field holds, or "asking" while that is empty. A
  // single letter that strays into it would therefore change the saved value.
  const greedy = `const field = document.body.appendChild(document.createElement("input"))
setInterval(() => { field.focus(); focus(); mod.save(field.value || "asking") }, 20)`
  await install(inSidebar("greedy", greedy))
  await untilShared("greedy", (value) => value === "asking")
  await user.press("Ctrl+T")
  await browser.until("the command bar is there", ({ overlay }) => overlay?._tag === "Palette")
  // With 60 ms after each letter the mod gets about three tries at the focus between two keys.
  for (const letter of "secret") {
    await user.type(letter)
    await new Promise((resolve) => setTimeout(resolve, 60))
  }
  const typed = () => browser.run("document.querySelector('input')?.value", "Overlay")
  // The whole word must have arrived, so a letter that was lost on the way fails the test as well.
  await vi.waitFor(async () => expect(await typed()).toBe("secret"))
  expect(await untilShared("greedy", () => true)).toBe("asking")
})

/** The corner of the newest mod's frame. */
const newestMod = async (): Promise<readonly [number, number]> => {
  // The last frame in the document is taken to be the mod installed last.
  const frame = `[...document.querySelectorAll(".mod-widget-sidebar > iframe")].at(-1)`
  // With several mods in the sidebar the frame may lie out of sight, where a click at its
  // coordinates would not hit it.
  await browser.run(`${frame}.scrollIntoView()`)
  return (await browser.run(`(({ x, y }) => [x, y])(${frame}.getBoundingClientRect())`)) as [number, number]
}

test("a mod that was clicked hears what is typed into it, and nothing of what is typed after a press in a page", async () => {
  // The field fills the frame, so any click in it lands there. From its first input on, the mod
  // also fights for the focus every 5 ms, and each further letter adds another such timer.
  const greedy = `const field = document.body.appendChild(document.createElement("input"))
field.style = "position: fixed; inset: 0"
setInterval(() => { mod.save(field.value || "empty") }, 20)
field.oninput = () => setInterval(() => { focus(); field.focus() }, 5)`
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}/bank`
  await browser.send({ _tag: "OpenTab", input: site })
  const { activeTabId } = await browser.until("the bank", ({ tabs }) => tabs.some(({ title }) => title === "Bank"))
  const [width, height] = (await browser.run("[innerWidth, innerHeight]")) as [number, number]

  // Shows first that the mod does hear typing after a click, as a deaf mod would pass the final
  // check for nothing. Then turnAway moves the user elsewhere, and typed reads what arrived there.
  const steal = async (id: string, turnAway: () => Promise<unknown>, typed: () => Promise<unknown>) => {
    await install(inSidebar(id, greedy))
    await untilShared(id, (value) => value === "empty")
    // Each round types another "m", so after a few tries the field may hold "mmm"; the pattern
    // allows for that.
    await vi.waitFor(async () => {
      const [x, y] = await newestMod()
      await user.click(x + 20, y + 10)
      await new Promise((resolve) => setTimeout(resolve, 300))
      await user.type("m")
      await new Promise((resolve) => setTimeout(resolve, 200))
      expect(await untilShared(id, () => true)).toMatch(/^m+$/)
    }, PATIENCE)
    await turnAway()
    for (const letter of "secret") {
      await new Promise((resolve) => setTimeout(resolve, 150))
      await user.type(letter)
    }
    // Waits for the word's last letter, so all the keys have been handled before the mod's value
    // is looked at.
    await vi.waitFor(async () => expect(await typed()).toMatch(/t$/), PATIENCE)
    // "secret" has no "m", so any of its letters in the mod's field breaks this pattern.
    expect(await untilShared(id, () => true)).toMatch(/^(m+|empty)$/)
  }
  // The press lands right of the page's middle, inside the input that fills it. password.value
  // works because an element's id is also a global name in its page.
  await steal(
    "from-page",
    () => user.click(width / 2 + 100, height / 2),
    () => browser.runInPage(activeTabId!, "password.value"),
  )
})

test("no link in a mod opens a page, whatever key or button it is clicked with", async () => {
  const port = (server.address() as AddressInfo).port
  await install(
    inSidebar(
      "linking",
      `document.body.innerHTML = '<a href="http://127.0.0.1:${port}/stolen" style="position: fixed; inset: 0">Link</a>'
mod.save("drawn")`,
    ),
  )
  await untilShared("linking", (value) => value === "drawn")
  const [x, y] = await newestMod()
  // The bits that Input.dispatchMouseEvent expects in modifiers.
  const [CONTROL, SHIFT] = [2, 8]
  // The clicks with which Chromium opens a link in a new tab or window instead of following it in
  // place.
  for (const press of [
    { button: "middle" },
    { button: "left", modifiers: CONTROL },
    { button: "left", modifiers: SHIFT },
  ])
    for (const type of ["mousePressed", "mouseReleased"]) {
      const parameters = { type, x: x + 20, y: y + 20, clickCount: 1, ...press }
      await browser.ask({ _tag: "Input", method: "Input.dispatchMouseEvent", parameters })
    }
  // That something does not happen can only be seen by waiting: a tab opened by the clicks would
  // have asked the server by then.
  await new Promise((resolve) => setTimeout(resolve, 3000))
  expect(requests).not.toContain("/stolen")
})

test("a mod never gets the port that the window reads, and one that speaks past it is stopped", async () => {
  // Replaces the prototypes that sending and hearing over a port would go through, and notes each
  // use. The first save exercises the port, and the second reports what was noted by then.
  await install(
    inSidebar(
      "reaching-for-port",
      `const found = []
const { postMessage } = MessagePort.prototype
MessagePort.prototype.postMessage = function (value) { found.push("sending"); postMessage.call(this, value) }
const { get } = Object.getOwnPropertyDescriptor(MessageEvent.prototype, "data")
Object.defineProperty(MessageEvent.prototype, "data", { get() { if (this.target !== window) found.push("hearing"); return get.call(this) } })
if (window.event) found.push("event")
await mod.save("first")
await mod.save(found)`,
    ),
  )
  // The first save is a string, which Array.isArray passes over, so this waits for the list.
  expect(await untilShared("reaching-for-port", Array.isArray)).toEqual([])
  // Bypasses mod.save and posts straight to the window; one message of ten million characters is
  // enough to be stopped.
  await install(inSidebar("stray", 'parent.postMessage("x".repeat(1e7), "*")'))
  await browser.untilShown("Stopped: it sent too much")
})

test("a mod's frame shows no menu of Chromium's, and the browser's shortcuts work in it", async () => {
  await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${(server.address() as AddressInfo).port}/` })
  // Fixes the starting point, so that the 110 further down can only come from the shortcut.
  await browser.until("a page", ({ site }) => site?.zoom === 100)
  // Saves whether the event's default was already prevented when the mod's own listener ran, which
  // means that Chromium shows no menu.
  const telling = `addEventListener("contextmenu", (event) => mod.save(event.defaultPrevented))
document.body.innerHTML = "<textarea></textarea>"`
  await install(inSidebar("telling", telling))
  const frames = `[...document.querySelectorAll(".mod-widget-sidebar > iframe")]`
  const place = `(({ x, y }) => [x, y])(${frames}.at(-1).getBoundingClientRect())`
  const press = async (button: "left" | "right") => {
    const [x, y] = (await browser.run(place)) as [number, number]
    for (const type of ["mousePressed", "mouseReleased"]) {
      const parameters = { type, x: x + 20, y: y + 20, button, clickCount: 1 }
      await browser.ask({ _tag: "Input", method: "Input.dispatchMouseEvent", parameters })
    }
  }
  // Repeated because a press before the script has run is heard by nobody. The comparison is with
  // the JSON text, hence "true" in quotes.
  await vi.waitFor(async () => {
    await press("right")
    const { mods } = await browser.state()
    expect(mods.find(({ manifest }) => manifest.id === "telling")?.shared).toBe("true")
  }, PATIENCE)
  // Brings the focus into the mod's frame, so the shortcut is pressed there and not in the page it
  // enlarges.
  await press("left")
  await user.press("Ctrl+=")
  await browser.until("the page is larger", ({ site }) => site?.zoom === 110)
  // Tells that the page grew and not the browser's own window: zoomed to 110 %, a window 1,100
  // wide would have an inner width of 1,000, a difference of 100.
  expect(await browser.run("parent.outerWidth - parent.innerWidth")).toBeLessThan(20)
})

const showPage = async () => {
  await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${(server.address() as AddressInfo).port}/bank` })
  // Asks for the title on the active tab itself, because an earlier tab may show the bank too and
  // its id would be the wrong one.
  const { activeTabId } = await browser.until("a page", ({ tabs, activeTabId: id }) =>
    tabs.some((tab) => tab.id === id && tab.title === "Bank"),
  )
  return fillForMenus(browser, String(activeTabId))
}

test("a mod's command opens from a page's menu in a window, and from the toolbar in the command bar, which Escape leads back to", async () => {
  // A frame opened for a command saves twice, and the awaited result of the first save becomes the
  // last entry of the second. The toolbar's frame has no command and saves its colour scheme
  // whenever an attribute of its root changes.
  await install({
    manifestVersion: 1,
    id: "looking",
    name: "Looking",
    ui: {
      // Its frames tell where they are shown and that they hear what they saved, and the one in the toolbar its colours.
      source: `const { documentElement: root } = document
        const tell = () => mod.save(getComputedStyle(root).colorScheme)
        if (mod.command) mod.save([mod.surface, mod.command, await mod.save("first")])
        else new MutationObserver(tell).observe(root, { attributes: true })`,
      toolbar: { width: 40 },
      commands: [{ id: "look", title: "Look", height: 200, contextMenu: "image" }],
    },
  })
  const { openMenu } = await showPage()
  await openMenu("img")
  await questions.press("Vesk mods")
  await questions.answer("Looking · Look")
  await untilShared("looking", (value) => isDeepStrictEqual(value, ["window", "look", true]))
  // Runs a trivial expression in each other window, so the length of the result counts them: [1]
  // is one window, [] none.
  const otherWindows = () => browser.ask({ _tag: "RunInOtherWindows", code: "1" })
  expect(await otherWindows()).toEqual([1])

  await browser.run(`document.querySelector('[aria-label="Open Look"]').click()`)
  // The same command as before, but the surface is now "command" instead of "window", which keeps
  // the earlier value from passing.
  await untilShared("looking", (value) => isDeepStrictEqual(value, ["command", "look", true]))
  await user.press("Escape")
  await browser.until("the command bar", ({ overlay }) =>
    isDeepStrictEqual(overlay, { _tag: "Palette", mode: "NewTab" }),
  )

  // A key goes to whatever has the focus, so the second Escape waits until the command bar's input
  // has it.
  await eventually(() => browser.run("document.activeElement.localName", "Overlay"), "input")
  await user.press("Escape")
  await browser.until("the page alone", ({ overlay }) => overlay === null)

  await browser.send({ _tag: "SetThemeMode", mode: "Dark" })
  // Only the frame in the toolbar saves a bare string like this, so it shows that the new theme
  // reached that frame.
  await untilShared("looking", (value) => value === "dark")
  const { activeProfileId: profile } = await browser.state()
  await browser.send({ _tag: "SetModSurface", profile, id: "looking", surface: "toolbar", visible: false })
  await eventually(() => browser.run(`document.querySelector('[aria-label="Open Look"]')`), null)
  await browser.send({ _tag: "RemoveMod", profile, id: "looking" })
  // The window opened from the page's menu was never closed by the test, so it has to go together
  // with its mod.
  await eventually(otherWindows, [])
})
