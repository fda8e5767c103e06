import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { availableParallelism, tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { findChromium } from "../packages/platform/src/chromium/starting/find.ts"
import { DrivenBrowser } from "../tests/driver.ts"
import { keepOnlyTab } from "./beside/only-tab.ts"
import { ALL_MANNERS, openHostileSite, type Site } from "./keys/hostile-site.ts"
import { needTools, openScreen, type Screen } from "./keys/screen.ts"

/**
 * Types as a person does, right after the keys for a new tab, the address and finding, while the page behind loads slowly,
 * navigates or hangs. Counts the letters that a page hears, and those that get lost.
 */

const LETTERS = 10
const BETWEEN_KEYS_MS = 60
/** From one address to the next. The page is there by then, and at its worst. */
const RESTS_MS = 400
const STARTS_MS = 3_000
const ARRIVES_WITHIN_MS = 8_000
/** For example `300 busy Ferrune`; without them each browser, on a quiet machine and on a busy one. */
const [count = "300", onlyLoad = "", onlyName = ""] = process.argv.slice(2)
const SCREENS = 3

interface Typist {
  /** One that is still of use when its first letters are lost. */
  readonly address: (name: string, port: number) => string
  /** What its field last held. Plain Chromium can't be asked: there the address that arrives has to tell. */
  readonly typed?: () => Promise<string>
  readonly quit: () => Promise<unknown>
}

const startFerrune = async ({ env }: Screen, folder: string, url: string): Promise<Typist> => {
  keepOnlyTab(folder, url)
  const browser = await DrivenBrowser.startIn(env, folder)
  await browser.run(`typed = ""; addEventListener("input", ({ target }) => { typed = target.value }, true)`, "Overlay")
  return {
    address: (name, port) => `localhost:${port}/${name}`,
    typed: async () => String(await browser.run("typed", "Overlay")),
    quit: () => browser.quit(),
  }
}

const startChromium = async ({ env }: Screen, folder: string, url: string): Promise<Typist> => {
  const flags = ["--no-first-run", "--no-default-browser-check", "--disable-sync", "--disable-background-networking"]
  const root = process.getuid?.() === 0 ? ["--no-sandbox"] : []
  const child = spawn(findChromium(), [...flags, ...root, `--user-data-dir=${folder}`, url], { env, stdio: "ignore" })
  return {
    address: (name, port) => `${name}.localhost:${port}`,
    quit: async () => {
      child.kill()
      await once(child, "exit")
    },
  }
}

const KEYS = { "a new tab": "ctrl+t", "the address": "ctrl+l", finding: "ctrl+f" } as const
type Purpose = keyof typeof KEYS
const PURPOSES = Object.keys(KEYS) as ReadonlyArray<Purpose>
const noCounts = () => ({ texts: 0, missing: 0, lost: 0 })
let counts: Record<Purpose, ReturnType<typeof noCounts>>
let stray = ""
const randomName = () =>
  Array.from({ length: LETTERS }, () => String.fromCharCode(97 + Math.floor(Math.random() * 26))).join("")

/** Each letter of the one in the order of the other, as long as any follow. */
const missingIn = (typed: string, arrived: string): number => {
  let at = 0
  for (const letter of typed) if (arrived[at] === letter) at++
  return typed.length - at
}

/** Gives the text as it arrived: in the field, or at the site. */
const typeOne = async (typist: Typist, site: Site, { xdotool }: Screen, purpose: Purpose, text: string) => {
  const pause = ["sleep", BETWEEN_KEYS_MS / 1000]
  const isAddress = purpose !== "finding"
  const end = isAddress ? ["key", "Return"] : ["sleep", 0.5]
  await xdotool(
    "key",
    KEYS[purpose],
    ...pause,
    "type",
    "--delay",
    2 * BETWEEN_KEYS_MS,
    "--args",
    1,
    text,
    ...pause,
    ...end,
  )
  const arrived = isAddress ? await Promise.race([site.arrived(), wait(ARRIVES_WITHIN_MS, undefined)]) : text
  if (arrived === undefined) counts[purpose].missing++
  const typed = typist.typed ? await typist.typed() : arrived
  if (!isAddress) await xdotool("key", "Escape")
  return typed
}

const typeMany = async (start: typeof startFerrune, rounds: number): Promise<void> => {
  const screen = await openScreen()
  const site = await openHostileSite()
  const folder = mkdtempSync(join(tmpdir(), "ferrune-bench-"))
  site.expect("navigates")
  const typist = await start(screen, folder, `http://localhost:${site.port}/first`)
  try {
    await site.arrived()
    await wait(STARTS_MS)
    for (let round = 0; round < rounds; round++) {
      const [purpose, name] = [PURPOSES[round % 3]!, randomName()]
      const manner = ALL_MANNERS[Math.floor(round / 3) % 3]!
      const text = purpose === "finding" ? name : typist.address(name, site.port)
      if (purpose !== "finding") site.expect(manner)
      const typed = await typeOne(typist, site, screen, purpose, text)
      counts[purpose].texts++
      // The field for finding goes with the page that it searches.
      const isCutOff = purpose === "finding" && manner === "navigates"
      if (typed !== undefined && !isCutOff) counts[purpose].lost += missingIn(text, typed)
      if (!isCutOff && !typed?.startsWith(text))
        console.log(`  ${purpose} (next page ${manner}): ${text} became ${typed}`)
      await wait(RESTS_MS)
    }
  } finally {
    await typist.quit()
    stray += site.heard()
    site.close()
    screen.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const measure = async (name: string, start: typeof startFerrune, load: string): Promise<void> => {
  counts = { "a new tab": noCounts(), "the address": noCounts(), finding: noCounts() }
  stray = ""
  await Promise.all(Array.from({ length: SCREENS }, () => typeMany(start, Math.ceil(Number(count) / SCREENS))))
  console.log(`${name} on a ${load} machine: pages heard ${stray.length} letters that weren't theirs`, stray)
  for (const [purpose, { texts, missing, lost }] of Object.entries(counts))
    console.log(`  ${purpose}: ${texts} texts, ${lost} letters lost, ${missing} addresses never opened`)
}

const LOADS = { quiet: 0, busy: 2 * availableParallelism() }

needTools()
for (const [load, processes] of Object.entries(LOADS)) {
  if (!load.startsWith(onlyLoad)) continue
  const others = Array.from({ length: processes }, () => spawn(process.execPath, ["-e", "for (;;);"]))
  try {
    for (const [name, start] of Object.entries({ Ferrune: startFerrune, Chromium: startChromium }))
      if (name.startsWith(onlyName)) await measure(name, start, load)
  } finally {
    for (const other of others) other.kill()
  }
}
