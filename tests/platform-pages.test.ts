/*
 * Drives a real page in a running Chromium and compares what the page object tells with what the
 * document, the server and the browser themselves say. Small documents are staged by path, loaded
 * through at() or withBody(), and questioned with run(), which evaluates code in the page. Effects
 * arrive later than the calls that cause them, so tests poll with eventually, whenSeen or
 * vi.waitFor before they assert. The lists of events and requests are shared and grow as a test
 * goes on; where only news counts, a test empties events first.
 */
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import {
  capturePng,
  captureTop,
  FindInPage,
  forceReload,
  type NativePage,
  type NativePageEvent,
  ProtocolClient,
  pdfTextOf,
  processIdOf,
  runInFrame,
  runIsolated,
} from "@ferrune/platform"
import type { Protocol } from "devtools-protocol"
import sharp from "sharp"
import { expect, test, vi } from "vitest"
import {
  at,
  CONTROL,
  chromium,
  click,
  events,
  FILL,
  focus,
  folder,
  installWorker,
  open,
  page,
  pages,
  pdfOf,
  press,
  requests,
  run,
  stagePages,
  whenSeen,
  windows,
  withBody,
} from "./page-stage.ts"
import { eventually, PATIENCE } from "./patience.ts"

// The values are functions, so at() is called when a document is asked for and not while this
// table is built. A second argument to at() names another host, which makes a frame one of another
// site. In /prose the same dessert is written once with composed letters and once with a combining
// accent, a line break and a soft hyphen. /asks-anew replaces its own document before it asks, so
// its dialog belongs to the rewritten one.
stagePages({
  "/links": () => `<a id="link" href="/there">There</a><a id="tab" href="/tab" target="_blank">Tab</a>`,
  "/frames": () => `apple <iframe src="${at("/inner", "localhost")}"></iframe><iframe src="/inner"></iframe> apple`,
  "/prose": () => `<meta charset="utf-8"><p>Crème <b>brû</b>lée, cre\u0300me\n   bru&shy;lee, l’été (1+1)<p>one <p>two
    <p hidden>secret</p><script>"secret"</script><input type="password" value="secret"><input value="typed">
    <p><template shadowrootmode="open">shadow <slot></slot></template>slotted</p>
    <div style="margin-top: 3000px; height: 100px; overflow: auto">
      <details style="margin-top: 900px"><summary>More</summary><span id="far">far away</span></details></div>`,
  "/inner": () => `<input> apple`,
  "/red": () => `<body style="margin: 0; background: red">`,
  "/objects": () =>
    `<input id="field"><script>onbeforeunload = (event) => field.value && event.preventDefault()</script>`,
  "/asks": () =>
    `<script>addEventListener("load", () => setTimeout(() => { document.title = confirm("Sure?") }))</script>`,
  "/asks-anew": () => `<script>addEventListener("load", () => setTimeout(() => {
    document.open()
    document.write("<script>confirm('Sure?')<" + "/script>")
  }))</script>`,
  "/button": () => `<script>onmousedown = () => { document.title = 'Pressed' }</script>`,
  "/around": () => `<iframe src="${at("/between", "localhost")}"></iframe>`,
  "/between": () => `<iframe id="asking" src="${at("/asks")}"></iframe>`,
  "/keys": () => `<input id="field"><script>heard = []; onkeydown = (event) => {
    heard.push(event.key)
    if (event.key === "p") event.preventDefault()
  }</script>`,
})

test("a load is told from its start to its end, with title and icon", async () => {
  await page.load(at("/there"))
  await vi.waitFor(() => expect(page.title).toBe("/there"), PATIENCE)
  await whenSeen("FaviconsChanged")
  const told = events.map(({ _tag }) => _tag)
  // Filtering keeps order and repeats, so an event that comes twice or out of turn fails the
  // comparison, while events of other kinds may come in between.
  const order = ["StartedNavigation", "StartedLoading", "Navigated", "DomReady", "FinishedLoad", "StoppedLoading"]
  expect(told.filter((tag) => order.includes(tag))).toEqual(order)
  expect(await whenSeen("TitleChanged")).toMatchObject({ title: "/there", explicit: true })
  expect(await whenSeen("FaviconsChanged")).toMatchObject({ favicons: [at("/icon.png")] })
  expect([page.url, page.title, page.isLoading]).toEqual([at("/there"), "/there", false])
})

// The table is built while tests are collected, so addresses that depend on the running browser or
// server are wrapped in functions and worked out inside the test.
test.each([
  ["http://127.0.0.1:1/", -312, false],
  ["http://nowhere.invalid/", -105, false],
  ["chrome://newtab/", -301, false],
  [() => `${chromium.origin}/host/index.html`, -301, false],
  ["no address", -300, false],
  [() => at("/empty"), -3, true],
])("a load of %s fails with its code", async (address, code, aborted) => {
  const url = typeof address === "string" ? address : address()
  await page.load(url)
  expect(await whenSeen("LoadFailed")).toMatchObject({ code, aborted, mainFrame: true })
  // A failure has to be told without a Navigated event, since an owner would take that one for an
  // arrival.
  expect(events.some(({ _tag }) => _tag === "Navigated")).toBe(false)
})

test("a page goes only where its owner lets it, also by a redirect", async () => {
  const asked: Array<string> = []
  page.handlers = {
    // The handler sees neither /links nor /moved, which the owner loads itself. It is asked about
    // the target of the link and about the target of the redirect, which makes /there twice. Both
    // are denied, so the page stays on /links and the server never gets a request for /there.
    navigate: (url) => {
      asked.push(new URL(url).pathname)
      return url.endsWith("/there") ? "Deny" : "Allow"
    },
  }
  await page.load(at("/links"))
  await run("link.click()")
  expect(await whenSeen("LoadFailed")).toMatchObject({ aborted: true })
  await page.load(at("/moved"))
  expect([asked, page.url, requests.includes("/there")]).toEqual([["/there", "/there"], at("/links"), false])
})

