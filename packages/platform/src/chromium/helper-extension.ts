import { createHash, randomBytes } from "node:crypto"
import { copyFileSync, mkdirSync, readdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { fileURLToPath } from "node:url"

import type { DevTools, DevToolsSession } from "../devtools.ts"
import { TAKEN_KEYS } from "../shared/keyboard/taken-keys.ts"
import { unlessGone } from "../unless-gone.ts"
import manifest from "./helper/manifest.json" with { type: "json" }
import { openHidden } from "./hidden-target.ts"
import { pageInEach } from "./page-in-each.ts"

const SOURCE = fileURLToPath(new URL("./helper", import.meta.url))
const OPEN_TRIES = 500
const OPEN_PAUSE_MS = 20
/** Everything begins with it, on a machine that has most to do just then. */
const PATIENCE = { timeout: 60_000 }

/** An extension of our own, in a process of its own, for what Chromium does only for one. */
export class HelperExtension {
  /**
   * Extensions have to know whom they talk to, and could tell others. So it has another name at every start, which says nothing
   * about this browser or its user.
   */
  readonly id: string
  readonly #key = randomBytes(32)
  readonly #name: string
  readonly #commands: ReadonlyArray<string>
  readonly #loaded = new WeakSet<DevTools>()
  /** Its hidden page. */
  readonly page = pageInEach((devtools) => this.#open(devtools))
  #folder = SOURCE

  /** The name is also that of its page. */
  constructor(name: string, commands: ReadonlyArray<string>) {
    this.#name = name
    this.#commands = commands
    const digest = createHash("sha256").update(this.#key).digest("hex")
    this.id = [...digest.slice(0, 32)].map((digit) => "abcdefghijklmnop"[Number.parseInt(digit, 16)]).join("")
  }

  /** Chromium loads it from there. */
  place(profileFolder: string, folder = this.#name): void {
    this.#folder = join(profileFolder, "Helper", folder)
    mkdirSync(this.#folder, { recursive: true })
    for (const file of readdirSync(SOURCE)) copyFileSync(join(SOURCE, file), join(this.#folder, file))
    const commands = Object.fromEntries(this.#commands.map((keys) => [keys, { description: "Taken" }]))
    const own = { ...manifest, commands, key: this.#key.toString("base64") }
    writeFileSync(join(this.#folder, "manifest.json"), JSON.stringify(own))
  }

  async #open(devtools: DevTools): Promise<DevToolsSession> {
    if (!this.#loaded.has(devtools))
      await devtools.browser.send("Extensions.loadUnpacked", { path: this.#folder }, PATIENCE)
    this.#loaded.add(devtools)
    const targetId = await openHidden(devtools, `chrome-extension://${this.id}/${this.#name}.html`)
    const page = await devtools.attach(targetId)
    // Without its process the page would stay as it is, deaf to everything.
    page.on("Inspector.targetCrashed", () => void unlessGone(devtools.browser.send("Target.closeTarget", { targetId })))
    for (let tries = 0; tries < OPEN_TRIES; tries++) {
      const { result } = await page.send("Runtime.evaluate", { expression: "typeof chrome.downloads" }, PATIENCE)
      if (result.value === "object") return page
      await wait(OPEN_PAUSE_MS)
    }
    throw new Error("Our own extension did not open")
  }
}

/** Hears the user's shortcuts, and does whatever else takes no time. */
export const helper = new HelperExtension("helper", Object.keys(TAKEN_KEYS))

/** Passes on what extensions send, which can hold up a process for seconds. */
export const relay = new HelperExtension("relay", [])
