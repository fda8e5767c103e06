import { spawn } from "node:child_process"
import { once } from "node:events"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { BrowserState, Tab } from "@ferrune/protocol"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"

let site: Awaited<ReturnType<typeof startSite>>
let folder: ReturnType<typeof freshFolder>
let browser: DrivenBrowser | undefined

beforeAll(async () => {
  site = await startSite()
})
afterAll(() => site.close())
beforeEach(() => {
  folder = freshFolder()
})
afterEach(async () => {
  await browser?.quit("SIGKILL")
  browser = undefined
  folder.remove()
})

const start = async (...args: ReadonlyArray<string>) => {
  browser = await DrivenBrowser.start(folder.path, ...args)
  return browser
}

const titles = ({ tabs }: BrowserState) => tabs.map(({ title }) => title)
const activeTab = ({ tabs, activeTabId }: BrowserState): Tab => {
  const tab = tabs.find(({ id }) => id === activeTabId)
  if (tab === undefined) throw new Error("No tab is shown")
  return tab
}
const isSettled = (state: BrowserState) => state.tabs.every((tab) => !tab.loading && !tab.waking)

test("tabs open, go to other pages and back, close, and come back as they were", async () => {
  const first = await start()
  await first.send({ _tag: "OpenTab", input: site.url("one") })
  await first.send({ _tag: "OpenTab", input: site.url("two") })
  const opened = await first.until("two pages", (state) => isSettled(state) && titles(state).length === 2)
  expect(titles(opened)).toEqual(["Page two", "Page one"])
  await first.untilShown("Page one")

  const { id } = activeTab(opened)
  await first.send({ _tag: "NavigateTab", id, input: site.url("three") })
  const moved = await first.until("the third page", (state) => activeTab(state).title === "Page three")
  expect(activeTab(moved)).toMatchObject({ canGoBack: true, canGoForward: false })
  await first.send({ _tag: "RunAction", id: "CloseTab" })
  await first.until("one tab", ({ tabs }) => tabs.length === 1)
  await first.send({ _tag: "RunAction", id: "ReopenClosedTab" })
  await first.until("the closed tab again", (state) => titles(state)[0] === "Page three" && isSettled(state))
  expect(await first.quit()).toBe(0)

  const second = await start()
  const restored = await second.until("the restored page", (state) => isSettled(state) && !activeTab(state).asleep)
  expect(titles(restored)).toEqual(["Page three", "Page one"])
  expect(restored.tabs.map(({ asleep }) => asleep)).toEqual([false, true])
  await second.send({ _tag: "RunAction", id: "GoBack" })
  await second.until("the page before", (state) => activeTab(state).title === "Page two")
})

test("a start that fails says why, and ends with status 1", async () => {
  const script = join(import.meta.dirname, "..", "apps", "shell", "src", "main.ts")
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
  const child = spawn(process.execPath, [script], {
    stdio: "ignore",
    env: { ...environment, VESK_PROFILE_DIR: folder.path, FERRUNE_CHROMIUM: process.execPath },
  })
  expect(await once(child, "exit")).toEqual([1, null])
  expect(readFileSync(join(folder.path, "logs", "startup-error.log"), "utf8")).toContain("Chromium did not start")
})
