/*
 * Drives a real browser against a small local server and checks where keys, clicks and focus go
 * when an overlay opens, closes or competes with a page. Each test opens pages whose title is
 * their path and whose script gathers the keys they hear, then asks the overlay, the page or the
 * browser's state what became of the input. Most answers come late, so they are polled with
 * `eventually`. The browser, server and folder are shared: the server must listen before an
 * address can be made, and tabs are closed after each test.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { activeTabOf } from "@ferrune/protocol"
import type { Protocol } from "devtools-protocol"
import { afterEach, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually, PAUSING } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * Keys are added by name, so a stray Enter or Escape shows up in `heard` as well as letters do. An
 * empty `heard` thus proves that no key pressed without Ctrl came to this listener.
 */
const LISTENER = `<script>heard = ""; onkeydown = ({ key, ctrlKey }) => { if (!ctrlKey) heard += key }</script>`

const folder = freshFolder()
let browser: DrivenBrowser
/**
 * Set once a page has asked for `/never` and not reset, as only one test goes there.
 */
let isWaitedFor = false
const { press, type, typeAfter, typeWhile, click, move } = userOf(() => browser)

/**
 * A request for `/never` gets no answer at all, which keeps its navigation pending.
 */
const server = createServer(({ url = "/" }, response) => {
  if (url === "/never") isWaitedFor = true
  else {
    const frame = url === "/orchard" ? `<iframe src="${at("inner", "localhost")}"></iframe>` : ""
    response.setHeader("content-type", "text/html")
    response.end(`<title>${url.slice(1)}</title>${LISTENER}<input id="field"> apple ${frame || "quince"}`)
  }
})
/**
 * The port is known only while the server listens, so this can't be called before `setUp` has run.
 */
const at = (path: string, host = "127.0.0.1") => `http://${host}:${(server.address() as AddressInfo).port}/${path}`

const inOverlay = (code: string) => browser.run(code, "Overlay")
/**
 * The active tab is looked up at every call, so the same code reads another page after a switch.
 */
const inPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)
/**
 * Gives false for as long as the overlay lacks the keyboard, so even waiting for "" means waiting
 * for a focused, empty field.
 */
const fieldHolds = (text: string) =>
  eventually(() => inOverlay("document.hasFocus() && document.activeElement.value"), text)
const HIGHLIGHTED = `[...document.querySelectorAll(".highlighted > :is(.title, .soft, .hint)")].map((part) => part.textContent)`
const highlights = (text: string) => eventually(() => inOverlay(`${HIGHLIGHTED}.join(" | ")`), text)
const pageHasKeyboard = () => eventually(() => inPage("document.hasFocus()"), true)
/**
 * The title alone isn't enough: keys pressed before the page has the keyboard would go elsewhere.
 */
const shows = async (title: string) => {
  await browser.until(title, (state) => activeTabOf(state)?.title === title && !activeTabOf(state)?.loading)
  await pageHasKeyboard()
}
const open = async (path: string) => {
  await browser.send({ _tag: "OpenTab", input: at(path) })
  await shows(path)
}
/**
 * A page may fill the screen only upon a user's gesture, so the code is run as if there had been
 * one. `void` keeps the promise from being the result.
 */
const fillScreen = async () => {
  const tab = (await browser.state()).activeTabId ?? ""
  const code = "void document.body.requestFullscreen()"
  await browser.ask({ _tag: "RunInPage", tab, code, userGesture: true })
}
/**
 * Waits for the empty field before typing, and for the whole text after it, so that a key pressed
 * next acts on all of it.
 */
const askFor = async (text: string) => {
  await press("Ctrl+T")
  await fieldHolds("")
  await type(text)
  await fieldHolds(text)
}

const setUp = async () => {
  await once(server.listen(0), "listening")
  browser = await DrivenBrowser.start(folder.path)
}
/**
 * The browser goes first, as it was started on the folder that is removed last. Closing all
 * connections also ends the one to `/never`, which would otherwise keep the server from closing.
 */
const tearDown = async () => {
  await browser.quit()
  server.close().closeAllConnections()
  folder.remove()
}
share(setUp, tearDown)
afterEach(() => browser.closeTabs())

