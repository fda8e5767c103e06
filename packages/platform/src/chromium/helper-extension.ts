import { createHash, randomBytes } from "node:crypto"
import { copyFileSync, mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { fileURLToPath } from "node:url"

import type { DevTools, DevToolsSession } from "../devtools.ts"
import { TAKEN_KEYS } from "../shared/keyboard/taken-keys.ts"
import { unlessGone } from "../unless-gone.ts"
import manifest from "./helper/manifest.json" with { type: "json" }
import { openHidden } from "./hidden-target.ts"

/** What Chromium does only for an extension. One serves every such purpose, since each would have a process of its own. */

const SOURCE = fileURLToPath(new URL("./helper", import.meta.url))
const OPEN_TRIES = 500
const OPEN_PAUSE_MS = 20
/** Everything begins with it, on a machine that has most to do just then. */
const PATIENCE = { timeout: 60_000 }

/**
 * Extensions have to know whom they talk to, and could tell others. So it has another name at every start, which says nothing
 * about this browser or its user.
 */
const key = randomBytes(32)
const digest = createHash("sha256").update(key).digest("hex")

export const HELPER_ID = [...digest.slice(0, 32)]
  .map((digit) => "abcdefghijklmnop"[Number.parseInt(digit, 16)])
  .join("")

let folder = SOURCE

/** Chromium loads it from there. */
export const placeHelper = (profileFolder: string): void => {
  folder = join(profileFolder, "Helper")
  mkdirSync(folder, { recursive: true })
  for (const name of ["helper.html", "helper.js"]) copyFileSync(join(SOURCE, name), join(folder, name))
  const commands = Object.fromEntries(Object.keys(TAKEN_KEYS).map((keys) => [keys, { description: "Taken" }]))
  writeFileSync(join(folder, "manifest.json"), JSON.stringify({ ...manifest, commands, key: key.toString("base64") }))
}

const loaded = new WeakSet<DevTools>()
const pages = new WeakMap<DevTools, Promise<DevToolsSession>>()

const open = async (devtools: DevTools): Promise<DevToolsSession> => {
  if (!loaded.has(devtools)) await devtools.browser.send("Extensions.loadUnpacked", { path: folder }, PATIENCE)
  loaded.add(devtools)
  const targetId = await openHidden(devtools, `chrome-extension://${HELPER_ID}/helper.html`)
  const page = await devtools.attach(targetId)
  // Without its process the page would stay as it is, deaf to everything.
  page.on("Inspector.targetCrashed", () => void unlessGone(devtools.browser.send("Target.closeTarget", { targetId })))
  for (let tries = 0; tries < OPEN_TRIES; tries++) {
    const { result } = await page.send("Runtime.evaluate", { expression: "typeof chrome.downloads" }, PATIENCE)
    if (result.value === "object") return page
    await wait(OPEN_PAUSE_MS)
  }
  throw new Error("The helper extension did not open")
}

/** The extension's hidden page in this Chromium. One that failed to open, or was ended, is opened anew. */
export const helperPage = (devtools: DevTools): Promise<DevToolsSession> => {
  const known = pages.get(devtools)
  if (known) return known
  const page = open(devtools)
  const forget = () => pages.delete(devtools)
  page.then(({ closed }) => closed).then(forget, forget)
  pages.set(devtools, page)
  return page
}
