import { mkdtempSync, rmSync } from "node:fs"
import { availableParallelism, loadavg, tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { type Contender, now, type Running } from "./beside/contender.ts"
import { ferrune } from "./beside/ferrune.ts"
import { memoryOf } from "./beside/memory.ts"
import { hasDisplay, plainChromium } from "./beside/plain-chromium.ts"
import { type Site, startSite } from "./beside/site.ts"

/** The whole browser beside the Chromium that it runs on. */

const REPETITIONS = 5
const PAGES = 10
const SWITCHES = PAGES - 2
const KEYS = 20
const FRAME_MS = 1000 / 60
/** People pause between two things that they do, and both browsers use such pauses. */
const PAUSE_MS = { start: 2_000, open: 1_000, switch: 500, key: 50, memory: 5_000 }

const ROWS = {
  window: { label: "Start to first window", unit: "ms", goal: 1.5 },
  page: { label: "Start to first page", unit: "ms", goal: 1.75 },
  open: { label: "Opening a small page", unit: "ms", goal: 0.75 },
  drawn: { label: "Opening to first paint", unit: "ms", goal: undefined },
  switch: { label: "Switching pages", unit: "ms", goal: 0.8 },
  memory: { label: `Memory of ${PAGES} pages`, unit: "MB", goal: 1.35 },
  key: { label: "Key press", unit: "ms", goal: 1.2 },
} as const

type Figures = Record<keyof typeof ROWS, number>

const METHOD = `Both browsers are the same Chromium, ${hasDisplay ? "on this display" : "headless"}, in windows of one size, on profiles that were used before.
They take turns; each figure is the median of ${REPETITIONS} starts. Pages come from this machine, each from a site of its own.
  Start to first window  from starting the process (Ferrune: its main process, without npm) to the first contentful paint: in Ferrune
                         that of its interface, in Chromium that of its one tab. An empty window doesn't count.
  Start to first page    the same, to the first contentful paint of the one tab in both
  Opening a small page   from the order to the page's load event, a second after the last one
  Opening to first paint the same, to the page's first contentful paint
  Switching pages        from the order to the second animation frame of the page that comes into view
  Memory                 proportional set size of all processes, Ferrune's main process and interface among them
  Key press              from Chromium's getting the key to the page's input event`

const median = (values: ReadonlyArray<number>): number => {
  const sorted = values.toSorted((a, b) => a - b)
  return (sorted[Math.floor((sorted.length - 1) / 2)]! + sorted[Math.floor(sorted.length / 2)]!) / 2
}

const medianOf = async (count: number, pause: number, measure: (at: number) => Promise<number>): Promise<number> => {
  const values: Array<number> = []
  for (let at = 0; at < count; at++) {
    // A pause of whole frames would give every order at the same moment of a frame, which people don't.
    await wait(pause + (at / count) * FRAME_MS)
    values.push(await measure(at))
  }
  return median(values)
}

const timeUntil = async (reported: Promise<number>, order: () => Promise<unknown>): Promise<number> => {
  const orderedAt = now()
  const [at] = await Promise.all([reported, order()])
  return at - orderedAt
}

const measureUse = async (browser: Running, site: Site) => {
  const tabs: Array<string> = []
  const paints: Array<Promise<number>> = []
  const open = await medianOf(PAGES - 1, PAUSE_MS.open, (at) => {
    paints.push(timeUntil(site.next(at + 1, "drawn"), async () => {}))
    return timeUntil(site.next(at + 1, "loaded"), async () => tabs.push(await browser.open(site.url(at + 1))))
  })
  const drawn = median(await Promise.all(paints))
  await wait(PAUSE_MS.memory)
  const memory = process.platform === "linux" ? memoryOf(browser.processId) : Number.NaN
  const switching = await medianOf(SWITCHES, PAUSE_MS.switch, (at) =>
    timeUntil(site.next(at + 1, "shown"), () => browser.show(tabs[at]!)),
  )
  const shown = SWITCHES - 1
  const key = await medianOf(KEYS, PAUSE_MS.key, async () => {
    const [took] = await Promise.all([site.next(shown + 1, "typed"), browser.type(tabs[shown]!)])
    return took
  })
  return { open, drawn, memory, switch: switching, key }
}

const run = async <Result>(
  contender: Contender,
  folder: string,
  site: Site,
  use: (browser: Running) => Promise<Result>,
) => {
  const drawn = site.next(0, "drawn")
  const startedAt = now()
  const browser = contender.start(join(folder, contender.name), site.url(0))
  try {
    const page = (await drawn) - startedAt
    await wait(PAUSE_MS.start)
    return { page, window: (await browser.drawnAt()) - startedAt, ...(await use(browser)) }
  } finally {
    await browser.quit()
  }
}

const printTable = (ours: ReadonlyArray<Figures>, plain: ReadonlyArray<Figures>): void => {
  const line = (label: string, ...cells: ReadonlyArray<string>) =>
    console.log(label.padEnd(24) + cells.map((cell) => cell.padStart(13)).join(""))
  line("", ferrune.name, plainChromium.name, "ratio", "goal")
  for (const [name, { label, unit, goal }] of Object.entries(ROWS)) {
    const [a = 0, b = 0] = [ours, plain].map((runs) => median(runs.map((figures) => figures[name as keyof Figures])))
    const amount = (value: number) => `${value.toFixed(value < 100 ? 1 : 0)} ${unit}`
    const ratio = (a / b).toFixed(2)
    const verdict =
      goal === undefined ? [] : [`≤ ${goal.toFixed(2)}`, Number(ratio) <= goal ? "reached" : "NOT reached"]
    line(label, amount(a), amount(b), ratio, ...verdict)
  }
}

const folder = mkdtempSync(join(tmpdir(), "ferrune-bench-"))
const site = await startSite()
try {
  console.log(`${METHOD}\n`)
  const results = new Map([ferrune, plainChromium].map((contender) => [contender, [] as Array<Figures>]))
  // The first start sets up the profile, and the second fills what caches there are.
  for (const contender of [...results.keys(), ...results.keys()]) await run(contender, folder, site, async () => ({}))
  for (let repetition = 0; repetition < REPETITIONS; repetition++)
    for (const [contender, figures] of results)
      figures.push(await run(contender, folder, site, (browser) => measureUse(browser, site)))
  printTable(results.get(ferrune)!, results.get(plainChromium)!)
  console.log(`\nLoad of this machine: ${loadavg()[1]?.toFixed(1)} on ${availableParallelism()} cores.`)
} finally {
  site.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
