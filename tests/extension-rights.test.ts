import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PAUSING } from "./patience.ts"
import { share } from "./share.ts"

const ID = "abcdefghijklmnopabcdefghijklmnop"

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

/** What it finds, it tells as the title of a page of its own. */
const WORKER = `
  const tell = (found) => chrome.tabs.create({ url: "told.html#" + encodeURIComponent(JSON.stringify(found)), active: false })
  const { PageStateMatcher, ShowAction, onPageChanged } = chrome.declarativeContent
  const conditions = [new PageStateMatcher({ pageUrl: { pathPrefix: "/private" }, css: ["h1"] })]
  chrome.runtime.onInstalled.addListener(async () => {
    await chrome.action.disable()
    await chrome.declarativeNetRequest.setExtensionActionOptions({ displayActionCountAsBadgeText: true })
    onPageChanged.addRules([{ conditions, actions: [new ShowAction()] }])
    await chrome.alarms.create(${JSON.stringify(ALARM)}.join(), { delayInMinutes: 0.001, periodInMinutes: 60 })
  })
  chrome.alarms.onAlarm.addListener(async ({ name }) => tell([name.length, (await chrome.alarms.getAll()).length]))
  chrome.action.onClicked.addListener(({ url }) => tell(new URL(url).pathname))
  const clear = (kinds) => new Promise((done) => {
    try { chrome.browsingData.remove({}, kinds, () => done(chrome.runtime.lastError?.message ?? "cleared")) }
    catch ({ message }) { done(message) }
  })
  chrome.commands.onCommand.addListener(async () => {
    const tabs = await chrome.tabs.query({})
    const looks = tabs.map(async ({ id }) => [await chrome.action.getBadgeText({ tabId: id }), await chrome.action.isEnabled(id)])
    const matched = chrome.declarativeNetRequest.getMatchedRules({ tabId: tabs[0].id })
    tell({
      looks: [...new Set((await Promise.all(looks)).map(String))],
      matched: await matched.then(() => "told", () => "refused"),
      picture: await chrome.tabs.captureVisibleTab().then(() => "taken", () => "refused"),
      file: await fetch("${import.meta.url}").then(() => "read", () => "refused"),
      sites: (await chrome.permissions.getAll()).origins,
      cleared: [await clear({ serverBoundCertificates: true }), await clear({ cache: true, nonsense: true })],
    })
  })`

