import { existsSync, mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState, ProfileId, TabId } from "@ferrune/protocol"
import sharp from "sharp"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ControlClient } from "./control-client.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually, PATIENCE, PAUSING } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/**
 * The tests find these controls by their text, and some by position: the first button in the
 * document is Order, which one test rewires. Voucher and Cancel all write the dialog's result on
 * themselves, so "SAVE" or "true" as a button's name proves what was answered. Attach makes an
 * input that is never put into the document, so no snapshot could list it beforehand.
 */
const SHOP = `<h1>Shop</h1><a href="/cart">Cart</a><form action="/order">
  <label>Name <input name=name></label><label><input type=checkbox name=gift> Gift</label>
  <select name=size><option>S<option>M</select><input type=file name=receipt><button>Order</button></form>
  <button onclick="this.textContent = prompt('Code?')">Voucher</button>
  <button onclick="this.textContent = confirm('Sure?')">Cancel all</button><a href="/bill.txt" download>Bill</a>
  <button onclick="const field = Object.assign(document.createElement('input'), { type: 'file' })
    field.onchange = () => (this.textContent = field.files[0].name); field.click()">Attach</button>`

/** Its frame comes under the pointer as soon as that is over the button. */
const TRAP = `<style>iframe, button { position: fixed; inset: 0; width: 100%; height: 100% } iframe { opacity: 0.1; pointer-events: none }</style>
  <button onmousemove="document.querySelector('iframe').style.pointerEvents = 'auto'">Harmless</button>`

/**
 * The field fills the window and takes the focus, so a click anywhere and a key reach it. The
 * first input turns the title from "Diary" to "Written", which lets a test see from the browser's
 * state that the text has arrived.
 */
const DIARY = `<title>Diary</title><textarea autofocus style="position: fixed; inset: 0; width: 100%; height: 100%" oninput="document.title = 'Written'"></textarea>`
/**
 * The window is kept in the global "small", through which a test can later read the popup's title
 * from its opener.
 */
const SIGN_IN = `<button style="position: fixed; inset: 0" onclick="small = open('/diary', '', 'width=500,height=400')">Go</button>`
const WHOLE_PAGE_LINK = `<a style="position: fixed; inset: 0" target=_blank href="…">Diary</a>`

/**
 * Reports resizes and presses to the page around it. The lime background has no red in it, which
 * lets a test recognise the frame in a screenshot by its red channel.
 */
const CARD = `<body style="background: lime"><label>Card number <input></label>
  <script>onresize = onmousedown = ({ type }) => parent.postMessage(type, "*")</script>`

/** Larger than any window, and notes what its controls hear. */
const DESK = `<title>Desk</title><body style="width: 4000px; height: 4000px; color: black">
  <button style="width: 80px; height: 40px">Bell</button><form action="/order">
  <select name=drawer multiple><option>Pens<option>Ink<option>Paper</select><input name=text></form>
  <button style="position: absolute; top: 3000px">Bin</button><script>heard = []
  for (const type of ["mouseover", "click", "dblclick", "contextmenu", "input", "change"])
    addEventListener(type, ({ target }) => target.matches("button, select") && heard.push(type))</script>`

/**
 * Printing changes the title, so a test can tell from the title alone whether a page has printed.
 */
const PRINTED = "onbeforeprint = () => { document.title = 'On paper' }"

const folder = freshFolder()
let browser: DrivenBrowser
let agent: ControlClient
/**
 * Zero until setUp has the server listening. Addresses must therefore be built while a test runs:
 * the tables of test.each are made earlier and need functions or the word GUARDED instead.
 */
let port = 0
/** The same pages under two sites: agents must ask before they use the second one. */
const open = (path = "") => `http://127.0.0.1:${port}/${path}`
const guarded = (path = "") => `http://localhost:${port}/${path}`
const questions = questionsOf(() => browser)
const user = userOf(() => browser)

/**
 * What a request about a tab answers with. A dialog is told as its kind and message, such as
 * "prompt: Code?", or as the kind alone where the agent may not read the message; null means that
 * none is open.
 */
interface Status {
  readonly tab: string
  readonly url: string
  readonly title: string
  readonly dialog: string | null
}

/** How often the guarded site was asked for a page. */
let led = 0

const site = createServer(({ url = "/", headers }, response) => {
  const { pathname, searchParams } = new URL(url, "http://site")
  if (/^(bank\.)?localhost/.test(headers.host ?? "") && !/^.(favicon.ico|worker)$/.test(pathname)) led++
  if (pathname === "/moved") return response.writeHead(302, { location: searchParams.get("to") ?? "/" }).end()
  if (pathname === "/members") return response.writeHead(401, { "www-authenticate": 'Basic realm="Members"' }).end()
  // The request stays open, so a tab that goes here keeps loading and still shows its former page.
  if (pathname === "/never") return
  response.setHeader("content-type", "text/html; charset=utf-8")
  if (pathname === "/statement") response.setHeader("content-disposition", "attachment")
  if (pathname === "/card") return response.end(CARD)
  if (pathname === "/framing")
    return response.end(`<iframe src="${guarded(searchParams.get("shown") ?? "card")}"></iframe>`)
  if (pathname === "/trap") return response.end(TRAP + `<iframe src="${guarded("secret")}"></iframe>`)
  // The worker answers its pages' requests by fetching them itself, so such a request reaches the
  // server from the worker and not from the tab.
  if (pathname === "/worker") {
    response.setHeader("content-type", "text/javascript")
    return response.end("onfetch = (event) => event.respondWith(fetch(event.request))")
  }
  // Both dialogs open while the page is still being read, before its paragraph exists.
  if (pathname === "/greeting") return response.end("<script>alert('Hello'); prompt('Name?')</script><p>Welcome</p>")
  if (pathname === "/bill") return response.end(`<title>Bill</title><script>${PRINTED}; print()</script>`)
  if (pathname === "/desk") return response.end(DESK)
  if (pathname === "/diary") return response.end(DIARY)
  if (pathname === "/sign-in") return response.end(`<title>Sign in</title>${SIGN_IN}`)
  if (pathname === "/links")
    return response.end(`<title>Links</title>${WHOLE_PAGE_LINK.replace("…", guarded("diary"))}`)
  if (pathname === "/shop") return response.end(`<title>Shop</title>${SHOP}`)
  // Path and query are written without anything between them: /order?name=Ann reads "This is
  // /ordername=Ann". "This is" also marks text that an agent must not have got from a guarded
  // page.
  response.end(`<title>Page ${pathname}</title><p>This is ${pathname}${searchParams}</p><input type=password>`)
})

interface CodeResult {
  readonly value: string
  readonly images: ReadonlyArray<object>
  readonly logs: ReadonlyArray<string>
}

/**
 * In the background, so the user's tab stays in front. Tests that need the agent's page in front
 * call tab_open themselves, without this flag.
 */
const openTab = (url: string, group?: string) => agent.ask<Status>("tab_open", { url, background: true, group })
/**
 * Takes the first ref in what "find" returns, for example e12 from "[ref=e12]". Without a match it
 * gives a sentence instead of throwing, so a test can check for "nothing", and a request made with
 * it fails in a readable way.
 */
const refOf = async (tab: string, text: string): Promise<string> => {
  const { snapshot } = await agent.ask<{ readonly snapshot: string }>("find", { tab, text })
  return /\[ref=(e\d+)\]/.exec(snapshot)?.[1] ?? `nothing for ${text}`
}

/** As the user sees it. */
const turnTo = async (tab: string) => {
  await browser.send({ _tag: "SelectTab", id: tab as TabId })
  await browser.until("the tab", ({ activeTabId }) => activeTabId === tab)
  // The tab is active before its page has settled in front, so the keys and clicks that follow are
  // given half a second.
  await agent.ask("wait", { tab, ms: 500 })
}

const lastDownload = async () => (await agent.ask<ReadonlyArray<object>>("downloads"))[0]

/**
 * The browser writes control.json while it accepts agents, so its presence stands for a running
 * control server.
 */
const isServed = () => existsSync(join(folder.path, "control.json"))

/**
 * The order matters: the server needs its port before any address is built, and the folder must
 * hold its settings and be the home folder before the browser starts and reads them. It ends once
 * control.json is there, since a client can't connect earlier.
 */
