/*
 * Runs a named group of checks when a message asks for it, and responds with an object that maps
 * each check's name to its result. The listeners are added while the script loads, which lets
 * Chromium wake the worker for their events. What `events` gathers lives as long as this run of
 * the worker, while the greeting, the runs and the visits are kept in `chrome.storage`. The checks
 * of a group run one after the other, as they share a tab, cookies and rules.
 */
import { answerChecks } from "./answers.js"
import { profileChecks } from "./profile.js"
import { requestChecks } from "./requests.js"
import { checkTabs } from "./tabs.js"
import { failure, until } from "./waiting.js"

const events = []
// Kept where it outlives a worker that rests.
const greet = (greeting) => chrome.storage.session.set({ greeting })
// The menu is made here and not at each start of the worker: menus outlast it, and a second one
// with the same id would be refused.
chrome.runtime.onInstalled.addListener(({ reason }) => {
  greet(reason)
  chrome.contextMenus.create({ id: "look", title: "Look up “%s”", contexts: ["selection"] })
})
for (const name of ["onCommitted", "onDOMContentLoaded", "onCompleted"])
  chrome.webNavigation[name].addListener(({ frameId }) => frameId === 0 && events.push(name))
chrome.commands.onCommand.addListener(async (name, tab) => {
  // Fails unless the keys count as the user's.
  await chrome.permissions.request({ permissions: ["tabs"] })
  await chrome.scripting.executeScript({
    target: { tabId: tab.id },
    // Runs in the page's isolated world, but the document is shared, so the page and the test can
    // read the mark.
    func: (pressed) => {
      document.documentElement.dataset.command = pressed
    },
    args: [name],
  })
})
chrome.runtime.onStartup.addListener(() => greet("startup"))
chrome.tabs.onUpdated.addListener((_id, { status }) => status === "complete" && events.push("complete"))
chrome.runtime.onConnect.addListener((port) =>
  port.onMessage.addListener((message) => port.postMessage(`${message} pong`)),
)

