// What the extension does with requests, and with scripts of the user.

import { complete, failure, until } from "./waiting.js"

/**
 * Without a `world` the function runs in the extension's isolated world, which shares the page's
 * document but not its variables.
 */
const inPage = async (tab, func, ...args) =>
  (await chrome.scripting.executeScript({ target: { tabId: tab.id }, func, args }))[0].result

const fetched = async (path) => {
  const { url, headers } = await fetch(path)
  return [url.replace(/^.*\/(?=\w)/, ""), headers.get("x-made"), headers.get("content-type")]
}

/**
 * Filled by the four listeners below in order of arrival and not emptied, so the `webRequest`
 * check relies on `/seen` being fetched once.
 */
const seen = []
const tellOf = (name) => (details) =>
  details.url.endsWith("/seen") && seen.push([name, details.requestId, details.type, details.statusCode, details.tabId])
const filter = { urls: ["http://127.0.0.1/*"], types: ["xmlhttprequest"] }
for (const name of ["onBeforeRequest", "onSendHeaders", "onHeadersReceived", "onCompleted"])
  chrome.webRequest[name].addListener(tellOf(name), filter)

chrome.runtime.onUserScriptMessage.addListener((message, { tab }, respond) => respond(`${message} in ${tab.title}`))

export const requestChecks = {
  "declarativeNetRequest, changes": async ({ tab }) => {
    // Rule 2 names a tab, which Chromium allows for session rules alone. It turns
    // `/short?utm=1&a=%20` into `/short?a=%20`, leaving the other parameter as it was written.
    const rules = [
      {
        id: 1,
        condition: { urlFilter: "/changed" },
        action: {
          type: "modifyHeaders",
          responseHeaders: [
            { header: "x-made", operation: "set", value: "here" },
            { header: "content-type", operation: "remove" },
          ],
        },
      },
      {
        id: 2,
        condition: { urlFilter: "utm=", tabIds: [tab.id] },
        action: { type: "redirect", redirect: { transform: { queryTransform: { removeParams: ["utm"] } } } },
      },
    ]
    await chrome.declarativeNetRequest.updateSessionRules({ addRules: rules })
    const found = [await inPage(tab, fetched, "/changed"), await inPage(tab, fetched, "/short?utm=1&a=%20")]
    // The windows tell of them a moment later.
    const counted = await until(async () => {
      const { rulesMatchedInfo } = await chrome.declarativeNetRequest.getMatchedRules({ tabId: tab.id })
      return rulesMatchedInfo.some(({ rule }) => rule.rulesetId === "_session" && rule.ruleId === 2)
    })
    // Session rules last until the browser ends, so without this the later checks would run under
    // them.
    await chrome.declarativeNetRequest.updateSessionRules({ removeRuleIds: [1, 2] })
    return [...found, counted]
  },
  "declarativeNetRequest, rules that come after the page": async ({ tab }) => {
    const rulesetIds = ["fixed"]
    // The ruleset is off while the page loads and on again afterwards, so a blocked request shows
    // that rules reach a page that is already open.
    await chrome.declarativeNetRequest.updateEnabledRulesets({ disableRulesetIds: rulesetIds })
    const { id } = await chrome.tabs.create({ url: new URL("/early", tab.url).href, active: false })
    const page = await complete(id)
    await chrome.declarativeNetRequest.updateEnabledRulesets({ enableRulesetIds: rulesetIds })
    // With `no-cors` an answer from another host counts as loaded even without CORS headers, so a
    // rejection here points to the rule.
    const load = (host) => {
      const url = new URL("/part", location)
      url.hostname = host
      return fetch(url, { mode: "no-cors" }).then(
        () => "loaded",
        () => "blocked",
      )
    }
    const found = [await inPage(page, load, "127.0.0.1"), await inPage(page, load, "localhost")]
    await chrome.tabs.remove(id)
    return found
  },
  "declarativeNetRequest, a damaged rule": () =>
    failure(
      chrome.declarativeNetRequest.updateDynamicRules({
        addRules: [{ id: 1, condition: { tabIds: [1] }, action: { type: "block" } }],
      }),
    ),
  webRequest: async ({ tab }) => {
    // The half second lets events that come after the answer reach `seen` before it is read.
    await inPage(tab, () => fetch("/seen").then(() => new Promise((resolve) => setTimeout(resolve, 500))))
    const isOne = seen.every(([, id, , , tabId]) => id === seen[0][1] && tabId === tab.id)
    return [isOne, ...seen.map(([name, , type, status]) => [name, type, status ?? 0].join(" "))]
  },
  userScripts: async ({ tab }) => {
    await chrome.userScripts.configureWorld({ messaging: true })
    // Joins two types into one word: `undefinedundefined` means that the script sees neither
    // `chrome.storage` nor the content script's variable. The listener above adds the tab's title.
    const code = `chrome.runtime.sendMessage(typeof chrome.storage + typeof fromExtension)`
    const [{ result }] = await chrome.userScripts.execute({ target: { tabId: tab.id }, js: [{ code }] })
    return result
  },
  "userScripts, registered": async ({ tab }) => {
    // At `document_start` the document is still loading and has no body, which gives
    // `loadingtrue`.
    const mark = "document.documentElement.dataset.started = document.readyState + (document.body === null)"
    // `/spared` fits `matches` but is taken out by `excludeGlobs`, so `started` should find no
    // mark there and give `nothing`.
    const script = { id: "mark", matches: ["http://127.0.0.1/*"], excludeGlobs: ["*/spared"], runAt: "document_start" }
    await chrome.userScripts.register([{ ...script, js: [{ code: "const mark = 1" }, { code: mark }] }])
    const started = async (path) => {
      const { id } = await chrome.tabs.create({ url: new URL(path, tab.url).href, active: false })
      const found = await inPage(await complete(id), () => document.documentElement.dataset.started ?? "nothing")
      await chrome.tabs.remove(id)
      return found
    }
    const found = [await started("/marked"), await started("/spared")]
    await chrome.userScripts.unregister()
    return [...found, (await chrome.userScripts.getScripts()).length]
  },
  "a fetch of its own": async ({ tab }) => {
    await chrome.cookies.set({ url: tab.url, name: "login", value: "me" })
    const read = async (options) =>
      (await (await fetch(new URL("/cookies", tab.url), options)).text()).includes("login=me")
    // The site should get the cookie from the first fetch and not from the second, so `[true,
    // false]` is expected.
    const found = [await read(), await read({ credentials: "omit" })]
    await chrome.cookies.remove({ url: tab.url, name: "login" })
    // The same function runs in the worker and in the page's isolated world, so both ways to read
    // an extension file are tried.
    const template = async () => (await fetch(chrome.runtime.getURL("frame.html"))).text()
    const templates = [await template(), await inPage(tab, template)]
    return [...found, ...templates.map((text) => text.includes("ferrune-api"))]
  },
}