const setUp = async () => {
  site.listen(0)
  await vi.waitFor(() => expect(site.listening).toBe(true), PATIENCE)
  port = (site.address() as AddressInfo).port
  mkdirSync(folder.path, { recursive: true })
  writeFileSync(join(folder.path, "agent-sites.json"), JSON.stringify({ ask: ["localhost"] }))
  // Files are saved below the home folder.
  vi.stubEnv("HOME", folder.path)
  // As somebody left it who had turned it on.
  writeFileSync(join(folder.path, "agent.json"), '{"enabled":true}')
  browser = await DrivenBrowser.start(folder.path)
  await eventually(isServed, true)
}
const tearDown = async () => {
  await browser.quit()
  // Quitting has to take control.json away, or a client would find word of a server that is gone.
  expect(isServed()).toBe(false)
  // Requests to /never are still open, and close alone would wait for them.
  site.closeAllConnections()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

// Tried repeatedly, because the test before has stopped the agents and the control server may
// still be starting anew.
beforeEach(async () => {
  agent = await vi.waitFor(() => ControlClient.connect(folder.path), PATIENCE)
})

afterEach(async () => {
  // It also takes back what was asked, and forgets the answers.
  await browser.send({ _tag: "StopAgents" })
  // The connection must have ended before the tabs go, so that no late request of this test
  // reaches the next one. Then private profiles are closed and the default one is awaited, because
  // closeTabs should clear the profile that the next test begins in.
  await agent.ended
  const { profiles } = await browser.state()
  if (profiles.some((profile) => profile.private)) await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await browser.until("the public profile", ({ activeProfileId }) => activeProfileId === "default")
  await browser.closeTabs()
})

test("an agent does a day's work in the background", async () => {
  // The mask drops the file type and leaves the permissions: 0o700 lets only the folder's owner
  // in.
  expect(statSync(join(folder.path, "Control")).mode & 0o777).toBe(0o700)
  await browser.send({ _tag: "OpenTab", input: open("mine") })
  await browser.until("the user's page", ({ tabs }) => tabs[0]?.title === "Page /mine")
  const group = await agent.ask<{ readonly id: string }>("group_create", { name: "Errands" })
  const { tab, title } = await openTab(open("shop"), group.id)
  expect(title).toBe("Shop")
  expect((await browser.state()).groups).toMatchObject([{ name: "Errands", tabs: [tab] }])
  // A refused request resolves to a string of the form "Reason: message" instead of rejecting.
  // That is why refusals are compared as plain values throughout, with no try or rejects.
  expect(await agent.ask("group_add", { group: group.id, tabs: ["99"] })).toBe("NoSuchTab: No tab 99")

  const fields = [
    { ref: await refOf(tab, "Name"), value: "Ann" },
    { ref: await refOf(tab, "Gift"), value: "true" },
    { ref: await refOf(tab, "combobox"), value: "M" },
  ]
  // One request sets three kinds of control: text as it is, a checkbox by "true", and a list by
  // the name of its option. The submitted query then reads name=Ann&gift=on&size=M, where "on" is
  // what HTML sends for a ticked box without a value.
  expect(await agent.ask("fill_form", { tab, fields })).toMatchObject({ tab, navigated: false })
  await agent.ask("click", { tab, ref: await refOf(tab, "Voucher") })
  // While a dialog is open the page's script stands still, so reading is refused at once with a
  // hint instead of waiting on the page.
  expect(await agent.ask("text", { tab })).toBe(
    "DialogOpen: A dialog is open (prompt: Code?): answer it with dialog first",
  )
  await agent.ask("dialog", { tab, accept: true, text: "SAVE" })
  expect(await refOf(tab, "SAVE")).toMatch(/^e/)
  expect(await agent.ask("click", { tab, ref: await refOf(tab, "Order") })).toMatchObject({ title: "Page /order" })
  expect(await agent.ask("text", { tab })).toMatchObject({ text: expect.stringContaining("name=Ann&gift=on&size=M") })
  expect(await agent.ask("tab_history", { tab, go: "back" })).toMatchObject({ title: "Shop" })
  expect(await agent.ask("click", { tab })).toBe("Invalid: The field ref is missing")
  expect(await agent.ask("wait", { tab, text: "gone", timeout: 300 })).toBe(
    'Timeout: Still waiting after 300ms for the text "gone" to show',
  )

  const { activeTabId, agent: mark } = await browser.state()
  // The agent's tab counts as driven but isn't the active one: the user still sees the page opened
  // first.
  expect([activeTabId === tab, mark]).toEqual([false, { enabled: true, clients: 1, driving: [tab] }])
  await browser.untilShown("Agent connected · 1 tab")
  const inBar = "document.querySelector('.unified-bar .status')?.textContent ?? ''"
  // With the sidebar hidden, the status moves into the bar, where its text runs straight into the
  // label of its Stop button: "1 tab" and "Stop" give "1 tabStop". The second toggle brings the
  // sidebar back, and the bar's status goes.
  for (const bar of ["Agent connected · 1 tabStop", ""]) {
    await browser.send({ _tag: "RunAction", id: "ToggleSidebar" })
    await eventually(() => browser.run(inBar), bar)
  }
  await agent.ask("tab_move", { tab, zone: "Pinned" })
  expect((await browser.state()).tabs).toMatchObject([{ id: tab, zone: "Pinned" }, { zone: "Today" }])
  await agent.ask("tab_close", { tab })
  expect((await browser.state()).tabs).toMatchObject([{ title: "Page /mine" }])
  // The log holds one JSON object per line. Its last line may be written after the answer has
  // arrived, so the check is repeated.
  const lastEntry = () => readFileSync(join(folder.path, "agent-log.ndjson"), "utf8").trim().split("\n").at(-1) ?? ""
  await vi.waitFor(() => expect(JSON.parse(lastEntry())).toMatchObject({ request: "tab_close", tab }), PATIENCE)
})

test("a page notices an agent's hands as it does a person's", async () => {
  const { tab } = await openTab(open("desk"))
  const inPage = (code: string) => browser.runInPage(tab, code)
  const { snapshot } = await agent.ask<{ readonly snapshot: string }>("snapshot", { tab, interactive: true })
  // The refs come in the order of the snapshot, so DESK has to keep its controls as they stand:
  // button, list, text field, button.
  const [bell, drawers, text, bin] = snapshot.match(/(?<=ref=)e\d+/g) ?? []
  await agent.ask("scroll", { tab, dx: 60, dy: 400 })
  await eventually(() => inPage("[scrollX, scrollY]"), [60, 400])
  await agent.ask("scroll", { tab, ref: bin })
  // Bin lies at 3000px, so any usual window has to scroll past 2000 to show it. The hover that
  // follows must bring the page back up to Bell.
  expect(await inPage("scrollY")).toBeGreaterThan(2000)

  // Each row is a request, its fields and the exact events that a person's hand would cause. A
  // double click must give two clicks and then dblclick, and choosing two options gives one input
  // and one change, not a pair for each option.
  for (const [request, wish, heard] of [
    ["hover", { ref: bell }, ["mouseover"]],
    ["click", { ref: bell }, ["click"]],
    ["click", { ref: bell, double: true }, ["click", "click", "dblclick"]],
    ["click", { ref: bell, button: "right" }, ["contextmenu"]],
    ["select", { ref: drawers, values: ["Pens", "Paper"] }, ["input", "change"]],
  ] as const) {
    expect(await agent.ask(request, { tab, ...wish })).toMatchObject({ tab })
    // splice empties the list as it reads it, so each row sees just its own events. The request's
    // name is compared along with them to make a failure tell which row it was.
    expect([request, await inPage("heard.splice(0)")]).toEqual([request, heard])
  }
  const picture = await agent.ask<string>("screenshot", { tab, ref: bell })
  // The picture is cut to the button, which DESK makes 80 by 40.
  expect(await sharp(Buffer.from(picture, "base64")).metadata()).toMatchObject({ width: 80, height: 40 })

  await agent.ask("fill", { tab, ref: text, text: "Tea", submit: true })
  expect(await agent.ask("text", { tab })).toMatchObject({ text: "This is /orderdrawer=Pens&drawer=Paper&text=Tea" })
  // The order of the keys is the route: back from /order to the desk, forward to /order again, and
  // reload stays there.
  const titles = { back: "Desk", forward: "Page /order", reload: "Page /order" }
  for (const [go, title] of Object.entries(titles))
    expect(await agent.ask("tab_history", { tab, go })).toMatchObject({ title, navigated: true })
})

test("what an agent sets for a site and adds to its pages is there at once, and gone when it takes it back", async () => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("desk") })
  const inPage = (code: string) => browser.runInPage(tab, code)
  // Sends the request without awaiting it, since it can't finish before its question is answered,
  // and then hands back its result.
  const allowed = async (request: string, wish: object) => {
    const answer = agent.ask(request, wish)
    await questions.answer("Allow Once")
    return answer
  }
  // The steps build on each other: In takes the page from 1 to 1.1, Out back to 1, and Reset
  // leaves it there.
  for (const [direction, ratio] of Object.entries({ In: 1.1, Out: 1, Reset: 1 })) {
    await agent.ask("site_zoom", { tab, direction })
    await eventually(() => inPage("devicePixelRatio"), expect.closeTo(ratio))
  }
  for (const muted of [true, false]) {
    await agent.ask("site_mute", { tab, muted })
    expect((await browser.state()).tabs).toMatchObject([{ muted }])
  }
  await allowed("site_permission", { tab, permission: "Camera", setting: "Allow" })
  expect((await browser.state()).site?.permissions).toMatchObject({ Camera: "Allow", Microphone: "Ask" })
  // Allow went through a question, Block does not: an agent may take a permission away without
  // asking. A question here would leave the request waiting and fail the test.
  await agent.ask("site_permission", { tab, permission: "Camera", setting: "Block" })
  expect((await browser.state()).site?.permissions).toMatchObject({ Camera: "Block" })
  await inPage("localStorage.name = 'Ann'")
  await allowed("site_clear_data", { tab })
  // Joined into one string so that both hold at the same moment: the page has finished loading,
  // and the name stored before is gone, which reads as "undefined".
  await eventually(() => inPage("document.readyState + localStorage.name"), "completeundefined")

  const color = () => inPage("getComputedStyle(document.body).color")
  // DESK sets its black on the body's own style attribute, which a plain rule can't override,
  // hence !important. Red then shows that the style is applied and black that it has been taken
  // back.
  const css = "body { color: red !important }"
  const content = { host: "127.0.0.1", css }
  const manifest = { manifestVersion: 1, id: "ink", name: "Ink", content }
  for (const [kind, added, removed] of [
    ["boost", { site: open(), css }, { site: open() }],
    ["mod", { manifest }, { id: "ink" }],
  ] as const) {
    await allowed(`${kind}_save`, added)
    await eventually(color, "rgb(255, 0, 0)")
    expect(await agent.ask(`${kind}_list`)).toHaveLength(1)
    await allowed(`${kind}_delete`, removed)
    await eventually(color, "rgb(0, 0, 0)")
    expect(await agent.ask(`${kind}_list`)).toEqual([])
  }

  const wish = { name: "Desk", color: "Blue", tabs: [tab] }
  const { id: group } = await agent.ask<{ readonly id: string }>("group_create", wish)
  // Flattens each group to its colour followed by its tabs, so ["Blue", tab] checks both at once
  // and an empty list means that no group is left.
  const grouped = async () => (await browser.state()).groups.map(({ color, tabs }) => [color, ...tabs])
  expect(await grouped()).toEqual([["Blue", tab]])
  await agent.ask("group_ungroup", { tabs: [tab] })
  expect(await grouped()).toEqual([])
  // Uses the id of a group that was just emptied and no longer listed: adding a tab to it must
  // still work.
  await agent.ask("group_add", { group, tabs: [tab] })
  const closing = { id: "CloseTab", available: true }
  expect(await agent.ask("action_list")).toContainEqual(expect.objectContaining(closing))
  await agent.ask("group_close", { group })
  expect((await browser.state()).tabs).toEqual([])
  // The same action is listed before and after, and changes to unavailable once the last tab has
  // closed with its group.
  expect(await agent.ask("action_list")).toContainEqual(expect.objectContaining({ ...closing, available: false }))
})

