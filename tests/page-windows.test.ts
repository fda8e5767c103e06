/*
 * Covers what comes of a page's wish for another window: a tab, a popup over the page, or nothing.
 * A test first sets `page.handlers`, whose `openWindow` answers "Allow" or "Deny", and then clicks
 * or runs a script. Allowed windows are met through the `OpenedWindow` event, while for denied
 * ones the handler may open a tab itself. The paths that the server was asked for show whether
 * anything was loaded behind the handler's back.
 */
import { setTimeout as wait } from "node:timers/promises"
import { type NativePage, pdfTextOf, runInFrame } from "@ferrune/platform"
import { expect, test, vi } from "vitest"
import {
  at,
  CONTROL,
  click,
  FILL,
  mouse,
  open,
  page,
  pages,
  pdfOf,
  requests,
  run,
  SHIFT,
  stagePages,
  whenSeen,
  windows,
  withBody,
} from "./page-stage.ts"
import { eventually, PATIENCE } from "./patience.ts"

// The title tells which `name` the window has when its first script runs. Without a name it reads
// just "Named", as the space at the end is stripped from a title.
stagePages({ "/named": () => `<script>document.title = "Named " + name</script>` })

/** Answers as a browser with tabs does, and notes what was asked. */
const ownWindows = (): ReadonlyArray<string> => {
  const asked: Array<string> = []
  page.handlers = {
    openWindow: (url, disposition) => {
      asked.push(`${new URL(url).pathname} ${disposition}`)
      // Only a window of its own is let through. Tabs are noted and refused, so their address is
      // never loaded.
      return disposition === "NewWindow" ? "Allow" : "Deny"
    },
  }
  // This is the live array: it goes on filling after the return, so tests can poll it.
  return asked
}

// The keys are bits of one number: Control with Shift is 2 | 8 = 10.
test.each([
  ["", "left", CONTROL, "BackgroundTab"],
  ["", "middle", 0, "BackgroundTab"],
  ["", "left", CONTROL | SHIFT, "ForegroundTab"],
  ["_blank", "left", 0, "ForegroundTab"],
  ["_blank", "middle", 0, "BackgroundTab"],
] as const)("a link with target '%s', the %s button and keys %i asks for a %s", async (target, button, keys, kind) => {
  const asked = ownWindows()
  await page.load(withBody(`<a href="/linked" target="${target}">A link</a>`))
  await click(button, keys)
  await eventually(() => asked, [`/linked ${kind}`])
  expect(requests).toEqual(["/page"])
})

test("a link in a PDF asks for a tab while a key is held down, and else leads the page", async () => {
  const asked = ownWindows()
  await page.load(pdfOf(["A link"], at("/linked")))
  expect(await pdfTextOf(page)).toBe("A link")
  // The whole click is repeated until it has worked, so one link may be noted several times; that
  // is why the callers ask with `includes`.
  const clickUntil = (modifiers: number, isDone: () => boolean) =>
    eventually(async () => {
      for (const type of ["mouseMoved", "mousePressed", "mouseReleased"] as const)
        await mouse(type, { x: 400, y: 300, button: "left", clickCount: 1, modifiers })
      await wait(500)
      return isDone()
    }, true)
  await clickUntil(CONTROL, () => asked.includes("/linked BackgroundTab"))
  await clickUntil(CONTROL | SHIFT, () => asked.includes("/linked ForegroundTab"))
  // The PDF is a file and both clicks were refused, so the server has heard nothing so far.
  expect(requests).toEqual([])
  await clickUntil(0, () => page.title === "/linked")
})

test("a link clicked with Shift loads in a window of its own", async () => {
  ownWindows()
  await page.load(withBody(`<a href="/linked">A link</a>`))
  await click("left", SHIFT)
  // Shift asks for "NewWindow", the one disposition that `ownWindows` allows, so a popup comes and
  // the page itself stays where it was.
  const { popup } = await whenSeen("OpenedWindow")
  await eventually(() => [popup.title, page.title], ["/linked", "/page"])
})

