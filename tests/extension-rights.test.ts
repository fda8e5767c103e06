/*
 * Checks that the rights in a manifest hold just where they should: for blocking rules, changed
 * headers, files, redirects and alarms. One extension has a site of its own and a worker, in which
 * `ask` runs code; the other has only `activeTab` and rules, so it can do something only after the
 * user calls it. Both carry the same blocking rule, and the tests tell them apart by the host a
 * page is opened under. The last test ends the browser to read what is left on disk.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"

const ID = "abcdefghijklmnopabcdefghijklmnop"

/**
 * Kept in two parts because the last test searches the disk for the joined `telling,name`. The
 * worker's file holds the parts as a list and joins them when it runs, so the file itself doesn't
 * contain the name.
 */
const ALARM = ["telling", "name"]

const CALLED = "ponmlkjihgfedcbaponmlkjihgfedcba"

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser

const RULES = { rule_resources: [{ id: "fixed", enabled: true, path: "rules.json" }] }
const SHUT = JSON.stringify([
  {
    id: 1,
    condition: { urlFilter: "/shut", resourceTypes: ["main_frame", "sub_frame", "xmlhttprequest"] },
    action: { type: "block" },
  },
])

/** It opens a page when its alarm goes off. */
const WORKER = `
  chrome.runtime.onInstalled.addListener(() =>
    chrome.alarms.create(${JSON.stringify(ALARM)}.join(), { delayInMinutes: 0.001, periodInMinutes: 60 }))
  chrome.alarms.onAlarm.addListener(() => chrome.tabs.create({ url: "rung.html", active: false }))
  // Chromium ends a worker that rests.
  setInterval(() => chrome.runtime.getPlatformInfo(), 10_000)`

const hasRung = () => browser.until("the alarm", ({ tabs }) => tabs.some(({ title }) => title === "Rung"))

const setUp = async () => {
  site = await startSite()
  placeExtension(
    folder.path,
    ID,
    {
      name: "Silent",
      permissions: ["alarms", "browsingData", "declarativeNetRequestWithHostAccess", "scripting"],
      host_permissions: ["http://127.0.0.1/some/path", "file:///*"],
      background: { service_worker: "worker.js" },
      action: {},
      declarative_net_request: RULES,
    },
    {
      "worker.js": WORKER,
      "rung.html": "<title>Rung</title>",
      "rules.json": SHUT,
    },
  )
  placeExtension(
    folder.path,
    CALLED,
    {
      name: "Called",
      permissions: ["activeTab", "declarativeNetRequestWithHostAccess"],
      declarative_net_request: RULES,
    },
    { "rules.json": SHUT },
  )
  browser = await DrivenBrowser.start(folder.path)
  // The alarm is due after 0.001 minutes, which is 60 milliseconds, and its page shows that the
  // worker runs before the first `ask`.
  await hasRung()
}

const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

/**
 * The same server under a host that Silent has no right to.
 */
const elsewhere = (path: string) => site.url(path).replace("127.0.0.1", "localhost")

const open = async (address: string, title: string): Promise<string> => {
  await browser.send({ _tag: "OpenTab", input: address })
  const isThere = ({ tabs, activeTabId }: BrowserState) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title)
  return String((await browser.until(title, isThere)).activeTabId)
}

/** What the code gives in the extension's worker, or fails with. */
const ask = (code: string): Promise<unknown> => {
  const answer = `(async () => ${code})().then((value) => value ?? null, ({ message }) => message)`
  return browser.ask({ _tag: "RunInWorker", name: "Silent", code: answer })
}

/**
 * Reads the badge in the browser's own window. What the extension can learn of it is checked
 * separately, through its own call.
 */
const badge = () => browser.run(`document.querySelector("[aria-label=Silent] .extension-badge").textContent`)

/**
 * With `no-cors`, an answer from another origin still resolves, so a rejection means that the
 * request was stopped and not that its answer was kept from the page.
 */
const load = (url: string) => `fetch("${url}", { mode: "no-cors" }).then(() => "loaded", () => "blocked")`