test("a restored history is there at once, and each entry loads when the user goes there", async () => {
  const entries = ["/a", "/b", "/c"].map((path) => ({ url: at(path), title: `Saved ${path}` }))
  page.restore({ entries, index: 1 })
  expect(page.history).toEqual({ entries, index: 1 })
  expect([page.url, page.title]).toEqual([at("/b"), "Saved /b"])
  await whenSeen("StoppedLoading")
  // Paths of two characters are those of the entries; the filter leaves out others such as the
  // icon. Only the current entry has been fetched, the rest exist as addresses and titles.
  expect(requests.filter((path) => path.length === 2)).toEqual(["/b"])

  // A restored entry is called "Saved /a" until its document has loaded and gives the title "/a".
  // Waiting for the bare path therefore proves that the page was fetched and not just shown as the
  // current entry.
  const goTo = async (delta: -1 | 1, path: string) => {
    page.step(delta)
    await vi.waitFor(() => expect([page.title, page.isLoading]).toEqual([path, false]), PATIENCE)
  }
  await goTo(-1, "/a")
  await goTo(1, "/b")
  // Chromium drops the entry that was left only a moment after it got there.
  await eventually(() => run("history.length"), 1)
  // The page is on entry 1, so the anchor adds entry 2 and cuts off /c, which lay ahead.
  await run("location.hash = 'part'")
  await vi.waitFor(() => expect(page.history.index).toBe(2), PATIENCE)
  expect(page.history.entries.map(({ url }) => url)).toEqual([at("/a"), at("/b"), at("/b#part")])
  // Forgetting leaves the current entry alone at index 0, and the page's own history.length has to
  // agree with that.
  page.forgetHistory()
  expect(page.history).toMatchObject({ entries: [{ url: at("/b#part") }], index: 0 })
  expect(await run("history.length")).toBe(1)
})

test("a step to a restored entry arrives there though the page rewrites its address on the way", async () => {
  page.restore({ entries: ["/a", "/b"].map((path) => ({ url: at(path), title: path })), index: 1 })
  await whenSeen("StoppedLoading")
  // With a rewrite every 5 ms, some fall between the step and the arrival. They have to change
  // entry 1, which is being left, and mustn't be taken for the arrival at entry 0.
  await run(`setInterval(() => history.replaceState(null, "", "/rewritten"), 5)`)
  await eventually(() => page.history.entries[1]?.url, at("/rewritten"))
  page.step(-1)
  await vi.waitFor(() => expect([page.title, page.isLoading]).toEqual(["/a", false]), PATIENCE)
  const { entries, index } = page.history
  expect([entries.map(({ url }) => url), index]).toEqual([[at("/a"), at("/rewritten")], 0])
})

test("a page that can't be reached keeps its title in the history", async () => {
  const gone = { url: "http://127.0.0.1:1/", title: "Gone" }
  // The address can't be loaded and so gives no title of its own. The saved one has to outlast
  // both the failure and the step away from it.
  page.restore({ entries: [{ url: at("/a"), title: "A" }, gone], index: 1 })
  await whenSeen("LoadFailed")
  page.step(-1)
  await eventually(() => page.title, "/a")
  expect(page.history.entries[1]).toMatchObject(gone)
})

test("a link that leads nowhere fails once, also by way of a redirect", async () => {
  await run(`location.href = "/moved?to=http://127.0.0.1:1/"`)
  expect(await whenSeen("LoadFailed")).toMatchObject({ code: -312, mainFrame: true })
  // The failed address has an entry of its own, so one step back leads to /start. Counting the
  // failures only after that return also catches a second one that comes late.
  page.step(-1)
  await eventually(() => page.title, "/start")
  expect(events.filter(({ _tag }) => _tag === "LoadFailed")).toHaveLength(1)
})

test("a page that is restored elsewhere is scrolled to where it was left, not to its anchor", async () => {
  // The anchor lies some 500 pixels down and the page is left at 1234, so the two positions can't
  // be mistaken for each other.
  await page.load(`${withBody(`<p id="part" style="height: 9000px; margin-top: 500px">`)}#part`)
  await run("scrollTo(0, 1234)")
  // The state is recorded some time after the scroll. Restoring before that would hand over an
  // older position.
  await vi.waitFor(() => expect(page.history.entries.at(-1)?.state).toContain("1234]"), PATIENCE)
  const woken = await open("/there")
  woken.restore(page.history)
  // Reading the path along with the position makes sure that the number comes from the restored
  // document and not from /there, which was open before.
  await eventually(() => run("[location.pathname, scrollY]", woken), ["/page", 1234])
})

test("what was filled in comes back with a restored page, but no secret and nothing over newer text", async () => {
  // Two fields share a name on purpose: what was typed into each has to come back in its own
  // place, which the name alone can't tell.
  const kept = [`<input name="to">`, `<input name="to">`, `<textarea></textarea>`, `<input type="checkbox">`]
  // Each field is secret by another sign: its type, even after it turns into plain text on input,
  // its name, its autocomplete value, its style, or its content. The last one holds 15 digits with
  // the caret at their end, so one more key makes a number of 16.
  const secrets = [
    `<input type="password" oninput="this.type = 'text'">`,
    `<input name="user_pin">`,
    `<input autocomplete="billing cc-csc">`,
    `<input autocomplete="off">`,
    `<input style="-webkit-text-security: disc">`,
    `<input value="411111111111111" onfocus="this.setSelectionRange(15, 15)">`,
  ]
  const form = `<form>${[...kept, ...secrets].join("")}<input id="saved"></form>`
  // Drawn late, as applications do; the last field is one that saves by itself.
  const draw = `document.body.innerHTML = ${JSON.stringify(form)}; saved.value = localStorage.saved ?? ""`
  // The last field takes its text from localStorage as the form is drawn, so a value left by an
  // earlier run would falsify the first comparison.
  await run("localStorage.clear()")
  await page.load(
    withBody(`<body><script>heard = 0; oninput = () => heard++; setTimeout(() => { ${draw} }, 300)</script>`),
  )
  await eventually(() => run("document.forms.length"), 1)
  // Eleven keys go to eleven fields, and the position of a key is the index of its field: a, b and
  // c to the texts, the space to the checkbox, six digits to the secrets, z to the last field.
  for (const [at, key] of [..."abc 987654z"].entries()) {
    await focus(`document.forms[0][${at}]`)
    await press(key, 0, key === " " ? "Space" : undefined)
    // Keys typed into a page that has just got the keyboard may wait for a moment.
    await eventually(() => run("heard"), at + 1)
  }
  const values = `[...document.forms[0] ?? []].map((field) => field.type === "checkbox" ? field.checked : field.value)`
  expect(await run(values)).toEqual(["a", "b", "c", true, "9", "8", "7", "6", "5", "4111111111111114", "z"])
  await vi.waitFor(() => expect(page.history.entries.at(-1)?.state).toContain(`"z"`), PATIENCE)
  // Five fields are stored: the four that may be kept and the one that saves by itself. The six
  // secrets aren't in the state at all, rather than being left out when it is restored.
  expect(JSON.parse(page.history.entries.at(-1)?.state ?? "").fields).toHaveLength(5)

  // The application now has a newer text than the state, which still says "z". The restored page
  // draws "newer" by itself, and that has to stay.
  await run(`localStorage.saved = "newer"`)
  const woken = await open("/there")
  woken.restore(page.history)
  await eventually(() => run(values, woken), ["a", "b", "c", true, "", "", "", "", "", "411111111111111", "newer"])
  // Filling in a field fires an input event, so the application learns of it. There are four: one
  // for each kept field, none for the secrets and none for the field with the newer text.
  expect(await run("heard", woken)).toBe(4)
})

