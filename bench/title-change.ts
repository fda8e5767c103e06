import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/**
 * What a page that changes its title costs all processes together, in a window with 1,000 tabs. A title that can be seen
 * costs a frame as well, however few tabs there are: the same with ten tabs tells that apart.
 */

const CHANGES = 200
const PAUSE_MS = 40
const TICKS_PER_SECOND = 100
/** Processor time in a second of a browser that has finished starting. */
const QUIET_MS = 100

const site = await startSite()

const savedTabs = (count: number) =>
  Array.from({ length: count }, (_, at) => ({
    url: at === 0 ? site.url("shown") : `https://site-${at}.example/page`,
    zone: at % 10 === 0 ? "Pinned" : "Today",
    title: `Saved ${at}`,
    lastShown: Date.now(),
    active: at === 0 || undefined,
  }))

interface Process {
  readonly parent: number
  readonly milliseconds: number
}

const processes = (): ReadonlyMap<number, Process> =>
  new Map(
    readdirSync("/proc")
      .filter((name) => /^\d+$/.test(name))
      .flatMap((pid) => {
        try {
          const fields = readFileSync(`/proc/${pid}/stat`, "utf8")
            .replace(/^.*\) /, "")
            .split(" ")
            .map(Number)
          const ticks = fields[11]! + fields[12]!
          return [[Number(pid), { parent: fields[1]!, milliseconds: (ticks * 1000) / TICKS_PER_SECOND }] as const]
        } catch {
          return []
        }
      }),
  )

/** The processor time of the browser's processes so far. */
const spent = (root: number) => {
  const all = processes()
  const belongs = (pid: number): boolean => pid === root || (all.has(pid) && belongs(all.get(pid)!.parent))
  return [...all].filter(([pid]) => belongs(pid)).reduce((sum, [, { milliseconds }]) => sum + milliseconds, 0)
}

const spentIn = async ({ processId }: DrivenBrowser, milliseconds: number) => {
  const before = spent(processId)
  await wait(milliseconds)
  return spent(processId) - before
}

const untilQuiet = async (browser: DrivenBrowser) => {
  for (let tries = 0; tries < 30; tries++) if (Math.abs(await spentIn(browser, 1000)) < QUIET_MS) return
}

/** For each change, beyond what the page's timer costs by itself. */
const costOfChange = async (browser: DrivenBrowser, tab: string) => {
  const costOf = async (work: string) => {
    await untilQuiet(browser)
    const repeat = `{ let at = 0; const timer = setInterval(() => { ${work}; if (++at === ${CHANGES}) clearInterval(timer) }, ${PAUSE_MS}) }`
    const [cost] = await Promise.all([spentIn(browser, CHANGES * PAUSE_MS + 500), browser.runInPage(tab, repeat)])
    return cost
  }
  const busy = await costOf("document.title = 'Title ' + at")
  return ((busy - (await costOf("globalThis.count = at"))) / CHANGES).toFixed(2)
}

for (const count of [1000, 10]) {
  const folder = freshFolder()
  writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(savedTabs(count)))
  const browser = await DrivenBrowser.start(folder.path)
  const { activeTabId } = await browser.until("the shown page", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page shown"),
  )
  const cost = await costOfChange(browser, activeTabId ?? "")
  console.log(`${count} tabs: a title change takes ${cost} ms of processor time`)
  await browser.quit()
  folder.remove()
}
site.close()
