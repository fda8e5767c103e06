import { setTimeout as wait } from "node:timers/promises"
import { type DevToolsSession, unlessGone } from "@ferrune/platform"

const PATIENCE_MS = 500

export interface EarlyScript {
  readonly source: string
  /** The page's own world when left out. */
  readonly worldName?: string
}

/**
 * What has to run before a document's own scripts. Chromium takes no such script for a document that is already on its way, so
 * every target has all of them from the start, and each decides by itself where it is meant.
 */
export class EarlyScripts {
  #scripts: ReadonlyMap<string, EarlyScript> = new Map()
  readonly #targets = new Map<DevToolsSession, Map<EarlyScript, Promise<string | undefined>>>()

  /** Has to be called before the target loads anything. */
  prepare(session: DevToolsSession): void {
    const installed = new Map<EarlyScript, Promise<string | undefined>>()
    this.#targets.set(session, installed)
    void session.closed.then(() => this.#targets.delete(session))
    for (const script of this.#scripts.values()) installed.set(script, this.#add(session, script))
  }

  /** Replaces those of this owner, for the next documents of every target. */
  async set(owner: string, scripts: ReadonlyArray<EarlyScript>): Promise<void> {
    const others = [...this.#scripts].filter(([key]) => !key.startsWith(`${owner} `))
    const own = scripts.map((script) => {
      const key = `${owner} ${script.worldName ?? ""} ${script.source}`
      return [key, this.#scripts.get(key) ?? script] as const
    })
    this.#scripts = new Map([...others, ...own])
    const adjusted = Promise.all([...this.#targets].map(([session, installed]) => this.#adjust(session, installed)))
    // A page that hangs, or is about to show something else, answers later.
    await Promise.race([adjusted, wait(PATIENCE_MS, undefined, { ref: false })])
  }

  async #adjust(session: DevToolsSession, installed: Map<EarlyScript, Promise<string | undefined>>): Promise<void> {
    const wanted = new Set(this.#scripts.values())
    for (const [script, identifier] of installed) {
      if (wanted.has(script)) continue
      installed.delete(script)
      void this.#remove(session, identifier)
    }
    for (const script of wanted) if (!installed.has(script)) installed.set(script, this.#add(session, script))
    await Promise.all(installed.values())
  }

  async #remove(session: DevToolsSession, added: Promise<string | undefined>): Promise<void> {
    const identifier = await added
    if (identifier) await unlessGone(session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier }))
  }

  async #add(session: DevToolsSession, script: EarlyScript): Promise<string | undefined> {
    return (await unlessGone(session.send("Page.addScriptToEvaluateOnNewDocument", { ...script })))?.identifier
  }
}
