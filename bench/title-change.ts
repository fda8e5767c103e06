import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/** What a page that changes its title costs all processes together, in a window with 1,000 tabs. */

const TABS = 1000
const CHANGES = 200
const PAUSE_MS = 40
const TICKS_PER_SECOND = 100

const folder = freshFolder()
const site = await startSite()
const tabs = Array.from({ length: TABS }, (_, at) => ({
  url: at === 0 ? site.url("shown") : `https://site-${at}.example/page`,
  zone: at % 10 === 0 ? "Pinned" : "Today",
  title: `Page ${at}`,
  favicon: `https://site-${at}.example/favicon.ico`,
  lastShown: Date.now(),
  active: at === 0 || undefined,
}))
writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(tabs))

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

const browser = await DrivenBrowser.start(folder.path)
const { activeTabId } = await browser.until("the shown page", (state) =>
  state.tabs.some((tab) => tab.title === "Page shown"),
)
await wait(3000)

const costOf = async (code: string) => {
  const before = spent(browser.processId)
  await browser.runInPage(activeTabId ?? "", code)
  await wait(CHANGES * PAUSE_MS + 500)
  return spent(browser.processId) - before
}
const every = (work: string) =>
  `{ let at = 0; const timer = setInterval(() => { ${work}; if (++at === ${CHANGES}) clearInterval(timer) }, ${PAUSE_MS}) }`

const idle = await costOf(every("globalThis.count = at"))
const busy = await costOf(every("document.title = 'Title ' + at"))
console.log(
  `A title change takes ${((busy - idle) / CHANGES).toFixed(2)} ms of processor time (idle: ${idle} ms, busy: ${busy} ms)`,
)

await browser.quit()
folder.remove()
site.close()
