import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, delimiter, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { type Contender, now, type Running } from "./beside/contender.ts"
import { ferrune } from "./beside/ferrune.ts"
import { plainChromium } from "./beside/plain-chromium.ts"
import { type Site, startSite } from "./beside/site.ts"

/**
 * What extensions cost here and in the Chromium that is installed: from the order to a new tab's load event. `EXTENSIONS`
 * names the folders of those to try, each alone and all together; without it there is one that runs large scripts everywhere.
 */

const LOADS = 7
const LEAST_LOADS = 3
/** On a busy machine a page is loaded less often, so that the bench ends all the same. */
const MEASURES_WITHIN_MS = 25_000
const PAUSE_MS = 1_000
/** Blockers get their scripts ready only some time after their first start. */
const SETTLING_MS = Number(process.env.SETTLING ?? 5_000)
const PAGES = [
  { label: "plain page", frames: 0 },
  { label: "eight foreign frames", frames: 8 },
]
const MOST_SLOWDOWN = 1

const folder = mkdtempSync(join(tmpdir(), "ferrune-bench-"))

const makeHeavy = (): string => {
  const place = join(folder, "heavy")
  mkdirSync(place)
  const row = (at: number) => `"tracker-${at}.example": () => { globalThis.found = "a thing that ${at} does" }`
  const table = `const table = { ${Array.from({ length: 9_000 }, (_, at) => row(at)).join(",\n")} }\n`
  const script = (file: string, world: string) => ({
    matches: ["<all_urls>"],
    js: [file],
    run_at: "document_start",
    all_frames: true,
    world,
  })
  const manifest = {
    manifest_version: 3,
    name: "Heavy",
    version: "1.0",
    content_scripts: [script("main.js", "MAIN"), script("own.js", "ISOLATED")],
  }
  writeFileSync(join(place, "manifest.json"), JSON.stringify(manifest))
  for (const name of ["main.js", "own.js"])
    writeFileSync(join(place, name), `(() => { ${table} table[location.host]?.() })()`)
  return place
}

const median = (values: ReadonlyArray<number>) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

let lastPage = 0
const load = async (browser: Running, site: Site, frames: number): Promise<number> => {
  const page = ++lastPage
  const orderedAt = now()
  const [at, tab] = await Promise.all([site.next(page, "loaded"), browser.open(site.url(page, frames))])
  await wait(PAUSE_MS)
  await browser.close(tab)
  return at - orderedAt
}

const start = (contender: Contender, place: string, site: Site, extensions: ReadonlyArray<string>) => {
  const first = ++lastPage
  const loaded = site.next(first, "loaded")
  return { loaded, browser: contender.start(place, site.url(first), extensions) }
}

/** Both take turns. The first load warms them. */
const measure = async (
  browsers: ReadonlyArray<Running>,
  site: Site,
  frames: number,
): Promise<ReadonlyArray<number>> => {
  const times: ReadonlyArray<Array<number>> = browsers.map(() => [])
  const end = now() + MEASURES_WITHIN_MS
  for (let turn = 0; turn <= LOADS && (turn <= LEAST_LOADS || now() < end); turn++)
    for (const [which, browser] of browsers.entries()) {
      const time = await load(browser, site, frames)
      if (turn > 0) times[which]?.push(time)
    }
  return times.map(median)
}

const given = (process.env.EXTENSIONS ?? "").split(delimiter).filter((path) => path !== "")
const alone = (given.length > 0 ? given : [makeHeavy()]).map((path) => [path])
const site = await startSite()
let isSlower = false

const compare = async (extensions: ReadonlyArray<string>, at: number): Promise<void> => {
  const names = extensions.map((path) => basename(path)).join(" and ")
  const started = [ferrune, plainChromium].map((one) => start(one, join(folder, `${one.name}-${at}`), site, extensions))
  const browsers = started.map(({ browser }) => browser)
  try {
    await Promise.all(started.map(({ loaded }) => loaded))
    await wait(SETTLING_MS)
    for (const { label, frames } of PAGES) {
      const [ours = 0, theirs = 0] = await measure(browsers, site, frames)
      isSlower ||= ours > MOST_SLOWDOWN * theirs
      console.log(`${names}, ${label}: ${ours.toFixed(0)} ms, ${theirs.toFixed(0)} ms in Chromium`)
    }
  } finally {
    await Promise.all(browsers.map((browser) => browser.quit()))
  }
}

try {
  for (const [at, extensions] of [...alone, ...(given.length > 1 ? [given] : [])].entries())
    await compare(extensions, at)
} finally {
  site.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
if (isSlower) throw new Error("Extensions cost more than in Chromium")
