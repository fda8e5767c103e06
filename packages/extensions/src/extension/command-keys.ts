import { mkdir, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { relay } from "@ferrune/platform"
import type { Manifest } from "../shared/manifest.ts"
import { COMMAND_KEYS_SCRIPT } from "./context-scripts.ts"
import type { LoadedExtension } from "./loaded-extension.ts"
import { nativeIdentity } from "./manifest/identity.ts"
import type { NativeLoading } from "./native-loading.ts"

/** What stands for the toolbar button, which only Chromium's own could have under its name. */
export const ACTION_COMMAND = "ferrune-action"

/** Those that have keys, as Chromium is told of them. */
const commandsOf = ({ commands = {} }: Manifest): object =>
  Object.fromEntries(
    Object.entries(commands).flatMap(([name, { suggested_key: keys }]) => {
      const own = name === "_execute_action" ? ACTION_COMMAND : name
      const suggested = typeof keys === "string" ? { default: keys } : keys
      return keys ? [[own, { suggested_key: suggested, description: name }]] : []
    }),
  )

interface Taker {
  readonly nativeId: string
  /** What it was loaded with. */
  readonly commands: string
  readonly given: PromiseWithResolvers<ReadonlyArray<string>>
  /** How often the user turned to another page since, of which it has heard. */
  heardOf: number
}

interface CommandKeysOptions extends Pick<NativeLoading, "hub" | "load" | "unload" | "isAwake"> {
  readonly folder: string
  /** Whether any profile runs that extension. */
  readonly isUsed: (extension: string) => boolean
  /** They are late when the user may have turned to another page since. */
  readonly press: (extension: string, command: string, isLate: boolean) => void
}

const GIVES_WITHIN_MS = 5_000
/** Our helper has another name at every start, and Chromium keeps a worker's script for as long as the worker has the same. */
const WORKER = `keys-${relay.id}.js`

/**
 * Chromium takes the keys of a command before any document hears them, and tells the extension that they belong to. An extension
 * could say at every click that they were pressed, and keep the news until another page is there. So they belong to one of ours,
 * which stands beside each extension with keys, whichever profiles run that.
 */
export class CommandKeys {
  readonly #options: CommandKeysOptions
  readonly #takers = new Map<string, Taker>()
  #turns = 0

  constructor(options: CommandKeysOptions) {
    this.#options = options
  }

  /** For an extension that is loaded, in one profile or another. */
  async take({ id, manifest, name }: LoadedExtension): Promise<void> {
    const commands = JSON.stringify(commandsOf(manifest))
    const former = this.#takers.get(id)
    if (former?.commands === commands) return
    if (commands === "{}") return this.#drop(id)
    const { key, id: nativeId } = nativeIdentity(id, "keys", undefined)
    const given = Promise.withResolvers<ReadonlyArray<string>>()
    this.#takers.set(id, { nativeId, commands, given, heardOf: this.#turns })
    if (former) await this.#options.unload(nativeId)
    const folder = join(this.#options.folder, id)
    const ownManifest = {
      manifest_version: 3,
      name: `Keys of ${name}`,
      version: "1",
      key,
      commands: JSON.parse(commands),
      background: { service_worker: WORKER },
      externally_connectable: { ids: [relay.id] },
    }
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, "manifest.json"), JSON.stringify(ownManifest))
    await writeFile(join(folder, WORKER), `{ const HELPER = ${JSON.stringify(relay.id)}; ${COMMAND_KEYS_SCRIPT} }`)
    await this.#options.load(folder)
  }

  async release(id: string): Promise<void> {
    if (!this.#options.isUsed(id)) await this.#drop(id)
  }

  async #drop(id: string): Promise<void> {
    const taker = this.#takers.get(id)
    if (taker === undefined) return
    this.#takers.delete(id)
    // Without its files Chromium would forget it at the next start, if this is the end of the browser.
    await rm(join(this.#options.folder, id), { recursive: true, force: true })
    await this.#options.unload(taker.nativeId)
  }

  /** Chromium ended, and with it what had the keys. */
  forget(): void {
    this.#takers.clear()
  }

  /** The commands whose keys work, as far as Chromium has told of them. */
  async given(id: string): Promise<ReadonlyArray<string>> {
    const taker = this.#takers.get(id)
    return taker ? Promise.race([taker.given.promise, wait(GIVES_WITHIN_MS, [], { ref: false })]) : []
  }

  /** Whether one of ours says that. */
  hear(nativeId: string, name: string, [told]: ReadonlyArray<unknown>): boolean {
    const [id, taker] = this.#takers.entries().find(([, one]) => one.nativeId === nativeId) ?? []
    if (id === undefined || taker === undefined) return false
    if (name === "given") taker.given.resolve(told as ReadonlyArray<string>)
    else this.#options.press(id, String(told), taker.heardOf !== this.#turns)
    return true
  }

  get isNeeded(): boolean {
    return this.#takers.size > 0
  }

  /** The user has another page before them. Of keys that were meant for the last one we may hear only later. */
  turn(): void {
    const turn = ++this.#turns
    for (const taker of this.#takers.values())
      this.#tell(taker).then(
        () => {
          taker.heardOf = Math.max(taker.heardOf, turn)
        },
        (cause: unknown) => console.warn(cause),
      )
  }

  async #tell({ nativeId }: Taker): Promise<void> {
    if (await this.#options.isAwake(nativeId))
      await this.#options.hub.send(nativeId, { _tag: "Events", events: [], isAwaited: true })
  }
}
