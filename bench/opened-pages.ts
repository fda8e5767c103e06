/*
 * Opens and closes pages in one browser with a temporary profile, and compares the processor time
 * per page of its main process after 60 pages with that after 700 more. Both measurements need the
 * same running browser, as the pages in between are what is tested. A ratio above 1.2 makes the
 * run fail.
 */
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { ferrune } from "./beside/ferrune.ts"
import { startSite } from "./beside/site.ts"
import { spentUntil } from "./title/processor-time.ts"

/** What a page costs Chromium's main process early on, and what after hundreds of others were opened and closed. */

const EARLIER = 60
const OTHERS = 700
const MEASURED = 20
const MOST_TIMES = 1.2
const SITES = 40
const PAUSE_MS = { start: 5_000, measured: 500, others: 170, end: 1_500 }

const folder = mkdtempSync(join(tmpdir(), "ferrune-bench-"))
const site = await startSite()
const browser = ferrune.start(folder, site.url(0))
let opened = 0

const openAndClose = async (count: number, pause: number) => {
  for (let at = 0; at < count; at++) {
    // Goes round 40 addresses: 1, 2 and so on to 39, then 0 and 1 again.
    const tab = await browser.open(site.url(++opened % SITES))
    await wait(pause)
    await browser.close(tab)
  }
}

/**
 * Chromium's child processes carry `--type=`, its main process doesn't.
 */
const isMainProcess = (command: string) => command.includes("--user-data-dir") && !command.includes("--type=")

const costOfOne = async (): Promise<number> => {
  // Lets work for earlier pages fade before counting starts; the wait inside `measured` keeps the
  // last page's closing in the count.
  await wait(PAUSE_MS.end)
  const measured = openAndClose(MEASURED, PAUSE_MS.measured).then(() => wait(PAUSE_MS.end))
  const spent = await spentUntil(browser.processId, measured)
  return spent.find(({ command }) => isMainProcess(command))!.milliseconds / MEASURED
}

try {
  await wait(PAUSE_MS.start)
  await openAndClose(EARLIER, PAUSE_MS.others)
  const early = await costOfOne()
  await openAndClose(OTHERS, PAUSE_MS.others)
  const late = await costOfOne()
  const times = late / early
  console.log(
    `A page costs ${early.toFixed(0)} ms after ${EARLIER} others and ${late.toFixed(0)} ms after ${OTHERS} more: ${times.toFixed(2)} times as much`,
  )
  if (times > MOST_TIMES) throw new Error("Pages that were closed slow down the next ones")
} finally {
  await browser.quit()
  site.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
