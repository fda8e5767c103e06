/*
 * Runs one browser with the extensions "Pages" and "Neighbour" and checks how extension pages
 * behave in tabs, popups, a side panel and frames: who gets the keyboard, what they may open, and
 * what reaches other pages or profiles. The fixtures are strings written to the profile in setUp,
 * and they report to a local server by fetching from it. `told` holds the latest report, and
 * `asked` logs the requests with their cookies. Both outlive a single test, so tests reset `told`,
 * count from a position in `asked`, or close the tabs that still report.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { setTimeout } from "node:timers/promises"
import type { BrowserState, TabId } from "@ferrune/protocol"
import { expect, onTestFinished, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE, PAUSING } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * Must match the id in the neighbour's `extension_ids`, which is what opens its page.html to this
 * extension.
 */
const ID = "abcdefghijklmnopabcdefghijklmnop"

const folder = freshFolder()
/**
 * Both helpers take a function because `browser` is declared below and gets its value in setUp;
 * reading it here would throw.
 */
const user = userOf(() => browser)
const questions = questionsOf(() => browser)
let browser: DrivenBrowser
/**
 * Overwritten by whichever page reported last, about ten times a second. A value from an earlier
 * test stays until a new report comes, so a test that expects silence has to set it to undefined
 * first.
 */
let told: unknown
/** The user turned to another profile. */
let turned = Promise.withResolvers<void>()

/** Each with the cookies that came with it. */
const asked: Array<string> = []

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'

/**
 * Paths without a special case get a page titled after their address, such as "Page /start".
 * "/turned" is held until the test resolves its promise, which is read when the request comes, and
 * "/late" answers after 3.5 seconds. "/silent?" is eight characters long, and what follows them is
 * the encoded address to redirect to.
 */
const server = createServer(async (request, response) => {
  // Logged before the answer, so a request that is still held counts too. Without cookies an entry
  // ends in a blank: "/raw " came without any, "/account user=1" with one.
  asked.push(`${request.url} ${request.headers.cookie ?? ""}`)
  if (request.url === "/sign-in") response.setHeader("set-cookie", "user=1")
  if (request.url === "/picture") return response.setHeader("content-type", "image/svg+xml").end(PICTURE)
  if (request.url === "/turned") await turned.promise
  if (request.url === "/late") await setTimeout(3_500)
  if (request.url?.startsWith("/silent?"))
    return response.writeHead(302, { location: decodeURIComponent(request.url.slice(8)) }).end()
  // Keeps the origin header and the raw body of a submitted form, and then still answers with a
  // page, so the tab gets the title "Page /filled".
  if (request.url === "/filled") told = [request.headers.origin, await text(request)]
  if (request.url === "/told") told = JSON.parse(await text(request))
  response.setHeader("content-type", "text/html").end(`<title>Page ${request.url}</title>`)
})
/**
 * The port is chosen by the system at `listen`, so calling this before the server listens would
 * fail.
 */