test("a clear page is unseen until it paints, and has its own ground in pictures afterwards", async () => {
  // The veil is an element in the window's own document, around the page and not in it, so it is
  // looked up through the host's session.
  const isVeiled = async () => {
    const expression = `document.querySelector(".veiled") !== null`
    return (await page.view.host?.session.send("Runtime.evaluate", { expression }))?.result.value
  }
  // The ground is fully transparent, so until the page paints there is nothing but what lies
  // beneath it.
  page.view.setBackgroundColor("#00000000")
  await eventually(isVeiled, true)
  await page.load(withBody("<p>Text", "/page", "localhost"))
  await eventually(isVeiled, false)
  page.view.setBackgroundColor("#ffffffff")
  // One pixel comes as four bytes. All of them at 255 mean opaque white, so the new ground is in
  // the picture and not the clear one from before.
  await eventually(async () => [...((await captureTop(page, 1, 1)) ?? [])], [255, 255, 255, 255])
})

test("a page that is clicked before it has anything to show has the keyboard once it shows", async () => {
  writeFileSync(join(folder, "beneath.html"), `<!doctype html><title>Beneath</title><body style="height: 600px">`)
  const beneath = windows.createInterfaceView()
  beneath.view.setBounds(FILL)
  // Index 0 puts this view under the page, where it gets the mouse for as long as the page above
  // lets it through.
  windows.all[0]?.addView(beneath.view, 0)
  beneath.load("/beneath.html")
  await eventually(() => beneath.run("document.title"), "Beneath")
  page.view.setBackgroundColor("#00000000")
  // The events go to the window's session instead of the page's, so Chromium itself decides which
  // of the two views is hit.
  const mouse = (type: "mouseMoved" | "mousePressed" | "mouseReleased", more: object = {}) =>
    page.frame?.host.session.send("Input.dispatchMouseEvent", { type, x: 9, y: 9, ...more })
  // The move is repeated until the view beneath is hovered. Only then is it certain that the
  // following click passes through the clear page, the case in which the keyboard could end up
  // with the wrong view.
  await eventually(async () => {
    await mouse("mouseMoved")
    return beneath.run(`document.documentElement.matches(":hover")`)
  }, true)
  await mouse("mousePressed", { button: "left", clickCount: 1 })
  await mouse("mouseReleased", { button: "left", clickCount: 1 })
  await page.load(at("/keys"))
  await eventually(() => run("document.hasFocus()"), true)
  await press("x")
  await eventually(() => run("heard.join()"), "x")
  beneath.view.destroy()
})

test("the mouse's back button steps through an application's own entries", async () => {
  // The global variable lives as long as the document. If it is still there after the step back,
  // the entry was reached without loading the page again.
  await run(`kept = true; history.pushState(1, "", "/inbox")`)
  await eventually(() => page.history.index, 1)
  await click("back")
  await eventually(() => [page.url, page.history.index], [at("/start"), 0])
  expect(await run("kept")).toBe(true)
})

test("a reload posts a form again only when the user agrees", async () => {
  await page.load(withBody(`<form method="post" action="/order"><input name="count" value="2"></form>`))
  await run("document.forms[0].submit()")
  await eventually(() => [page.title, page.isLoading], ["/order", false])
  // An answer of undefined cancels the dialog, while a string accepts it, even an empty one.
  const refuse = vi.fn(async () => undefined)
  pages.dialogHandler = refuse
  page.reload()
  await eventually(() => refuse.mock.calls.length, 1)
  // The first reload has asked and been refused, so the form is still counted once. The server's
  // list shows the body after the path, which tells a repeated post from a plain request for
  // /order.
  expect(requests).toEqual(["/page", "/order count=2"])
  pages.dialogHandler = async () => ""
  page.reload()
  await eventually(() => requests, ["/page", "/order count=2", "/order count=2"])
})

test("only a reload that ignores the cache asks again for what may be kept", async () => {
  // The time in the address makes the script new to the cache on each run, so the first load has
  // to fetch it.
  await page.load(withBody(`<script src="/lasting.js?${Date.now()}"></script>`))
  for (const ignoringCache of [false, true, false]) {
    // Without emptying the list, whenSeen would find the events of the round before and the next
    // reload would start too early.
    events.length = 0
    page.reload(ignoringCache)
    await whenSeen("FinishedLoad")
    await whenSeen("StoppedLoading")
  }
  // The first load fetches page and script. The three reloads then fetch the page, the page with
  // the script, and the page again, as only the middle one ignores the cache.
  expect(requests).toEqual(["/page", "/lasting.js", "/page", "/page", "/lasting.js", "/page"])
})