/** A tab in the background whose page objects to being left, since the agent has typed there. */
const openDraft = async (): Promise<TabId> => {
  const { tab } = await openTab(open("shop"))
  await agent.ask("click", { tab, ref: await refOf(tab, "Name") })
  await agent.ask("type", { tab, text: "Ann" })
  // A browser shows a beforeunload dialog only for a page that has had real input, so the text
  // ends with a true key press. The field then holds "Anna".
  await agent.ask("press", { tab, key: "a" })
  // The trailing 1 gives runInPage a plain number as its result instead of the handler.
  await browser.runInPage(tab, "onbeforeunload = (event) => event.preventDefault(); 1")
  return tab as TabId
}

test("what only an agent typed is its own to lose, what the user typed there is theirs, and nobody is asked", async () => {
  await browser.send({ _tag: "OpenTab", input: open("mine") })
  const mine = (await browser.until("the user's page", ({ tabs }) => tabs[0]?.title === "Page /mine")).activeTabId
  // Three drafts with the same text meet different ends: the agent closes the first, the second
  // closes itself at a click, and the user types into the third, which from then on may not be
  // lost.
  const [closed, itself, shared] = [await openDraft(), await openDraft(), await openDraft()]
  await agent.ask("tab_close", { tab: closed })
  await browser.runInPage(itself, "document.querySelector('button').onclick = () => window.close(); 1")
  expect(await agent.ask("click", { tab: itself, ref: await refOf(itself, "Order") })).toContain(
    "it has closed meanwhile",
  )

  const nameIn = (tab: string) => browser.runInPage(tab, "document.querySelector('[name=name]').value")
  await browser.send({ _tag: "SelectTab", id: shared })
  // The keys may come before the page has the focus, so typing is repeated until it shows. Several
  // tries leave several marks, which is why the text need only contain "Anna!".
  await vi.waitFor(async () => {
    await user.type("!")
    expect(await nameIn(shared)).toContain("Anna!")
  }, PAUSING)
  await browser.send({ _tag: "SelectTab", id: mine as TabId })
  // A second, untouched draft joins the group, so that group_close has a tab that could close and
  // one that must not. The refusal has to keep both.
  const { id: group } = await agent.ask<{ readonly id: string }>("group_create", {
    name: "Drafts",
    tabs: [shared, await openDraft()],
  })
  const refusal = `NotAvailable: The page of tab ${shared} has changes of its user that may not be saved`
  expect(await agent.ask("tab_close", { tab: shared })).toContain(refusal)
  expect(await agent.ask("group_close", { group })).toContain(refusal)
  // The page's own objection appears as a dialog. Accepting it would lose the user's text and is
  // refused, while declining is open to the agent and leaves the page as it was.
  expect(await agent.ask("tab_navigate", { tab: shared, url: open() })).toMatchObject({ dialog: "beforeunload: " })
  expect(await agent.ask("dialog", { tab: shared, accept: true })).toContain(refusal)
  await agent.ask("dialog", { tab: shared, accept: false })
  expect(await nameIn(shared)).toContain("Anna!")
  const { activeTabId, tabs } = await browser.state()
  // Three tabs are left: the user's, the shared draft and its neighbour in the group. The other
  // two drafts have closed, the user's tab is still in front, and no question has come up.
  expect([activeTabId, tabs.length, await questions.isAsked()]).toEqual([mine, 3, false])

  // Most pages don't object, and have the text all the same.
  await browser.runInPage(shared, "onbeforeunload = null; 1")
  // The handler is gone now, so the refusals rest on the browser's knowledge that the user typed
  // there. Closing, leaving, reloading and clearing the site's data would each lose that text.
  for (const [request, wish] of [
    ["tab_close", {}],
    ["tab_navigate", { url: open() }],
    ["tab_history", { go: "reload" }],
    ["site_clear_data", {}],
  ] as const)
    expect(await agent.ask(request, { tab: shared, ...wish })).toContain(refusal)
})

test("none of the browser's actions ends what the user writes, for an agent", async () => {
  // Opens a diary and types until its title changes, then returns its tab. It relies on the newest
  // tab being first in the state, and on the clicked point lying inside the page.
  const write = async () => {
    await browser.send({ _tag: "OpenTab", input: open("diary") })
    await browser.until("the diary", ({ tabs }) => tabs[0]?.title === "Diary")
    await vi.waitFor(async () => {
      // A new profile asks what to open.
      await browser.send({ _tag: "CloseOverlay" })
      await user.click(900, 300)
      await user.type("!")
      expect((await browser.state()).tabs[0]?.title).toBe("Written")
    }, PAUSING)
    return (await browser.state()).activeTabId as TabId
  }
  const diary = await write()
  await browser.send({ _tag: "OpenTab", input: open("links") })
  const { activeTabId } = await browser.until("the links", ({ tabs }) => tabs[0]?.title === "Links")
  expect(await agent.ask("action_run", { id: "ClearToday" })).toContain(
    `The page of tab ${diary} has changes of its user that may not be saved`,
  )

  // From a pinned tab, the link's page opens as a preview over it instead of a tab. The link
  // covers the whole page, so the first click opens the preview, and the second goes into the
  // diary within it.
  await browser.send({ _tag: "MoveTab", id: activeTabId as TabId, zone: "Pinned", index: 0 })
  await browser.until("the pin", ({ tabs }) => tabs[0]?.zone === "Pinned")
  await vi.waitFor(async () => {
    await browser.send({ _tag: "SelectTab", id: activeTabId as TabId })
    await user.click(900, 300)
    await browser.until("the preview", ({ peek }) => peek?.title === "Diary" && !peek.loading)
    await user.click(900, 300)
    await user.type("!")
    await browser.until("the user's text", ({ peek }) => peek?.title === "Written")
  }, PAUSING)
  await agent.ask("tab_open", { url: open("agents") })
  // Two written pages must stand among the tabs: the diary from before and the one that was a
  // preview. A tab that the agent opens in front may not throw the preview away with the text in
  // it.
  expect((await browser.state()).tabs.filter(({ title }) => title === "Written")).toHaveLength(2)

  await browser.send({ _tag: "OpenTab", input: open("sign-in") })
  const { activeTabId: opener } = await browser.until("the button", ({ tabs }) =>
    tabs.some(({ title }) => title === "Sign in"),
  )
  const inPage = (code: string) => browser.runInPage(opener as TabId, code)
  await vi.waitFor(async () => {
    // "small" is an object once the popup exists, so repeated tries open it a single time and
    // otherwise just type.
    if ((await inPage("typeof small")) !== "object") await user.click(900, 300)
    await user.type("!")
    expect(await inPage("small.document.title")).toBe("Written")
  }, PAUSING)
  // The text is in the popup, not in the opener, yet closing or leaving the opener is refused as
  // well.
  expect(await agent.ask("tab_close", { tab: opener })).toContain("changes of its user")
  expect(await agent.ask("tab_navigate", { tab: opener, url: open() })).toContain("changes of its user")
  expect(await inPage("small.document.title")).toBe("Written")

  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("a private profile", ({ tabs }) => tabs.length === 0)
  await write()
  // The private diary is no longer on screen when the agent asks to close its profile, so the
  // check has to look beyond the active profile.
  await browser.send({ _tag: "SelectProfile", id: "default" as ProfileId })
  await browser.until("the public profile", ({ activeProfileId }) => activeProfileId === "default")
  expect(await agent.ask("action_run", { id: "ClosePrivateProfile" })).toContain("changes of its user")
  expect((await browser.state()).profiles.some((profile) => profile.private)).toBe(true)
})

