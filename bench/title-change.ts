import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/**
 * What a page that changes its title costs each process, in a window with 1,000 tabs. A title that can be seen costs a
 * frame as well, however few tabs there are: the same with ten tabs, and a frame by itself, tell that apart.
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

const ROLES = ["main process", "Chromium", "window", "page", "display"] as const
type Role = (typeof ROLES)[number]
type Cost = Readonly<Record<Role, number>>

const costBy = (of: (role: Role) => number) => Object.fromEntries(ROLES.map((role) => [role, of(role)])) as Cost
const total = (cost: Cost) => ROLES.reduce((sum, role) => sum + cost[role], 0)

interface Process {
  readonly command: string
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
          const command = readFileSync(`/proc/${pid}/cmdline`, "utf8")
          return [
            [Number(pid), { command, parent: fields[1]!, milliseconds: (ticks * 1000) / TICKS_PER_SECOND }] as const,
          ]
        } catch {
          return []
        }
      }),
  )

const processesOf = ({ processId }: DrivenBrowser): ReadonlyMap<number, Process> => {
  const all = processes()
  const belongs = (pid: number): boolean => pid === processId || (all.has(pid) && belongs(all.get(pid)!.parent))
  return new Map([...all].filter(([pid]) => belongs(pid)))
}

/** Renderers look alike from outside: the window's is the one that works when the window is given work. */
const windowProcess = async (browser: DrivenBrowser): Promise<number> => {
  const before = processesOf(browser)
  await browser.run("for (const end = Date.now() + 2000; Date.now() < end; );")
  const gain = ([pid, { milliseconds }]: [number, Process]) =>
    milliseconds - (before.get(pid)?.milliseconds ?? milliseconds)
  return [...processesOf(browser)].sort((a, b) => gain(b) - gain(a))[0]![0]
}

type Measured = { readonly browser: DrivenBrowser; readonly window: number }

const roleOf = (pid: number, { command }: Process, { browser, window }: Measured): Role => {
  if (pid === browser.processId) return "main process"
  if (pid === window) return "window"
  if (command.includes("--type=gpu-process")) return "display"
  return command.includes("--type=renderer") ? "page" : "Chromium"
}

/** The processor time of the browser's processes so far. */
const spent = (measured: Measured): Cost => {
  const byRole = Map.groupBy(processesOf(measured.browser), ([pid, process]) => roleOf(pid, process, measured))
  return costBy((role) => (byRole.get(role) ?? []).reduce((sum, [, { milliseconds }]) => sum + milliseconds, 0))
}

const spentIn = async (measured: Measured, milliseconds: number) => {
  const before = spent(measured)
  await wait(milliseconds)
  const after = spent(measured)
  return costBy((role) => after[role] - before[role])
}

const untilQuiet = async (measured: Measured) => {
  for (let tries = 0; tries < 30; tries++) if (Math.abs(total(await spentIn(measured, 1000))) < QUIET_MS) return
}

/** Prints the cost of each change, beyond what its timer costs by itself. */
const measure = async (name: string, measured: Measured, run: (code: string) => Promise<unknown>, change: string) => {
  const costOf = async (work: string) => {
    await untilQuiet(measured)
    const repeat = `{ let at = 0; const timer = setInterval(() => { ${work}; if (++at === ${CHANGES}) clearInterval(timer) }, ${PAUSE_MS}) }`
    const [cost] = await Promise.all([spentIn(measured, CHANGES * PAUSE_MS + 500), run(repeat)])
    return cost
  }
  const busy = await costOf(change)
  const idle = await costOf("globalThis.count = at")
  const cost = costBy((role) => (busy[role] - idle[role]) / CHANGES)
  const parts = ROLES.map((role) => `${role} ${cost[role].toFixed(1)}`).join(", ")
  console.log(`${name} takes ${total(cost).toFixed(1)} ms of processor time (${parts})`)
}

for (const count of [1000, 10]) {
  const folder = freshFolder()
  writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(savedTabs(count)))
  const browser = await DrivenBrowser.start(folder.path)
  const { activeTabId } = await browser.until("the shown page", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page shown"),
  )
  const measured = { browser, window: await windowProcess(browser) }
  const inPage = (code: string) => browser.runInPage(activeTabId ?? "", code)
  const retitle = "document.title = 'Title ' + at"
  await measure(`${count} tabs: a title change`, measured, inPage, retitle)
  if (count === 1000) {
    await browser.run(`document.querySelector(".tab-list").scrollTop = 10_000`)
    await measure(`${count} tabs: a title change in a row out of sight`, measured, inPage, retitle)
  } else {
    const relabel = `document.querySelector(".tab.active .label").firstChild.data = 'Title ' + at`
    await measure("Only drawing a new text, without page or state,", measured, (code) => browser.run(code), relabel)
  }
  await browser.quit()
  folder.remove()
}
site.close()