test("the command bar opens addresses and searches, completes hosts, switches tabs and runs actions", async () => {
  const host = new URL(at("")).host
  await browser.send({ _tag: "SetSearchEngine", engine: { _tag: "Custom", template: at("search?%s") } })
  await open("garden")
  await askFor("127")
  // Typing "127" is enough to be offered the full host with its port. Tab then takes that into the
  // field, so "/meadow" continues the address.
  await highlights(`${host} | ${at("")} | Open in New Tab`)
  await press("Tab")
  await type("/meadow")
  await press("Enter")
  await shows("meadow")

  await askFor("two words")
  await press("Enter")
  await shows("search?two%20words")

  await askFor("garden")
  await press("ArrowDown")
  await highlights(`garden | ${host} | Switch to Tab`)
  await press("Enter")
  await shows("garden")
  // These are garden, meadow and the search. A fourth would mean that garden was opened again
  // instead of switched to.
  expect((await browser.state()).tabs).toHaveLength(3)

  // The archive takes the command bar's place, and its keyboard.
  await browser.send({ _tag: "RunAction", id: "ClearToday" })
  await askFor("archive")
  await press("Enter")
  await browser.untilShown("Archive inactive Today tabs after", "Overlay")
  await fieldHolds("")
  await type("mead")
  await press("Enter")
  await shows("meadow")
})

test("find counts and steps through a page with frames, and leaves its match selected", async () => {
  await open("orchard")
  await press("Ctrl+F")
  await fieldHolds("")
  await type("quince")
  await browser.untilShown("1 of 1", "Overlay")
  await press("Ctrl+F")
  // The shortcut selects the word that is there. With the caret still behind "quince" this would
  // be 6, and "apple" would be added to it instead of replacing it.
  await eventually(() => inOverlay("document.activeElement.selectionStart"), 0)
  await type("apple")
  await browser.untilShown("1 of 2", "Overlay")
  await press("Enter")
  await browser.untilShown("2 of 2", "Overlay")
  await press("Shift+Enter")
  await browser.untilShown("1 of 2", "Overlay")
  await press("Escape")
  await pageHasKeyboard()
  await eventually(() => inPage("getSelection().toString()"), "apple")

  await press("Ctrl+F")
  await fieldHolds("apple")
  await eventually(() => click(900, 600).then(() => inPage("document.hasFocus()")), true)
  // So soon after the shortcut a key may still count as typed for the field.
  await eventually(() => press("Escape").then(async () => (await browser.state()).overlay), null)
})

test("what is typed right after a shortcut goes to its field, or to a page that uses it", async () => {
  await browser.send({ _tag: "OpenTab", input: at("hasty") })
  // Waits only for the listener, not for the end of loading as `open` does. Before the script has
  // run, `globalThis.heard` is undefined rather than an error.
  await eventually(() => inPage(`globalThis.heard`), "")
  await pageHasKeyboard()
  await typeAfter("Ctrl+L", "secret")
  await fieldHolds("secret")
  expect(await inPage("heard")).toBe("")
  await press("Escape")
  await pageHasKeyboard()

  // This page claims every key with Ctrl and focuses its own field, so the find bar must not get
  // the word. The 0 at the end keeps the handler from being the result.
  await inPage(`onkeydown = (event) => { if (event.ctrlKey) { event.preventDefault(); field.focus() } }; 0`)
  await typeAfter("Ctrl+F", "own")
  await eventually(() => inPage("field.value"), "own")
})

test("a menu stays when the keyboard is taken from it without going anywhere", async () => {
  await open("garden")
  await browser.send({ _tag: "ShowTabMenu", id: (await browser.state()).activeTabId!, x: 100, y: 200 })
  const hasKeyboard = `document.hasFocus() && document.activeElement.matches("[role=menu]")`
  await eventually(() => inOverlay(hasKeyboard), true)
  // The window gets a focus event only when the keyboard comes back, so a count above 0 shows that
  // it was really gone in between.
  await inOverlay("globalThis.losses = 0; addEventListener('focus', () => losses++); parent.focus()")
  await eventually(() => inOverlay(`losses > 0 && ${hasKeyboard}`), true)
  expect((await browser.state()).menu).not.toBeNull()
  await press("Escape")
  await browser.until("no menu", ({ menu }) => menu === null)
  await pageHasKeyboard()
})