/**
 * Starts 200px down, so the links and buttons put beside it stay free at the top, while a click at
 * (800, 600) lands in the letter. The part that can't be edited makes the letter more than plain
 * text.
 */
const LETTER = `<div contenteditable style="position: fixed; inset: 200px 0 0">
  <i contenteditable=false>Your letter</i></div>`

// Each row has a name, what the user types, what stands beside the letter, and whether leaving
// must be held up. An empty text means that the agent writes instead. The rows with isHeld false
// matter as much: text that was sent, cleared by its page or written by an agent must not keep the
// page.
test.each([
  ["the user's letter stays where a link leads away", "!", `<a href="/away">Go</a>`, true],
  [
    "and where a script does, in its own time",
    "!",
    `<button onclick="setTimeout(() => { location = '/away' }, 300)">Go</button>`,
    true,
  ],
  ["a form sends it", "!", `<form method=post action="/away"><button>Go</button></form>`, false],
  [
    "a page that has sent it goes on",
    "!",
    `<button onclick="document.querySelector('div').textContent = ''; location = '/away'">Go</button>`,
    false,
  ],
  ["what an agent wrote there is its own", "", `<a href="/away">Go</a>`, false],
])("an agent's click in a page with rich text: %s", async (_, typed, body, isHeld) => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("start") })
  await turnTo(tab)
  await browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(LETTER + body)}; 1`)
  const textOf = () => browser.runInPage(tab, "document.querySelector('div')?.innerText ?? ''")
  await user.click(800, 600)
  if (typed === "") await agent.ask("type", { tab, text: "Dear" })
  else
    await vi.waitFor(async () => {
      await user.type(typed)
      expect(await textOf()).toContain(typed)
    }, PAUSING)
  const clicked = await agent.ask("click", { tab, ref: await refOf(tab, "Go") })
  if (!isHeld) {
    expect(clicked).toMatchObject({ title: "Page /away", dialog: null })
    return
  }
  // None of these pages sets a beforeunload handler, so the dialog is the browser's own doing for
  // the user's text. It is polled for because the script's row leaves 300ms after the click.
  // Accepting is refused and declining keeps the letter.
  await eventually(() => agent.ask("tab_select", { tab }), expect.objectContaining({ dialog: "beforeunload: " }))
  expect(await agent.ask("dialog", { tab, accept: true })).toContain("has changes of its user")
  await agent.ask("dialog", { tab, accept: false })
  expect(await textOf()).toContain(typed)
})

/** Without any key, as the menu does it. */
const edit = (command: string) =>
  browser.ask({
    _tag: "Input",
    method: "Input.dispatchKeyEvent",
    parameters: { type: "rawKeyDown", commands: [command] },
  })
/**
 * Copies what the editor holds and pastes it twice. SELF_WRITTEN starts as "D" and appends at each
 * paste, so it becomes "DDD".
 */
const pasteTwice = async () => {
  for (const command of ["selectAll", "copy", "paste", "paste"]) await edit(command)
}
/**
 * Inserts the text as a whole, with no key event that could tell of a typing user.
 */
const dictate = () => browser.ask({ _tag: "Input", method: "Input.insertText", parameters: { text: "Dear" } })

const BELOW = "position: fixed; inset: 200px 0 0; width: 100%; height: 600px"
/**
 * Cancels the paste and writes the text by script, so the change is the page's own and not an edit
 * by the browser.
 */
const SELF_WRITTEN = `<div contenteditable style="${BELOW}" onpaste="event.preventDefault()
  this.textContent += event.clipboardData.getData('text/plain')">D</div>`
const FIELD = `<textarea style='${BELOW}'></textarea>`
/**
 * The body becomes an attribute value in double quotes, so FIELD and LINK must keep to single
 * quotes.
 */
const framed = (body: string) => `<iframe style="${BELOW}" srcdoc="${body}"></iframe>`
const LINK = "<a href='/away'>Go</a>"