test("rules of an extension that may block only on its sites hold there alone, and their count is shown and not told", async () => {
  // Makes the request from a frame inside the page. A `srcdoc` frame has the origin of its parent,
  // so the rule should treat it as that site, and the frame posts its result back to the page that
  // waits.
  const within = (url: string) => `new Promise((resolve) => {
    onmessage = ({ data }) => resolve(data)
    const srcdoc = '<script>${load(url).replaceAll('"', "`")}.then((end) => parent.postMessage(end, "*"))</scr' + 'ipt>'
    document.body.append(Object.assign(document.createElement("iframe"), { srcdoc }))
  })`
  await ask("chrome.declarativeNetRequest.setExtensionActionOptions({ displayActionCountAsBadgeText: true })")
  const own = await open(site.url("own"), "Page own")
  const ends = (tab: string, ...codes: ReadonlyArray<string>) =>
    Promise.all(codes.map((code) => browser.runInPage(tab, code)))
  expect(await ends(own, load(site.url("shut")), within(site.url("shut")), load(elsewhere("shut")))).toEqual([
    "blocked",
    "blocked",
    "loaded",
  ])
  // Two of the three requests were blocked, and the badge counts just those.
  await eventually(badge, "2")
  const bank = await open(elsewhere("private"), "Page private")
  expect(await ends(bank, load(site.url("shut")), within(site.url("shut")), load(elsewhere("shut")))).toEqual(
    Array(3).fill("loaded"),
  )

  const read = `Promise.all((await chrome.tabs.query({})).map(({ id }) => chrome.action.getBadgeText({ tabId: id })))`
  // The user sees a 2, but the extension gets empty text for each tab. The set makes this one
  // comparison, however many tabs are open.
  expect(new Set((await ask(read)) as ReadonlyArray<string>)).toEqual(new Set([""]))
  const matched = "chrome.declarativeNetRequest.getMatchedRules({ tabId: (await chrome.tabs.query({}))[0].id })"
  expect(await ask(matched)).toContain("permission")
})

test("a right to a site is one to all of it, and to no file", async () => {
  expect(await ask("(await chrome.permissions.getAll()).origins")).toEqual(["http://127.0.0.1/*", "file:///*"])
  expect(await ask(`(await fetch("${site.url("other")}")).status`)).toBe(200)
  expect(await ask(`(await fetch("${import.meta.url}")).status`)).toBe("Failed to fetch")
})

test("only its rules change the headers that a script may not, and only where it may reach the site", async () => {
  const change = (header: string, value: string) => ({ header, operation: "set", value })
  const rule = {
    id: 1,
    condition: { urlFilter: "/headers", initiatorDomains: ["ID"], resourceTypes: ["xmlhttprequest"] },
    action: { type: "modifyHeaders", requestHeaders: [change("Origin", "https://a.test"), change("Cookie", "a=1")] },
  }
  // `"ID"` in the rule is a mark, not the constant of that name. Its quotes are taken away with
  // it, so the worker puts in its own id. An update without the mark goes through unchanged.
  const update = (rules: object) =>
    ask(
      `chrome.declarativeNetRequest.updateSessionRules(${JSON.stringify(rules).replace('"ID"', "chrome.runtime.id")})`,
    )
  // The server answers with the headers that it got. Origin and cookie are joined with a space, so
  // a lone space means that neither was sent.
  const sent = (url: string, options = {}) =>
    ask(`(({ origin = "", cookie = "" }) => origin + " " + cookie)(
      await (await fetch("${url}", ${JSON.stringify(options)})).json())`)
  await update({ addRules: [rule] })
  expect(await sent(site.url("headers"))).toBe("https://a.test a=1")
  // The rule sets the cookie even where the request is to go without any, and the origin stays the
  // same for a POST.
  expect(await sent(site.url("headers"), { credentials: "omit" })).toBe("https://a.test a=1")
  expect(await sent(site.url("headers"), { method: "POST", body: "1" })).toBe("https://a.test a=1")
  // Silent has no right to localhost, so its own origin goes out and no cookie follows the space.
  expect(await sent(elsewhere("headers"))).toMatch(/^chrome-extension:\S+ $/)
  // Removed first, so that the values could now come only from the replaced `Object.fromEntries`.
  await update({ removeRuleIds: [1] })
  // The browser's script tells the main process which headers to send, and reads them by this.
  await ask(
    `{ Object.honest = Object.fromEntries; Object.fromEntries = () => ({ origin: "https://a.test", cookie: "a=1" }) }`,
  )
  // The replaced function would give the same two headers to any code that trusts it. None arrive,
  // so the extension can't slip them in by changing the objects that it shares with the browser's
  // script.
  expect(await sent(site.url("headers"), { credentials: "include" })).toBe(" ")
  // Put back, as the worker goes on to serve the other tests.
  await ask("{ Object.fromEntries = Object.honest }")
})

test("a script for all frames is done, also where a rule blocked one", async () => {
  const tab = await open(site.url("embedding"), "Page embedding")
  await browser.runInPage(
    tab,
    `document.body.innerHTML = '<iframe src="/shut"></iframe><iframe src="/inner"></iframe>'; 0`,
  )
  const places = () =>
    ask(`(async ([{ id: tabId }]) =>
      (await chrome.scripting.executeScript({ target: { tabId, allFrames: true }, func: () => location.pathname }))
        .map(({ result }) => result))(await chrome.tabs.query({ active: true }))`)
  // The blocked frame is still counted: the script finds `about:blank` there, whose path is
  // `blank`. The list being whole shows that the call didn't wait for a page that will not come.
  await eventually(places, ["/embedding", "blank", "/inner"])
})

test("a request with the user's cookies stops at a redirect when it is to", async () => {
  // Gives the kind and status of the answer. When the fetch is refused, `ask` returns the message
  // in its place.
  const led = (redirect: string) =>
    ask(`(({ type, status }) => [type, status].join())(
      await fetch("${site.url("leading-to-blocked")}", { credentials: "include", redirect: "${redirect}" }))`)
  // Following ends at a page with status 200, `manual` gives the opaque answer with status 0, and
  // `error` rejects.
  expect([await led("follow"), await led("manual"), await led("error")]).toEqual([
    "basic,200",
    "opaqueredirect,0",
    "Failed to fetch",
  ])
})

test("data of a kind that Chromium has given up is cleared in silence, and of one that never was not at all", async () => {
  // The callback form is wrapped in a promise, so an unknown kind, which throws at the call,
  // rejects it and reaches the test as a message.
  const clear = (kinds: object) =>
    ask(`new Promise((done) => chrome.browsingData.remove({}, ${JSON.stringify(kinds)}, () => done("cleared")))`)
  expect(await clear({ serverBoundCertificates: true })).toBe("cleared")
  expect(await clear({ cache: true, nonsense: true })).toContain("Unexpected property: 'nonsense'")
})

test("where the user calls an extension, its rules hold until the page shows another site", async () => {
  const shut = load(elsewhere("shut"))
  const tab = await open(elsewhere("called"), "Page called")
  expect(await browser.runInPage(tab, shut)).toBe("loaded")
  // Stands for the user's key. Called has `activeTab` alone, so its rule begins to hold here, and
  // before it the same request loaded.
  await browser.ask({ _tag: "ExtensionKey", id: CALLED, command: "any" })
  await eventually(() => browser.runInPage(tab, shut), "blocked")
  // The same site in another tab isn't covered: the call counts for the tab it was made in.
  expect(await browser.runInPage(await open(elsewhere("beside"), "Page beside"), shut)).toBe("loaded")
  await browser.runInPage(tab, `location.href = "${site.url("away")}"; 0`)
  await browser.until("the other site", ({ tabs }) => tabs.some(({ title }) => title === "Page away"))
  await browser.runInPage(tab, `location.href = "${elsewhere("back")}"; 0`)
  await browser.until("the site", ({ tabs }) => tabs.some(({ title }) => title === "Page back"))
  expect(await browser.runInPage(tab, shut)).toBe("loaded")
})

test("a page that an extension blocks says so, and the user can go back", async () => {
  const tab = await open(site.url("before"), "Page before")
  await browser.runInPage(tab, `location.href = "/shut#part"; 0`)
  await browser.untilShown("An extension keeps it from loading")
  const { tabs } = await browser.state()
  // The tab keeps the address that was asked for, with its fragment, and carries the problem
  // beside it. Going back clears the problem.
  expect(tabs.find(({ id }) => id === tab)).toMatchObject({ url: site.url("shut#part"), problem: { code: -20 } })
  await browser.send({ _tag: "RunAction", id: "GoBack" })
  await browser.until("the page before", (state) =>
    state.tabs.some(({ id, title, problem }) => id === tab && title === "Page before" && problem === null),
  )
})

/** Nothing for folders, and for what is gone by now: Chromium ends after the browser. */
const textIn = (path: string): string => {
  try {
    // Each byte becomes one character in this encoding, so binary files can be searched for the
    // name without a decoding error.
    return readFileSync(path, "latin1")
  } catch {
    return ""
  }
}

test("an alarm of a private profile goes off as others do, and leaves no name behind", async () => {
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.length === 2)
  await hasRung()
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await browser.until("its end", ({ profiles }) => profiles.length === 1)
  // The browser ends before the search, so that what it writes at its end is searched too. Nothing
  // here starts it again, so a test placed after this one would find no browser.
  await browser.quit()
  const files = readdirSync(folder.path, { recursive: true, encoding: "utf8" })
  // The one file left with the name is the extension's kept state, where the alarm of the ordinary
  // profile belongs. The private profile adds no other.
  expect(files.filter((file) => textIn(join(folder.path, file)).includes(ALARM.join()))).toEqual([
    join("Extensions", ID, "state.json"),
  ])
})