test("a key that is pressed as another tab comes is not for the page there", async () => {
  await open("hasty")
  const { activeTabId: next } = await browser.state()
  await open("left")
  const { activeTabId: left } = await browser.state()
  for (let round = 0; round < 8; round++) {
    await browser.send({ _tag: "SelectTab", id: left! })
    await pageHasKeyboard()
    const isPressed = Promise.all([press("Escape"), press("Escape")])
    // The delay grows from 0 to 14 ms over the eight rounds, so that the switch falls at different
    // moments of the two key presses.
    await wait(2 * round)
    await browser.send({ _tag: "SelectTab", id: next! })
    await isPressed
    await pageHasKeyboard()
  }
  // Had one Escape slipped through in any round, this would read "Escapez".
  await type("z")
  await eventually(() => inPage("heard"), "z")
})

test("what is typed right after the shortcut that closes the command bar goes to the page", async () => {
  await open("back")
  await inPage("field.focus(); 0")
  await press("Ctrl+T")
  await fieldHolds("")
  // The second Ctrl+T closes the bar. Both words must arrive whole and in order, though the first
  // is typed while the keyboard is still on its way back.
  await typeAfter("Ctrl+T", "garden")
  await type("meadow")
  await eventually(() => inPage("field.value"), "gardenmeadow")
})

test.each([
  ["Ctrl+L", "event.preventDefault()"],
  ["Ctrl+F", ""],
])("a page that moves the keyboard to another frame after %s hears nothing of the field", async (keys, objection) => {
  await open("hopping")
  // The inner frame's handlers add to the outer page's `heard`, and count releases too, so even
  // half a key press that lands there is noticed. Releasing any key in the outer page moves the
  // keyboard into that frame.
  await inPage(`const inner = document.body.appendChild(document.createElement("iframe")).contentWindow
    onkeydown = (event) => { ${objection} }
    onkeyup = () => inner.focus()
    inner.onkeydown = inner.onkeyup = ({ key, ctrlKey }) => { if (!ctrlKey) heard += key }; 0`)
  await typeAfter(keys, "secret")
  await eventually(() => inOverlay("document.hasFocus()"), true)
  expect(await inPage("heard")).toBe("")
})

test("the later one of two shortcuts decides what opens, also where a page hangs that may use the first", async () => {
  await open("hanging")
  // The timeout lets this call return before the page blocks for two seconds.
  await inPage("setTimeout(() => { for (const end = Date.now() + 2_000; Date.now() < end; ); }); 0")
  // Not awaited, since the page can't say whether it uses the shortcut until it stops hanging.
  const isFirstHeard = press("Ctrl+L")
  await wait(100)
  await press("Ctrl+T")
  // The page can run "0" only once it is free again. By then the first shortcut has had its chance
  // to open something over the second.
  await Promise.all([isFirstHeard, inPage("0")])
  expect((await browser.state()).overlay).toMatchObject({ mode: "NewTab" })
})

test("a page that takes the keyboard from the command bar hears nothing of the word that is being typed", async () => {
  await open("taking")
  await askFor("gar")
  await browser.run(
    `[...parent.document.querySelectorAll(".view:not(iframe)")].find(({ style }) => style.visibility === "visible").focus()`,
  )
  await pageHasKeyboard()
  for (const letter of "den") await type(letter)
  await press("Enter")
  expect(await inPage("heard")).toBe("")
  // The next word is the page's.
  await eventually(() => wait(1_000).then(() => type("z").then(() => inPage("heard[0]"))), "z")
})

