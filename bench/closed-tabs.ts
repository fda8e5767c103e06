import { setTimeout as wait } from "node:timers/promises"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/** What the main process and the window's document keep of 500 tabs that were opened, shown and closed. */

const TABS = 500
const AT_ONCE = 5
/** So many come first: code that is loaded and compiled on its first use is no leak. */
const WARMING_TABS = 50
const MOST_MEGABYTES = 5
const SETTLING_MS = 3000

const folder = freshFolder()
const site = await startSite()
const browser = await DrivenBrowser.start(folder.path)
let opened = 0

const open = async () => {
  const name = `tab-${++opened}`
  await browser.send({ _tag: "OpenTab", input: site.url(name) })
  await browser.until(name, ({ tabs }) => tabs.some(({ title, waking }) => title === `Page ${name}` && !waking))
}

const openAndClose = async (count: number) => {
  for (let done = 0; done < count; done += AT_ONCE) {
    for (let at = 0; at < AT_ONCE; at++) await open()
    for (const { id } of (await browser.state()).tabs) await browser.send({ _tag: "CloseTab", id })
    await browser.until("no tabs", ({ tabs }) => tabs.length === 0)
  }
}

const inWindow = (method: string) => browser.ask({ _tag: "Input", method, parameters: {} })

const megabytes = async () => {
  await wait(SETTLING_MS)
  const { heapUsed, external, rss } = (await browser.ask({ _tag: "Memory" })) as NodeJS.MemoryUsage
  await inWindow("HeapProfiler.collectGarbage")
  const { usedSize } = (await inWindow("Runtime.getHeapUsage")) as { usedSize: number }
  return {
    "Main process, held": (heapUsed + external) / 1e6,
    "Main process, resident": rss / 1e6,
    "Window, held": usedSize / 1e6,
  }
}

try {
  await openAndClose(WARMING_TABS)
  const before = await megabytes()
  await openAndClose(TABS)
  const after = await megabytes()
  for (const what of Object.keys(before) as Array<keyof typeof before>) {
    console.log(`${what}: ${before[what].toFixed(1)} MB before ${TABS} tabs, ${after[what].toFixed(1)} MB after them`)
  }
  const held = ["Main process, held", "Window, held"] as const
  if (held.some((what) => after[what] - before[what] > MOST_MEGABYTES))
    throw new Error("Closed tabs leave too much behind")
} finally {
  await browser.quit()
  folder.remove()
  site.close()
}
