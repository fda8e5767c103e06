/*
 * Holds checks that call Chromium's extension APIs and return what they got, without judging it
 * themselves. Those that need a web page take its tab and run functions in it. Failures become
 * text, through lastErrorOf for calls with a callback and through failure for promises, so a
 * refusal can be part of a result. The checks act on one browser and its shared cookies, storage
 * and windows, so several put back what they changed, such as a window's width or the disabled
 * button.
 */
import { complete, failure, until } from "./waiting.js"

const changes = []
// Listens from the module's start, so changes are recorded before a check looks for them. A change
// without an address is kept with undefined as its path.
chrome.tabs.onUpdated.addListener((id, { status, url }) => changes.push([id, status, url && new URL(url).pathname]))

const lastErrorOf = (call) =>
  new Promise((resolve) => {
    // lastError is set only while the callback runs, so it has to be read here and not after the
    // promise.
    call(() => resolve(chrome.runtime.lastError?.message ?? "none"))
  })

/**
 * The function is sent to the page as text and can't use variables from around it; what it needs
 * goes in args. The result is that of the page's main frame, and a promise is awaited.
 */
const run = async ({ id }, func, ...args) =>
  (await chrome.scripting.executeScript({ target: { tabId: id }, func, args }))[0].result

/** What extensions take for granted, since Chromium answers so. */
export const answerChecks = {
  "lastError, also after a failure of Chromium's own": async () => [
    await lastErrorOf((done) => chrome.offscreen.closeDocument(done)),
    await lastErrorOf((done) => chrome.tabs.get(999, done)),
  ],
  "messages that nobody answers": async ({ tab }) => [
    await lastErrorOf((done) => chrome.tabs.sendMessage(tab.id, "nobody's", done)),
    await failure(chrome.tabs.sendMessage(999, "nobody")),
  ],
  "the manifest in the user's language": async () => chrome.runtime.getManifest().name,
  "colours of any form": async () => {
    // Set in the short form and read back as the API gives it, four numbers: #0f0 is [0, 255, 0,
    // 255].
    await chrome.action.setBadgeBackgroundColor({ color: "#0f0" })
    return chrome.action.getBadgeBackgroundColor({})
  },
  "cookies that a site has below others stay apart": async () => {
    const url = "https://shop.test/"
    const below = (site) => ({ partitionKey: { topLevelSite: `https://${site}.test` } })
    // The two cookies share name and address and differ only in the site they are partitioned by.
    // A cookie with no_restriction has to be secure.
    const secure = { url, name: "cart", secure: true, sameSite: "no_restriction" }
    await chrome.cookies.set({ ...secure, value: "own" })
    await chrome.cookies.set({ ...secure, ...below("news"), value: "news" })
    const valuesOf = async (wanted) => (await chrome.cookies.getAll({ url, ...wanted })).map(({ value }) => value)
    // Asks without a partition, then for the one that has a cookie, then for one that has none.
    const found = [await valuesOf({}), await valuesOf(below("news")), await valuesOf(below("bank"))]
    await chrome.cookies.remove({ url, name: "cart", ...below("news") })
    // An empty partition key asks for cookies of all partitions and of none, so a removal that
    // took the wrong cookie would show here.
    return [...found, await valuesOf({ partitionKey: {} })]
  },
  "a cookie for a domain is one for its neighbours too": async () => {
    const cookie = { url: "https://shop.test/", name: "shared", domain: "shop.test" }
    // Naming a domain makes the cookie valid for its subdomains: Chromium gives it as
    // ".shop.test", with hostOnly false.
    const { domain, hostOnly } = await chrome.cookies.set(cookie)
    return [domain, hostOnly]
  },
  "tabs.query for none and for all": async () => {
    const all = await chrome.tabs.query({})
    // Neither an empty list nor the id -1 is meant to narrow the search, so the count is compared
    // with that of a query without conditions.
    const found = await chrome.tabs.query({ url: [], windowId: -1 })
    return [found.length === all.length, await chrome.tabs.query({ url: "chrome://newtab/" })]
  },
  "a cookie of an address without a path": async ({ tab }) => {
    const { domain } = await chrome.cookies.set({ url: new URL(tab.url).origin, name: "short" })
    return domain
  },
  "a page that moves within itself": async ({ tab }) => {
    await run(tab, () => history.pushState({}, "", "/within"))
    const own = await until(() => {
      const found = changes.filter(([id]) => id === tab.id)
      // Takes the tab's changes from the last one to "/within" on. Without such a change the index
      // is -1 and slice gives the last entry, which is why the path is checked again below. It
      // also waits for a second change: "loading" with "/within" and then "complete" without an
      // address become ["loading", "/within", "complete", undefined].
      const since = found.slice(found.findLastIndex(([, , path]) => path === "/within"))
      return since[0]?.[2] === "/within" && since.length > 1 && since
    })
    return own.flatMap(([, status, path]) => [status, path])
  },
  "a load event before the script": ({ tab }) => run(tab, () => document.documentElement.dataset.loaded),
  "the extension's files in a page": ({ tab }) =>
    run(
      tab,
      async (url) => {
        const byHand = `chrome-extension://${chrome.runtime.id}/moved.txt`
        const script = document.head.appendChild(document.createElement("script"))
        // Both outcomes resolve, so a blocked script gives "error" and doesn't leave the check
        // waiting. The handlers are set before src starts the load.
        const loaded = new Promise((resolve) => {
          script.onload = script.onerror = ({ type }) => resolve(type)
        })
        script.src = byHand
        return [(await fetch(url)).ok, (await fetch(byHand)).ok, await loaded]
      },
      chrome.runtime.getURL("moved.txt"),
    ),
  "the session's storage in a page, closed and opened": async ({ tab }) => {
    const { session } = chrome.storage
    const read = () =>
      run(tab, async () => {
        const { session } = chrome.storage
        // Kept on the global object, which lasts between the calls, so the second read adds no
        // second listener. The promise holds the first change that reaches the page: 2 would mean
        // that it heard while the storage was closed, 3 that it heard only afterwards.
        globalThis.heard ??= new Promise((hear) => session.onChanged.addListener(({ secret }) => hear(secret.newValue)))
        return session.get("secret").catch(({ message }) => message)
      })
    await session.set({ secret: 1 })
    const closed = await read()
    // Changed while still closed to the page, so the read after opening should find 2.
    await session.set({ secret: 2 })
    await session.setAccessLevel({ accessLevel: "TRUSTED_AND_UNTRUSTED_CONTEXTS" })
    const opened = await read()
    await session.set({ secret: 3 })
    return [closed, opened, await run(tab, () => globalThis.heard)]
  },
  "windows.update out of sight": async () => {
    const before = await chrome.windows.getCurrent()
    const refusal = await failure(chrome.windows.update(before.id, { left: -5000 }))
    // The place is read again, since a call could refuse and still move the window.
    return [refusal, (await chrome.windows.getCurrent()).left === before.left]
  },
  "windows of its own": async ({ tab }) => {
    const current = await chrome.windows.getCurrent()
    const { id, tabs } = await chrome.windows.create({ url: new URL("/small", tab.url).href, type: "popup" })
    const { title, windowId } = await complete(tabs[0].id)
    const found = await chrome.tabs.query({ windowId: id })
    const popups = await chrome.windows.getAll({ windowTypes: ["popup"] })
    await chrome.windows.update(id, { width: 720, height: 600 })
    // Time for the popup's new size to show on the current window, if it were wrongly applied
    // there.
    await new Promise((resolve) => setTimeout(resolve, 500))
    const { width, height } = await chrome.windows.getCurrent()
    // Made 40 narrower and then set back, which shows that the current window can be resized and
    // leaves it as it was.
    await chrome.windows.update(current.id, { width: width - 40 })
    await until(async () => (await chrome.windows.getCurrent()).width === width - 40)
    await chrome.windows.update(current.id, { width })
    // Listens before the popup's only tab is closed, since that closes the window too.
    const removed = new Promise((resolve) => chrome.windows.onRemoved.addListener(resolve))
    await chrome.tabs.remove(tabs[0].id)
    // The window's id differs from run to run, so "it" takes its place in the message.
    return [
      title,
      windowId === id && id !== current.id,
      found.length,
      popups.map((popup) => popup.id === id),
      width === current.width && height === current.height,
      (await removed) === id,
      (await failure(chrome.windows.get(id))).replace(id, "it"),
    ]
  },
  "windows.remove": async ({ tab }) => {
    const { id } = await chrome.windows.create({ url: ["/one", "/two"].map((path) => new URL(path, tab.url).href) })
    const before = (await chrome.tabs.query({})).length
    await chrome.windows.remove(id)
    // Waits until both of the window's tabs are gone. With 3 tabs before, 2 are not yet fewer than
    // 3 - 1, but 1 is, and the result is -2.
    const left = await until(async () => {
      const { length } = await chrome.tabs.query({})
      return length < before - 1 && length - before
    })
    const current = await chrome.windows.getCurrent()
    return [left, await failure(chrome.windows.remove(current.id))]
  },
  "windows.create with a tab": async ({ tab }) => {
    const { id } = await chrome.tabs.create({ url: new URL("/moving", tab.url).href })
    await complete(id)
    const { tabs } = await chrome.windows.create({ tabId: id })
    const [moved] = tabs
    const { title } = await complete(moved.id)
    const isListed = (await chrome.tabs.query({})).some((one) => one.title === title)
    const copy = await chrome.tabs.duplicate(moved.id)
    const copied = (await complete(copy.id)).title
    // The copy's move into the other window is tried first, while the moved tab is still there;
    // the next line moves that tab the other way.
    const refusal = await failure(chrome.tabs.move(copy.id, { windowId: moved.windowId, index: 0 }))
    const back = await chrome.tabs.move(moved.id, { windowId: copy.windowId, index: 0 })
    // back holds the answer from before this call, so its active value tells of the move alone.
    await chrome.tabs.update(moved.id, { active: true })
    const returned = await complete(moved.id)
    await chrome.tabs.remove([copy.id, moved.id])
    return [
      title,
      moved.id === id,
      isListed,
      copied,
      refusal,
      [back.id === id, back.windowId === copy.windowId, back.active, returned.title],
      await until(async () => (await failure(chrome.tabs.get(moved.id))) !== "no failure"),
    ]
  },
  "rules for pages": async ({ tab }) => {
    const { PageStateMatcher, ShowAction, onPageChanged } = chrome.declarativeContent
    // Disabled for all tabs, so that only a rule could enable the button.
    await chrome.action.disable()
    // Both conditions must hold. "within" is part of the path that the check of a page moving
    // within itself pushes, so the tab has to be there still.
    const rule = (pathContains, css) => ({
      conditions: [new PageStateMatcher({ pageUrl: { pathContains }, css: [css] })],
      actions: [new ShowAction()],
    })
    // What they make of the button tells of the page, so only the user sees it.
    const enabled = []
    // HTML has no h7, so the first rule's selector fits no ordinary page, while the second needs
    // just a heading.
    for (const given of [rule("within", "h7"), rule("within", "h1")]) {
      await new Promise((resolve) => onPageChanged.addRules([given], resolve))
      enabled.push(await chrome.action.isEnabled(tab.id))
    }
    // Without a list of ids this removes all the rules, so none is left for later checks.
    await new Promise((resolve) => onPageChanged.removeRules(undefined, resolve))
    enabled.push(await chrome.action.isEnabled(tab.id))
    await chrome.action.enable()
    return enabled
  },
}
