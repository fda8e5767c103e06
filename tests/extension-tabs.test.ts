/*
 * Starts a browser with one small extension in its folder and checks how the extension's own pages
 * behave as tabs: when they are left, brought to the front, put to sleep, walked through in
 * history or closed with the browser. The pages tell what happens to them through document.title,
 * so the tests read their results from the tabs in the browser's state. Commands go either to the
 * browser through send or, as code, to the extension's worker through ask. One browser serves the
 * tests, and its tabs are closed after each of them.
 */
import { setTimeout } from "node:timers/promises"
import type { BrowserState, TabId } from "@ferrune/protocol"
import { afterEach, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
/**
 * Both take a function, not the browser itself: it is assigned only in setUp, and the last test
 * replaces it.
 */
const user = userOf(() => browser)
const questions = questionsOf(() => browser)
let browser: DrivenBrowser

/**
 * The field covers the whole page, so a click at 700, 400 lands in it.
 */
const FIELD = `<textarea autofocus style="position: fixed; inset: 0; width: 100%; height: 100%"></textarea>`

const setUp = async () => {
  // The files must be in place before the browser starts. The worker's code runs again whenever
  // the worker starts, so one that was stopped for idleness would open another plain.html in the
  // middle of a test; its regular API call keeps it awake.
  placeExtension(
    folder.path,
    "abcdefghijklmnopabcdefghijklmnop",
    {
      name: "Notes",
      permissions: ["storage"],
      background: { service_worker: "worker.js" },
      options_page: "plain.html",
    },
    {
      "worker.js": `
        setInterval(chrome.runtime.getPlatformInfo, 10_000)
        chrome.tabs.create({ url: "plain.html" })`,
      "plain.html": `<title>Plain</title>${FIELD}<script src="plain.js"></script>`,
      "plain.js": `const [field] = document.getElementsByTagName("textarea")
        field.oninput = () => { document.title = field.value }`,
      "routes.html": `<title>Routes</title><body style="height: 100vh"><script src="routes.js"></script>`,
      "routes.js": `const tell = (how) => { document.title = how + " " + location.search + location.hash + " " + history.state }
        if (location.search) tell("loaded")
        const steps = [
          () => history.pushState(1, "", "?one"),
          () => { location.hash = "two" },
          () => { location.hash = "three" },
        ]
        onclick = () => {
          steps.shift()?.()
          tell("at")
        }
        onpopstate = () => tell("at")`,
      "saved.html": `<title>Saved</title><script src="saved.js"></script>`,
      "saved.js": `onpagehide = () => { chrome.storage.local.set({ kept: "yes" }) }`,
      "note.html": `<title>Note</title>${FIELD}<script src="plain.js"></script><script src="note.js"></script>`,
      "note.js": `onbeforeunload = (event) => field.value && event.preventDefault()`,
    },
  )
  browser = await DrivenBrowser.start(folder.path)
  // The worker opens this tab by itself. Closing tabs before it is there would let it turn up in
  // the first test.
  await untilShown("Plain")
  await browser.closeTabs()
}
const tearDown = async () => {
  await browser.quit()
  folder.remove()
}
share(setUp, tearDown)
afterEach(() => browser.closeTabs())

const shownTab = ({ tabs, activeTabId }: BrowserState) => tabs.find(({ id }) => id === activeTabId)
/**
 * Waits for the active tab to have exactly this title; a tab in the background doesn't count. The
 * state that comes back passed that check, so it has a shown tab.
 */
const untilShown = async (title: string): Promise<TabId> =>
  shownTab(await browser.until(title, (state) => shownTab(state)?.title === title))!.id

/**
 * The page's name gives both its file and its title: "note" opens note.html and waits for "Note".
 * A new page needs a title that fits.
 */
const open = async (page: string): Promise<TabId> => {
  const code = `chrome.tabs.create({ url: "${page}.html" })`
  await browser.ask({ _tag: "RunInWorker", name: "Notes", code })
  const id = await untilShown(page[0]!.toUpperCase() + page.slice(1))
  // Its title is there before it takes clicks.
  await setTimeout(1_000)
  return id
}

const write = async (text: string): Promise<void> => {
  // A click or a key may come too early, so the whole round is repeated, typing included. The text
  // can therefore end up in the field more than once.
  await vi.waitFor(async () => {
    await user.click(700, 400)
    await user.type(text)
    await setTimeout(300)
    expect(shownTab(await browser.state())?.title).toContain(text)
  }, PATIENCE)
}

test("an extension's page is asked before it is left", async () => {
  const id = await open("note")
  await write("ab")
  const departures = [
    () => browser.send({ _tag: "CloseTab", id }),
    () => browser.send({ _tag: "RunAction", id: "Reload" }),
    () => browser.send({ _tag: "NavigateTab", id, input: "about:blank" }),
  ]
  for (const leave of departures) {
    // The page objects only while its field has text. Writing again after "Stay" shows that it
    // still takes input.
    await leave()
    expect(await questions.answer("Stay")).toContain("Leave this site?")
    await write("c")
  }
  // A reload or another address would have emptied the field. With one "c" for each of the three
  // departures the title is "abccc"; repeated typing may add more.
  expect((await browser.state()).tabs[0]?.title).toMatch(/^abc+$/)
  await browser.send({ _tag: "CloseTab", id })
  await questions.answer("Leave")
  await browser.until("no tabs", ({ tabs }) => tabs.length === 0)
})

test("an extension that opens what isn't a page is never given the user's tab for it", async () => {
  await open("routes")
  // Compares the new tab's id with those from before the call, so a tab that was taken over shows
  // as "the user's". An id of -1 stands for no tab.
  const create = (url: string) =>
    browser.ask({
      _tag: "RunInWorker",
      name: "Notes",
      code: `chrome.tabs.query({}).then(async (before) => {
        const { id } = await chrome.tabs.create({ url: "${url}" })
        return id === -1 ? "none" : before.some((tab) => tab.id === id) ? "the user's" : "new"
      })`,
    })
  const tabs = []
  // One after the other, so that each call counts the tabs of the earlier ones among those from
  // before.
  for (const url of ["chrome://newtab", "chrome://settings", "mailto:a@b.example"]) tabs.push(await create(url))
  expect(tabs).toEqual(["new", "new", "none"])
  expect(await create("data:text/html,<title>Written</title>")).toBe("new")
  await untilShown("Written")
})

test("an extension's options that are open already come to the front", async () => {
  const code = "chrome.runtime.openOptionsPage().then(() => 1)"
  const openOptions = () => browser.ask({ _tag: "RunInWorker", name: "Notes", code })
  await openOptions()
  const id = await untilShown("Plain")
  // Another tab has to take the front, or the second call would have nothing to change.
  await open("routes")
  await openOptions()
  expect(await untilShown("Plain")).toBe(id)
  expect((await browser.state()).tabs).toHaveLength(2)
})

test("an extension's page in which the user wrote can't be put to sleep, and others can", async () => {
  await open("plain")
  await write("ab")
  await open("routes")
  await open("saved")
  // Opening "saved" last leaves the other two inactive. A discarded tab gives its title and a
  // refused one "held"; the later tab, "Routes", is listed first.
  const code = `chrome.tabs.query({ active: false }).then((tabs) =>
    Promise.all(tabs.map(({ id }) => chrome.tabs.discard(id).then(({ title }) => title, () => "held"))))`
  expect(await browser.ask({ _tag: "RunInWorker", name: "Notes", code })).toEqual(["Routes", "held"])
})

test("the places within an extension's page are in its tab's history", async () => {
  await open("routes")
  const place = async () => shownTab(await browser.state())?.title
  // Each click takes one step and then writes the place and its state. The first pushes state 1;
  // setting a hash makes an entry whose state is null.
  for (const next of ["at ?one 1", "at ?one#two null", "at ?one#three null"]) {
    await user.click(700, 400)
    await eventually(place, next)
  }
  // "loaded" comes from a fresh load, "at" from a move within the page. At the first entry search
  // and hash are empty, and document.title folds the two spaces left between "at" and "null" into
  // one.
  const steps = [
    ["Reload", "loaded ?one#three null"],
    ["GoBack", "at ?one#two null"],
    ["GoBack", "at ?one 1"],
    ["GoBack", "at null"],
    ["GoForward", "at ?one 1"],
  ] as const
  for (const [id, there] of steps) {
    await browser.send({ _tag: "RunAction", id })
    await eventually(place, there)
  }
})

test("what an extension's page saves as the browser ends is there after the next start", async () => {
  await open("saved")
  await browser.quit()
  // Assigned to the shared variable, so that the clean-up after the test reaches the new browser.
  browser = await DrivenBrowser.start(folder.path)
  const code = `chrome.storage.local.get("kept").then(({ kept }) => kept)`
  // The worker may not be ready right after the start, so the question is repeated.
  await vi.waitFor(
    async () => expect(await browser.ask({ _tag: "RunInWorker", name: "Notes", code })).toBe("yes"),
    PATIENCE,
  )
})
