import { createHash, randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import { type DevToolsSession, unlessGone } from "@ferrune/platform"
import { callOf } from "@ferrune/platform/script-call"
import type { Condition } from "../shared/condition.ts"
import { inAscii } from "./ascii.ts"
import { EARLY_SCRIPT } from "./document-scripts.ts"

const PATIENCE_MS = 500
/** Extensions often take all their scripts back to register them again a moment later. */
const PARTS_LAST_MS = 10_000

export interface EarlyScript {
  /** The page's own world when left out. */
  readonly worldName?: string
  /** Which documents it is meant for; nothing for all. */
  readonly condition: Condition | null
  /** No frame in a page needs it. */
  readonly isOnlyTop?: boolean
  /** Its text. A part that several scripts have goes to each page once. */
  readonly parts: ReadonlyArray<string>
}

/** One text that Chromium runs in every new document. */
interface Install {
  readonly key: string
  readonly source: string
  readonly worldName?: string
  readonly isPart: boolean
  readonly isOnlyTop: boolean
}

interface Installed {
  readonly install: Install
  readonly identifier: Promise<string | undefined>
}

interface Target {
  readonly isTop: boolean
  readonly installed: Map<string, Installed>
}

/** Where the parts of a world lie until its last text takes them, which is before the page could look. */
const SHELF = randomUUID()

/** The name by which a part finds the function that waits for the document's root. */
export const WHEN_ROOTED = "ferruneWhenRooted"

const digestOf = (text: string): string => createHash("sha256").update(text).digest("base64url")

/** The large parts of a world's scripts, and after them the small text that says which of them run where. */
export const installsFor = (
  owner: string,
  worldName: string | undefined,
  scripts: ReadonlyArray<EarlyScript>,
): ReadonlyArray<Install> => {
  const world = worldName === undefined ? {} : { worldName }
  const shelf = `${SHELF} ${owner}`
  const inFrames = new Set(scripts.flatMap(({ parts, isOnlyTop }) => (isOnlyTop ? [] : parts)))
  const names = new Map(scripts.flatMap(({ parts }) => parts.map((part) => [part, digestOf(part)])))
  const meant = scripts.map(({ condition, parts }) => ({
    condition,
    parts: parts.map((part) => names.get(part) ?? ""),
  }))
  const choice = callOf(EARLY_SCRIPT, "runMeant", shelf, meant)
  const place = `${owner} ${worldName ?? ""}`
  const shelved = [...names].map(([part, name]) => ({
    ...world,
    key: `${place} ${name}`,
    source: `(globalThis[${JSON.stringify(shelf)}] ??= {})["${name}"] = (function (${WHEN_ROOTED}) {\n${part}\n})`,
    isPart: true,
    isOnlyTop: !inFrames.has(part),
  }))
  return [
    ...shelved,
    { ...world, key: `${place} ${digestOf(choice)}`, source: choice, isPart: false, isOnlyTop: false },
  ]
}

/**
 * What has to run before a document's own scripts. Chromium takes no such script for a document that is already on its way, so
 * every target has all of them from the start, and each decides by itself where it is meant.
 */
export class EarlyScripts {
  readonly #owners = new Map<string, ReadonlyArray<EarlyScript>>()
  /** In the order in which they have to run. */
  #wanted: ReadonlyMap<string, Install> = new Map()
  readonly #targets = new Map<DevToolsSession, Target>()
  #tidying: NodeJS.Timeout | undefined

  /** Has to be called before the target loads anything. */
  prepare(session: DevToolsSession, isTop: boolean, isAtSite: boolean): void {
    const target = { isTop, installed: new Map<string, Installed>() }
    this.#targets.set(session, target)
    void session.closed.then(() => this.#targets.delete(session))
    // What has run in the blank document is compiled: the next one in the same process gains that time.
    void this.#adjust(session, target, false, isTop && !isAtSite)
  }

  /** Replaces those of this owner, for the next documents of every target. */
  async set(owner: string, scripts: ReadonlyArray<EarlyScript>): Promise<void> {
    // Parts that stay for a while have to be taken off their shelf.
    const idle = (this.#owners.get(owner) ?? []).map((script) => ({ ...script, condition: null, parts: [] }))
    const worlds = new Set(scripts.map(({ worldName }) => worldName))
    const sent = scripts.map((script) => ({ ...script, parts: script.parts.map(inAscii) }))
    this.#owners.set(owner, [...sent, ...idle.filter(({ worldName }) => !worlds.has(worldName))])
    clearTimeout(this.#tidying)
    this.#tidying = setTimeout(() => this.#tidy(), PARTS_LAST_MS).unref()
    // A page that hangs, or is about to show something else, answers later.
    await Promise.race([this.#adjustAll(false), wait(PATIENCE_MS, undefined, { ref: false })])
  }

  #tidy(): void {
    for (const [owner, scripts] of this.#owners) {
      const used = scripts.filter(({ parts }) => parts.length > 0)
      if (used.length > 0) this.#owners.set(owner, used)
      else this.#owners.delete(owner)
    }
    void this.#adjustAll(true)
  }

  async #adjustAll(isTidying: boolean): Promise<void> {
    const installs = [...this.#owners].flatMap(([owner, scripts]) =>
      [...Map.groupBy(scripts, ({ worldName }) => worldName)].flatMap(([world, own]) => installsFor(owner, world, own)),
    )
    this.#wanted = new Map(installs.map((install) => [install.key, install]))
    await Promise.all([...this.#targets].map(([session, target]) => this.#adjust(session, target, isTidying)))
  }

  async #adjust(
    session: DevToolsSession,
    { isTop, installed }: Target,
    isTidying: boolean,
    runImmediately = false,
  ): Promise<void> {
    for (const [key, install] of this.#wanted)
      if (!installed.has(key) && (isTop || !install.isOnlyTop))
        installed.set(key, { install, identifier: this.#add(session, install, runImmediately) })
    for (const [key, { install, identifier }] of installed) {
      if (this.#wanted.has(key) || (install.isPart && !isTidying)) continue
      installed.delete(key)
      void this.#remove(session, identifier)
    }
    await Promise.all([...installed.values()].map(({ identifier }) => identifier))
  }

  async #remove(session: DevToolsSession, added: Promise<string | undefined>): Promise<void> {
    const identifier = await added
    if (identifier) await unlessGone(session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier }))
  }

  async #add(
    session: DevToolsSession,
    { source, worldName }: Install,
    runImmediately: boolean,
  ): Promise<string | undefined> {
    const added = session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName, runImmediately })
    return (await unlessGone(added))?.identifier
  }
}