test("a word that is typed into the find bar while its page goes elsewhere doesn't end in the next page", async () => {
  await open("searched")
  await press("Ctrl+F")
  await eventually(() => inOverlay("document.hasFocus() && document.activeElement.localName"), "input")
  // Keys keep coming during the whole navigation, from the old page to the new one.
  await typeWhile(inPage(`location = "/elsewhere"; 0`).then(() => shows("elsewhere")))
  await press("Enter")
  await pageHasKeyboard()
  expect(await inPage("heard")).toBe("")
  await vi.waitUntil(() => type("z").then(() => inPage("heard")), PAUSING)
  // Several tries may have been needed, and each can leave a z. Any other letter would be left
  // over from the find bar.
  expect(await inPage("heard")).toMatch(/^z+$/)
})

test("a word is dropped once its field has lost the keyboard, though the page gets that meanwhile", async () => {
  await open("next")
  await browser.send({ _tag: "RunAction", id: "FindInPage" })
  await eventually(() => inOverlay("document.hasFocus() && document.activeElement.localName"), "input")
  // The field loses the keyboard to a button while the overlay is still open, and only later does
  // the page get it. That separates the two moments a typed word could be cut off at.
  const leave = async () => {
    await inOverlay(`document.querySelector("button").focus()`)
    await wait(200)
    await browser.send({ _tag: "CloseOverlay" })
    await pageHasKeyboard()
  }
  await type("a")
  await typeWhile(leave())
  await press("Enter")
  expect(await inPage("heard")).toBe("")
})

test("the command bar opens over a page that waits for its server", async () => {
  await open("waiting")
  await inPage(`location = "/never"; 0`)
  await eventually(async () => isWaitedFor, true)
  for (const _ of ["first", "again"]) {
    await click(900, 500)
    await press("Ctrl+L")
    await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
    await browser.send({ _tag: "CloseOverlay" })
    // The layer must be gone before the next round, or its click would land on the overlay instead
    // of the page.
    await eventually(() => inOverlay(`document.querySelector(".layer")`), null)
  }
})

test("a page gets neither the keys nor the clicks of an overlay, and its dialog waits", async () => {
  await open("greedy")
  await askFor("a")
  // Grabs the focus every 5 ms. The wait for more than ten tries makes sure that this is under way
  // before anything is typed.
  await inPage(`tries = 0; clicks = 0; onpointerdown = () => clicks++
    setInterval(() => { focus(); field.blur(); field.focus(); tries++ }, 5)`)
  await eventually(() => inPage("tries > 10"), true)
  await click(900, 190)
  await type("b")
  await fieldHolds("ab")
  expect(await inPage("[heard, clicks]")).toEqual(["", 0])

  await browser.run(`asked = false; parent.document.addEventListener("dialog", () => { asked = true }, true)`)
  // `prompt` blocks its script until it is answered, so it is called from a timeout to let this
  // call return.
  await inPage(`setTimeout(() => { answer = prompt("Go on typing") })`)
  await eventually(() => browser.run("asked"), true)
  await type("c")
  await fieldHolds("abc")
  await press("Escape")
  // The first Escape closes the bar and hands the keyboard to the waiting dialog. The second one
  // cancels that, for which `prompt` gives null.
  await eventually(() => browser.run("parent.document.activeElement.className"), "modals")
  await press("Escape")
  await eventually(() => inPage("answer"), null)
})

test("a page can't hide its permission prompt by filling the screen, and gets the keyboard back after it", async () => {
  await open("asking")
  const isFilled = () => browser.run("parent.document.fullscreenElement !== null")
  // It is refused for as long as the last overlay is leaving.
  await eventually(async () => (await isFilled()) || fillScreen(), true)
  await inPage("void Notification.requestPermission()")
  await eventually(isFilled, false)
  await eventually(() => inPage("document.fullscreenElement"), null)

  await browser.run(`wasFilled = false; parent.document.onfullscreenchange = () => { wasFilled = true }; 0`)
  await inPage(`changes = 0; document.onfullscreenchange = document.onfullscreenerror = () => changes++; 0`)
  await fillScreen()
  // A change or an error tells that the request has been dealt with. Only then does it mean
  // something that the interface's own document never filled the screen.
  await eventually(() => inPage("changes > 0 && document.fullscreenElement === null"), true)
  expect(await browser.run("wasFilled")).toBe(false)

  let x = 600
  // Every try moves on by a pixel, as a pointer that stays in place makes no movement.
  await eventually(() => move(x++, 400).then(() => inOverlay("document.hasFocus()")), true)
  await press("Escape")
  await pageHasKeyboard()
})