/** Each gives what it found, as plain as can be. */
const checks = {
  events: async () => {
    // The greeting is stored without being awaited by anyone, so a check may come before it is
    // there. It reads `install` in the first run and `startup` after a restart.
    const greeting = await until(async () => (await chrome.storage.session.get("greeting")).greeting)
    return [greeting, ...new Set(events)]
  },
  "storage, as in the run before": async () => {
    // Gives the number from before its own increase: 0 in the first run, 1 in the next.
    const { runs = 0 } = await chrome.storage.local.get("runs")
    await chrome.storage.local.set({ runs: runs + 1 })
    return runs
  },
  "tabs.query": async ({ tab }) =>
    (await chrome.tabs.query({ active: true })).map(({ id, title }) => [id === tab.id, title]),
  "tabs.sendMessage": ({ tab }) => chrome.tabs.sendMessage(tab.id, "where", { frameId: 0 }),
  "tabs.get of nothing": () => failure(chrome.tabs.get(999)),
  "the same with a callback": () =>
    new Promise((resolve) => chrome.tabs.get(999, () => resolve(chrome.runtime.lastError.message))),
  "scripting.executeScript": async ({ tab }) => {
    const target = { tabId: tab.id, allFrames: true }
    // `fromExtension` tells the worlds apart: `in /framed true` comes from the isolated one, `main
    // /framed false` from the page's own.
    const func = (word) => `${word} ${location.pathname} ${window.fromExtension === true}`
    const results = await chrome.scripting.executeScript({ target, func, args: ["in"] })
    const [main] = await chrome.scripting.executeScript({
      target: { tabId: tab.id },
      func,
      args: ["main"],
      world: "MAIN",
    })
    return [...results, main].map(({ result }) => result)
  },
  "scripting.insertCSS and removeCSS": async ({ tab }) => {
    const target = { tabId: tab.id }
    const css = "h1 { color: rgb(9, 9, 9) !important }"
    const func = () => getComputedStyle(document.querySelector("h1")).color
    const read = async () => (await chrome.scripting.executeScript({ target, func }))[0].result
    const colours = []
    // `removeCSS` needs the same text and origin as the insertion. Each round should read `rgb(9,
    // 9, 9)` and then the page's own colour; the repeated `USER` shows that a removed style can be
    // put in again.
    for (const origin of ["AUTHOR", "USER", "USER"]) {
      await chrome.scripting.insertCSS({ target, css, origin })
      colours.push(await read())
      await chrome.scripting.removeCSS({ target, css, origin })
      colours.push(await read())
    }
    return colours
  },
  cookies: async ({ tab }) => {
    const { url } = tab
    await chrome.cookies.set({ url, name: "made", value: "here" })
    const cookie = await chrome.cookies.get({ url, name: "made" })
    await chrome.cookies.remove({ url, name: "made" })
    return [cookie.value, await chrome.cookies.get({ url, name: "made" })]
  },
  declarativeNetRequest: async ({ tab }) => {
    // The `|` ties the filter to the end of the address, so `/later?x` wouldn't match.
    const rule = { id: 7, condition: { urlFilter: "/later|" }, action: { type: "block" } }
    const func = (paths) =>
      Promise.all(
        paths.map((path) =>
          fetch(path).then(
            (answer) => answer.text(),
            () => "blocked",
          ),
        ),
      )
    const fetchAll = async () => {
      const paths = ["/blocked", "/moved", "/later"]
      const [{ result }] = await chrome.scripting.executeScript({ target: { tabId: tab.id }, func, args: [paths] })
      // A page's whole text would be a long row; 20 characters are enough to tell it from
      // `blocked`, as in `<script></script><ti`.
      return result.map((text) => text.slice(0, 20))
    }
    const before = await fetchAll()
    await chrome.declarativeNetRequest.updateDynamicRules({ addRules: [rule] })
    const after = await fetchAll()
    // Dynamic rules outlast even the browser, so rule 7 would otherwise still block `/later` in
    // the next run and its id would be taken.
    await chrome.declarativeNetRequest.updateDynamicRules({ removeRuleIds: [7] })
    return [...before, after[2]]
  },
  "webNavigation.getAllFrames": async ({ tab }) =>
    (await chrome.webNavigation.getAllFrames({ tabId: tab.id })).map(({ frameId, parentFrameId }) => [
      frameId,
      parentFrameId,
    ]),
  alarms: async () => {
    const before = await chrome.alarms.getAll()
    // The name counts the alarms already there: `soon 0` at first, then `soon 1` beside it if the
    // first one was kept. An hour's delay keeps them from going off during the tests.
    await chrome.alarms.create(`soon ${before.length}`, { delayInMinutes: 60 })
    return (await chrome.alarms.getAll()).map(({ name }) => name)
  },
  offscreen: async () => {
    await chrome.offscreen.createDocument({
      url: "offscreen.html",
      reasons: ["DOM_PARSER"],
      justification: "To read a text",
    })
    const text = await chrome.runtime.sendMessage({ parse: "<p>one<p>two" })
    // An extension can have one offscreen document at a time, so leaving it open would make the
    // next `createDocument` fail.
    await chrome.offscreen.closeDocument()
    return text
  },
  notifications: () =>
    chrome.notifications.create("told", { type: "basic", iconUrl: "icon.png", title: "Told", message: "Something" }),
  "commands.getAll": async () => (await chrome.commands.getAll()).map(({ name, shortcut }) => [name, shortcut]),
  "windows.getCurrent": async () => (await chrome.windows.getCurrent({ populate: true })).tabs.length,
  "action.getBadgeText": async () => {
    await chrome.action.setBadgeText({ text: "7" })
    return chrome.action.getBadgeText({})
  },
  "an API that can't be had": async () => typeof chrome.readingList,
  "a page without permission": async () => {
    const { id } = await chrome.tabs.create({ url: "about:blank", active: false })
    // The extension has no right to `about:blank`, so the refusal's message is the result, and `no
    // failure` would mean that the script ran.
    const message = await failure(chrome.scripting.executeScript({ target: { tabId: id }, func: () => 1 }))
    await chrome.tabs.remove(id)
    return message
  },
}

/** Closes all that is in the window which the user is in. */
const closeWindow = async () => {
  const tabs = await chrome.tabs.query({ currentWindow: true })
  await chrome.tabs.remove(tabs.map(({ id }) => id))
}

/**
 * The keys are the messages that the listener below accepts, so a new group needs an entry here
 * before a page can ask for it.
 */
const groups = {
  window: { closeWindow },
  pages: checks,
  answers: answerChecks,
  tabs: { tabs: checkTabs },
  profile: profileChecks,
  requests: requestChecks,
}

/**
 * The count is read from the profile's storage each time, so it goes on after the worker stops. A
 * private profile is told by the ending, as in `Visit 1, in private`.
 */
const count = async () => {
  const { visits = 0 } = await chrome.storage.local.get("visits")
  await chrome.storage.local.set({ visits: visits + 1 })
  return `Visit ${visits + 1}${chrome.extension.inIncognitoContext ? ", in private" : ""}`
}

// `true` keeps the channel open for a response that comes later; without it the sender would get
// none. A message that is neither `count` nor a group's name gets `false` and is left to other
// listeners.
chrome.runtime.onMessage.addListener((message, sender, respond) => {
  if (message === "count") count().then(respond)
  if (message === "count") return true
  const checks = groups[message]
  if (checks === undefined) return false
  const run = async () => {
    const rows = {}
    // `catch` is called on what a check gives, so each must return a promise. A failure becomes
    // the error's text in its row, and the rest still run.
    for (const [name, check] of Object.entries(checks)) rows[name] = await check(sender).catch(String)
    return rows
  }
  run().then(respond)
  return true
})