test.each([
  ["pasted into an editor that writes it itself", LINK + SELF_WRITTEN, pasteTwice],
  ["dictated", LINK + LETTER, dictate],
  ["typed into a field in a frame", LINK + framed(FIELD), () => user.type("Dear")],
  ["typed into a frame that alone is led away", framed(LINK + FIELD), () => user.type("Dear")],
])("an agent's click takes nothing away that the user has %s", async (_, body, bring) => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("start") })
  await turnTo(tab)
  await browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(body)}; 1`)
  // One expression for all rows: it looks into the frame's document if there is a frame, otherwise
  // into the page, and reads the textarea there or else the editor.
  const text = `(({ body }) => body.querySelector("textarea")?.value ?? body.querySelector("div").innerText)(
    document.querySelector("iframe")?.contentDocument ?? document)`
  await vi.waitFor(async () => {
    await user.click(800, 600)
    await bring()
    // Two D's stand for a paste that has arrived, "Dear" for the other ways. The s flag lets the
    // match run across lines.
    expect(await browser.runInPage(tab, text)).toMatch(/D.*D|Dear/s)
  }, PAUSING)
  await agent.ask("click", { tab, ref: await refOf(tab, "Go") })
  await eventually(() => agent.ask("tab_select", { tab }), expect.objectContaining({ dialog: "beforeunload: " }))
  await agent.ask("dialog", { tab, accept: false })
  expect(await browser.runInPage(tab, text)).toMatch(/D.*D|Dear/s)
})

test("what a page asks goes with the page when an agent closes it", async () => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("shop") })
  await turnTo(tab)
  // The timer lets the call into the page return before confirm blocks it, and nothing waits for
  // the result.
  void browser.runInPage(tab, "setTimeout(() => confirm('Sure?'))")
  await eventually(() => questions.isAsked(), true)
  await agent.ask("tab_close", { tab })
  await eventually(() => questions.isAsked(), false)
})

test("a page gets files, and leaves some, only when the user agrees", async () => {
  const { tab } = await openTab(open("shop"))
  const receipt = join(folder.path, "receipt.txt")
  writeFileSync(receipt, "Paid")
  const link = join(folder.path, "harmless.txt")
  symlinkSync(receipt, link)
  expect(await agent.ask("upload", { tab, ref: await refOf(tab, "Name"), files: [link] })).toContain("not a file input")
  const other = join(folder.path, "other.txt")
  writeFileSync(other, "Other")
  // The file is swapped for a link to the receipt while its question is open. What the user agreed
  // to is then no longer what the path leads to, so the upload is refused even after Allow Once.
  const replaced = agent.ask("upload", { tab, ref: await refOf(tab, "receipt"), files: [other] })
  await eventually(questions.isAsked, true)
  rmSync(other)
  symlinkSync(receipt, other)
  await questions.answer("Allow Once")
  expect(await replaced).toBe(`NotAvailable: ${other} was replaced during approval. Try again.`)
  const upload = agent.ask("upload", { tab, ref: await refOf(tab, "receipt"), files: [link] })
  // The agent names harmless.txt, a link, but the question must tell the file behind it, as that
  // is what the page would get.
  expect(await questions.answer("Allow Once")).toContain(receipt)
  expect(await upload).toMatchObject({ tab })
  // The path now leads to the settings file, but the page must still read "Paid": what it was
  // given is the content that the user agreed to. Afterwards the plain file is put back for the
  // form.
  rmSync(receipt)
  symlinkSync(join(folder.path, "agent-sites.json"), receipt)
  expect(await browser.runInPage(tab, "document.querySelector('[name=receipt]').files[0].text()")).toBe("Paid")
  rmSync(receipt)
  writeFileSync(receipt, "Paid")
  await agent.ask("click", { tab, ref: await refOf(tab, "Order") })
  expect(await agent.ask("wait", { tab, text: "receipt=receipt.txt" })).toMatchObject({ tab })

  await agent.ask("tab_navigate", { tab, url: open("shop") })
  // The input that the click opens is in no snapshot, so the refusal itself names a ref for it.
  // The next request takes that ref out of the message.
  const asked = await agent.ask<string>("click", { tab, ref: await refOf(tab, "Attach") })
  expect(asked).toMatch(/^NotAvailable: The page asks for a file: give it to e\d+ with upload$/)
  const attached = agent.ask("upload", { tab, ref: /to (e\d+)/.exec(asked)?.[1], files: [receipt] })
  await questions.answer("Allow Once")
  await attached
  expect(await refOf(tab, "receipt.txt")).toMatch(/^e/)

  const bill = agent.ask("click", { tab, ref: await refOf(tab, "Bill") })
  expect(await questions.answer("Deny")).toContain("Let an agent download a file?")
  expect(await bill).toMatchObject({ title: "Shop" })
  const voucher = await agent.ask("click", { tab, ref: await refOf(tab, "Voucher") })
  expect(voucher).toMatchObject({ dialog: "prompt: Code?" })
  await agent.ask("dialog", { tab, accept: false })
  // A third host that serves the same pages, since the server listens on all addresses. /statement
  // comes as an attachment, so going there starts a download instead of showing a page.
  const elsewhere = `http://127.0.0.2:${port}/statement`
  for (const target of ["_self", "_blank"]) {
    const link = `<a target=${target} style="position: fixed; inset: 0" href="${elsewhere}">Statement</a>`
    await browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(link)}; 1`)
    const followed = agent.ask("click", { tab, ref: await refOf(tab, "Statement") })
    // For a link, in the same tab or a new one, the question names the page that it was on. When
    // the agent goes to the address directly, the question names that address instead.
    expect(await questions.answer("Deny")).toContain(`From ${open("shop")}`)
    await followed
  }
  const led = agent.ask("tab_navigate", { tab, url: elsewhere })
  expect(await questions.answer("Deny")).toContain(`From ${elsewhere}`)
  await led
  const cancelled = { state: "Cancelled", path: expect.stringContaining(folder.path) }
  // The refused download still appears in the list, as cancelled, with a path below the home
  // folder set in setUp.
  await vi.waitFor(async () => expect(await lastDownload()).toMatchObject(cancelled), PATIENCE)
})

// The focus is in the command bar and not in the page when the agent clicks. The answer must bring
// the dialog's status within five seconds rather than wait for the page, which confirm holds up.
test("a click tells at once of the question that it leads to, also while the user types in the command bar", async () => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("shop") })
  const ref = await refOf(tab, "Cancel all")
  await user.press("Ctrl+T")
  await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
  await eventually(() => browser.run("document.activeElement.localName", "Overlay"), "input")
  const start = performance.now()
  expect(await agent.ask("click", { tab, ref })).toMatchObject({ dialog: "confirm: Sure?" })
  expect(performance.now() - start).toBeLessThan(5000)
  await agent.ask("dialog", { tab, accept: true })
  expect(await refOf(tab, "true")).toMatch(/^e/)
  await user.press("Escape")
})

test("a script makes many requests in one", async () => {
  // The test fills in the address, and the rest runs as the agent's script, where requests are
  // methods of one object. The picture is returned apart and replaced by "[image 1]" in the value,
  // under the label "image" from the field that held it. Ref e99 belongs to nothing, so its
  // refusal arrives as an error with a reason, and watch isn't offered to scripts.
  const code = `const { tab } = await vesk.tab_open({ url: "${open("one")}", background: true })
    const image = await vesk.screenshot({ tab })
    console.warn("seen", { tab: 1 })
    const refused = await vesk.click({ tab, ref: "e99" }).catch(({ reason }) => reason)
    await vesk.tab_close({ tab })
    return { image, refused, watch: typeof vesk.watch }`
  const { value, images, logs } = await agent.ask<CodeResult>("run_code", { code })
  expect(JSON.parse(value)).toEqual({ image: "[image 1]", refused: "StaleRef", watch: "undefined" })
  expect([images, logs]).toEqual([
    [expect.objectContaining({ label: "image", format: "png" })],
    ['warning: seen {"tab":1}'],
  ])
  // The sleep is far longer than the limit, which is given in milliseconds and told in seconds:
  // 1500 becomes 1.5s.
  expect(await agent.ask("run_code", { code: "await sleep(9e9)", timeout: 1500 })).toBe(
    "Timeout: The script did not finish in 1.5s",
  )
})

test("a page that greets with questions is pictured as soon as any other", async () => {
  const asked = { url: open("greeting"), devices: ["mobile"], timeout: PATIENCE.timeout }
  expect(await agent.ask("screenshot_devices", asked)).toMatchObject([{ device: "mobile" }])
})

test("an agent that watches hears of each change, but of no private profile", async () => {
  const states: Array<BrowserState> = []
  await openTab(open("public"))
  // A second connection, since the first goes on asking while this one gathers states.
  const watcher = await ControlClient.connect(folder.path)
  watcher.watch("watch", (state) => states.push(state as BrowserState))
  await vi.waitFor(() => expect(states.at(-1)?.tabs).not.toHaveLength(0), PATIENCE)
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.send({ _tag: "OpenTab", input: open("hidden") })
  // The watcher may learn that a private profile exists, but the gathered states must not hold the
  // address or title of its page. Waiting for this state first makes sure that there was something
  // to leak.
  await vi.waitFor(() => expect(states.at(-1)?.profiles.some((profile) => profile.private)).toBe(true), PATIENCE)
  const { tabs } = await browser.until("the private tab", (state) => state.tabs[0]?.title === "Page /hidden")
  expect(await agent.ask("snapshot", {})).toBe("NoSuchTab: No tab is open")
  // Naming the private tab gives the same words as a tab that doesn't exist, so an agent can't
  // find out by trying which ids are in use.
  expect(await agent.ask("snapshot", { tab: tabs[0]?.id })).toBe(`NoSuchTab: No tab ${tabs[0]?.id}`)
  expect(await openTab(open("more"))).toContain("A Private profile is on screen")
  expect(JSON.stringify(states)).not.toContain("hidden")
})

/** What an agent may try, and what it says when the user denies it. */
const attempts: ReadonlyArray<readonly [string, (tab: string) => Promise<unknown>]> = [
  ["open the site", () => openTab(guarded("secret"))],
  ["come by a redirect", () => openTab(open(`moved?to=${guarded("secret")}`))],
  [
    "come by a link",
    async (tab) => {
      await browser.runInPage(tab, `document.body.innerHTML = '<a href="${guarded("secret")}">Here</a>'; 1`)
      return agent.ask("click", { tab, ref: await refOf(tab, "Here") })
    },
  ],
  [
    "picture where an address leads",
    () => agent.ask("screenshot_devices", { url: open(`moved?to=${guarded("secret")}`), devices: ["laptop"] }),
  ],
  [
    "go there by a script",
    (tab) => agent.ask("run_code", { code: `return vesk.tab_navigate({ tab: "${tab}", url: "${guarded()}" })` }),
  ],
  [
    "read while the page goes there",
    async (tab) => {
      // The delay lets the wait request begin while the page is still on the open site, so the
      // change of site happens in the middle of it.
      await browser.runInPage(tab, `setTimeout(() => { location = "${guarded("secret")}" }, 50)`)
      return agent.ask("wait", { tab, text: "secret", timeout: PATIENCE.timeout })
    },
  ],
  [
    "picture it as the user does while the page leaves it",
    async () => {
      await browser.send({ _tag: "OpenTab", input: guarded("mine") })
      const { tabs } = await browser.until("the page", (state) => state.tabs[0]?.title === "Page /mine")
      // /never keeps the new page from coming, so the tab already has the open site's address
      // while the guarded page is still what would be pictured.
      await browser.send({ _tag: "NavigateTab", id: tabs[0]!.id, input: open("never") })
      await browser.until("its way elsewhere", (state) => state.tabs[0]?.url === open("never"))
      return agent.ask("action_run", { id: "TakeScreenshot" })
    },
  ],
  ["download from it by a redirect", () => openTab(open(`moved?to=${guarded("statement")}`))],
  [
    "type where its frame has the focus",
    async () => {
      const { tab } = await openTab(open("framing"))
      await browser.runInPage(tab, "document.querySelector('iframe').focus()")
      return agent.ask("type", { tab, text: "x" })
    },
  ],
]

test.each(attempts)("no way past the question for a site: %s", async (name, attempt) => {
  const { tab } = await openTab(open("start"))
  // Reset once the start page is open, so that just the attempt counts.
  led = 0
  const result = attempt(tab)
  expect(await questions.answer("Deny")).toContain("Let an agent use localhost?")
  expect(JSON.stringify(await result)).toContain("The user did not allow")
  expect(JSON.stringify(await result)).not.toContain("This is")
  // The site hears nothing of an agent that wasn't allowed there.
  if (/ (by|leads)/.test(name)) expect(led).toBe(0)
})

/**
 * GUARDED is replaced by the guarded site's address inside each test, because the port isn't known
 * yet when these tables are made.
 */
const SECRET = "GUARDED/secret"
const MOVED = `moved?to=${SECRET}`

/** Where GUARDED is the site that agents must ask for. */
test.each([
  ["a link", `<a style="position: fixed; inset: 0" target=_blank href="${SECRET}">Go</a>`],
  ["a redirect", `<a style="position: fixed; inset: 0" target=_blank href="${MOVED}">Go</a>`],
  ["a popup's redirect", `<button onclick="window.open('${MOVED}', '', 'width=300')">Go</button>`],
  ["a form", `<form target=_blank method=post action="${SECRET}"><button>Go</button></form>`],
  ["a form in a frame", `<iframe name=inner></iframe><form target=inner action="${SECRET}"><button>Go</button></form>`],
  [
    "a form in a frame that comes then",
    `<form target=late method=post action="${SECRET}"></form><button
      onclick="document.body.append(Object.assign(document.createElement('iframe'), { name: 'late' })); document.forms[0].submit()">Go</button>`,
  ],
  ["a window that opens later", `<button onclick="setTimeout(() => window.open('${SECRET}'), 1000)">Go</button>`],
  [
    "a window that goes on later",
    `<button onclick="const next = window.open('about:blank'); setTimeout(() => { next.location = '${SECRET}' }, 1000)">Go</button>`,
  ],
])("what an agent's click leads to waits for the user, whatever window it is in: %s", async (_, body) => {
  const { tab } = await openTab(open("start"))
  // What a worker answers comes past most that would stop it.
  await browser.send({ _tag: "OpenTab", input: guarded("mine") })
  const { tabs } = await browser.until("the user's page", (state) => state.tabs[0]?.title === "Page /mine")
  // Puts the worker in charge of the guarded site before the agent clicks, and waits until it is
  // ready. The 1 at the end replaces the registration, which couldn't be brought back as a plain
  // value.
  await browser.runInPage(
    tabs[0]!.id,
    "navigator.serviceWorker.register('/worker').then(() => navigator.serviceWorker.ready).then(() => 1)",
  )
  const code = `document.body.innerHTML = ${JSON.stringify(body.replaceAll("GUARDED", guarded().slice(0, -1)))}; 1`
  await browser.runInPage(tab, code)
  const ref = await refOf(tab, "Go")
  // The user's own visit to the guarded site was counted, so the count starts again here. After
  // Deny it must still be 0, whichever window the click led to.
  led = 0
  const clicked = agent.ask("click", { tab, ref })
  expect(await questions.answer("Deny")).toContain("Let an agent use localhost?")
  await clicked
  expect(led).toBe(0)
})

test("a guarded frame notices nothing of the pictures that it is in, and tells agents no text until they ask for it", async () => {
  const { tab } = await agent.ask<Status>("tab_open", { url: open("framing") })
  await browser.runInPage(tab, "heard = []; onmessage = ({ data }) => heard.push(data); 1")
  // Taking the picture may cause no resize in the frame, and no press may be lost while it is
  // taken. Twenty rounds, each with a click beside a screenshot, must therefore leave exactly
  // twenty presses and nothing else.
  const expected = Array.from({ length: 20 }, () => "mousedown")
  let picture = ""
  for (const _ of expected)
    [picture] = await Promise.all([agent.ask<string>("screenshot", { tab }), user.click(400, 150)])
  await eventually(() => browser.runInPage(tab, "heard"), expected)
  const { channels } = await sharp(Buffer.from(picture, "base64")).stats()
  // A red minimum of 0 shows that the lime card is in the picture: a guarded frame may be seen
  // there without a question, unlike its text.
  expect(channels[0]?.min).toBe(0)
  const { snapshot } = await agent.ask<{ readonly snapshot: string }>("snapshot", { tab })
  expect(snapshot).not.toContain("Card")
  // The first ref belongs to the frame. Asking for it by name is what brings the question up,
  // while the snapshot of the whole page just leaves the frame's text out.
  const read = agent.ask("snapshot", { tab, ref: /e\d+/.exec(snapshot)?.[0] })
  expect(await questions.answer("Allow Until Stopped")).toContain("Let an agent use localhost?")
  expect(await read).toMatchObject({ snapshot: expect.stringContaining('textbox "Card number"') })
})

test.each([
  ["there", `<iframe name=inner></iframe><a target=inner href="${SECRET}">Go</a>`],
  [
    "new",
    `<button onclick="document.body.append(Object.assign(document.createElement('iframe'), { src: '${SECRET}' }))">Go</button>`,
  ],
])("nobody is asked where an agent's click only loads a frame that is %s", async (_, body) => {
  const { tab } = await openTab(open("start"))
  const html = body.replaceAll("GUARDED", guarded().slice(0, -1))
  await browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(html)}; 1`)
  led = 0
  expect(await agent.ask("click", { tab, ref: await refOf(tab, "Go") })).toMatchObject({ tab })
  // The guarded site is asked once, so the frame does load, without a question. A form sent into a
  // frame is different: the test of windows above expects a question for that.
  await eventually(() => led, 1)
})