test("a window that a page opens keeps its opener, and a denied one asks no server", async () => {
  page.handlers = { openWindow: (url) => (url.endsWith("/denied") ? "Deny" : "Allow") }
  // The page gets a window object even for the denied address, and can't tell the refusal from
  // null.
  expect(await run(`open("/denied") !== null`)).toBe(true)
  // The final `1` is the result here, in place of a window object.
  await run(`opened = open("/window", "", "width=300,height=200"); 1`)
  const { popup } = await whenSeen("OpenedWindow")
  await eventually(() => popup.title, "/window")
  expect(page.isInUse).toBe(true)
  await run(`opener.document.title = "Changed by the window"; close()`, popup)
  // The page counts as in use while the window it opened is there, and no longer once that has
  // closed itself.
  await eventually(() => [page.title, popup.isDestroyed, page.isInUse], ["Changed by the window", true, false])
  expect([await run("opened.closed"), requests]).toEqual([true, ["/window"]])
})

test("a window that a page wants huge stays where pages lie, and keeps the end of its site's name in sight", async () => {
  // The page lies away from the window's corner, so that the popup's place can be told from one
  // reckoned from the window.
  page.view.setBounds({ x: 200, y: 100, width: 400, height: 300 })
  await run(`open("${at("/window", `bank.example.${"long".repeat(12)}.localhost`)}", "", "width=4000,height=4000"); 1`)
  const inHost = async (expression: string) => {
    const answer = await page.frame?.host.session.send("Runtime.evaluate", { expression, returnByValue: true })
    return answer?.result.value
  }
  const box = `(({ x, y, right }) => [x, y, right])(document.querySelector(".popup-card").getBoundingClientRect())`
  await whenSeen("OpenedWindow")
  // The card keeps 24 from the page's edges: 200 + 24 = 224, 100 + 24 = 124, and on the right 200
  // + 400 - 24 = 576, however wide the page wanted it.
  await eventually(() => inHost(box), [224, 124, 576])
  // The name is far longer than the card is wide, and its end must still lie left of the card's
  // edge at 576.
  const end = `document.querySelector(".popup-card bdi").getBoundingClientRect().right < 576`
  await eventually(() => inHost(end), true)
})

test("a window whose header is pressed goes on hearing the keyboard", async () => {
  ownWindows()
  await run(`open("/window", "", "width=300,height=200"); 1`)
  const { popup } = await whenSeen("OpenedWindow")
  await eventually(() => popup.title, "/window")
  const { session } = page.frame!.host
  const { result } = await session.send("Runtime.evaluate", {
    expression: `(({ x, y }) => [x + 20, y + 10])(document.querySelector(".popup-card").getBoundingClientRect())`,
    returnByValue: true,
  })
  const [x, y] = result.value as [number, number]
  popup.focus()
  // The popup must have the keyboard before the header is pressed, or the test couldn't show that
  // it keeps it.
  await eventually(() => run("document.hasFocus()", popup), true)
  for (const type of ["mousePressed", "mouseReleased"] as const)
    await session.send("Input.dispatchMouseEvent", { type, x, y, button: "left", clickCount: 1 })
  await run(`onkeydown = ({ key }) => { document.title = key }; 1`, popup)
  // The key goes to the surrounding window's session, not to the popup's. It reaches the popup's
  // handler only if the keyboard is still there after the press.
  await eventually(async () => {
    await session.send("Input.dispatchKeyEvent", { type: "keyDown", key: "b", text: "b" })
    return popup.title
  }, "b")
})

test("a page that is shown while a field opens leaves the keyboard to what is typed for the field", async () => {
  const { host } = page.frame!
  await host.call("typing.begin")
  page.focus()
  // The answer isn't used. Waiting for it gives the window time to deal with the focus that was
  // asked for just before.
  await host.call("pages.keyboardHolder")
  expect(await run("document.hasFocus()")).toBe(false)
  // `page.focus()` isn't called again: the request made during typing is held and takes effect
  // with the release.
  host.tell("typing.release")
  await eventually(() => run("document.hasFocus()"), true)
})

