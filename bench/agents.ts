import { existsSync, readFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { ControlClient } from "../tests/control-client.ts"
import { DrivenBrowser, freshFolder } from "../tests/driver.ts"

/** How long agents wait for what they ask most, what stays behind of it, and what the server costs between requests. */

const ROWS = 1000
const OUTLINES = 100
const MOST_MEGABYTES = 5
const CLICKS = 20
/** A click is answered once the page has had this long to react. */
const SETTLING_MS = 150
const IDLE_SECONDS = 10
const CLOCK_TICKS = 100

const ROW = "<li><div><span>Row</span><a href='/there'>Link</a><button>Buy</button></div>"
const page = createServer((_, response) => {
  response.setHeader("content-type", "text/html")
  response.end(`<title>Rows</title><ul>${ROW.repeat(ROWS)}</ul>`)
}).listen(0, "127.0.0.1")

const folder = freshFolder()
const browser = await DrivenBrowser.start(folder.path)

const timed = async (work: () => Promise<unknown>): Promise<number> => {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const told = (times: ReadonlyArray<number>): string => {
  const sorted = times.toSorted((a, b) => a - b)
  return `${sorted[Math.floor(sorted.length / 2)]?.toFixed(0)} ms, at best ${sorted[0]?.toFixed(0)} ms`
}

const processorSeconds = (): number => {
  const [user = 0, system = 0] = readFileSync(`/proc/${browser.processId}/stat`, "utf8")
    .split(") ")[1]!
    .split(" ")
    .slice(11, 13)
    .map(Number)
  return (user + system) / CLOCK_TICKS
}

const held = async (): Promise<number> => {
  await wait(2000)
  const { heapUsed, external } = (await browser.ask({ _tag: "Memory" })) as NodeJS.MemoryUsage
  return (heapUsed + external) / 1e6
}

const idleCost = async (): Promise<number> => {
  await wait(3000)
  const before = processorSeconds()
  await wait(IDLE_SECONDS * 1000)
  return ((processorSeconds() - before) / IDLE_SECONDS) * 100
}

try {
  const without = await idleCost()
  await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
  while (!existsSync(join(folder.path, "control.json"))) await wait(20)
  const idle = await idleCost()
  console.log(`An idle server: ${idle.toFixed(2)} % of a processor, ${without.toFixed(2)} % without it`)

  const agent = await ControlClient.connect(folder.path)
  const url = `http://127.0.0.1:${(page.address() as AddressInfo).port}/`
  const { tab } = await agent.ask<{ readonly tab: string }>("tab_open", { url, background: true })
  const outline = () => agent.ask<{ readonly snapshot: string }>("snapshot", { tab })
  console.log(`The first outline of ${ROWS * 5} elements: ${(await timed(outline)).toFixed(0)} ms`)
  for (let count = 0; count < 10; count++) await outline()

  const before = await held()
  const outlines: Array<number> = []
  for (let count = 0; count < OUTLINES; count++) outlines.push(await timed(outline))
  const growth = (await held()) - before
  console.log(`Later ones: ${told(outlines)}`)
  console.log(`What ${OUTLINES} of them leave behind: ${growth.toFixed(1)} MB`)

  const { snapshot } = await outline()
  const ref = /button "Buy" \[ref=(e\d+)\]/.exec(snapshot)?.[1]
  const clicks: Array<number> = []
  for (let count = 0; count < CLICKS; count++)
    clicks.push((await timed(() => agent.ask("click", { tab, ref }))) - SETTLING_MS)
  console.log(`A click, without the page's settling: ${told(clicks)}`)
  if (growth > MOST_MEGABYTES) throw new Error("Outlines leave too much behind")
} finally {
  await browser.quit()
  page.closeAllConnections()
  page.close()
  folder.remove()
}
