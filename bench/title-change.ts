import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { DrivenBrowser, freshFolder } from "../tests/driver.ts"
import { plainChromium } from "./beside/plain-chromium.ts"
import { startObeyingPage } from "./title/obeying-page.ts"
import { type Spent, spentIn, total } from "./title/processor-time.ts"

/**
 * What a page that changes its title costs all processes together, in a window with 1,000 tabs. A change by itself wakes
 * each of them and is drawn; in a burst, several share that. Plain Chromium with one tab shows what the machine allows.
 */

const GOAL_MS = 4
/** Processor time in a second of a browser that has finished starting. */
const QUIET_MS = 40

type Pace = { readonly changes: number; readonly pauseMs: number }
const ALONE: Pace = { changes: 30, pauseMs: 300 }
const BURST: Pace = { changes: 200, pauseMs: 40 }

const RETITLE = "document.title = 'Title ' + at"
const RELABEL = "text.firstChild.data = 'Title ' + at"

interface Measured {
  readonly root: number
  readonly run: (code: string) => Promise<void>
  /** The processes that their command line doesn't tell apart. */
  readonly names: ReadonlyMap<number, string>
}

const roleOf = ({ pid, command }: Spent, { names }: Measured): string => {
  if (command.includes("--type=gpu-process")) return "display"
  return names.get(pid) ?? (command.includes("--type=renderer") ? "pages" : "Chromium")
}

const untilQuiet = async (root: number) => {
  for (let tries = 0; tries < 30; tries++) if (total(await spentIn(root, 1000)) < QUIET_MS) return
}

/** Prints the cost of each change, beyond what its timer costs by itself. */
const measure = async (name: string, measured: Measured, change: string, { changes, pauseMs }: Pace) => {
  const spentOn = async (work: string) => {
    await untilQuiet(measured.root)
    const repeat = `{ let at = 0; const timer = setInterval(() => { ${work}; if (++at === ${changes}) clearInterval(timer) }, ${pauseMs}) }`
    const [spent] = await Promise.all([spentIn(measured.root, changes * pauseMs + 500), measured.run(repeat)])
    return spent
  }
  const busy = await spentOn(change)
  const idle = (await spentOn("globalThis.count = at")).map((one) => ({ ...one, milliseconds: -one.milliseconds }))
  const each = (spent: ReadonlyArray<Spent>) => (total(spent) / changes).toFixed(1)
  const parts = [...Map.groupBy([...busy, ...idle], (one) => roleOf(one, measured))]
  const told = parts.map(([role, spent]) => `${role} ${each(spent)}`).join(", ")
  console.log(`  ${name}: ${each([...busy, ...idle])} ms (${told})`)
}

const measureTitles = async (measured: Measured) => {
  await measure(`a title change in a burst, one every ${BURST.pauseMs} ms`, measured, RETITLE, BURST)
  await measure("a title change by itself", measured, RETITLE, ALONE)
}

const savedTabs = (count: number, shown: string) =>
  Array.from({ length: count }, (_, at) => ({
    url: at === 0 ? shown : `https://site-${at}.example/page`,
    zone: at % 10 === 0 ? "Pinned" : "Today",
    title: `Saved ${at}`,
    lastShown: Date.now(),
    active: at === 0 || undefined,
  }))

/** Renderers look alike from outside: the window's is the one that works when the window is given work. */
const windowProcess = async (browser: DrivenBrowser): Promise<number> => {
  const work = "for (const end = Date.now() + 2000; Date.now() < end; );"
  const [spent] = await Promise.all([spentIn(browser.processId, 2000), browser.run(work)])
  return spent.toSorted((a, b) => b.milliseconds - a.milliseconds)[0]!.pid
}

const inFerrune = async (count: number) => {
  const [folder, page] = [freshFolder(), await startObeyingPage()]
  writeFileSync(join(folder.path, "sidebar.json"), JSON.stringify(savedTabs(count, page.url)))
  const browser = await DrivenBrowser.start(folder.path)
  await browser.untilShown("Page shown")
  const root = browser.processId
  const names = new Map([
    [root, "main process"],
    [await windowProcess(browser), "window"],
  ])
  console.log(`Ferrune, ${count} tabs`)
  await measureTitles({ root, names, run: page.run })
  await browser.quit()
  folder.remove()
  page.close()
}

const inPlainChromium = async () => {
  const [folder, page] = [freshFolder(), await startObeyingPage()]
  const browser = plainChromium.start(folder.path, page.url)
  await page.run("")
  const measured = { root: browser.processId, names: new Map(), run: page.run }
  console.log("Plain Chromium, one tab")
  await measureTitles(measured)
  await measure("only drawing one new text in a page", measured, RELABEL, ALONE)
  await browser.quit()
  folder.remove()
  page.close()
}

console.log(`Processor time in all processes; the goal for a title change is ${GOAL_MS} ms`)
await inFerrune(1000)
await inFerrune(10)
await inPlainChromium()