test("a page that failed for want of a network loads again once there is one, and sends no form again", async () => {
  const { session, host } = page.frame!
  // The network is cut for the page's session alone. The window isn't told by that, so goOnline
  // restores the connection and then fires the online event in the window's document by hand.
  const setOffline = (offline: boolean) =>
    session.send("Network.emulateNetworkConditions", {
      offline,
      latency: 0,
      downloadThroughput: -1,
      uploadThroughput: -1,
    })
  await session.send("Network.enable")
  const goOnline = async () => {
    await setOffline(false)
    await host.session.send("Runtime.evaluate", { expression: `dispatchEvent(new Event("online"))` })
  }
  await page.load(withBody(`<form method="post" action="/order"><input name="count" value="2"></form>`))
  // This handler agrees to everything. Were the failed post tried again, it would go through and
  // show up in the requests.
  const asked = vi.fn(async () => "")
  pages.dialogHandler = asked
  await setOffline(true)
  events.length = 0
  await run("document.forms[0].submit()")
  await whenSeen("LoadFailed")
  await eventually(() => page.isLoading, false)
  await goOnline()
  // That nothing happens can't be waited for, so the page gets two seconds in which it could have
  // asked, loaded or sent the form.
  await wait(2_000)
  expect([asked.mock.calls.length, requests.includes("/order count=2"), page.isLoading]).toEqual([0, false, false])

  await setOffline(true)
  events.length = 0
  // A plain load that failed in the same way is the counterpart: it comes back by itself, without
  // another call from here.
  void page.load(at("/there"))
  expect(await whenSeen("LoadFailed")).toMatchObject({ description: "ERR_INTERNET_DISCONNECTED" })
  await goOnline()
  await eventually(() => page.title, "/there")
})

test("dialogs of pages on screen are answered, others cancelled, and too many silenced", async () => {
  const asked = vi.fn(async () => "")
  pages.dialogHandler = asked
  await page.load(at("/asks"))
  // The document writes the result of confirm() into its title, so "true" means that the dialog
  // was accepted and "false" that it was cancelled.
  await vi.waitFor(() => expect(page.title).toBe("true"), PATIENCE)
  expect(asked).toHaveBeenCalledWith(
    page,
    { kind: "confirm", message: "Sure?", defaultText: "", url: at("/asks") },
    expect.anything(),
  )

  // The handler would still accept, so the "false" that follows can only come from the page being
  // hidden.
  page.view.setVisible(false)
  await page.load(at("/asks"))
  await vi.waitFor(() => expect(page.title).toBe("false"), PATIENCE)
  page.view.setVisible(true)
  asked.mockClear()
  // An alert blocks the script until it is closed, so run() returns only after all hundred are
  // dealt with. Fewer than ten of them may reach the handler.
  await run("for (let count = 0; count < 100; count++) alert(count)")
  expect(asked.mock.calls.length).toBeLessThan(10)
})

/** Leaves every dialog open until it is withdrawn. */
const leaveDialogsOpen = () => {
  // The promise settles only when the signal is aborted. The mock keeps its arguments, so tests
  // read that signal as the third one of the last call to see whether the dialog was withdrawn.
  const shown = vi.fn((_page: NativePage, _dialog: unknown, signal: AbortSignal) => {
    return new Promise<undefined>((resolve) => signal.addEventListener("abort", () => resolve(undefined)))
  })
  pages.dialogHandler = shown
  return shown
}

test("an open dialog ends with its document, and links of the next one lead on", async () => {
  const shown = leaveDialogsOpen()
  // The frame is found by the end of its address at the moment of the call. If there is none,
  // nothing is sent and the result is undefined.
  const send = (method: string, path: string, parameters?: object) =>
    page.frames.find(({ url }) => url.endsWith(path))?.session.send(method, parameters)
  // Each key is the page that opens a dialog, each value a way to end its document: going to
  // another site, crashing the renderer, or removing the asking frame from the frame around it.
  const ends = {
    "/asks": () => page.load(at("/links", "localhost")),
    "/asks?killed": () => send("Page.crash", "killed"),
    "/around": () => send("Runtime.evaluate", "/between", { expression: "asking.remove()" }),
  }
  for (const [path, end] of Object.entries(ends)) {
    shown.mockClear()
    void page.load(at(path))
    await vi.waitFor(() => expect(shown).toHaveBeenCalled(), PATIENCE)
    // The command may lose its target before it is answered. Its failure says nothing here; what
    // counts is that the signal is aborted.
    end()?.catch(() => {})
    await vi.waitFor(() => expect(shown.mock.lastCall?.[2].aborted).toBe(true), PATIENCE)
    await page.load(at("/links", "localhost"))
    // A page whose dialog was not cleared away properly could still load by command yet ignore its
    // own links, so a link is followed too.
    await run("link.click()")
    await eventually(() => page.title, "/there")
  }
})

test("a page goes on when a frame of it is removed whose dialog is open, and so do other frames of that site", async () => {
  const shown = leaveDialogsOpen()
  // The first case asks from a document that was rewritten in place, the second from one that was
  // loaded normally.
  for (const [path, host] of [
    ["/asks-anew", "other.localhost"],
    ["/asks", "localhost"],
  ] as const) {
    shown.mockClear()
    // This frame covers the whole page and has the host of the asking one, so it shows whether a
    // dialog that is gone still blocks the rest of its site.
    const button = `<iframe src="${at("/button", host)}" style="position: fixed; inset: 0"></iframe>`
    void page.load(
      withBody(`${button}<iframe id="advert" src="${at(path, host)}"></iframe><iframe id="next"></iframe>`),
    )
    await vi.waitFor(() => expect(shown).toHaveBeenCalled(), PATIENCE)
    await run("advert.remove()")
    await vi.waitFor(() => expect(shown.mock.lastCall?.[2].aborted).toBe(true), PATIENCE)
    // The third frame has the origin of the page, so its title can be read from outside. It loads
    // only if the page itself goes on.
    await run(`next.src = "/there"`)
    await eventually(() => run("next.contentDocument.title"), "/there")
  }
  const button = page.frames.find(({ url }) => url.endsWith("/button"))
  // The press is repeated because the frame may not take the mouse at once after the other one was
  // removed.
  await eventually(async () => {
    const press = { type: "mousePressed", x: 50, y: 50, button: "left", clickCount: 1 } as const
    await page.frame?.session.send("Input.dispatchMouseEvent", press)
    return button && runInFrame(button, "document.title")
  }, "Pressed")
  // Ending the renderer would also get rid of the dialog, but it would take the other frames
  // along.
  expect(events.filter(({ _tag }) => _tag === "RendererGone")).toEqual([])
})