/** Where the user's own press has opened "details" from a shop, which lies beside another tab of the same site. */
test.each([
  ["a link", `<a target=details href="${SECRET}">Go</a>`],
  ["a form", `<form target=details method=post action="${SECRET}"><button>Go</button></form>`],
  ["a script", `<button onclick="window.open('', 'details').location = '${SECRET}'">Go</button>`],
  ["word to another tab", `<button onclick="new BroadcastChannel('go').postMessage('${SECRET}')">Go</button>`],
])("an agent's click leads no tab of the user's past the question: %s", async (_, body) => {
  await browser.send({ _tag: "OpenTab", input: open("hears") })
  const { tabs } = await browser.until("the other tab", (state) => state.tabs[0]?.title === "Page /hears")
  // This page goes wherever the channel tells it, which is how a click in one tab can move another
  // that the agent never touched.
  await browser.runInPage(tabs[0]!.id, "new BroadcastChannel('go').onmessage = ({ data }) => { location = data }; 1")
  const { tab } = await agent.ask<Status>("tab_open", { url: open("start") })
  // No worker of another test answers there: in a tab that only hears of the click, it would come past the question.
  const bank = `http://bank.localhost:${port}`
  const rest = body.replaceAll("GUARDED", bank)
  // A link for the user's own press, placed below the agent's control so that neither covers the
  // other. Its target opens the tab "details" at first and uses it again later.
  const link = (path: string, top: number) =>
    `<a target=details href="${path}" style="position: fixed; inset: ${top}px 0 0; font-size: 99px">Details</a>`
  const show = (html: string) => browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(html)}; 1`)
  await show(link(open("details"), 200) + rest)
  const urls = async () => (await browser.state()).tabs.map(({ url }) => url)
  await turnTo(tab)
  await user.click(800, 600)
  await eventually(urls, expect.arrayContaining([open("details")]))
  // Set back just before the agent's click. The count takes in bank.localhost too, so 0 proves
  // that no tab of the user's went there.
  led = 0
  const clicked = agent.ask("click", { tab, ref: await refOf(tab, "Go") })
  expect(await questions.answer("Deny")).toContain("Let an agent use bank.localhost?")
  expect(await clicked).toContain("The user did not allow")
  expect(led).toBe(0)
  // The user's own press goes there without one, and what is there already isn't where the agent is.
  await turnTo(tab)
  // The same named tab and the same bank, but pressed by the user: it must go there without a
  // question, although an agent was refused a moment ago.
  await show(link(`${bank}/mine`, 200) + rest)
  await user.click(800, 600)
  await eventually(urls, expect.arrayContaining([`${bank}/mine`]))
  expect(await questions.isAsked()).toBe(false)
})

test.each([
  ["a click", () => user.click(800, 500)],
  ["a key", () => user.press("Enter")],
])(
  "the user goes on with %s from an agent's page as from any other, also where the agent was refused",
  async (_, press) => {
    const { tab } = await agent.ask<Status>("tab_open", { url: open("start") })
    const style = "position: fixed; inset: 0; font-size: 99px"
    // Leads to the guarded site by a redirect, so the address in the link is on the open site. The
    // agent's click on it is refused, and then the user takes the same link.
    const link = `<a style="${style}" href="${open("moved")}?to=${guarded("mine")}">Here</a>`
    await browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(link)}; 1`)
    const refused = agent.ask("click", { tab, ref: await refOf(tab, "Here") })
    expect(await questions.answer("Deny")).toContain("Let an agent use localhost?")
    expect(await refused).toContain("The user did not allow")
    // Enter follows a link just when it has the focus. The click doesn't need this.
    await browser.runInPage(tab, "document.querySelector('a').focus()")
    await press()
    await browser.until("the site", ({ tabs }) => tabs.some(({ url }) => url === guarded("mine")))
    expect(await questions.isAsked()).toBe(false)
  },
)

