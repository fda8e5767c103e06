/*
 * Starts two browsers on fresh folders, one bare and one with three extensions, and lets both load
 * pages from a small local server. Page loads are timed alternately in the two, then tab switches
 * in one after the other, then memory growth in the extended one alone. Loading and switching
 * close their tabs when done, so the next phase begins with an empty list. The figures are printed
 * before the limits are checked, so a run that fails still shows its numbers.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder } from "../tests/driver.ts"

/** What three extensions cost, one of them a blocker: the load of a page full of scripts, switching, and 200 tabs. */

const SCRIPTS = 300
/**
 * The first 30 of the 300 scripts are asked for under `/ads/`, so 270 run where the blocker works.
 */
const BLOCKED = 30
const RULES = 18_000
const LOADS = 9
const SWITCHES = 20
/**
 * Best a multiple of 5, since tabs are closed after each fifth: with 203, the last three would
 * still be open when memory is read.
 */
const TABS = Number(process.env.TABS ?? 200)
const WARMING_TABS = 10
const SETTLING_MS = 3000
const MOST_MEGABYTES = 5
const MOST_SLOWDOWN = 1.1

/**
 * Each script adds one to a counter, by which `load` learns how many ran. The title repeats the
 * path without its slash, and `open` recognises the page by it.
 */
const site = createServer(({ url = "/" }, response) => {
  if (url.endsWith(".js"))
    return response.setHeader("content-type", "text/javascript").end("globalThis.ran = (globalThis.ran ?? 0) + 1")
  response.setHeader("content-type", "text/html")
  const scripts = Array.from(
    { length: SCRIPTS },
    (_, at) => `<script src="/${at < BLOCKED ? "ads" : "own"}/${at}.js"></script>`,
  )
  response.end(`<title>Page ${url.slice(1)}</title>${url.startsWith("/full") ? scripts.join("") : url}`)
}).listen(0, "127.0.0.1")
const urlOf = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}/${path}`

const WORKER = `
  chrome.tabs.onUpdated.addListener(() => {})
  chrome.runtime.onMessage.addListener((_message, _sender, respond) => respond("heard"))`

/** A folder's files, as an extension that is installed there. */
const putExtension = (folder: string, letter: string, manifest: object, files: Record<string, string>): void => {
  // Chromium's extension ids are 32 letters from a to p, so a repeated letter within that range
  // makes a valid one.
  const place = join(folder, "Extensions", letter.repeat(32), "1.0")
  mkdirSync(place, { recursive: true })
  const scripts = [{ matches: ["<all_urls>"], js: ["content.js"], all_frames: true }]
  const common = {
    manifest_version: 3,
    name: letter,
    version: "1.0",
    background: { service_worker: "worker.js" },
    content_scripts: scripts,
  }
  // Later entries win: `files` may replace a default file, as `manifest` may replace a common key.
  const all = {
    "manifest.json": JSON.stringify({ ...common, ...manifest }),
    "worker.js": WORKER,
    "content.js": 'chrome.runtime.sendMessage("")',
    ...files,
  }
  for (const [name, text] of Object.entries(all)) writeFileSync(join(place, name), text)
}

/**
 * Ids must differ, so these run from 2 to 18,001 and leave 1 for the rule below. None matches a
 * script of the site; they are there to be searched.
 */
const rules = Array.from({ length: RULES }, (_, at) => ({
  id: at + 2,
  condition: { urlFilter: at % 3 === 0 ? `/banner-${at}/*` : `||tracker-${at}.example^` },
  action: { type: "block" },
}))
rules.push({ id: 1, condition: { urlFilter: "/ads/" }, action: { type: "block" } })

const start = async (hasExtensions: boolean) => {
  const folder = freshFolder()
  if (hasExtensions) {
    putExtension(folder.path, "a", { permissions: ["tabs"] }, {})
    putExtension(folder.path, "b", { permissions: ["storage"] }, {})
    const declared = { rule_resources: [{ id: "all", enabled: true, path: "rules.json" }] }
    const manifest = { permissions: ["declarativeNetRequest"], declarative_net_request: declared }
    putExtension(folder.path, "c", manifest, { "rules.json": JSON.stringify(rules) })
  }
  const browser = await DrivenBrowser.start(folder.path)
  const open = async (path: string): Promise<string> => {
    await browser.send({ _tag: "OpenTab", input: urlOf(path) })
    // The title must match in full, so a path may not be opened twice while its first tab is
    // there, or the older tab would be found.
    const isThere = ({ title, waking, loading }: { title: string; waking: boolean; loading: boolean }) =>
      title === `Page ${path}` && !waking && !loading
    for (;;) {
      const tab = (await browser.state()).tabs.find(isThere)
      if (tab) return tab.id
      await wait(20)
    }
  }
  const closeAll = async () => {
    for (const { id } of (await browser.state()).tabs) await browser.send({ _tag: "CloseTab", id })
    await browser.until("no tabs", ({ tabs }) => tabs.length === 0)
  }
  return { browser, open, closeAll, end: () => browser.quit().finally(folder.remove) }
}

type Started = Awaited<ReturnType<typeof start>>

/**
 * With an even count this is the upper of the two middle values: index 10 of 20 switches. Without
 * values it is 0.
 */