test.each([
  ["by itself", () => windows.all[0], (asking: NativePage) => asking.close()],
  ["with its window", () => windows.createWindow(FILL), (asking: NativePage) => asking.view.window?.close()],
])("a page hears the mouse after another one of its site has closed %s with a dialog open", async (_, place, close) => {
  const shown = leaveDialogsOpen()
  await page.load(at("/button"))
  const asking = pages.create("persist:test")
  asking.view.setBounds(FILL)
  place()?.addView(asking.view)
  asking.view.window?.show()
  // The asking page is of localhost, but its frame has the default host, like the page under test.
  // The open dialog therefore belongs to the site that has to hear the click afterwards.
  void asking.load(withBody(`<iframe src="${at("/asks")}"></iframe>`, "/page", "localhost"))
  await vi.waitFor(() => expect(shown).toHaveBeenCalled(), PATIENCE)
  close(asking)
  await eventually(() => asking.isDestroyed, true)
  await click()
  await eventually(() => page.title, "Pressed")
})

test("a page that goes elsewhere by itself may ask on the way, also when its user was refused an address before", async () => {
  const asked = vi.fn(async () => "")
  pages.dialogHandler = asked
  // None of these addresses leads anywhere. Whatever is remembered of such a refusal must not be
  // applied to the next navigation, which the page starts by itself.
  for (const refused of ["chrome://version/", "no address", "mailto:someone@site.test"]) await page.load(refused)
  // The question comes 300 ms after the navigation has begun and before it has arrived, so the old
  // document is still the one that asks.
  await run(`location = "/never"; void setTimeout(() => confirm("Sure?"), 300)`)
  await vi.waitFor(() => expect(asked).toHaveBeenCalled(), PATIENCE)
})

test("a page that objects is left only when its owner agrees", async () => {
  // The answers are used up in this order: the first load is refused, the second let through, the
  // first close refused, the second let through.
  const answers = [false, true, false, true]
  page.handlers = { beforeUnload: async () => answers.shift() ?? false }
  await page.load(at("/objects"))
  await focus("field")
  // The page objects only while its field has text, and Chromium heeds an objection only once the
  // user has done something on the page. One typed key provides both.
  await press("x")
  await page.load(at("/there"))
  expect([page.url, await run("field.value")]).toEqual([at("/objects"), "x"])
  expect(page.isInUse).toBe(true)
  await page.load(at("/there"))
  expect(page.url).toBe(at("/there"))

  await page.load(at("/objects"))
  await focus("field")
  await press("y")
  page.close(true)
  // One answer left means that the third has been taken, so the close was asked about and refused.
  // Without this wait the next check could pass before anything had happened.
  await vi.waitFor(() => expect(answers).toHaveLength(1), PATIENCE)
  expect(await run("field.value")).toBe("y")
  page.close(true)
  await whenSeen("Destroyed")
  expect(events.at(-1)).toEqual({ _tag: "Destroyed" })
  // A destroyed page can still be read and gives empty values instead of failing, so an owner that
  // holds on to it needs no check first.
  expect([page.url, page.title, page.history]).toEqual(["", "", { entries: [], index: 0 }])
})

test("keys reach their owner first, then the page, then the application", async () => {
  const ran: Array<string> = []
  const asked: Array<string> = []
  windows.shortcuts.set(
    ["Ctrl+T", "Ctrl+P", "Ctrl+D"].map((accelerator) => ({ accelerator, run: () => ran.push(accelerator) })),
  )
  // push() returns the new length, which is above zero, so the handler notes each key and claims
  // FerruneCommand alone.
  page.handlers = { keyDown: (key) => asked.push(key) > 0 && key === "FerruneCommand" }
  await page.load(at("/keys"))
  await focus("field")
  await press("a")
  // What a page gets once it may have it would come after a shortcut that is pressed meanwhile.
  await eventually(() => run("heard.join()"), "a")
  // Ctrl+K is claimed by the owner and goes no further. Ctrl+T runs its shortcut without the page
  // hearing of it. Ctrl+P reaches the page, which prevents the default, so no shortcut runs.
  // Ctrl+D reaches the page, which lets it pass, and then runs.
  for (const key of ["k", "t", "p", "d"]) await press(key, CONTROL)
  await vi.waitFor(() => expect(ran).toEqual(["Ctrl+T", "Ctrl+D"]), PATIENCE)
  await eventually(() => run("heard.join()"), "a,p,d")
  expect(asked).toEqual(["FerruneCommand", "t", "p", "d"])
  // What is typed next would wait for the field that Ctrl+T opens elsewhere.
  await click()
})

test("a page that rewrites its address isn't loading", async () => {
  await run(`history.replaceState(null, "", "/rewritten"); 1`)
  await whenSeen("NavigatedInPage")
  await eventually(() => page.url, at("/rewritten"))
  expect(events.map(({ _tag }) => _tag)).not.toContain("StartedLoading")
})

/** Searches the page, and gives the number of matches and the one that is shown. */
const searching = () => {
  const search = new FindInPage(page)
  const find = (text: string, forward = true, isStep = false) => {
    const request = search.find(text, forward, isStep)
    // The answer that is seen may still belong to an earlier search. The check of its number then
    // throws, and waitFor tries again until the answer to this request is there.
    return vi.waitFor(async () => {
      const { requestId, matches, active } = await whenSeen("FoundInPage")
      expect(requestId).toBe(request)
      return [matches, active]
    }, PATIENCE)
  }
  return { search, find }
}