test("a frame from another site signs in through a window, which closes with the page", async () => {
  ownWindows()
  await page.load(withBody(`<iframe src="${at("/button", "localhost")}"></iframe>`))
  // The first frame is the page's own, the second the embedded one from `localhost`.
  const inner = page.frames[1]!
  // The opener is the embedded frame, not the page around it, and it has another origin than this
  // window, so the message is sent to "*".
  const signIn = withBody(`<script>opener.postMessage("token", "*")</script>`)
  const opening = `new Promise((resolve) => { onmessage = ({ data }) => resolve(data); open("${signIn}", "", "width=300") })`
  expect(await runInFrame(inner, opening, true)).toBe("token")
  const { popup } = await whenSeen("OpenedWindow")
  page.close()
  await eventually(() => [popup.isDestroyed, pages.all], [true, []])
})

/** Opens a tab for each window, as the browser does. */
const ownTabs = (): ReadonlyArray<NativePage> => {
  const tabs: Array<NativePage> = []
  page.handlers = {
    openWindow: (url) => {
      // The tab is made within the handler and shares the page's partition. "Deny" refuses the
      // window that Chromium would have made, and the load is not awaited because the answer is
      // due at once.
      const tab = pages.create(page.partition)
      page.view.window?.addView(tab.view)
      void tab.load(url)
      tabs.push(tab)
      return "Deny"
    },
  }
  return tabs
}

// The last column lists what the server is asked for after the page itself. A document that is
// written by its opener asks for nothing, and a form must arrive with its posted fields.
test.each([
  ["its opener sends somewhere later", `later = open(); setTimeout(() => { later.location = "/to" })`, "/to", ["/to"]],
  ["its opener writes", `open().document.write("<title>Written</title>")`, "Written", []],
  ["a form posts to", "document.forms[0].submit()", "/pay", ["/pay sum=3"]],
])("a window that %s becomes the owner's tab, and outlives its opener", async (_, code, title, asked) => {
  await page.load(withBody(`<form method="post" action="/pay" target="_blank"><input name="sum" value="3"></form>`))
  const tabs = ownTabs()
  await run(`${code}; 1`)
  // A single entry in the history means that no blank page is left to step back to.
  await eventually(() => tabs.map((tab) => [tab.title, tab.history.entries.length]), [[title, 1]])
  expect(requests).toEqual(["/page", ...asked])
  page.close()
  await eventually(() => pages.all.length, 1)
  // The tab still runs scripts after its opener is gone.
  expect(await run("document.title", tabs[0])).toBe(title)
})

// A window loses its name when the policies of opener and opened page part them. A redirect that
// carries the policy parts them as well, even if the page it leads to has none. The value with a
// stray semicolon is not a valid one and counts as no policy, and `same-origin-allow-popups` on
// the opener keeps a window that has none of its own.
test.each([
  ["", "/named", "Named given"],
  ["", "/named?opener=same-origin", "Named"],
  ["", "/moved?opener=same-origin&to=/named", "Named"],
  ["", "/named?opener=same-origin;", "Named given"],
  ["same-origin", "/named", "Named"],
  ["same-origin-allow-popups", "/named", "Named given"],
])(
  "a page with the opener policy '%s' names a window at %s, whose first script finds: %s",
  async (policy, path, title) => {
    await page.load(at(`/page?opener=${policy}`))
    const tabs = ownTabs()
    await run(`open("${path}", "given"); 1`)
    await eventually(() => tabs.map((tab) => tab.title), [title])
  },
)

test("a window that is parted from others stays without its name after a step back; a file, or being alone, takes none", async () => {
  const parting = at("/named?opener=same-origin", "localhost")
  const tabs = ownTabs()
  await run(`open("/named", "given"); 1`)
  await eventually(() => tabs[0]?.title, "Named given")
  const tab = tabs[0]!
  const goTo = (url: string) => run(`location = "${url}"; 1`, tab)
  // An answer with status 204 brings no document, so the policy on it must not cost the tab its
  // name.
  await goTo("/empty?opener=same-origin")
  // The name is read only after the request has arrived and the loading is over; before that the
  // expression is false and the wait goes on.
  await eventually(() => requests.includes("/empty") && !tab.isLoading && run("name", tab), "given")
  await goTo(parting)
  await eventually(() => [tab.title, tab.url], ["Named", parting])
  tab.step(-1)
  // The name was lost on the way to the parted page, and the step back does not restore it.
  await eventually(() => [tab.title, tab.url], ["Named", at("/named")])
  // By now the tab is alone, with no opener or sibling to be parted from. A name it gives itself
  // therefore survives the same navigation that took the first one.
  await run(`name = "own"; 1`, tab)
  await goTo(parting)
  await eventually(() => tab.title, "Named own")
})