test("the interface frames a served document under its own policy, and nothing else gets it or moves it", async () => {
  // `sandbox` without `allow-same-origin` gives the document an opaque origin, which messages
  // report as "null". Evaluating is allowed so that the tests can send it code, and https frames
  // so that its own policy isn't what stops the nested one below.
  const policy = "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; frame-src https:; sandbox allow-scripts"
  await browser.ask({
    _tag: "Serve",
    scheme: "ferrune-quarn",
    headers: { "Content-Type": "text/html", "Content-Security-Policy": policy, "Permissions-Policy": "gamepad=()" },
    html: `<script>
      onmessage = async ({ data }) => parent.postMessage(await eval(data), "*")
      parent.postMessage(location.pathname, "*")
    </script><body>`,
  })
  const address = (pilot: string) => `https://ferrune-quarn.invalid/${pilot}/`
  // Listens before the code runs, so a quick answer isn't missed, and settles with the first
  // message that comes.
  const hear = (code: string) =>
    browser.run(`new Promise((done) => { onmessage = ({ data, origin }) => done([data, origin]); ${code} })`)
  const inFrame = (code: string) => hear(`frame.contentWindow.postMessage(${JSON.stringify(code)}, "*")`)
  const frame = (pilot: string) =>
    `frame = document.body.appendChild(Object.assign(document.createElement("iframe"), { src: "${address(pilot)}", allow: "gamepad *" }))`
  // Both frames are added, but only the second reports. `frame` is left pointing to that one, for
  // `inFrame` to talk to.
  expect(await hear(`${frame("unknown")}; ${frame("tools")}`)).toEqual(["/tools/", "null"])
  const powers = `fetch("${address("tools")}", { mode: "no-cors" }).catch(() => "refused").then((fetched) =>
    [fetched, document.featurePolicy.allowsFeature("gamepad"), typeof vesk, typeof ferruneSend])`
  // Fetching is refused by the policy, and the header's `gamepad=()` wins over the `allow` of the
  // frame.
  expect(await inFrame(powers)).toEqual([["refused", false, "undefined", "undefined"], "null"])

  for (const move of [`location = "${address("caisse")}"`, "location.reload()"]) await inFrame(`${move}; 0`)
  await inFrame(`document.body.innerHTML = '<iframe src="${address("caisse")}"></iframe>'`)
  // Tries to move the interface itself. Had one of these worked, the global `frame` used below
  // would be gone with its document.
  for (const url of ["/icon.svg", "about:blank", address("caisse"), at("web")]) await browser.run(`location = "${url}"`)
  await open("outside")
  await inPage(`document.body.innerHTML = '<iframe src="${address("caisse")}"></iframe>'`)
  await inPage(`fetch("${address("caisse")}", { mode: "no-cors" }).catch(() => {})`)

  expect(await hear(`frame.src = "${address("manage")}"`)).toEqual(["/manage/", "null"])
  // None of the attempts at "caisse" left an entry, and neither did "unknown". Reloading didn't
  // add "tools" a second time.
  expect(await browser.ask({ _tag: "Served" })).toEqual(["ferrune-quarn://tools/", "ferrune-quarn://manage/"])
})

test.each([
  [null, "Archive"],
  ["Archive", "Show Archive"],
] as const)("the application menu %s opens with the item %s", async (menu, item) => {
  // Reads the menu from the accessibility tree, by role and name, so it doesn't depend on how the
  // items are built.
  const items = async () => {
    const tree = await browser.ask({ _tag: "Input", method: "Accessibility.getFullAXTree", parameters: {} })
    const { nodes } = tree as Protocol.Accessibility.GetFullAXTreeResponse
    return nodes.filter(({ role }) => role?.value === "menuitem").map(({ name }) => name?.value)
  }
  await browser.send({ _tag: "ShowAppMenu", menu, x: 10, y: 10 })
  await eventually(items, expect.arrayContaining([item]))
  await press("Escape")
  await eventually(items, [])
})