test("a field in a frame has the keyboard again when it comes back to the page, which hears nothing of the way", async () => {
  // The field lies two frames deep. The outer frame is of localhost and the inner one has the
  // page's own origin again, so the page can reach into it although another site lies between.
  const frame = withBody(`<iframe src="${withBody("<input id=field>")}"></iframe>`, "/page", "localhost")
  await page.load(
    withBody(`<iframe src="${frame}"></iframe><script>heard = []
      for (const type of ["focus", "blur", "focusin", "focusout"]) addEventListener(type, () => heard.push(type), true)</script>`),
  )
  // The prefix stands before the start of the code only. A second expression in it, like the field
  // in the next line, has to spell out the whole path.
  const inFrame = (code: string) => run(`frames[0].frames[0].${code}`)
  await eventually(() => inFrame("document.readyState + !!frames[0].frames[0].field").catch(() => ""), "completetrue")
  await focus("frames[0].frames[0].field")
  await eventually(() => inFrame("document.hasFocus()"), true)
  // The first focus is meant to be heard, so the list is emptied before the keyboard begins to go
  // back and forth.
  await run("heard = []")
  const other = await open("/there")
  for (const typed of ["a", "ab", "abc"]) {
    other.focus()
    await eventually(() => run("document.hasFocus()", other), true)
    // No user is back sooner, and the page has to notice that it was left.
    await wait(200)
    page.focus()
    await eventually(() => inFrame("document.hasFocus()"), true)
    const text = typed.slice(-1)
    // The key goes to the window, which passes it to whatever has the keyboard. Sent to the page's
    // session it could arrive without the focus being right.
    await windows.all[0]?.host?.session.send("Input.dispatchKeyEvent", { type: "keyDown", key: text, text })
    await eventually(() => inFrame("field.value"), typed)
  }
  expect(await run("heard")).toEqual([])
})

test("a search counts the matches in all frames and steps through them", async () => {
  await page.load(at("/frames"))
  const { search, find } = searching()
  // The page itself has the word twice and each of its two frames once, which makes four, and case
  // doesn't matter.
  expect(await find("APPLE")).toEqual([4, 1])
  // Going backwards from the first match wraps round to the fourth and then comes down to the
  // second.
  for (const active of [4, 3, 2]) expect(await find("APPLE", false, true)).toEqual([4, active])
  search.stop("Keep")
  // Keeping turns the match that was shown into an ordinary selection. The second one lies in the
  // main document, so it can be read there, and no highlight or style sheet of the search may
  // remain.
  await vi.waitFor(async () => expect(await run("getSelection().toString()")).toBe("apple"), PATIENCE)
  expect(await run("CSS.highlights.size + document.adoptedStyleSheets.length")).toBe(0)
  expect(await find("pear")).toEqual([0, 0])
})

test("a PDF gives its text, and a search in it counts its matches and turns to the page of each", async () => {
  const texts = ["An apple", "A pear", "Apple pie"]
  await page.load(pdfOf(texts))
  expect(await pdfTextOf(page)).toBe(texts.join("\n"))
  const { find } = searching()
  // The text is on pages 1 and 3. The search is repeated until both are counted, as the viewer may
  // not be ready for the first one.
  await eventually(() => find("apple"), [2, 1])
  expect(await find("apple", true, true)).toEqual([2, 2])
  // The second match is on the third page, so the viewer's own page number has to be 3. The viewer
  // is in a frame below the page.
  await eventually(() => runInFrame(page.frames[1]!, `document.querySelector("pdf-viewer").pageNo_`), 3)
})

test("a search finds what a reader sees, and brings it into view", async () => {
  await page.load(at("/prose"))
  const { find } = searching()
  // Accents, the kind of apostrophe, soft hyphens and line breaks don't matter, and brackets are
  // taken literally. Two paragraphs don't join into "one two". Hidden text, scripts and passwords
  // aren't found, but text in a plain field is, and shadow text runs on into what is slotted.
  const counts = { "creme brulee": 2, "l'été (1+1)": 1, "one two": 0, secret: 0, typed: 1, "shadow slotted": 1 }
  for (const [text, count] of Object.entries(counts)) expect([text, (await find(text))[0]]).toEqual([text, count])
  await find("far away")
  // The text starts in closed details, far down in a box that scrolls within a page that scrolls.
  // The element at its corner is part of it only if the details were opened and both were
  // scrolled.
  expect(
    await run(
      "far.contains(document.elementFromPoint(far.getBoundingClientRect().x + 2, far.getBoundingClientRect().y + 2))",
    ),
  ).toBe(true)
})

test("a search marks exactly what it found, and the page can't read where", async () => {
  // Each piece of markup stands before the word in another way: collapsed spaces, elements without
  // text of their own, blocks and line breaks. A count of characters that goes wrong there would
  // shift the mark.
  const before = [
    "  spaces   <b> that </b>\n collapse ",
    '<svg width="9" height="9"></svg> <input size="1"> <button>b</button> <i hidden>x</i>',
    "<p>block</p> <ul><li>a<li>b</ul> line <br> ",
  ]
  const lines = before.map((markup) => `<div>${markup}needle</div>`).join("")
  await page.load(withBody(`<body style="font: 20px monospace">${lines}`))
  await searching().find("needle")
  // The true place is measured from the last six characters of each line, independently of the
  // search.
  const boxes = (await run(`[...document.querySelectorAll("div")].map(({ lastChild: text }) => {
    const range = new Range()
    range.setStart(text, text.length - "needle".length)
    range.setEnd(text, text.length)
    return range.getBoundingClientRect().toJSON()
  })`)) as ReadonlyArray<DOMRect>
  const marked = async () => {
    const { data, info } = await sharp(await capturePng(page))
      .raw()
      .toBuffer({ resolveWithObject: true })
    // A pixel counts as marked if its red exceeds its blue by more than 150. On white ground and
    // in black text the two are about equal.
    const isMarked = (x: number, y: number) => {
      const start = (Math.round(y) * info.width + Math.round(x)) * info.channels
      return data[start]! - data[start + 2]! > 150
    }
    // Four points are taken per word: 4 pixels outside and inside its left edge, then inside and
    // outside its right edge. An exact mark gives false, true, true, false.
    return boxes.map(({ left, right, top }) =>
      [left - 4, left + 4, right - 4, right + 4].map((x) => isMarked(x, top + 2)),
    )
  }
  await eventually(marked, Array(3).fill([false, true, true, false]))
  // The marks are on screen at this moment, yet the page finds neither a highlight nor a
  // selection.
  expect(await run("[CSS.highlights.size, getSelection().rangeCount]")).toEqual([0, 0])
})