const setUp = async () => {
  site = await startSite()
  const permissions = ["alarms", "browsingData", "declarativeContent", "declarativeNetRequestWithHostAccess"]
  placeExtension(
    folder.path,
    ID,
    {
      name: "Silent",
      permissions,
      host_permissions: ["http://127.0.0.1/some/path", "file:///*"],
      background: { service_worker: "worker.js" },
      action: {},
      commands: { tell: { suggested_key: "Alt+T" } },
      declarative_net_request: RULES,
    },
    {
      "worker.js": WORKER,
      "told.html": `<script src="told.js"></script>`,
      "told.js": "document.title = decodeURIComponent(location.hash.slice(1))",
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
}

const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const elsewhere = (path: string) => site.url(path).replace("127.0.0.1", "localhost")

const open = async (address: string, title: string): Promise<string> => {
  await browser.send({ _tag: "OpenTab", input: address })
  const isThere = ({ tabs, activeTabId }: BrowserState) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title)
  return String((await browser.until(title, isThere)).activeTabId)
}

const isTold = (found: unknown) =>
  browser.until("its page", ({ tabs }) => tabs.some(({ title }) => title === JSON.stringify(found)))

const badge = () => browser.run(`document.querySelector("[aria-label=Silent] .extension-badge").textContent`)

const load = (url: string) => `fetch("${url}", { mode: "no-cors" }).then(() => "loaded", () => "blocked")`

test("rules of an extension that may block only on its sites hold there alone, and their count is shown and not told", async () => {
  const within = (url: string) => `new Promise((resolve) => {
    onmessage = ({ data }) => resolve(data)
    const srcdoc = '<script>${load(url).replaceAll('"', "`")}.then((end) => parent.postMessage(end, "*"))</scr' + 'ipt>'
    document.body.append(Object.assign(document.createElement("iframe"), { srcdoc }))
  })`
  const own = await open(site.url("own"), "Page own")
  const ends = (tab: string, ...codes: ReadonlyArray<string>) =>
    Promise.all(codes.map((code) => browser.runInPage(tab, code)))
  expect(await ends(own, load(site.url("shut")), within(site.url("shut")), load(elsewhere("shut")))).toEqual([
    "blocked",
    "blocked",
    "loaded",
  ])
  await eventually(badge, "2")
  const bank = await open(elsewhere("private"), "Page private")
  expect(await ends(bank, load(site.url("shut")), within(site.url("shut")), load(elsewhere("shut")))).toEqual(
    Array(3).fill("loaded"),
  )

  await open(site.url("last"), "Page last")
  await browser.ask({ _tag: "ExtensionKey", id: ID, command: "tell" })
  await isTold({
    looks: [",false"],
    matched: "refused",
    picture: "refused",
    file: "refused",
    sites: ["http://127.0.0.1/*", "file:///*"],
    cleared: ["cleared", "Error at parameter 'dataToRemove': Unexpected property: 'nonsense'."],
  })
})

test("where the user calls an extension, its rules hold until the page shows another site", async () => {
  const shut = load(elsewhere("shut"))
  const tab = await open(elsewhere("called"), "Page called")
  expect(await browser.runInPage(tab, shut)).toBe("loaded")
  await browser.ask({ _tag: "ExtensionKey", id: CALLED, command: "any" })
  await eventually(() => browser.runInPage(tab, shut), "blocked")
  expect(await browser.runInPage(await open(elsewhere("beside"), "Page beside"), shut)).toBe("loaded")
  await browser.runInPage(tab, `location.href = "${site.url("away")}"; 0`)
  await browser.until("the other site", ({ tabs }) => tabs.some(({ title }) => title === "Page away"))
  await browser.runInPage(tab, `location.href = "${elsewhere("back")}"; 0`)
  await browser.until("the site", ({ tabs }) => tabs.some(({ title }) => title === "Page back"))
  expect(await browser.runInPage(tab, shut)).toBe("loaded")
})

test("a button that an extension has enabled for some pages works on these", async () => {
  const click = async () => {
    const { activeProfileId: profile } = await browser.state()
    const anchor = { x: 100, y: 30, width: 30, height: 30 }
    await browser.send({ _tag: "ActivateExtension", profile, id: ID, anchor, alignment: "bottom right", menu: false })
  }
  const hasTold = async (path: string) =>
    (await browser.state()).tabs.some(({ title }) => title === JSON.stringify(path))
  await open(site.url("other"), "Page other")
  await click()
  await open(site.url("private"), "Page private")
  await vi.waitFor(async () => {
    await click()
    expect(await hasTold("/private")).toBe(true)
  }, PAUSING)
  expect(await hasTold("/other")).toBe(false)
})

test("a page that an extension blocks says so, and the user can go back", async () => {
  const tab = await open(site.url("before"), "Page before")
  await browser.runInPage(tab, `location.href = "/shut"; 0`)
  await browser.untilShown("An extension keeps it from loading")
  const { tabs } = await browser.state()
  expect(tabs.find(({ id }) => id === tab)).toMatchObject({ url: site.url("shut"), problem: { code: -20 } })
  await browser.send({ _tag: "RunAction", id: "GoBack" })
  await browser.until("the page before", (state) =>
    state.tabs.some(({ id, title, problem }) => id === tab && title === "Page before" && problem === null),
  )
})

/** Nothing for folders, and for what is gone by now: Chromium ends after the browser. */
const textIn = (path: string): string => {
  try {
    return readFileSync(path, "latin1")
  } catch {
    return ""
  }
}

test("an alarm goes off, and that of a private profile leaves no name behind", async () => {
  await isTold([12, 1])
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.length === 2)
  await isTold([12, 1])
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await browser.until("its end", ({ profiles }) => profiles.length === 1)
  await browser.quit()
  const files = readdirSync(folder.path, { recursive: true, encoding: "utf8" })
  expect(files.filter((file) => textIn(join(folder.path, file)).includes(ALARM.join()))).toEqual([
    join("Extensions", ID, "state.json"),
  ])
})
