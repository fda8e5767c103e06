import { createHash, randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import { type DevToolsSession, unlessGone } from "@ferrune/platform"
import { callOf } from "@ferrune/platform/script-call"
import { inAscii, isScript, NO_SCRIPT } from "../extension/ascii.ts"
import type { Condition } from "../shared/condition.ts"
import { EARLY_SCRIPT } from "./document-scripts.ts"

const PATIENCE_MS = 500
/** Extensions often take all their scripts back to register them again a moment later. */
const PARTS_LAST_MS = 10_000

export interface EarlyScript {
  /** Where its parts run. No page can reach into it. */
  readonly worldName: string
  /** Which documents it is meant for; nothing for all. */
  readonly condition: Condition | null
  /** No frame in a page needs it. */
  readonly isOnlyTop?: boolean
  /** Its text. A part that several scripts have goes to each page once. */
  readonly parts: ReadonlyArray<string>
  /** What runs after them in the page's own world, of which no other page learns. */
  readonly inPage?: string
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

/** No page can guess it. */
const digestOf = (text: string): string => createHash("sha256").update(SHELF).update(text).digest("base64url")

/**
 * Lies unseen in every page until our world calls it by its name. Chromium compiles it there whatever the page forbids, and the
 * page has had no turn yet in which to replace what this calls.
 */
const unseen = (name: string, text: string): string =>
  `addEventListener("${name}", (() => {\n${text}\n}), { once: true })`

/** Only what is a script by itself stays within the function around it: that lies in all pages, and runs in few. */
const whole = (text: string): string => (isScript(text) ? inAscii(text) : NO_SCRIPT)

/** The large parts of a world's scripts, and after them the small text that says which of them run where. */
export const installsFor = (
  owner: string,
  worldName: string,
  scripts: ReadonlyArray<EarlyScript>,
): ReadonlyArray<Install> => {
  const shelf = `${SHELF} ${owner}`
  const place = `${owner} ${worldName}`
  const shelved = new Map<string, Install>()
  const shelve = (text: string, isInPage: boolean, isOnlyTop: boolean): string => {
    const name = digestOf(text)
    const key = `${place} ${isInPage} ${name}`
    const source = isInPage
      ? unseen(name, text)
      : `(globalThis[${JSON.stringify(shelf)}] ??= {})["${name}"] = (function (${WHEN_ROOTED}) {\n${text}\n})`
    const isOnlyTopToo = isOnlyTop && (shelved.get(key)?.isOnlyTop ?? true)
    shelved.set(key, { ...(isInPage ? {} : { worldName }), key, source, isPart: true, isOnlyTop: isOnlyTopToo })
    return name
  }
  const meant = scripts.map(({ condition, parts, inPage, isOnlyTop = false }) => ({
    condition,
    parts: parts.map((part) => shelve(part, false, isOnlyTop)),
    inPage: inPage === undefined ? null : shelve(inPage, true, isOnlyTop),
  }))
  const choice = callOf(EARLY_SCRIPT, "runMeant", shelf, meant)
  const last = { worldName, key: `${place} ${digestOf(choice)}`, source: choice, isPart: false, isOnlyTop: false }
  return [...shelved.values(), last]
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
    const idle = (this.#owners.get(owner) ?? []).map(({ worldName }) => ({ worldName, condition: null, parts: [] }))
    const worlds = new Set(scripts.map(({ worldName }) => worldName))
    // Each brings what gives its world the API, which is large.
    const parts = new Map([...new Set(scripts.flatMap((script) => script.parts))].map((part) => [part, whole(part)]))
    const sent = scripts.map((script) => ({
      ...script,
      parts: script.parts.map((part) => parts.get(part) ?? NO_SCRIPT),
      ...(script.inPage === undefined ? {} : { inPage: whole(script.inPage) }),
    }))
    this.#owners.set(owner, [...sent, ...idle.filter(({ worldName }) => !worlds.has(worldName))])
    clearTimeout(this.#tidying)
    this.#tidying = setTimeout(() => this.#tidy(), PARTS_LAST_MS).unref()
    // A page that hangs, or is about to show something else, answers later.
    await Promise.race([this.#adjustAll(false), wait(PATIENCE_MS, undefined, { ref: false })])
  }

  #tidy(): void {
    for (const [owner, scripts] of this.#owners) {
      const used = scripts.filter(({ parts, inPage }) => parts.length > 0 || inPage !== undefined)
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