test("a hidden page can be pictured", async () => {
  await page.load(at("/red"))
  page.view.setVisible(false)
  const png = await capturePng(page)
  const { dominant } = await sharp(png).stats()
  const { width, height } = await sharp(png).metadata()
  // The size has to be that of the view, and the dominant colour red, so a blank picture or one of
  // another size doesn't pass.
  expect([width, height, dominant.r > 200, dominant.g < 50]).toEqual([FILL.width, FILL.height, true, true])
})

test("scripts run in every frame, and in worlds that the page doesn't see", async () => {
  await page.load(at("/frames"))
  expect(page.frames.map(({ url }) => url).sort()).toEqual(
    [at("/frames"), at("/inner"), at("/inner", "localhost")].sort(),
  )
  for (const frame of page.frames) {
    await runInFrame(frame, "seen = 1")
    // The isolated world sets a global of its own and then answers with a promise, which has to be
    // awaited for the address to come back.
    expect(await runIsolated(frame, "own", "(hidden = typeof seen, Promise.resolve(location.href))")).toBe(frame.url)
    // The page knows neither that global nor ferrune, so both types are "undefined", and its own
    // variable adds the 1.
    expect(await runInFrame(frame, "typeof hidden + typeof ferrune + seen")).toBe("undefinedundefined1")
  }
  await expect(run("missing()")).rejects.toThrow("missing is not defined")
})

test("a style of the user stays with the site that it is meant for, also when the page leaves for another", async () => {
  await page.load(at("/there"))
  const { origin } = new URL(at("/"))
  // The origin is sent along with the style and compared in the document that receives it, so the
  // answer is false when the two differ.
  const insert = (meant: string) =>
    page.frame?.call("insertUserStyle", { code: "body { color: rgb(1, 2, 3) }", origin: meant })
  const color = () => run("getComputedStyle(document.body).color")
  expect([await insert(new URL(at("/", "localhost")).origin), await color()]).toEqual([false, "rgb(0, 0, 0)"])
  await eventually(() => insert(origin), true)
  expect(await color()).toBe("rgb(1, 2, 3)")
  const arrived = page.load(at("/there", "localhost"))
  // Styles are sent without a pause while the page is leaving, so that some are under way just as
  // the document changes. None of them may land in the new one.
  while (page.url === at("/there")) await insert(origin)
  await arrived
  expect(await color()).toBe("rgb(0, 0, 0)")
})

test("a page can't tell that it is driven", async () => {
  const own = "navigator.webdriver + JSON.stringify(navigator.userAgentData?.brands) + Object.keys(window).join()"
  // "true" would come from navigator.webdriver, the other words from the brands or from globals of
  // the window.
  expect(await run(own)).not.toMatch(/true|ControlledFrame|ferrune|vesk/i)
})

test("others drive a page without noticing us, and answer its dialogs", async () => {
  const client = new ProtocolClient(page, () => chromium.devtools)
  const heard: Array<string> = []
  client.on("message", ({ method, params }) => heard.push(`${method} ${JSON.stringify(params)}`))
  await client.attach()
  await Promise.all([client.send("Page.enable"), client.send("Runtime.enable")])
  await client.send("Page.reload")
  await whenSeen("StoppedLoading")
  // The evaluation isn't awaited yet: it ends only when the prompt is answered, which is done
  // through the same client below.
  const answer = client.send("Runtime.evaluate", { expression: `prompt("Name?")`, returnByValue: true })
  await vi.waitFor(() => expect(heard.join()).toContain("Page.javascriptDialogOpening"), PATIENCE)
  await client.send("Page.handleJavaScriptDialog", { accept: true, promptText: "Anna" })
  expect(await answer).toMatchObject({ result: { value: "Anna" } })
  // A client may drive its page but not look at the browser's other targets.
  await expect(client.send("Target.getTargets")).rejects.toThrow()
  expect(heard.join()).not.toContain("ferrune")
  client.detach()
  expect(client.isAttached).toBe(false)
})

test.each(["/start", "/there"])(
  "one hanging page is ended and comes back at %s, and no other notices",
  async (path) => {
    const other = await open("/there", "persist:other")
    const others: Array<NativePageEvent> = []
    other.on("event", (event) => others.push(event))
    // The loop never returns, so this call fails when the renderer is ended, which is expected.
    run("for (;;);").catch(() => {})
    // In the second case a load is already waiting behind the loop. Forcing the page then has to
    // lead to that new address and not back to the one it hangs on.
    if (path !== "/start") void page.load(at(path))
    await forceReload(page)
    expect(await whenSeen("RendererGone")).toMatchObject({ crashed: true })
    await whenSeen("StoppedLoading")
    expect([page.url, await run("1 + 1"), await run("2 + 2", other), others]).toEqual([at(path), 2, 4, []])
    other.view.destroy()
  },
)

test("a page that hangs on through a reload is reported, and can be forced back", async () => {
  // The worker would keep the process, and with it the site, hanging after the page was gone.
  await installWorker()
  // The timer lets the evaluation return first; a loop in the code itself would leave run()
  // waiting.
  await run("setTimeout(() => { for (;;); }, 0); 1")
  // Asking until no answer comes within 500 ms makes sure that the loop has begun, so that the
  // reload meets a page that hangs.
  await eventually(
    () => page.frame?.session.send("Runtime.evaluate", { expression: "0" }, { timeout: 500 }).catch(() => "silent"),
    "silent",
  )
  page.reload()
  await whenSeen("Unresponsive")
  await forceReload(page)
  await whenSeen("FinishedLoad")
  expect([await whenSeen("RendererGone"), await run("document.title")]).toEqual([
    { _tag: "RendererGone", crashed: true },
    "/start",
  ])
})

test("a page that waits for its server or for a sign-in isn't taken for one that hangs", async () => {
  const waiting: Array<string> = []
  const go = (from: NativePage, path: string) => {
    // The listener is there before the load begins, so a report that comes early is noted as well.
    from.on("event", ({ _tag }) => _tag === "Unresponsive" && waiting.push(path))
    void from.load(at(path))
  }
  for (const path of ["/never", "/members"]) {
    await wait(3000)
    // This page has loaded nothing before, while the other one below goes from a document that
    // already runs. Both kinds of start have to be patient.
    const fresh = pages.create("persist:test")
    fresh.view.setBounds(FILL)
    windows.all[0]?.addView(fresh.view)
    go(fresh, `${path}?in-new-tab`)
    go(await open("/start"), path)
  }
  // A false report can only be ruled out by giving it time to come.
  await wait(14_000)
  expect(waiting).toEqual([])
})