test("a tab that can't be the page's own window, which lies in another one, loads as a stranger's doing all the same", async () => {
  const member = await open("/start")
  // The cookies have to belong to `localhost`, the site that the tab will visit, while `page`
  // stays on 127.0.0.1.
  await member.load(at("/start", "localhost"))
  await run(`document.cookie = "strict=1; SameSite=Strict"; document.cookie = "lax=1; SameSite=Lax"`, member)
  const other = windows.createWindow(FILL)
  await vi.waitUntil(() => other.host, PATIENCE)
  other.addView(page.view)
  // Goes on only when the page has arrived in the other window and its document answers there.
  await eventually(() => page.frame?.host === other.host && run("document.title"), "/start")
  const tabs: Array<NativePage> = []
  page.handlers = {
    openWindow: (url) => {
      const tab = pages.create(page.partition)
      windows.all[0]?.addView(tab.view)
      void tab.load(url)
      tabs.push(tab)
      return "Deny"
    },
  }
  await run(`window.open("${at("/heard", "localhost")}", "", "noopener"); 1`)
  // The strict cookie is missing because the request counts as coming from another site; the lax
  // one goes along with such a navigation.
  await eventually(() => tabs.map(({ title }) => title), ["cross-site lax=1"])
  other.close()
})

test("a window that gets nothing to show closes by itself", async () => {
  // The server answers `/empty` with status 204, so the window never gets a document.
  await run(`open("/empty", "", "width=300"); 1`)
  const { popup } = await whenSeen("OpenedWindow")
  await eventually(() => popup.isDestroyed, true)
})

test("a window that Chromium ends at once leaves its opener running", async () => {
  expect(await run("documentPictureInPicture.requestWindow().then(() => 'runs')")).toBe("runs")
})

test("without the user's hand no window opens", async () => {
  const other = await open("/start")
  const asked = vi.fn((_url: string) => "Deny" as const)
  other.handlers = { openWindow: asked }
  const { main } = (await other.opened()).tree
  // No gesture is passed here. Clicks made by script with Control or Shift, a link to a new window
  // and a plain `open` must all come to nothing.
  await runInFrame(
    main,
    `const link = Object.assign(document.createElement("a"), { href: "/link" })
    for (const key of ["ctrlKey", "shiftKey"]) link.dispatchEvent(new MouseEvent("click", { [key]: true }))
    link.target = "_blank"
    link.click()
    opened = open("/window"); 1`,
  )
  await eventually(() => runInFrame(main, "opened.closed"), true)
  // A window that is wanted comes last as a marker: had one of the attempts before reached the
  // handler, it would stand ahead of it in the list.
  await run(`open("/wanted"); 1`, other)
  await eventually(() => asked.mock.calls.map(([url]) => url), [at("/wanted")])
})

test("a script that clicks for the user with a key held down opens one window", async () => {
  const other = await open("/start")
  const asked = vi.fn((_url: string) => "Deny" as const)
  other.handlers = { openWindow: asked }
  const click = `link.dispatchEvent(new MouseEvent("click", { ctrlKey: true, bubbles: true }))`
  // Both clicks run under the one gesture that `run` gives, so just one of them may open a window.
  await run(
    `{ const link = Object.assign(document.createElement("a"), { href: "/link" }); document.body.append(link); ${click}; ${click} }; 1`,
    other,
  )
  await eventually(() => asked.mock.calls.map(([url]) => url), [at("/link")])
  await run(`open("/wanted"); 1`, other)
  // The second window, under a gesture of its own, would come after a late repeat of `/link`, so
  // the exact list rules that out.
  await eventually(() => asked.mock.calls.map(([url]) => url), [at("/link"), at("/wanted")])
})
