import { mkdir, readFile, rename, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import type { Alarm } from "../api/alarms.ts"
import type { MenuItemRecord } from "../api/menus.ts"
import type { PageRule } from "../api/page-rules.ts"
import type { RegisteredScript } from "../content/registered-script.ts"
import type { UserScript, UserWorld } from "../content/user-script.ts"
import type { Rule } from "../rules/rule.ts"

/** What the browser keeps for an extension, beside what the extension stores itself. */
export interface Kept {
  /** The version that last ran. */
  readonly version?: string
  /** The one that it was last told of, or nothing. */
  readonly heardOf?: string
  /** Optional permissions and sites that the user allowed. */
  readonly granted: ReadonlyArray<string>
  readonly menus: ReadonlyArray<MenuItemRecord>
  readonly pageRules: ReadonlyArray<PageRule>
  readonly scripts: ReadonlyArray<RegisteredScript>
  readonly userScripts: ReadonlyArray<UserScript>
  readonly userWorlds: ReadonlyArray<UserWorld>
  readonly rules: ReadonlyArray<Rule>
  /** The enabled rule sets, once the extension has chosen. */
  readonly rulesets?: ReadonlyArray<string>
  readonly disabledRules: Readonly<Record<string, ReadonlyArray<number>>>
  readonly countsBlocked?: boolean
  readonly alarms: ReadonlyArray<Alarm>
  /** The areas of its storage that its content scripts may not use. */
  readonly closedAreas: ReadonlyArray<string>
  /** An update that asked for more than the user would give. */
  readonly declinedVersion?: string
  /** The page that it wants to be opened when it goes. */
  readonly farewell?: string
}

const NOTHING: Kept = {
  granted: [],
  menus: [],
  pageRules: [],
  scripts: [],
  userScripts: [],
  userWorlds: [],
  rules: [],
  disabledRules: {},
  alarms: [],
  closedAreas: ["session"],
}
const SAVE_AFTER_MS = 200

/** A damaged file gives what is whole in it. */
const keptIn = (text: string): Kept => {
  const isLike = ([name, value]: readonly [string, unknown]) => {
    const usual: unknown = NOTHING[name as keyof Kept]
    return (
      usual === undefined ||
      (value !== null && Array.isArray(value) === Array.isArray(usual) && typeof value === "object")
    )
  }
  try {
    return { ...NOTHING, ...Object.fromEntries(Object.entries(JSON.parse(text) as Partial<Kept>).filter(isLike)) }
  } catch {
    return NOTHING
  }
}

/** Written shortly after a change, whole or not at all. A private profile's has no file. */
export class KeptState {
  #values: Kept
  #file: string | undefined
  #timer: NodeJS.Timeout | undefined
  #writing: Promise<unknown> = Promise.resolve()

  private constructor(values: Kept, file: string | undefined) {
    this.#values = values
    this.#file = file
  }

  static async read(file: string, isPrivate: boolean): Promise<KeptState> {
    const text = await readFile(file, "utf8").catch(() => "{}")
    return new KeptState(keptIn(text), isPrivate ? undefined : file)
  }

  get values(): Kept {
    return this.#values
  }

  change(part: Partial<Kept>): void {
    this.#values = { ...this.#values, ...part }
    if (this.#file === undefined) return
    this.#timer ??= setTimeout(() => void this.flush(), SAVE_AFTER_MS)
  }

  flush(): Promise<unknown> {
    clearTimeout(this.#timer)
    const file = this.#file
    if (this.#timer !== undefined && file !== undefined) this.#writing = this.#writing.then(() => this.#write(file))
    this.#timer = undefined
    return this.#writing
  }

  /** Another one keeps the file from now on. */
  async handOver(): Promise<void> {
    await this.flush()
    this.#file = undefined
  }

  /** Nothing more is written, since the extension goes. */
  async forget(): Promise<void> {
    clearTimeout(this.#timer)
    this.#file = undefined
    await this.#writing
  }

  async #write(file: string): Promise<void> {
    try {
      await mkdir(dirname(file), { recursive: true })
      await writeFile(`${file}.new`, JSON.stringify(this.#values), { mode: 0o600 })
      await rename(`${file}.new`, file)
    } catch (cause) {
      console.error("An extension's settings were not saved", cause)
    }
  }
}