test("a page that works for longer than a command waits before it answers is heard afterwards", async () => {
  // The script blocks its page for 11 seconds during the load and sets the title 100 ms later.
  // That title arrives only if the page is still listened to after its long silence.
  await page.load(
    withBody(`<script>
    for (const end = Date.now() + 11_000; Date.now() < end; );
    setTimeout(() => { document.title = "Done" }, 100)
  </script>`),
  )
  await eventually(() => page.title, "Done")
})

test("a title that keeps changing is told at a pace, and its last state always", async () => {
  await page.load(at("/there"))
  const took = await run(`(async () => {
    const from = performance.now()
    for (let count = 1; count <= 20; count++) {
      document.title = "Count " + count
      await new Promise((resolve) => setTimeout(resolve, 25))
    }
    return performance.now() - from
  })()`)
  await eventually(() => page.title, "Count 20")
  const told = events.filter((event) => event._tag === "TitleChanged" && event.title.startsWith("Count"))
  // Twenty changes 25 ms apart take at least about 500 ms, which allows 2 + 500 / 125 = 6 events.
  // The time is measured in the page, so a slow machine raises the limit instead of failing.
  expect(told.length).toBeLessThanOrEqual(2 + Number(took) / 125)
})

test("a killed renderer takes only its own pages along", async () => {
  const other = await open("/there", "persist:other")
  const { tree } = await page.opened()
  await vi.waitFor(() => expect(processIdOf(tree)).toBeDefined(), PATIENCE)
  // The promise never settles by itself. It has to be rejected when the process dies, or its
  // caller would wait forever.
  const pending = run("new Promise(() => {})").catch(() => "failed")
  process.kill(processIdOf(tree)!, "SIGKILL")
  expect(await pending).toBe("failed")
  expect(await whenSeen("RendererGone")).toMatchObject({ crashed: true })
  expect(await run("document.title", other)).toBe("/there")
  page.reload()
  await whenSeen("FinishedLoad")
  // A title that is told after the reload shows that the page is listened to again in its new
  // process.
  await run(`document.title = "Heard again"`)
  await eventually(() => page.title, "Heard again")
})

test("a page that closes just as it asks for something doesn't take its window along", async () => {
  // This is the session of the window around the pages, the one that must survive.
  const { session } = (await page.opened()).host
  const answers = (code: string) =>
    session.send("Runtime.evaluate", { expression: code, awaitPromise: true }).then(({ result }) => result.value)
  const asking = await open("/there")
  await run(`setTimeout(() => document.documentElement.requestPointerLock(), 400) && undefined`, asking)
  // The window hears of both only afterwards, and of the end first.
  const busy = answers("for (const until = Date.now() + 800; Date.now() < until; );")
  asking.close()
  await busy
  // Damage may show only once the closed page's objects are collected, so the window is made to
  // collect them and has to answer, three times over.
  for (let round = 0; round < 3; round++) {
    await session.send("HeapProfiler.collectGarbage")
    expect(await answers(`new Promise((done) => setTimeout(done, 100, "here"))`)).toBe("here")
  }
})

test("fifty pages leave nothing behind", async () => {
  const { host } = await page.opened()
  const count = async () => {
    const filter: Protocol.Target.TargetFilter = [{ type: "webview" }, { type: "iframe" }, { type: "other" }]
    const { targetInfos } = await chromium.devtools.browser.send("Target.getTargets", { filter })
    // Blank targets are counted as spares and taken off both the targets and the elements, so that
    // pages held ready aren't mistaken for ones left behind.
    const spares = targetInfos.filter(({ url }) => /^(about:blank[#?]|$)/.test(url)).length
    const elements = await host.session.send("Runtime.evaluate", {
      expression: `document.querySelectorAll("controlledframe").length`,
    })
    const ofPages = targetInfos.filter(({ url }) => !url.startsWith("chrome-extension:")).length
    return [ofPages - spares, elements.result.value - spares, pages.all.length]
  }
  const openAndClose = async () => {
    // The first page of each round has frames, one of them of another site, so that targets of
    // frames are covered as well.
    const opened = await Promise.all(Array.from({ length: 10 }, (_, index) => open(index ? "/there" : "/frames")))
    for (const { view } of opened) view.destroy()
    // Only weak references leave this function. A strong one kept here would hold the pages in
    // memory and make the last check fail.
    return opened.map((closed) => new WeakRef(closed))
  }
  const closed: Array<WeakRef<object>> = []
  for (let round = 0; round < 5; round++) closed.push(...(await openAndClose()))
  // What remains is the page under test: one target, one element, one page.
  await eventually(count, [1, 1, 1])
  // A listener that is left behind keeps its page alive.
  setFlagsFromString("--expose-gc")
  // The flag was set after the process had started, so gc is taken from a new context, where it is
  // exposed.
  const collect = runInNewContext("gc") as () => void
  await eventually(() => {
    collect()
    return closed.filter((reference) => reference.deref()).length
  }, 0)
})

test("when Chromium dies its pages have crashed, not closed, and load again when asked; one that was opening just opens", async () => {
  const opening = pages.create("persist:test")
  windows.all[0]?.addView(opening.view)
  // The load isn't awaited, so the browser is killed while this page is still on its way.
  void opening.load(at("/there"))
  process.kill(chromium.processId!, "SIGKILL")
  expect(await whenSeen("RendererGone")).toMatchObject({ crashed: true })
  // The address outlives the process, and the reload below uses it to bring the page back.
  expect([page.url, page.isDestroyed]).toEqual([at("/start"), false])
  page.reload()
  await whenSeen("FinishedLoad")
  expect(await run("document.title")).toBe("/start")
  expect(events.some(({ _tag }) => _tag === "Destroyed")).toBe(false)
  // Nobody asks the second page to load again; its first load has to come through by itself.
  await eventually(() => opening.title, "/there")
})