test("a page that an agent opened asks also when it goes on by itself later, and the user goes wherever they like", async () => {
  const { tab } = await openTab(open("start"))
  const urlOf = async () => (await browser.state()).tabs.find(({ id }) => id === tab)?.url
  led = 0
  // The timer makes the page leave by itself, at a moment when no request of the agent is under
  // way. The tab is still the agent's, so the question comes up all the same.
  const goOn = () =>
    browser.runInPage(tab, `setTimeout(() => { location = "${open("moved")}?to=${guarded("secret")}" }); 1`)
  await goOn()
  expect(await questions.answer("Deny")).toContain("Let an agent use localhost?")
  // It may try again, and disturbs nobody.
  await goOn()
  await agent.ask("wait", { tab, ms: 1_000 })
  // After the second try the guarded site has still heard nothing, no new question is open, and
  // the tab is where it began. The user's own navigation to the same place then goes through the
  // redirect unasked.
  expect([led, await questions.isAsked(), await urlOf()]).toEqual([0, false, open("start")])
  await browser.send({ _tag: "NavigateTab", id: tab as TabId, input: `${open("moved")}?to=${guarded("mine")}` })
  await eventually(urlOf, guarded("mine"))
})

test("a frame that its agent asks for is asked about each time, holds up no other page, and takes no click that was meant for its page", async () => {
  const { tab } = await openTab(open("trap"))
  const other = await openTab(open("other"))
  const { snapshot } = await agent.ask<{ readonly snapshot: string }>("snapshot", { tab })
  const [button, frame] = snapshot.match(/(?<=ref=)e\d+/g) ?? []
  const read = agent.ask("snapshot", { tab, ref: frame })
  await eventually(questions.isAsked, true)
  // The question about the frame is still open while another tab is read, and must still be open
  // after it: one waiting request may not block the others or close the question.
  expect(await agent.ask("snapshot", { tab: other.tab })).toMatchObject({ title: "Page /other" })
  expect(await questions.isAsked()).toBe(true)
  await questions.answer("Allow Once")
  expect(await read).toMatchObject({ snapshot: expect.stringContaining("This is /secret") })
  // The string has two characters, so the loop runs twice. Allow Once was used up by the read
  // before it, and Deny isn't remembered either, so both rounds must ask.
  for (const _ of "12") {
    const again = agent.ask("snapshot", { tab, ref: frame })
    expect(await questions.answer("Deny")).toContain("Let an agent use localhost?")
    expect(await again).toContain("The user did not allow reading localhost")
  }
  // The button was on top when the agent aimed at it, but the pointer's arrival lets the frame
  // above take the press. The click has to be stopped at that moment, or it would land in the
  // guarded site.
  expect(await agent.ask("click", { tab, ref: button })).toContain("<iframe> came under the pointer")
})

test("what a guarded frame asks is read and answered only when the user agrees", async () => {
  // A page in front would ask them itself.
  await browser.send({ _tag: "OpenTab", input: open("mine") })
  const { tab } = await openTab(open("framing?shown=shop"))
  // Expects a question for each request made through it, with the given label as the user's
  // answer. Requests made with agent.ask directly are those that must go on without one.
  const answered = async (label: string, request: string, wish: object) => {
    const answer = agent.ask<Status & { readonly snapshot: string }>(request, { tab, ...wish })
    expect(await questions.answer(label)).toContain("Let an agent use localhost?")
    return answer
  }
  // "ref=" matches any line with a ref, and the first on this page is the frame's. The snapshot of
  // the frame then gives the refs of the shop within it.
  const { snapshot } = await answered("Allow Once", "snapshot", { ref: await refOf(tab, "ref=") })
  const ref = /"Cancel all" \[ref=(e\d+)/.exec(snapshot)?.[1]
  expect(await answered("Allow Once", "click", { ref })).toMatchObject({ dialog: "confirm: Sure?" })
  // Without leave the agent learns just that a confirm is open, not its words "Sure?", since these
  // come from the guarded frame. The click before it was allowed, so its answer could tell them.
  expect(await agent.ask("text", { tab })).toContain("A dialog is open (confirm): answer it")
  expect(await answered("Deny", "dialog", { accept: true })).toContain("The user did not allow this")
  expect(await agent.ask("wait", { tab })).toMatchObject({ dialog: "confirm" })
  expect(await answered("Allow Once", "dialog", { accept: true })).toMatchObject({ dialog: null })
  // The button shows what confirm returned: "true" means that the refused attempt left the dialog
  // open and the allowed one accepted it.
  expect(await answered("Allow Once", "text", { ref })).toMatchObject({ text: "true" })
})

test("a question brings back a window that is minimised", async () => {
  const { tab } = await openTab(open("start"))
  const ask = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })
  const { windowId } = (await ask("Browser.getWindowForTarget", {})) as { readonly windowId: number }
  const state = async () =>
    ((await ask("Browser.getWindowBounds", { windowId })) as { bounds: { windowState: string } }).bounds.windowState
  await ask("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } })
  await eventually(state, "minimized")
  const evaluated = agent.ask("eval", { tab, expression: "1" })
  // The window must come back while the question is still unanswered, as the user couldn't see it
  // otherwise.
  await eventually(state, "normal")
  await questions.answer("Allow Once")
  expect(await evaluated).toBe("1")
})

test("an answer holds for its site alone, and no agent gives it", async () => {
  const { tab } = await openTab(open("start"))
  const evaluated = agent.ask("eval", { tab, expression: "document.body.innerText" })
  await vi.waitFor(async () => expect(await questions.isAsked()).toBe(true), PATIENCE)
  const other = await openTab(open("other"))
  // Enter is sent to another page while the question is open. If it reached the question it could
  // answer it, but the evaluation must wait for the user.
  const pressed = agent.ask("press", { tab: other.tab, key: "Enter" })
  await browser.send({ _tag: "NavigateTab", id: tab as TabId, input: guarded("secret") })
  await browser.until("the other site", ({ tabs }) => tabs.some(({ url }) => url === guarded("secret")))
  expect(await questions.answer("Allow Once")).toContain("Run JavaScript in this page?")
  // The user did agree, but for the page that was there when the question came up. The tab has
  // changed its site since, so the script isn't run in the new one.
  expect(await evaluated).toBe("NotAvailable: The page went to another site during approval. Try again.")
  await pressed
})

test.each([
  ["action_run", { id: "ClosePrivateProfile" }],
  ["boost_save", { site: "localhost", css: "p { color: red }" }],
])("a private profile that the user turns to during a question is left alone: %s", async (request, payload) => {
  await browser.send({ _tag: "OpenTab", input: guarded("mine") })
  await browser.until("the user's page", ({ tabs }) => tabs[0]?.title === "Page /mine")
  const answer = agent.ask(request, payload)
  await eventually(questions.isAsked, true)
  // When the question came up, the guarded tab was in front. The user then turns to a new private
  // profile, so the permission meets another state than it was given for and must end in
  // NotAvailable, with that profile still active.
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  const { activeProfileId } = await browser.until("the private profile", (state) => state.activeProfileId !== "default")
  expect(await questions.answer("Allow Once")).toContain("Let an agent use localhost?")
  expect(await answer).toContain("NotAvailable")
  expect((await browser.state()).activeProfileId).toBe(activeProfileId)
})

test("what the user copied is pasted only when the user agrees", async () => {
  const { tab } = await openTab(open("shop"))
  await agent.ask("click", { tab, ref: await refOf(tab, "Name") })
  const pasted = agent.ask("press", { tab, key: "Control+v" })
  expect(await questions.answer("Deny")).toContain("Let an agent paste what you copied?")
  expect(await pasted).toContain("The user did not allow this")
  // A middle click in a field pastes the selection on some systems, so it needs the user's leave
  // like Control+v, with a question that speaks of what was selected.
  const clicked = agent.ask("click", { tab, ref: await refOf(tab, "Name"), button: "middle" })
  expect(await questions.answer("Deny")).toContain("Let an agent paste what you selected?")
  expect(await clicked).toContain("The user did not allow this")
})

test("what the user copied stays, whatever an agent presses in a page behind theirs", async () => {
  const style = "position: fixed; inset: 200px 0 0; width: 100%"
  const copier = (text: string) =>
    `<button style="${style}" onclick="navigator.clipboard.writeText('${text}')">Copy</button>`
  const show = (tab: string, html: string) =>
    browser.runInPage(tab, `document.body.innerHTML = ${JSON.stringify(html)}; 1`)
  const mine = await agent.ask<Status>("tab_open", { url: open("mine") })
  await show(mine.tab, copier("Mine"))
  await user.click(800, 600)
  const { tab } = await openTab(open("start"))
  const field = "<input aria-label=Field value=Theirs><input aria-label=Other>"
  const select = "document.querySelector('input').select(); document.execCommand('copy')"
  await show(tab, `${field}<button onclick="${select}">Select</button>${copier("Theirs")}`)
  // Tries the ways of copying from a background page: the clipboard interface, execCommand, and
  // the keys for copy and cut. None may replace "Mine", which the user has copied.
  for (const name of ["Copy", "Select", "Field"]) await agent.ask("click", { tab, ref: await refOf(tab, name) })
  for (const key of ["a", "c", "x"]) await agent.ask("press", { tab, key: `Control+${key}` })
  // Filling the second field with nothing empties it and gives it the focus, so what it holds
  // afterwards is exactly what was pasted. That makes it fit for a second use.
  const pasted = async () => {
    await agent.ask("fill", { tab, ref: await refOf(tab, "Other"), text: "" })
    const pressed = agent.ask("press", { tab, key: "Control+v" })
    await questions.answer("Allow Once")
    await pressed
    return browser.runInPage(tab, "document.querySelectorAll('input')[1].value")
  }
  expect(await pasted()).toBe("Mine")
  await turnTo(tab)
  // Now the user presses Copy in the agent's page themselves, and the same button that failed for
  // the agent takes effect.
  await user.click(800, 600)
  expect(await pasted()).toBe("Theirs")
})