const median = (values: ReadonlyArray<number>) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

let loads = 0
/**
 * The time comes from the page's own clock, counted from the start of its navigation, so the
 * polling in `open` doesn't blur it.
 */
const load = async ({ browser, open, closeAll }: Started): Promise<readonly [time: number, ran: number]> => {
  const tab = await open(`full-${++loads}`)
  const read = "[performance.getEntriesByType('navigation')[0].loadEventEnd, globalThis.ran]"
  const found = (await browser.runInPage(tab, read)) as readonly [number, number]
  await closeAll()
  return found
}

/** Until the page that comes into view has drawn. */
const switchTo = async ({ browser }: Started, id: string): Promise<number> => {
  const start = performance.now()
  await browser.send({ _tag: "SelectTab", id } as never)
  // The second callback runs a frame after the first, so one frame has been produced by then.
  // Hidden pages get no animation frames, so this also waits for the page to come into view.
  await browser.runInPage(id, "new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))")
  return performance.now() - start
}

const held = async ({ browser }: Started): Promise<number> => {
  await wait(SETTLING_MS)
  const { heapUsed, external } = (await browser.ask({ _tag: "Memory" })) as NodeJS.MemoryUsage
  const inWindow = (method: string) => browser.ask({ _tag: "Input", method, parameters: {} })
  // Garbage has to go before the heap is read, or it would count as memory that is held.
  await inWindow("HeapProfiler.collectGarbage")
  const { usedSize } = (await inWindow("Runtime.getHeapUsage")) as { usedSize: number }
  return (heapUsed + external + usedSize) / 1e6
}

const growth = async (started: Started): Promise<number> => {
  const openMany = async (count: number, name: string) => {
    for (let at = 0; at < count; at++) {
      await started.open(`${name}-${at}`)
      if (at % 5 === 4) await started.closeAll()
    }
  }
  // What is only set up once is paid for here and so falls into `before`, not into the growth.
  await openMany(WARMING_TABS, "warming")
  const before = await held(started)
  await openMany(TABS, "many")
  return (await held(started)) - before
}

const [plain, extended] = [await start(false), await start(true)]
try {
  const times: Record<"plain" | "extended", Array<number>> = { plain: [], extended: [] }
  let ran = 0
  // Ten rounds, of which nine are kept. Taking turns lets a slower spell of the machine touch both
  // browsers.
  for (let at = 0; at <= LOADS; at++) {
    const [without] = await load(plain)
    const [withThem, scripts] = await load(extended)
    ran = scripts
    // The first load warms both.
    if (at > 0) times.plain.push(without)
    if (at > 0) times.extended.push(withThem)
  }
  const [without, withThem] = [median(times.plain), median(times.extended)]
  console.log(
    `A page with ${SCRIPTS} scripts, ${SCRIPTS - ran} blocked: ${withThem.toFixed(0)} ms, ${without.toFixed(0)} ms without extensions`,
  )

  for (const [name, started] of [
    ["without extensions", plain],
    ["with three", extended],
  ] as const) {
    const tabs = [await started.open("one"), await started.open("two")]
    const switches: Array<number> = []
    // Begins with the first tab and alternates, so each selection is of another tab than the one
    // before.
    for (let at = 0; at < SWITCHES; at++) switches.push(await switchTo(started, tabs[at % 2] ?? ""))
    console.log(`Switching tabs ${name}: ${median(switches).toFixed(0)} ms`)
    await started.closeAll()
  }

  const kept = await growth(extended)
  console.log(`What ${TABS} tabs leave behind with three extensions: ${kept.toFixed(1)} MB`)
  if (ran !== SCRIPTS - BLOCKED) throw new Error("The wrong scripts were blocked")
  if (withThem > MOST_SLOWDOWN * without) throw new Error("The blocker slows pages down")
  if (kept > MOST_MEGABYTES) throw new Error("Tabs leave too much behind")
} finally {
  await Promise.all([plain.end(), extended.end()])
  site.closeAllConnections()
  site.close()
}
