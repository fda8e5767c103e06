/*
 * Starts the whole browser, works with its tabs, ends it and starts it again to see what was kept.
 * Each test gets a fresh folder, and each start within a test uses that same folder, so a second
 * start finds what the first one left there. The tests send commands and wait for a state that
 * fits before they send the next. The last one runs the shell's script directly with a Chromium
 * that can't start.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState, Tab, TabId } from "@ferrune/protocol"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"

let site: Awaited<ReturnType<typeof startSite>>
let folder: ReturnType<typeof freshFolder>
let browser: DrivenBrowser | undefined

beforeAll(async () => {
  // As most people see it.
  vi.stubEnv("FERRUNE_TEST_MOTION", "1")
  site = await startSite()
})
afterAll(() => site.close())
beforeEach(() => {
  folder = freshFolder()
})
afterEach(async () => {
  // Ends whatever the test started last, also when it failed half way. A test that never calls
  // start leaves browser undefined, so there is nothing to end.
  await browser?.quit("SIGKILL")
  // Without this, the browser of one test would be ended again after a later test that starts
  // none.
  browser = undefined
  folder.remove()
})

/**
 * Keeps the browser in the shared variable so that afterEach can end it, and returns it so that
 * tests can hold a first and a second one by name.
 */
const start = async (...args: ReadonlyArray<string>) => {
  browser = await DrivenBrowser.start(folder.path, ...args)
  return browser
}

const titles = ({ tabs }: BrowserState) => tabs.map(({ title }) => title)
/**
 * Throws when no tab is active, so callers can read the tab's fields without a check of their own.
 */
const activeTab = ({ tabs, activeTabId }: BrowserState): Tab => {
  const tab = tabs.find(({ id }) => id === activeTabId)
  if (tab === undefined) throw new Error("No tab is shown")
  return tab
}
const isSettled = (state: BrowserState) => state.tabs.every((tab) => !tab.loading && !tab.waking)
/** The tabs in the sidebar's order, all of them done with loading. */
const shows =
  (...names: ReadonlyArray<string>) =>
  (state: BrowserState) =>
    isSettled(state) && titles(state).join() === names.map((name) => `Page ${name}`).join()

test("tabs open, go to other pages and back, close, and come back as they were", async () => {
  const first = await start()
  await first.send({ _tag: "OpenTab", input: site.url("one") })
  await first.send({ _tag: "OpenTab", input: site.url("two") })
  // The newer tab stands first: "one" was opened before "two", and the order is two, one.
  const opened = await first.until("two pages", shows("two", "one"))
  await first.untilShown("Page one")

  // The active tab is the one with page two. Going on to page three gives it a page to go back to,
  // which is used again after the restart.
  const { id } = activeTab(opened)
  await first.send({ _tag: "NavigateTab", id, input: site.url("three") })
  const moved = await first.until("the third page", (state) => activeTab(state).title === "Page three")
  expect(activeTab(moved)).toMatchObject({ canGoBack: true, canGoForward: false })
  await first.send({ _tag: "RunAction", id: "CloseTab" })
  await first.until("one tab", ({ tabs }) => tabs.length === 1)
  await first.send({ _tag: "RunAction", id: "ReopenClosedTab" })
  await first.until("the closed tab again", shows("three", "one"))
  // The first browser has to be gone before the next start uses the same folder; status 0 means
  // that it ended by itself.
  expect(await first.quit()).toBe(0)

  const second = await start()
  const restored = await second.until("the restored pages", shows("three", "one"))
  // After a restart the active tab is awake and the other one sleeps. A sleeping tab still passes
  // isSettled, which asks about loading and waking but not about sleep.
  expect(restored.tabs.map(({ asleep }) => asleep)).toEqual([false, true])
  // Page two was visited before the restart, so this works only if the tab's history came back
  // with it.
  await second.send({ _tag: "RunAction", id: "GoBack" })
  await second.until("the page before", (state) => activeTab(state).title === "Page two")
})

test("a pinned tab sleeps when it is closed, wakes where it was, and stands beside another after a restart", async () => {
  const first = await start()
  await first.send({ _tag: "OpenTab", input: site.url("kept") })
  await first.send({ _tag: "OpenTab", input: site.url("today") })
  const opened = await first.until("two pages", shows("today", "kept"))
  // The newest tab is first, hence today before kept. The cast tells the compiler that there are
  // two ids.
  const [today, kept] = opened.tabs.map(({ id }) => id) as [TabId, TabId]
  await first.send({ _tag: "MoveTab", id: kept, zone: "Pinned", index: 0 })
  await first.send({ _tag: "SelectTab", id: kept })
  await first.send({ _tag: "NavigateTab", id: kept, input: site.url("further") })
  await first.until("the next page", (state) => activeTab(state).title === "Page further" && isSettled(state))

  await first.send({ _tag: "CloseTab", id: kept })
  // A pinned tab isn't removed by CloseTab: it stays in the list with its title and history, and
  // sleeps.
  const asleep = await first.until("the pinned tab asleep", ({ tabs }) => tabs.some((tab) => tab.asleep))
  expect(asleep.tabs).toMatchObject([
    { id: kept, zone: "Pinned", title: "Page further", canGoBack: true },
    { id: today, asleep: false },
  ])
  await first.send({ _tag: "SelectTab", id: kept })
  await first.until("the pinned tab awake", (state) => activeTab(state).id === kept && isSettled(state))
  // Asks the page itself, since the state had this title even while the tab slept.
  expect(await first.runInPage(kept, "document.title")).toBe("Page further")

  await first.send({ _tag: "SplitWithTab", id: today, side: "Right" })
  await first.until("a split view", ({ splits }) => splits.length === 1)
  expect(await first.quit()).toBe(0)

  const second = await start()
  const restored = await second.until("both pages", shows("further", "today"))
  // The two tabs of a split are both awake after the restart, unlike a lone tab in the background,
  // and the tab from today is now Pinned like the one that it stands beside.
  expect(restored.tabs.map(({ zone, asleep }) => [zone, asleep])).toEqual([
    ["Pinned", false],
    ["Pinned", false],
  ])
  expect(restored.splits).toMatchObject([{ tabs: restored.tabs.map(({ id }) => id), sizes: [0.5, 0.5] }])
})

test("a start that fails says why, and ends with status 1", async () => {
  const script = join(import.meta.dirname, "..", "apps", "shell", "src", "main.ts")
  // Node takes the place of Chromium here, so no browser can come up, and the variables that name
  // a display are left out.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
  const child = spawn(process.execPath, [script], {
    stdio: "ignore",
    env: { ...environment, VESK_PROFILE_DIR: folder.path, FERRUNE_CHROMIUM: process.execPath },
  })
  // The event gives the status and the signal: 1 and null mean that the process ended by itself
  // and wasn't killed.
  expect(await once(child, "exit")).toEqual([1, null])
  expect(readFileSync(join(folder.path, "logs", "startup-error.log"), "utf8")).toContain("Chromium did not start")
})