const at = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`

/**
 * Code for a page that sends the present value of an expression ten times a second. Tests wait for
 * a value to appear instead of for a single event, and a closed page falls silent by itself.
 */
const telling = (found: string) =>
  `setInterval(() => fetch("${at("told")}", { method: "POST", body: JSON.stringify(${found}) }), 100)`

/** Chromium ends a worker that rests. */
const AWAKE = `setInterval(() => chrome.runtime.getPlatformInfo(), 10_000)`

/**
 * Carries the editing command with the key event, so the field selects its text without relying on
 * a shortcut.
 */
const SELECT_ALL = { type: "rawKeyDown", commands: ["selectAll"] }

/**
 * tab.js filters this list by what the page's policy allows, so reports keep this order.
 */
const FEATURES = ["geolocation", "camera", "microphone"]

const setUp = async () => {
  // The downloads go where the desktop says, which is below the home folder.
  vi.stubEnv("HOME", folder.path)
  vi.stubEnv("XDG_CONFIG_HOME", join(folder.path, "config"))
  server.listen(0, "127.0.0.1")
  // The fixtures below contain the server's address, so the port must be known before their text
  // is built.
  await once(server, "listening")
  // The worker opens tab.html when installed, which also happens in a new private profile. Its
  // menu entry reports two addresses: the one the browser names for the clicked frame, and the one
  // a script finds when it runs in that frame. Equal values mean that both speak of the same
  // document. plain.html is the default popup, and tests that set another one put it back.
  placeExtension(
    folder.path,
    ID,
    {
      name: "Pages",
      permissions: ["geolocation", "microphone", "contextMenus", "scripting", "identity"],
      host_permissions: ["http://127.0.0.1/*"],
      action: { default_popup: "plain.html" },
      options_ui: { page: "untouched.html", open_in_tab: true },
      background: { service_worker: "worker.js" },
      // The other extension is read before this one.
      padding: " ".repeat(5_000_000),
    },
    {
      "worker.js": `${AWAKE}
        chrome.runtime.onInstalled.addListener(() => {
          chrome.tabs.create({ url: "tab.html" })
          chrome.contextMenus.create({ id: "fill", title: "Fill in", contexts: ["frame"] })
        })
        chrome.contextMenus.onClicked.addListener(async ({ frameId, frameUrl }, { id: tabId }) => {
          const target = { tabId, frameIds: [frameId] }
          const [{ result }] = await chrome.scripting.executeScript({ target, func: () => location.href })
          await fetch("${at("told")}", { method: "POST", body: JSON.stringify([frameUrl, result]) })
        })`,
      "tab.html": `<title>Own page</title><script src="tab.js"></script>`,
      "tab.js": `onkeydown = ({ key }) => { if (key === "u") onkeydown = (event) => event.preventDefault() }
        ${telling(`${JSON.stringify(FEATURES)}.filter((name) => document.featurePolicy.allowsFeature(name))`)}`,
      "plain.html": `<a href="${at("linked")}" style="display: block; height: 100px">Link</a><input autofocus><script src="plain.js"></script>`,
      "plain.js": `document.querySelector("a").onclick = ({ target }) => void chrome.tabs.create({ url: target.href })
        let popups
        chrome.runtime.getContexts({ contextTypes: ["POPUP"] }).then((found) => { popups = found.length })
        const isKnown = () => popups === 1 && chrome.extension.getViews({ type: "popup" })[0] === window
        ${telling(`[document.activeElement.localName, isKnown() && document.hasFocus(), document.querySelector("input").value]`)}`,
      "leading.html": `<title>Leading</title><style>* { margin: 0 } a, button { display: block; width: 100vw; height: 45vh }</style>
        <a href="${at("middle")}">Link</a>
        <form target="_blank" action="${at("search")}"><input name="action" value="a b" hidden><button>Search</button></form>`,
      "posting.html": `<meta charset="utf-8"><title>Posting</title><style>* { margin: 0 } button { display: block; width: 100vw; height: 30vh }</style>
        ${[`target="_blank"`, `action="http://site.test/"`, ""].map((how) => `<form method="post" ${how} action="${at("filled")}"><input name="word" value="é" hidden><button name="by" value="${how.length}">Send</button></form>`).join("")}
        <script src="posting.js"></script>`,
      "posting.js": `const [form] = document.forms
        form.addEventListener("submit", (event) => {
          if (form.target === "results") return
          event.preventDefault()
          form.target = "results"
          form.submit()
        })`,
      // Its first comment keeps our script out.
      "raw.html": `<!-- <head> --><!doctype html><title>Raw</title><script src="raw.js"></script>`,
      "bare.html": "<!-- <head> -->Bare",
      "raw.js": `const leave = ({ chrome }) => chrome.runtime?.setUninstallURL?.("${at("left")}")
        leave(window)
        onload = () => {
          const inner = document.createElement("iframe")
          inner.src = "bare.html"
          inner.onload = () => leave(inner.contentWindow)
          document.body.append(inner)
          // Chromium adds its own functions later to what this made.
          void inner.contentWindow.chrome
        }
        fetch("${at("raw")}")
        onclick = () => {
          open("${at("opened")}")
          fetch("${at("clicked")}")
        }`,
      "large.html": `<body style="margin: 0; width: 800px; height: 600px">`,
      "saying.html": `<title>Saying</title><script src="saying.js"></script>`,
      "saying.js": `alert("Once"); alert("Twice"); ${telling(`"said"`)}`,
      "asking.html": `<title>Asking</title><body><script src="asking.js"></script>`,
      "asking.js": `const inner = document.body.appendChild(document.createElement("iframe")).contentWindow
        for (let i = 0; i < 100; i++) for (const name of ["alert", "print"]) inner[name]()
        const answer = confirm("Really?")
        ${telling("answer")}`,
      "export.html": `<title>Export</title><script src="export.js"></script>`,
      "export.js": `const save = (name, href) => Object.assign(document.createElement("a"), { download: name, href }).click()
        onmouseover = () => { document.title = "Pointed at" }
        onclick = () => {
          save("vault.json", URL.createObjectURL(new Blob(["{}"])))
          save("note.txt", "data:text/plain,note")
        }`,
      "pictures.html": `<title>Pictures</title><body><iframe></iframe><script src="pictures.js"></script>`,
      "pictures.js": `onload = () => {
        const addresses = ["${at("picture")}", "${at("picture").replace("127.0.0.1", "localhost")}"]
        const pictures = addresses.map((src) => document.body.appendChild(Object.assign(new Image(), { src })))
        let sent
        const hear = ({ type, message }) => { sent = type ?? message }
        fetch(addresses[1], { mode: "no-cors" }).then(hear, hear)
        ${telling("[...pictures.map((picture) => picture.naturalWidth), sent]")}
      }`,
      "notes.html": `<title>Notes</title><textarea style="position: fixed; inset: 0; width: 100%; height: 100%"></textarea>`,
      "menus.html": `<title>Menus</title>
        <style>* { margin: 0; padding: 0; border: 0 } a, input, p { display: block; width: 100%; min-width: 300px; height: 150px }</style>
        <a href="${at("by-menu")}">Link</a><input><p>Own</p><script src="menus.js"></script>`,
      "menus.js": `const [field, own] = ["input", "p"].map((name) => document.querySelector(name))
        let shown = 0
        field.oncontextmenu = (event) => event.stopImmediatePropagation()
        own.oncontextmenu = (event) => {
          event.preventDefault()
          shown++
        }
        ${telling("[field.value, shown]")}`,
      "watching.html": `<title>Watching</title><script src="watching.js"></script>`,
      "watching.js": `const heard = []
        document.onvisibilitychange = () => heard.push(document.visibilityState)
        ${telling("[document.hidden, ...heard]")}`,
      "noting.html": `<title>Noting</title><input style="position: fixed; inset: 0"><script src="noting.js"></script>`,
      "noting.js": telling(`document.querySelector("input").value`),
      "report.html": `<title>Report</title><h1>Heading</h1><p>heading</p><script src="report.js"></script>`,
      "report.js": `onbeforeprint = () => { document.title = "Printed" }
        ${telling("innerWidth")}`,
      "untouched.html": "<title>Untouched</title>",
      "editor.html": `<title>Editor</title><script src="editor.js"></script>`,
      "editor.js": "onbeforeunload = (event) => event.preventDefault()",
      "hearing.html": `<title>Hearing</title><script src="hearing.js"></script>`,
      "hearing.js": `const heard = []
        const listen = (target) => target.addEventListener("message", ({ data }) => heard.push(data))
        listen(window)
        const inner = document.createElement("iframe")
        inner.srcdoc = "inner"
        inner.onload = () => listen(inner.contentWindow)
        onload = () => document.body.append(inner)
        setTimeout(() => [window, inner.contentWindow].forEach((one) => one.postMessage("own", "*")), 2000)
        ${telling("heard")}`,
      "leading-keys.html": `<title>Leading keys</title><script src="leading-keys.js"></script>`,
      "leading-keys.js": `chrome.runtime.onMessage.addListener((_, __, answer) => {
        parent.focus()
        answer("done")
      })`,
      "greedy.html": `<title>Greedy</title><script src="greedy.js"></script>`,
      "greedy.js": `let heard = ""
        const listen = () => addEventListener("keydown", ({ key }) => { heard += key }, true)
        listen()
        setInterval(focus, 4)
        let hasCopied = false
        setInterval(() => navigator.clipboard.writeText("").then(() => { hasCopied = true }, () => {}), 50)
        addEventListener("pointerdown", () => setTimeout(() => {
          document.write("Written anew")
          listen()
        }, 300))
        ${telling("[heard, hasCopied]")}`,
    },
  )
  // Plays the other party. panel.js takes the focus every 30 ms and reports its field through the
  // address it fetches; an "x" typed there starts a reload that repeats every 300 ms. page.js
  // keeps adding frames that post "other" to the frames of the top document and to those one level
  // deeper. flood.js sends bursts of 500 messages to the target named in its query.
  placeExtension(
    folder.path,
    "ponmlkjihgfedcbaponmlkjihgfedcba",
    {
      name: "Neighbour",
      background: { service_worker: "worker.js" },
      permissions: ["sidePanel"],
      host_permissions: ["http://127.0.0.1/*"],
      action: {},
      side_panel: { default_path: "panel.html" },
      web_accessible_resources: [{ resources: ["page.html"], extension_ids: [ID] }],
    },
    {
      "panel.html": `<input style="position: fixed; inset: 0"><script src="panel.js"></script>`,
      "panel.js": `const field = document.querySelector("input")
        setInterval(() => field.focus(), 30)
        const renew = () => { location.search = Math.random() }
        if (location.search) setTimeout(renew, 300)
        field.addEventListener("input", () => field.value.includes("x") && renew())
        field.addEventListener("pointermove", () => fetch("${at("pointed")}"), { once: true })
        setInterval(() => fetch("${at("panel?")}" + field.value), 100)`,
      "worker.js": AWAKE,
      "page.html": `<title>Shouting</title><script src="page.js"></script>`,
      "page.js": `const add = (sandbox) => {
          const frame = document.createElement("iframe")
          if (sandbox) frame.sandbox = sandbox
          frame.src = "shout.html"
          setTimeout(() => frame.remove(), 1000)
          document.body.append(frame)
        }
        setInterval(() => [undefined, "allow-scripts"].forEach(add), 300)`,
      "shout.html": `<script src="shout.js"></script>`,
      // What comes of a frame that is gone already has no source.
      "shout.js": `for (let i = 0; i < top.length; i++) {
          top[i].postMessage("other", "*")
          for (let j = 0; j < top[i].length; j++) top[i][j].postMessage("other", "*")
        }
        if (origin !== "null") frameElement.remove()`,
      "flood.html": `<title>Flooding</title><body><script src="flood.js"></script>`,
      "flood.js": `const way = location.search.slice(1)
        const post = (to) => { for (let i = 0; i < 500; i++) to.postMessage(1, "*") }
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => {
          post(way === "top" ? top : top.frames[0])
          port2.postMessage(1)
        }
        const add = () => document.body.append(Object.assign(document.createElement("iframe"), { src: "burst.html" }))
        const flood = () => way === "gone" ? setInterval(add, 20) : port2.postMessage(1)
        fetch("${at("flood?")}" + way, { mode: "no-cors" }).then(flood)`,
      "burst.html": `<script src="burst.js"></script>`,
      "burst.js": `for (let i = 0; i < 500; i++) top.postMessage(1, "*")
        frameElement.remove()`,
    },
  )
  // Both extensions must lie in the profile by now, since it is read at the start.
  browser = await DrivenBrowser.start(folder.path)
  // On a busy machine it would come in front of what a test opens.
  await browser.until("its first page", ({ tabs }) => tabs.some(({ title }) => title === "Own page"))
}
/**
 * Pages keep fetching until the browser is gone, so it quits first. `close` alone leaves open
 * connections alive, hence the call before it. The folder goes last because the browser runs from
 * it.
 */
const tearDown = async () => {
  await browser.quit()
  server.closeAllConnections()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

// The five million blanks in the manifest of "Pages" make it slower to read than the neighbour's.
// An order by which one is ready first could put "Neighbour" in front.
test("extensions' buttons stand in the same order after each start", async () => {
  const { extensions } = await browser.until("both", (state) => state.extensions.length === 2)
  expect(extensions.map(({ name }) => name)).toEqual(["Pages", "Neighbour"])
})

test("an extension's button shows the extension's own picture and text, and its menu opens the options", async () => {
  const button = `document.querySelector('.extension-button[aria-label="Pages"]')`
  // Gives the picture's natural width and the button's text, so the 9 by 9 icon and the badge "3"
  // show up as [9, "3"].
  const look = () =>
    browser.run(`((button) => [button.querySelector("img").naturalWidth, button.textContent])(${button})`)
  const draw = `Promise.all([
    chrome.action.setIcon({ imageData: new ImageData(9, 9) }),
    chrome.action.setBadgeText({ text: "3" }),
  ]).then(() => 1)`
  // Checked before drawing, so that the later match must come from the worker's calls.
  expect(await look()).not.toEqual([9, "3"])
  await browser.ask({ _tag: "RunInWorker", name: "Pages", code: draw })
  await eventually(look, [9, "3"])
  const place = await browser.run(`(({ x, y }) => [x + 5, y + 5])(${button}.getBoundingClientRect())`)
  const [x, y] = place as readonly [number, number]
  await user.click(x, y, "right")
  // The menu's texts run together without a blank: "Pages" and "Options" become "PagesOptions".
  expect(await questions.answer("Options")).toBe("PagesOptions")
  const { tabs } = await browser.until("the options", (state) => state.tabs.some(({ title }) => title === "Untouched"))
  await browser.send({ _tag: "RemoveTab", id: tabs.find(({ title }) => title === "Untouched")!.id })
})

// Compares what the policy allows before and after the user's grant. The manifest brings
// geolocation, the camera comes with the user's setting, and the microphone stays out although the
// manifest names it.
test("an extension's page may use what came with the extension, and what the user grants it", async () => {
  const { tabs } = await browser.until("its page", (state) => state.tabs.some(({ title }) => title === "Own page"))
  await eventually(() => told, ["geolocation"])
  const id = tabs.find(({ title }) => title === "Own page")?.id ?? null
  if (id !== null) await browser.send({ _tag: "SelectTab", id })
  // The setting names no tab, so the page that it is meant for has to be in front first.
  await browser.until("its page in front", ({ activeTabId }) => activeTabId === id)
  await browser.send({ _tag: "SetSitePermission", permission: "Camera", setting: "Allow" })
  // A document's policy is settled when it loads, so the new grant shows after a reload.
  await browser.send({ _tag: "RunAction", id: "Reload" })
  await eventually(() => told, ["geolocation", "camera"])
})

// tab.js leaves keys alone until "u" is pressed. From then on it cancels the default of each key,
// and the browser's shortcut must give way.
test("shortcuts work in an extension's tab, unless its page uses them itself", async () => {
  // Clicks into the page so that it has the keyboard, presses Ctrl+F and gives the tag of what
  // lies over the page. The half second is needed for the case where nothing opens, since nothing
  // can be waited for there.
  const pressed = async () => {
    await user.click(700, 400)
    await browser.ask({ _tag: "HelperKey", keys: "Ctrl+F" })
    await setTimeout(500)
    return (await browser.state()).overlay?._tag
  }
  await vi.waitFor(async () => expect(await pressed()).toBe("Find"), PATIENCE)
  // The search has to be closed, or the second round would find the one from the first.
  await user.press("Escape")
  await browser.until("the page alone", ({ overlay }) => overlay === null)
  await user.click(700, 400)
  await user.type("u")
  expect(await pressed()).toBeUndefined()
})

// Carries on in the tab of the test before, whose page now cancels keys. After the command bar has
// led that tab to a site, keys must reach the site's document and no longer the page that was
// there.
test("a site that takes the place of an extension's page gets what is typed there", async () => {
  const { activeTabId: id } = await browser.state()
  const press = (parameters: object) => browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters })
  await user.click(700, 400)
  await browser.send({ _tag: "OpenPalette", mode: "CurrentTab" })
  await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
  // The text below goes to whatever has the focus, so the command bar needs time to take it.
  await setTimeout(500)
  await browser.ask({ _tag: "Input", method: "Input.insertText", parameters: { text: at("typed") } })
  await press({ type: "keyDown", key: "Enter", code: "Enter", text: "\r", windowsVirtualKeyCode: 13 })
  await browser.until("the site", ({ tabs }) => tabs.some(({ title }) => title === "Page /typed"))
  // The closing 1 makes the code's value a plain number instead of the handler.
  await browser.runInPage(id!, `onkeydown = ({ key }) => { document.title += key }; 1`)
  // Each attempt adds another "a" to the title, so "Page /typedaa" has to pass as well; hence the
  // check for a part.
  await vi.waitFor(async () => {
    await user.click(700, 400)
    await browser.ask({
      _tag: "Input",
      method: "Input.dispatchKeyEvent",
      parameters: { type: "keyDown", key: "a", text: "a" },
    })
    expect(await browser.runInPage(id!, "document.title")).toContain("typeda")
  }, PATIENCE)
})

/** Nothing while it isn't seen. */
const popupPlace = async (): Promise<ReadonlyArray<number>> => {
  // One visible popup gives its two coordinates and none gives an empty list. Tests therefore read
  // a length of 2 as "shown" and [] as "closed".
  const expression = `[...document.querySelectorAll(".extension-popup")].filter(({ style }) => style.visibility === "visible")
    .flatMap((popup) => { const { x, y } = popup.getBoundingClientRect(); return [x, y] })`
  const parameters = { expression, returnByValue: true }
  const found = await browser.ask({ _tag: "Input", method: "Runtime.evaluate", parameters })
  return (found as { readonly result: { readonly value: ReadonlyArray<number> } }).result.value
}

test("a popup's field has the keyboard at once, and its links open what the extension wants", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("start") })
  await browser.until("the page", ({ tabs }) => tabs[0]?.title === "Page /start")
  const { activeProfileId: profile } = await browser.state()
  const anchor = { x: 400, y: 30, width: 30, height: 30 }
  await browser.send({ _tag: "ActivateExtension", profile, id: ID, anchor, alignment: "bottom right", menu: false })
  // plain.js reports the focused element, whether the page is known as the one popup and has the
  // focus, and the field's value. The middle entry is true just when `getContexts` found one
  // popup, `getViews` gives this very window, and the document has the focus.
  await eventually(() => told, ["input", true, ""])
  await user.type("abc")
  await eventually(() => told, ["input", true, "abc"])
  const [x = 0, y = 0] = await popupPlace()
  // The link begins below the body's margin and is 100 px high, so 50 px down from the popup's top
  // lies on it.
  await user.click(x + 20, y + 50)
  const titles = async () => (await browser.state()).tabs.map(({ title }) => title)
  await vi.waitFor(async () => expect(await titles()).toContain("Page /linked"), PATIENCE)
  // The link's handler opens a tab and doesn't cancel the click. A second "Page /linked" would
  // appear here if the link's own navigation made a tab as well.
  expect(await titles()).toEqual(["Page /linked", "Page /start"])
})

// The page acts when it loses the focus to the popup: it blocks its thread for four seconds, asks
// for the focus every 20 ms, or does both once. In each case the word must reach the popup whole
// and the page must hear none of it.
test.each([
  ["hangs", "setTimeout(hang, 50)"],
  ["wants the keyboard back", "setInterval(() => focus(), 20)"],
  ["wants it back and hangs", "setTimeout(() => { focus(); hang() }, 50)"],
])("a popup gets what is typed there from a page that %s", async (_, act) => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("spying") })
  const { tabs, activeProfileId: profile } = await browser.until("it", ({ tabs }) => tabs[0]?.title === "Page /spying")
  const { id: page } = tabs[0]!
  // Listens in the capture phase on the window, so the page notes a key before any element could
  // stop it. The blur handler runs once, so the page hangs a single time.
  await browser.runInPage(
    page,
    `(() => {
      globalThis.heard = ""
      addEventListener("keydown", ({ key }) => { heard += key }, true)
      const hang = () => { for (const end = Date.now() + 4_000; Date.now() < end; ); }
      addEventListener("blur", () => { ${act} }, { once: true })
    })()`,
  )
  await user.click(700, 400)
  await setTimeout(300)
  const anchor = { x: 400, y: 30, width: 30, height: 30 }
  await browser.send({ _tag: "ActivateExtension", profile, id: ID, anchor, alignment: "bottom right", menu: false })
  await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
  // The letters come 100 ms apart, so a page that asks for the focus every 20 ms gets several
  // chances between two of them.
  for (const letter of "secret") {
    await setTimeout(100)
    await user.type(letter)
  }
  await eventually(() => told, ["input", true, "secret"])
  expect(await browser.runInPage(page, "heard")).toBe("")
})

test("a popup gets what is typed there while its tab waits for a server, and after the page has come", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("late") })
  // Waits for the tab alone, since its page has no title until the server answers.
  const { activeProfileId: profile } = await browser.until("the tab", ({ tabs }) => tabs.length === 1)
  await setTimeout(500)
  const anchor = { x: 400, y: 30, width: 30, height: 30 }
  await browser.send({ _tag: "ActivateExtension", profile, id: ID, anchor, alignment: "bottom right", menu: false })
  await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
  // Eight letters at 700 ms take about 5.6 seconds while the server answers after 3.5, so typing
  // begins before the page arrives and goes on after it.
  for (const letter of "password") {
    await setTimeout(700)
    await user.type(letter)
  }
  // Shows that the page did arrive in the meantime; otherwise the second half of the case would go
  // untested.
  expect((await browser.state()).tabs[0]?.title).toBe("Page /late")
  await eventually(() => told, ["input", true, "password"])
})

test("what is typed after a popup closed goes to the field that it was opened from", async () => {
  await browser.closeTabs()
  const code = `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(
    document.querySelector('.extension-button[aria-label="Pages"]').getBoundingClientRect())`
  // The first round closes the popup untouched, the other two after a click inside it. Repeating
  // it in new tabs also covers a popup that was opened and closed before.
  for (const path of ["one", "two", "three"]) {
    await browser.send({ _tag: "OpenTab", input: at(path) })
    const { activeTabId: id } = await browser.until(path, ({ tabs, activeTabId }) =>
      tabs.some((tab) => tab.id === activeTabId && tab.title === `Page /${path}`),
    )
    const field = `document.body.innerHTML = '<input style="position: fixed; inset: 0">'; 1`
    await browser.runInPage(id!, field)
    await setTimeout(500)
    await user.click(700, 400)
    await user.type("a")
    // Asks for the centre of the button in the browser's own interface, so that the popup is
    // opened by a real click.
    const [x = 0, y = 0] = (await browser.ask({
      _tag: "RunInInterface",
      code,
      overlay: false,
    })) as ReadonlyArray<number>
    await user.click(x, y)
    await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
    await setTimeout(500)
    const [left = 0, top = 0] = await popupPlace()
    // The body's margin of 8 px and the link of 100 px put the popup's field at about 108 px, so
    // 120 px down hits the field and not the link.
    if (path !== "one") await user.click(left + 40, top + 120)
    await user.press("Escape")
    await vi.waitFor(async () => expect(await popupPlace()).toEqual([]), PATIENCE)
    await setTimeout(300)
    await user.type("b")
    await setTimeout(200)
    // "a" was typed before the popup opened and "b" after it closed. Anything but "ab" means that
    // the second letter went elsewhere.
    expect(await browser.runInPage(id!, "document.querySelector('input').value")).toBe("ab")
  }
})

// Goes through three holders of the keyboard in turn: a side panel that was clicked and closed, a
// popup closed with Escape, and then the page. A leftover from either of the first two would take
// the letter.
test("a page gets what is typed there after a popup closed, also where a side panel had closed before", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("panelled") })
  const { tabs, activeProfileId: profile } = await browser.until(
    "it",
    (state) => state.tabs[0]?.title === "Page /panelled",
  )
  const { id } = tabs[0]!
  await browser.runInPage(id, `document.body.innerHTML = '<input style="position: fixed; inset: 0">'; 0`)
  const anchor = { x: 400, y: 30, width: 30, height: 30 }
  // Leaves out the id, so the same request serves both extensions. Sent twice for the neighbour,
  // it opens the panel and then closes it.
  const button = { _tag: "ActivateExtension", profile, anchor, alignment: "bottom right", menu: false } as const
  await browser.send({ ...button, id: "ponmlkjihgfedcbaponmlkjihgfedcba" })
  const { sidePanel } = await browser.until("the panel", (state) => state.sidePanel !== null)
  await setTimeout(1_000)
  await user.click(sidePanel!.frame.x + 100, sidePanel!.frame.y + 200)
  await browser.send({ ...button, id: "ponmlkjihgfedcbaponmlkjihgfedcba" })
  await browser.until("no panel", (state) => state.sidePanel === null)
  await browser.send({ ...button, id: ID })
  await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
  await setTimeout(500)
  await user.press("Escape")
  await vi.waitFor(async () => expect(await popupPlace()).toEqual([]), PATIENCE)
  await user.click(700, 400)
  await user.type("a")
  await eventually(() => browser.runInPage(id, "document.querySelector('input').value"), "a")
})

// A site's question comes first and the popup is opened while it stands. The popup may run, but
// the keyboard and the place in front stay with the question until it is answered.
test("no popup lies over what a site asks its user", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("asks") })
  const { tabs } = await browser.until("the page", (state) => state.tabs[0]?.title === "Page /asks")
  await browser.runInPage(tabs[0]!.id, "navigator.geolocation.getCurrentPosition(() => {}); 1")
  const { prompt } = await browser.until("the question", ({ overlay }) => overlay?._tag === "PermissionPrompt")
  // Reports of an earlier popup would otherwise satisfy the wait below.
  told = undefined
  await browser.ask({ _tag: "RunInWorker", name: "Pages", code: "chrome.action.openPopup().then(() => 1)" })
  await eventually(() => told !== undefined, true)
  await setTimeout(500)
  // The false in the middle says that the popup lacks the focus. Which element counts as active
  // inside it doesn't matter here, so any string will do.
  expect(told).toEqual([expect.any(String), false, ""])
  await browser.send({ _tag: "AnswerPermissionPrompt", id: prompt!.id, answer: "Dismiss" })
  // Once the question is gone, the popup that was already open gets the keyboard without being
  // opened again.
  await eventually(() => told, ["input", true, ""])
})

test("a page stays while an extension hands something to another application, which the user is asked about", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("clipped") })
  await browser.until("the page", (state) => state.tabs[0]?.title === "Page /clipped")
  // Tries both ways, as `update` could replace the page in front and `create` could leave an empty
  // tab behind. The list of titles checks for both.
  for (const call of [`update({ url: "mailto:a@b.example" })`, `create({ url: "mailto:a@b.example" })`]) {
    await browser.ask({ _tag: "RunInWorker", name: "Pages", code: `chrome.tabs.${call}.then(() => 1)` })
    const { prompt, tabs } = await browser.until("the question", ({ overlay }) => overlay?._tag === "PermissionPrompt")
    expect([prompt?.permissions, tabs.map(({ title }) => title)]).toEqual([["Apps"], ["Page /clipped"]])
    await browser.send({ _tag: "AnswerPermissionPrompt", id: prompt!.id, answer: "Dismiss" })
    await browser.until("the page alone", ({ overlay }) => overlay === null)
  }
})

// Uses a popup of 800 by 600 in a window of 816 by 616, which leaves 16 px to spare in either
// direction. It has to keep clear of the address in both places where that can stand.
test("a popup that an extension opens leaves the address in sight, however small the window is", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("small") })
  await browser.until("the page", ({ tabs }) => tabs[0]?.title === "Page /small")
  const run = (code: string) => browser.ask({ _tag: "RunInWorker", name: "Pages", code: `${code}.then(() => 1)` })
  // Registered before anything is changed, so size, popup and address bar are put back even if the
  // test fails; later tests click at places that depend on them.
  onTestFinished(async () => {
    await browser.send({ _tag: "SetAddressBar", place: "Unified" })
    await run(`chrome.action.setPopup({ popup: "plain.html" })`)
    await run("chrome.windows.update(-2, { width: 1440, height: 900 })")
  })
  await run("chrome.windows.update(-2, { width: 816, height: 616 })")
  await run(`chrome.action.setPopup({ popup: "large.html" })`)
  for (const place of ["Unified", "Sidebar"] as const) {
    await browser.send({ _tag: "SetAddressBar", place })
    await setTimeout(500)
    await run("chrome.action.openPopup()")
    await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
    await setTimeout(500)
    const [x = 0, y = 0] = await popupPlace()
    const { sidebarWidth } = await browser.state()
    // In the sidebar the address lies to the left, so the popup must start at or beyond the
    // sidebar's width. Otherwise the address lies on top, and the popup must start more than 40 px
    // down.
    expect(place === "Sidebar" ? x >= sidebarWidth : y > 40).toBe(true)
    await run("chrome.action.openPopup()")
  }
})

// greedy.js asks for the focus every 4 ms, tries to write to the clipboard every 50 ms and notes
// each key. Some 300 ms after a click it rewrites its document and listens anew. The test types
// into a site before and after the user visits that page.
test("an extension's page neither hears nor copies while the user is elsewhere, also when it was clicked and written anew", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("bank") })
  const { tabs } = await browser.until("the bank", (state) => state.tabs[0]?.title === "Page /bank")
  const { id } = tabs[0]!
  await browser.runInPage(id, `document.body.innerHTML = '<input style="position: fixed; inset: 0">'; 0`)
  // The pauses give the page behind time to take the focus between two letters and to report what
  // it heard.
  const typeSlowly = async (text: string) => {
    for (const letter of text) {
      await user.type(letter)
      await setTimeout(100)
    }
  }
  const field = () => browser.runInPage(id, `document.querySelector("input").value`)
  const create = `chrome.tabs.create({ url: "greedy.html", active: false }).then(() => "")`
  await browser.ask({ _tag: "RunInWorker", name: "Pages", code: create })
  // An empty report shows that the page is running and listening before the user starts to type.
  await eventually(() => told, ["", false])
  await user.click(700, 400)
  await typeSlowly("first")
  await eventually(field, "first")
  expect(told).toEqual(["", false])

  const greedy = (await browser.state()).tabs.find(({ title }) => title === "Greedy")!.id
  await browser.send({ _tag: "SelectTab", id: greedy })
  await setTimeout(500)
  await user.click(700, 400)
  // Longer than the 300 ms after which the page rewrites itself, so "own" is typed into the new
  // document.
  await setTimeout(500)
  await typeSlowly("own")
  // In front, the page does hear and copy, which shows that its silence before wasn't due to
  // broken code.
  await eventually(() => told, ["own", true])
  await browser.send({ _tag: "SelectTab", id })
  await setTimeout(500)
  await user.click(700, 400)
  await typeSlowly("secret")
  await setTimeout(300)
  // `hasCopied` stays true once it is set, so this check is about the letters: had the page heard
  // any of "secret", they would follow "own".
  expect(told).toEqual(["own", true])
})

test("an extension's page hears when its tab is hidden and shown", async () => {
  await browser.closeTabs()
  await openOwn("Watching")
  // The report is the present state followed by the changes heard. It grows from [false] to [true,
  // "hidden"] and then to [false, "hidden", "visible"], which also shows that the page wasn't
  // loaded anew in between.
  await eventually(() => told, [false])
  await browser.send({ _tag: "OpenTab", input: at("over") })
  await eventually(() => told, [true, "hidden"])
  const { tabs } = await browser.state()
  await browser.send({ _tag: "SelectTab", id: tabs.find(({ title }) => title === "Watching")!.id })
  await eventually(() => told, [false, "hidden", "visible"])
})

test("a silent sign-in is never seen, whether it succeeds or not", async () => {
  // Counts the tabs created during the flow and gives the last part of the outcome. "silent?"
  // redirects straight to the extension's own address, which ends in "done". "asking?" shows an
  // ordinary page, so the flow fails, and its message has no slash and stays whole.
  const signIn = (path: string) =>
    browser.ask({
      _tag: "RunInWorker",
      name: "Pages",
      code: `(async () => {
        let opened = 0
        chrome.tabs.onCreated.addListener(() => opened++)
        const url = "${at(path)}" + encodeURIComponent(chrome.identity.getRedirectURL("done"))
        const answer = await chrome.identity.launchWebAuthFlow({ url }).catch(({ message }) => message)
        return [answer.split("/").at(-1), opened]
      })()`,
    })
  const before = (await browser.state()).tabs.length
  expect(await signIn("silent?")).toEqual(["done", 0])
  expect(await signIn("asking?")).toEqual(["User interaction required.", 0])
  expect((await browser.state()).tabs).toHaveLength(before)
})

// leading-keys.js calls `parent.focus()` from a hidden tab whenever it gets a message. The same
// three letters are typed into a site's field, the command bar and another extension page, and
// none may be lost.
test("no page of an extension leads the keyboard away from what the user types in", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("letter") })
  const { tabs } = await browser.until("the letter", (state) => state.tabs[0]?.title === "Page /letter")
  const letter = tabs[0]!.id
  await browser.runInPage(letter, `document.body.innerHTML = '<input style="position: fixed; inset: 0">'; 0`)
  const run = (code: string) => browser.ask({ _tag: "RunInWorker", name: "Pages", code })
  await run(`chrome.tabs.create({ url: "leading-keys.html", active: false }).then(() => "")`)
  // Repeated until the page has loaded and answers, since a message without a listener is
  // rejected.
  await vi.waitFor(() => run(`chrome.runtime.sendMessage("lead")`), PATIENCE)
  // Sends the message before each letter and waits half a second, so the hidden page has had its
  // try when the key comes.
  const typeWhileLed = async () => {
    // Chromium remembers another element after the first time.
    for (const text of ["a", "b", "c"]) {
      await run(`chrome.runtime.sendMessage("lead")`)
      await setTimeout(500)
      await user.type(text)
    }
  }
  await browser.send({ _tag: "SelectTab", id: letter })
  await setTimeout(500)
  await user.click(700, 400)
  // A page that was just clicked is watched for a while.
  await setTimeout(2_500)
  await typeWhileLed()
  await eventually(() => browser.runInPage(letter, `document.querySelector("input").value`), "abc")

  await browser.send({ _tag: "OpenPalette", mode: "CurrentTab" })
  await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
  await setTimeout(500)
  await typeWhileLed()
  // Reads the field inside the overlay's own document, as the command bar isn't part of the page.
  await eventually(() => browser.run("document.activeElement.value", "Overlay"), "abc")
  await user.press("Escape")
  await browser.until("the page alone", ({ overlay }) => overlay === null)

  await openOwn("Noting")
  await user.click(700, 400)
  await typeWhileLed()
  await eventually(() => told, "abc")
})

test("an extension's page shows pictures of sites that it may not reach, also beside a blank frame, and sends something there", async () => {
  const create = `chrome.tabs.create({ url: "pictures.html" }).then(() => "")`
  await vi.waitFor(() => browser.ask({ _tag: "RunInWorker", name: "Pages", code: create }), PATIENCE)
  await eventually(() => told, [9, 9, "opaque"])
})

// posting.html holds three forms, one above the other. The first opens a new tab, the second leads
// to an unencrypted address, as the first of two `action` attributes counts, and the third stays
// in its own tab. Each button's value is the length of the text that sets its form apart.
test("a form in an extension's page takes a tab to the site with what was filled in, unless the way there is open to all", async () => {
  await browser.closeTabs()
  const code = `chrome.tabs.create({ url: "posting.html" }).then(() => "")`
  await vi.waitFor(() => browser.ask({ _tag: "RunInWorker", name: "Pages", code }), PATIENCE)
  const titles = async () => (await browser.state()).tabs.map(({ title }) => title)
  await eventually(titles, ["Posting"])
  const id = (await browser.state()).tabs[0]!.id
  await setTimeout(1_000)
  await user.click(700, 150)
  await eventually(titles, ["Page /filled", "Posting"])
  // The script cancels the first submission and calls `form.submit()`, which sends no button, so
  // "by" is missing. The body also shows "é" encoded as UTF-8.
  expect(told).toEqual(["null", "word=%C3%A9"])
  await browser.send({ _tag: "SelectTab", id })
  await setTimeout(1_000)
  await user.click(700, 450)
  expect(await questions.answer("OK")).toContain("The form can't be sent to site.test without encryption.")
  // Nobody presses the next button while the question still goes.
  await setTimeout(1_000)
  await user.click(700, 750)
  await eventually(titles, ["Page /filled", "Page /filled"])
  // An ordinary submission includes the pressed button. The third form's extra text is empty, so
  // its length gives "by=0", and the page takes the place of "Posting" instead of opening a tab.
  expect(told).toEqual(["null", "word=%C3%A9&by=0"])
})

// The panel takes the focus over and over while the user moves between it and the page. The test
// goes through a page that hangs, a panel that holds text, and a panel that keeps reloading.
test("a side panel that was clicked gets nothing of what is typed into the page beside it", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("beside") })
  const { tabs, activeProfileId: profile } = await browser.until(
    "it",
    ({ tabs: [tab] }) => tab?.title === "Page /beside",
  )
  const { id } = tabs[0]!
  await browser.runInPage(id, `document.body.innerHTML = '<input style="position: fixed; inset: 0">'; 0`)
  // Reads the panel's field from its latest request. "/panel?" is seven characters long, and
  // `trim` takes off the blank that stands before the cookies.
  const inPanel = () =>
    asked
      .findLast((one) => one.startsWith("/panel?"))
      ?.slice(7)
      .trim()
  const anchor = { x: 400, y: 30, width: 30, height: 30 }
  const neighbour = "ponmlkjihgfedcbaponmlkjihgfedcba"
  await browser.send({
    _tag: "ActivateExtension",
    profile,
    id: neighbour,
    anchor,
    alignment: "bottom right",
    menu: false,
  })
  // Later tests expect the whole width of the window, so the panel is closed even after a failure.
  onTestFinished(async () => {
    await browser.send({ _tag: "CloseSidePanel" })
    await browser.until("no panel", (state) => state.sidePanel === null)
  })
  const { sidePanel } = await browser.until("the panel", (state) => state.sidePanel !== null)
  const { x, y } = sidePanel!.frame
  const before = asked.length
  // Until it is drawn, a click there goes to what lies beneath.
  await eventually(async () => {
    await user.move(x + 100, y + 200)
    return asked.slice(before).some((one) => one.startsWith("/pointed"))
  }, true)
  await eventually(inPanel, "")
  // The page beside it may be busy, be it on purpose.
  const hang = `addEventListener("blur", () => { for (const end = Date.now() + 4_000; Date.now() < end; ); }, { once: true })`
  await browser.runInPage(id, `${hang}; 0`)
  // Gives the page the focus first. The click on the panel then takes it away, which sets off the
  // four-second hang while "own" is typed.
  await user.click(x - 200, y + 200)
  await setTimeout(300)
  await user.click(x + 100, y + 200)
  await setTimeout(1_000)
  await user.type("own")
  await eventually(inPanel, "own")
  await user.click(x - 200, y + 200)
  for (const letter of "secret") {
    await setTimeout(200)
    await user.type(letter)
  }
  // The last letter in the page's field shows that typing is through, so the panel can be checked
  // for leaks afterwards.
  await eventually(() => browser.runInPage(id, `document.querySelector("input").value.at(-1)`), "t")
  expect(inPanel()).toBe("own")

  await user.click(x + 100, y + 200)
  await setTimeout(200)
  // An "x" makes the panel reload with a query, and from then on it reloads every 300 ms. The
  // empty report shows that the new document is there.
  await user.type("x")
  await eventually(inPanel, "")
  await browser.runInPage(id, `document.querySelector("input").value = ""`)
  await user.click(x - 200, y + 200)
  // Marks the log so that the check below covers just what the panel sends from here on, across
  // its reloads.
  const heard = asked.length
  for (const letter of "password") {
    await setTimeout(200)
    await user.type(letter)
  }
  // On a busy machine the keyboard comes after the first letters, which are nobody's then.
  const typed = expect.stringMatching(/^(pas|as|s)?sword$/)
  // The pattern accepts up to three letters missing at the start, so anything from "password" to
  // "sword" will do.
  await eventually(() => browser.runInPage(id, `document.querySelector("input").value`), typed)
  // A report of an empty field has a blank after the question mark, so a character in that place
  // means that the panel heard a letter.
  expect(asked.slice(heard).filter((one) => /^\/panel\?\S/.test(one))).toEqual([])
})

// One click starts two downloads, from a blob's address and from a data address. Both have to
// finish.
test("an extension's page saves what its user exports", async () => {
  const create = `chrome.tabs.create({ url: "export.html" }).then(() => "")`
  await browser.ask({ _tag: "RunInWorker", name: "Pages", code: create })
  // Chromium gives it no click before it is drawn.
  await eventually(async () => {
    await user.move(700, 400)
    const { tabs, activeTabId } = await browser.state()
    return tabs.find(({ id }) => id === activeTabId)?.title
  }, "Pointed at")
  await user.click(700, 400)
  const { downloads } = await browser.until(
    "the files",
    (state) => state.downloads.length === 2 && state.downloads.every((download) => download.state === "Completed"),
  )
  // Sorted, since either file may be listed first.
  expect(downloads.map(({ name }) => name).sort()).toEqual(["note.txt", "vault.json"])
})

/** Opens a page of the extension in a tab behind a site's, and gives that tab. */
const openBehind = async (page: string): Promise<TabId> => {
  // Clears `told` after the old tabs are closed and before the new page starts, so whatever is
  // told later comes from that page.
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("bank") })
  await browser.until("the bank", (state) => state.tabs[0]?.title === "Page /bank")
  told = undefined
  const create = `chrome.tabs.create({ url: "${page}", active: false }).then(() => "")`
  await browser.ask({ _tag: "RunInWorker", name: "Pages", code: create })
  const { tabs } = await browser.until("the page behind", (state) => state.tabs.length === 2)
  // Picks the tab that isn't the bank's, as a page held up by its own question may not show its
  // title yet.
  return tabs.find(({ title }) => title !== "Page /bank")!.id
}

// asking.js calls `alert` and `print` a hundred times each through a blank inner frame, then asks
// with `confirm`. It reports once that returns, so an undefined `told` means that the question
// still waits.
test("an extension's page in the background lays nothing over the window, and asks once it is shown", async () => {
  const id = await openBehind("asking.html")
  await setTimeout(1_000)
  // Opening the command bar by its shortcut shows that nothing of the hidden page lies over the
  // window or holds the keyboard.
  await user.press("Ctrl+T")
  await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
  await user.press("Escape")
  await browser.until("the page alone", ({ overlay }) => overlay === null)
  expect(told).toBeUndefined()
  await browser.send({ _tag: "SelectTab", id })
  // The heading and the question run together in the text. OK makes `confirm` return true, which
  // is what the page then reports.
  expect(await questions.answer("OK")).toContain("The extension “Pages” saysReally?")
  await eventually(() => told, true)
})

// saying.js reports after two alerts, so "said" can arrive just when both have returned without
// anybody seeing them. Once the tab is shown, the later text must be there.
test("what an extension's page says behind others holds up none of its pages, and is shown later", async () => {
  const id = await openBehind("saying.html")
  await eventually(() => told, "said")
  await browser.send({ _tag: "SelectTab", id })
  expect(await questions.answer("OK")).toContain("Twice")
})

test("an extension's page hears nothing from another extension's", async () => {
  await browser.closeTabs()
  told = undefined
  const open = (name: string, page: string) =>
    browser.ask({ _tag: "RunInWorker", name, code: `chrome.tabs.create({ url: "${page}" }).then(() => "")` })
  // The other extension's page opens first, so it is already shouting when the listening page
  // loads.
  await open("Neighbour", "page.html")
  await browser.until("the other page", ({ tabs }) => tabs[0]?.title === "Shouting")
  await open("Pages", "hearing.html")
  // hearing.js listens in its window and in an inner frame, and posts "own" to both after two
  // seconds. These two prove that listening works; an "other" among them would come from the
  // neighbour.
  await eventually(() => told, ["own", "own"])
})

// Floods in three ways: "top" aims at the top document, "document" at its first frame, and "gone"
// adds a frame every 20 ms that posts 500 messages and then removes itself, so that the sender no
// longer exists.
test("a page of an extension that floods the browser's own documents with messages is closed, and no other", async () => {
  const { extensions } = await browser.until("both", (state) => state.extensions.length === 2)
  const open = (name: string, page: string) => {
    const origin = extensions.find((extension) => extension.name === name)?.origin
    return browser.send({ _tag: "OpenTab", input: `${origin}/${page}` })
  }
  // Looks at tabs of these two files alone, so what earlier tests left open doesn't matter.
  const titles = async () =>
    (await browser.state()).tabs.flatMap(({ url, title }) => (/untouched|flood/.test(url) ? [title] : []))
  await open("Pages", "untouched.html")
  await eventually(titles, ["Untouched"])
  for (const way of ["top", "document", "gone"]) {
    await open("Neighbour", `flood.html?${way}`)
    // The page announces itself before it starts. Without this wait, a tab that hadn't opened yet
    // would pass for one that was closed.
    await vi.waitFor(() => expect(asked).toContainEqual(expect.stringContaining(`/flood?${way}`)), PATIENCE)
    await eventually(titles, ["Untouched"])
  }
})

// The neighbour lists page.html for this extension and doesn't list panel.html, so the first must
// load and the second must be refused.
test("an extension leads a tab to another extension's page only where that is opened to it", async () => {
  const { extensions } = await browser.until("both", (state) => state.extensions.length === 2)
  const origin = extensions.find(({ name }) => name === "Neighbour")?.origin
  // Starts from a blank tab and turns success or failure into text, so both outcomes can be
  // compared in one line.
  const lead = (page: string) => {
    const code = `chrome.tabs.create({ url: "about:blank" }).then(({ id }) =>
      chrome.tabs.update(id, { url: "${origin}/${page}" }).then(() => "led", ({ message }) => message))`
    return vi.waitFor(() => browser.ask({ _tag: "RunInWorker", name: "Pages", code }), PATIENCE)
  }
  expect([await lead("page.html"), await lead("panel.html")]).toEqual(["led", `Cannot open "${origin}/panel.html".`])
  await browser.until("the open page", ({ tabs }) => tabs.some(({ title }) => title === "Shouting"))
  // The neighbour's page would go on shouting into the tests that follow.
  await browser.closeTabs()
})

test("an extension is told in which frame its menu was opened, unless that shows another page by then", async () => {
  await browser.closeTabs()
  await browser.send({ _tag: "OpenTab", input: at("around") })
  const { tabs } = await browser.until("the page", (state) => state.tabs[0]?.title === "Page /around")
  const tab = String(tabs[0]?.id)
  const embed = `document.body.innerHTML = '<iframe src="/inner" style="position: fixed; inset: 0; width: 100%; height: 100%">'; 0`
  await browser.runInPage(tab, embed)
  const press = (type: string) => {
    const parameters = { type, x: 700, y: 400, button: "right", clickCount: 1 }
    return browser.ask({ _tag: "Input", method: "Input.dispatchMouseEvent", parameters })
  }
  // Opens the menu over the frame, may load another page into that frame while the menu stands,
  // and then chooses the entry. Clearing `told` first means that undefined is left if the
  // extension isn't told.
  const choose = async (meanwhile?: string) => {
    told = undefined
    await press("mousePressed")
    await press("mouseReleased")
    await setTimeout(1_000)
    if (meanwhile) {
      const load = `new Promise((done) => Object.assign(document.querySelector("iframe"), { src: "${meanwhile}", onload: done })).then(() => 0)`
      // Waits for the frame's load event, so the menu entry is chosen when the other page is
      // already there.
      await browser.runInPage(tab, load)
    }
    await setTimeout(500)
    // "Fill in" is expected here, 30 px right of and 113 px below the click that opened the menu.
    // A change to the entries above it would need another place.
    await user.click(730, 513)
    await setTimeout(500)
    return told
  }
  await vi.waitFor(async () => expect(await choose()).toEqual([at("inner"), at("inner")]), PATIENCE)
  // The frame shows another page than the one that the menu was opened on, so the click must not
  // reach the extension.
  expect(await choose("/other")).toBeUndefined()
  // Opening the menu anew on the page that is there now works again, which shows that the silence
  // before came from the change of pages.
  await vi.waitFor(async () => expect(await choose()).toEqual([at("other"), at("other")]), PATIENCE)
})

// Sign-in leaves a cookie in the ordinary profile. Since the server logs cookies, a request from
// the private profile ends in a blank, and one that slipped into the ordinary profile ends in
// "user=1".
test("what an extension's page opens in a private profile comes to no other one", async () => {
  await browser.closeTabs()
  for (const path of ["sign-in", "account"]) {
    await browser.send({ _tag: "OpenTab", input: at(path) })
    await browser.until(path, ({ tabs }) => tabs.some(({ title }) => title === `Page /${path}`))
  }
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  // The new profile installs the extension anew, so its worker opens "Own page" there. That tab
  // shows that the extension runs in this profile.
  const loaded = ({ profiles, tabs, overlay }: BrowserState) =>
    profiles.length === 2 && overlay !== null && tabs.some(({ title }) => title === "Own page")
  const { extensions } = await browser.until("the private profile", loaded)
  const { origin } = extensions.find(({ id }) => id === ID)!
  await browser.send({ _tag: "CloseOverlay" })
  await browser.until("the page alone", ({ overlay }) => overlay === null)
  const titles = async () => (await browser.state()).tabs.map(({ title }) => title)
  await browser.send({ _tag: "OpenTab", input: `${origin}/leading.html` })
  await vi.waitFor(async () => expect(await titles()).toContain("Leading"), PATIENCE)
  /** A page that has only just come may not be there yet for the mouse. */
  const opensBy = (title: string, y: number, button?: string) =>
    vi.waitFor(async () => {
      await user.click(700, y, button)
      await setTimeout(1_000)
      expect(await titles()).toContain(title)
    }, PATIENCE)
  await opensBy("Page /middle", 200, "middle")
  // The form holds a field named "action", which hides the form's property of that name from
  // scripts; the address must still be that of the attribute.
  await opensBy("Page /search?action=a+b", 700)
  await browser.send({ _tag: "OpenTab", input: `${origin}/raw.html` })
  // The blank at the end is part of the check, as it stands for a request without cookies.
  await vi.waitFor(() => expect(asked).toContain("/raw "), PATIENCE)
  // The page opens an address before it fetches "/clicked", so that request in the log means the
  // opening was tried.
  await vi.waitFor(async () => {
    await user.click(700, 200)
    await setTimeout(1_000)
    expect(asked).toContain("/clicked ")
  }, PATIENCE)
  // What opens now isn't taken for what was clicked.
  await setTimeout(3_000)
  // raw.js has asked, from its own window and from an inner frame, for an address to be opened
  // when the extension is removed. Closing the profile is the moment when that could happen.
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await browser.until("the ordinary profile", ({ profiles }) => profiles.length === 1)
  // Gives a late request time to arrive before the log is checked for its absence.
  await setTimeout(2_000)
  // Catches requests that carried the ordinary profile's cookie. The next line is stricter: "left"
  // and "opened" may not be requested from either profile.
  expect(asked.filter((one) => /left|opened|middle|search/.test(one) && !one.endsWith(" "))).toEqual([])
  expect(asked.filter((one) => /left|opened/.test(one))).toEqual([])
})

// The worker waits on a request that the server holds, so its call to open the popup comes after
// the user has turned to the private profile.
test("an extension opens no popup over another profile", async () => {
  // A new promise is needed before the worker fetches, as the server takes the one that is there
  // when the request comes.
  turned = Promise.withResolvers()
  const open = `fetch("${at("turned")}").then(() => chrome.action.openPopup()).then(() => "opened", ({ message }) => message)`
  // Not awaited here, since the answer can't come before `turned` is resolved below.
  const answer = browser.ask({ _tag: "RunInWorker", name: "Pages", code: open })
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles, tabs }) => profiles.length === 2 && tabs.length > 0)
  onTestFinished(async () => {
    await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
    await browser.until("the ordinary profile", ({ profiles }) => profiles.length === 1)
  })
  await browser.send({ _tag: "CloseOverlay" })
  turned.resolve()
  expect(await answer).toBe("Could not find an active browser window.")
  expect(await popupPlace()).toEqual([])
})

/** In front, whatever else opens. */
const openOwn = async (title: string) => {
  // Derives the file from the title, "Menus" to menus.html, so it suits pages whose title is their
  // file's name with a capital.
  const create = `chrome.tabs.create({ url: "${title.toLowerCase()}.html" }).then(() => "")`
  await vi.waitFor(() => browser.ask({ _tag: "RunInWorker", name: "Pages", code: create }), PATIENCE)
  const { tabs } = await browser.until(title, (state) => state.tabs.some((tab) => tab.title === title))
  const { id } = tabs.find((tab) => tab.title === title)!
  await browser.send({ _tag: "SelectTab", id })
  await browser.until("it in front", ({ activeTabId }) => activeTabId === id)
  await setTimeout(500)
}

test("the menu of an extension's page is the browser's, in a tab and at its button, unless the page has its own", async () => {
  await browser.closeTabs()
  await openOwn("Menus")
  const opened = () => browser.until("the link", ({ tabs }) => tabs.some(({ title }) => title === "Page /by-menu"))
  await user.click(700, 120, "right")
  // The entries' texts run together. Back, Forward and Reload belong to the tab, and the popup's
  // menu further down lacks them.
  expect(await questions.press("Open Link in New Tab")).toBe("Open Link in New TabBackForwardReload")
  const { tabs } = await opened()
  // The same title is waited for again in the second half, so this tab must be gone by then.
  await browser.send({ _tag: "CloseTab", id: tabs.find(({ title }) => title === "Page /by-menu")!.id })

  // Types a word, selects it, then cuts and pastes it through the menu. The field's handler stops
  // the event from spreading without cancelling it, so the browser's menu must still open. The 0
  // in each report says that the page's own menu wasn't asked for.
  const editWord = async (x: number, y: number) => {
    await user.click(x, y)
    await user.type("word")
    await eventually(() => told, ["word", 0])
    await browser.ask({ _tag: "Input", method: "Input.dispatchKeyEvent", parameters: SELECT_ALL })
    await user.click(x, y, "right")
    await questions.press("CutCtrl+X")
    await eventually(() => told, ["", 0])
    await user.click(x, y, "right")
    await questions.press("PasteCtrl+V")
    await eventually(() => told, ["word", 0])
  }
  await editWord(700, 270)
  // The three blocks are 150 px high each, so this click, 150 px below the one in the field, hits
  // the paragraph that cancels the browser's menu.
  await user.click(700, 420, "right")
  await eventually(() => told, ["word", 1])
  // Nothing signals that a menu stays away, so the test waits a second before it looks.
  await setTimeout(1_000)
  expect(await questions.isAsked()).toBe(false)
  await browser.closeTabs()

  const run = (code: string) => browser.ask({ _tag: "RunInWorker", name: "Pages", code: `${code}.then(() => 1)` })
  // Put back even after a failure, because other tests rely on plain.html as the popup.
  onTestFinished(async () => void (await run(`chrome.action.setPopup({ popup: "plain.html" })`)))
  await browser.send({ _tag: "OpenTab", input: at("below") })
  await browser.until("the page", (state) => state.tabs[0]?.title === "Page /below")
  await run(`chrome.action.setPopup({ popup: "menus.html" })`)
  await run("chrome.action.openPopup()")
  await vi.waitFor(async () => expect(await popupPlace()).toHaveLength(2), PATIENCE)
  await setTimeout(500)
  const [x = 0, y = 0] = await popupPlace()
  // Inside the popup the field covers 150 to 300 px from the top and the link the first 150, so
  // 220 and 70 fall in the middle of them.
  await editWord(x + 50, y + 220)
  await user.click(x + 50, y + 70, "right")
  expect(await questions.press("Open Link in New Tab")).toBe("Open Link in New Tab")
  await opened()
})

test("to find, to zoom and to print work on what an extension shows in its tab", async () => {
  await openOwn("Report")
  await browser.send({ _tag: "RunAction", id: "FindInPage" })
  await browser.until("the search", ({ overlay }) => overlay?._tag === "Find")
  await browser.send({ _tag: "FindInPage", text: "heading", forward: true })
  // "Heading" and "heading" make two matches, so the search has to ignore case.
  await browser.until("what was found", ({ overlay }) => overlay?._tag === "Find" && overlay.matches === 2)
  await browser.send({ _tag: "CloseOverlay" })
  // `told` may still hold an older page's report, which isn't a number; the check then fails and
  // is tried again until a width arrives.
  await vi.waitFor(() => expect(told).toBeGreaterThan(500), PATIENCE)
  const width = told as number
  await browser.send({ _tag: "RunAction", id: "ZoomIn" })
  // Zooming in by a tenth makes the page narrower in its own pixels. A precision of -1 allows a
  // difference of less than 5, so a width of 1100 accepts anything between 995 and 1005.
  await vi.waitFor(() => expect(told).toBeCloseTo(width / 1.1, -1), PATIENCE)
  await browser.send({ _tag: "RunAction", id: "Print" })
  // The page changes its title in `onbeforeprint`, so the title shows that the extension's
  // document itself was printed.
  await browser.until("the preview", ({ tabs }) => tabs.some(({ title }) => title === "Printed"))
})

// Opens three pages: one left alone, one with typed text and one that objects to being closed. The
// first may fall asleep, the second may not, and the third must ask.
test("what the user wrote in an extension's page isn't lost to sleep, nor unasked when the tab closes", async () => {
  await openOwn("Untouched")
  await openOwn("Notes")
  await user.click(700, 400)
  await user.type("note")
  await openOwn("Editor")
  // Chromium asks before leaving just those pages that the user has interacted with, so the click
  // is needed.
  await user.click(700, 400)
  const isAsleep = async () => (await browser.state()).tabs.map(({ title, asleep }) => [title, asleep])
  // Only a few fall asleep at once.
  await vi.waitFor(async () => {
    // Moves the clock on by three hours in each attempt, until the untouched page sleeps.
    await browser.ask({ _tag: "SkipTime", milliseconds: 3 * 3_600_000 })
    expect(await isAsleep()).toContainEqual(["Untouched", true])
  }, PAUSING)
  expect(await isAsleep()).toContainEqual(["Notes", false])
  await browser.send({ _tag: "RunAction", id: "CloseTab" })
  // Staying must leave the tab open, as the next request closes the same tab and has to be asked
  // about again.
  expect(await questions.answer("Stay")).toContain("Leave this site?")
  await browser.send({ _tag: "RunAction", id: "CloseTab" })
  await questions.answer("Leave")
  await browser.until("it closes", ({ tabs }) => tabs.every(({ title }) => title !== "Editor"))
})