test("no page that hangs or waits for its user keeps an agent", async () => {
  const { tab } = await openTab(open("start"))
  // The server asks for a password and the agent is told so at once. The tab must be usable
  // afterwards, which the navigation to /other proves.
  const refused = await agent.ask("tab_navigate", { tab, url: open("members") })
  expect(refused).toContain("asks for a name and password: only the user can give them")
  expect(await agent.ask("tab_navigate", { tab, url: open("other") })).toMatchObject({ title: "Page /other" })
  // The endless loop starts in a timer, so this call returns before the page hangs. The navigation
  // may then not depend on any answer from the old page.
  await browser.runInPage(tab, "setTimeout(() => { for (;;); })")
  expect(await agent.ask("tab_navigate", { tab, url: open("next") })).toMatchObject({ title: "Page /next" })
})

test("a file that the user has open leads to no other", async () => {
  // The page writes its own address, from which the test makes the address of the neighbouring
  // file.
  writeFileSync(join(folder.path, "open.html"), "<title>Open</title><script>document.write(location.href)</script>")
  writeFileSync(join(folder.path, "closed.txt"), "The secret")
  await browser.send({ _tag: "OpenTab", input: `file://${folder.path}/open.html` })
  const { tabs } = await browser.until("the file", (state) => state.tabs[0]?.title === "Open")
  const { text } = await agent.ask<{ readonly text: string }>("text", { tab: tabs[0]?.id })
  expect(text).toContain("open.html")
  const evaluated = agent.ask("eval", { tab: tabs[0]?.id, expression: "document.title" })
  await questions.answer("Allow Once")
  expect(await evaluated).toBe('"Open"')
  await agent.ask("tab_navigate", { tab: tabs[0]?.id, url: text.trim().replace("open.html", "closed.txt") })
  // The text is the same as before, so the tab is still on open.html: leave to use one file that
  // the user opened doesn't reach others in its folder.
  expect(await agent.ask("text", { tab: tabs[0]?.id })).toMatchObject({ text })
})

test("a page that fills the screen during a question has to leave it, and nothing is answered meanwhile", async () => {
  const { tab } = await openTab(open("start"))
  const evaluated = agent.ask("eval", { tab, expression: "1" })
  await eventually(questions.isAsked, true)
  const code = "document.documentElement.requestFullscreen()"
  // Browsers let a page fill the screen only after a user's gesture, which this flag supplies.
  await browser.ask({ _tag: "RunInPage", tab, code, userGesture: true })
  // The press comes while the page may still cover the screen, so it must not count: the question
  // stays open. Just when no element fills the screen any more does an answer hold.
  await questions.press("Allow Once")
  expect(await questions.isAsked()).toBe(true)
  await eventually(() => browser.runInPage(tab, "document.fullscreenElement"), null)
  await questions.answer("Deny")
  expect(await evaluated).toContain("The user did not allow this")
})

test("a page in the background can't fill the screen, and prints once the user turns to it", async () => {
  await browser.send({ _tag: "OpenTab", input: open("mine") })
  await browser.until("the user's page", ({ tabs }) => tabs[0]?.title === "Page /mine")
  const { tab } = await openTab(open("start"))
  const code = "document.documentElement.requestFullscreen().catch(() => {})"
  await browser.ask({ _tag: "RunInPage", tab, code, userGesture: true })
  await eventually(() => browser.runInPage(tab, "document.fullscreenElement"), null)
  await browser.runInPage(tab, `${PRINTED}; print()`)
  // The title would be "On paper" if the page had printed, so "Page /start" after half a second
  // shows that printing waits.
  expect(await agent.ask("wait", { tab, ms: 500 })).toMatchObject({ title: "Page /start" })
  // This one prints before anybody could tell it that it is driven.
  await agent.ask("tab_navigate", { tab, url: open("bill") })
  expect(await agent.ask("wait", { tab, ms: 500 })).toMatchObject({ title: "Bill" })
  await agent.ask("tab_select", { tab })
  await browser.until("the printing page", ({ tabs }) => tabs.some(({ title }) => title === "On paper"))
})

test("what an agent brings to the front waits until the user has typed their sentence", async () => {
  const { tab: other } = await openTab(open("diary"))
  await browser.send({ _tag: "OpenTab", input: open("diary") })
  const { activeTabId: mine } = await browser.until("the diary", ({ tabs }) => tabs[0]?.title === "Diary")
  const text = () => browser.runInPage(mine as TabId, "document.querySelector('textarea').value")
  // Different requests that bring something before the user: a new tab, another tab, an action,
  // and a question. Each is made while the user is writing in the diary.
  for (const [request, wish] of [
    ["tab_open", { url: open("diary") }],
    ["tab_select", { tab: other }],
    ["action_run", { id: "NextTab" }],
    ["eval", { tab: other, expression: "1" }],
  ] as const) {
    await turnTo(mine as string)
    await vi.waitFor(async () => {
      await user.click(900, 300)
      await user.type("!")
      expect(await text()).toMatch(/!$/)
    }, PAUSING)
    const brought = agent.ask(request, wish)
    // Types for a second and a half beside the request. All of it must follow the "!" in the
    // diary, so not one letter went to what the agent brought.
    const typed = await user.typeWhile(wait(1_500))
    const isAsked = request === "eval"
    if (isAsked) await questions.answer("Allow Once")
    await brought
    expect(await text()).toContain(`!${typed}`)
    // The evaluation brings a question and leaves the diary in front, so the comparison must be
    // true there. The others change the active tab once the typing is over, so it must be false.
    expect((await browser.state()).activeTabId === mine).toBe(isAsked)
  }
})

test("the user types on while an agent works, and Stop ends whatever it does", async () => {
  const { tab } = await openTab(open("shop"))
  const ref = await refOf(tab, "Name")
  await user.press("Ctrl+T")
  await browser.until("the command bar", ({ overlay }) => overlay?._tag === "Palette")
  await browser.untilShown("", "Overlay")
  await vi.waitFor(
    async () => expect(await browser.run("document.activeElement.localName", "Overlay")).toBe("input"),
    PATIENCE,
  )
  const work = async () => {
    for (let count = 0; count < 3; count++) {
      await agent.ask("click", { tab, ref })
      await agent.ask("press", { tab, key: "x" })
    }
  }
  // User and agent use the keyboard at the same time. The command bar must hold exactly what the
  // user typed, and the shop's field exactly the agent's three x's.
  const typed = await user.typeWhile(work())
  await vi.waitFor(
    async () => expect(await browser.run("document.activeElement.value", "Overlay")).toBe(typed),
    PATIENCE,
  )
  // Plain text is taken literally, so ".*" finds nothing. Between slashes the same kind of text is
  // a pattern and finds the field with "xxx".
  expect(await refOf(tab, 'Name" .*x')).toContain("nothing")
  expect(await refOf(tab, '/Name.*"xxx"/')).toBe(ref)
  await user.press("Escape")

  // The loop never ends, so its request can't either; nothing waits for it, and Stop has to cut it
  // off.
  const endless = agent.ask("eval", { tab, expression: "for (;;);" })
  await questions.answer("Allow Once")
  void endless
  const start = performance.now()
  await browser.send({ _tag: "StopAgents" })
  await agent.ended
  expect(performance.now() - start).toBeLessThan(1000)
  await browser.until("no agent", (state) => state.agent.clients === 0 && state.agent.driving.length === 0)
  // The page must answer again, which it could not while the loop still ran.
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "1 + 1")).toBe(2), PATIENCE)
  // The server starts anew, and leaves word of itself once it listens.
  agent = await vi.waitFor(() => ControlClient.connect(folder.path), PATIENCE)
  expect(await agent.ask("state")).toMatchObject({ agent: { clients: 1 } })

  // Turning control off and on must change both the served state and the stored setting. The order
  // matters: it ends turned on, so the next test can connect again.
  for (const enabled of [false, true]) {
    await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
    await eventually(isServed, enabled)
    await eventually(() => readFileSync(join(folder.path, "agent.json"), "utf8"), JSON.stringify({ enabled }))
  }
  await agent.ended
})
