import { type DevToolsSession, unlessGone } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"
import { type ContentScripts, conditionOf, type MatchedScript } from "./content-scripts.ts"
import { worldOf } from "./world.ts"

interface Installed {
  readonly matched: MatchedScript
  readonly identifier: Promise<string | undefined>
}

/** A page that hangs answers nothing, and must not keep the next one from coming. */
const PATIENCE_MS = 500

const union = (a: ReadonlyArray<string>, b: ReadonlyArray<string>): ReadonlyArray<string> => [...new Set([...a, ...b])]

const isWithin = (part: MatchedScript, whole: MatchedScript): boolean =>
  part.script === whole.script &&
  part.matches.every((pattern) => whole.matches.includes(pattern)) &&
  part.excludes.every((pattern) => whole.excludes.includes(pattern))

const isEarly = ({ script }: MatchedScript): boolean =>
  script.runAt === "document_start" || (script.css?.length ?? 0) > 0

const report = `(cause) => console.error(cause)`

/** What has to run before a document's own scripts is there before the document. */
export class EarlyScripts {
  readonly #installed = new WeakMap<DevToolsSession, Map<string, Installed>>()

  /** Has a target run them in the documents that come from now on. */
  async install(
    session: DevToolsSession,
    extension: LoadedExtension,
    scripts: ContentScripts,
    matched: ReadonlyArray<MatchedScript>,
    bootstrap: string,
  ): Promise<void> {
    const installed = this.#installed.get(session) ?? new Map<string, Installed>()
    this.#installed.set(session, installed)
    const changes = matched.filter(isEarly).flatMap((one) => {
      const key = `${extension.nativeId} ${one.script.id}`
      const before = installed.get(key)
      if (before && isWithin(one, before.matched)) return []
      const isSame = before?.matched.script === one.script
      const wanted = isSame
        ? {
            ...one,
            matches: union(before.matched.matches, one.matches),
            excludes: union(before.matched.excludes, one.excludes),
          }
        : one
      if (before) void this.#withdraw(session, before)
      const identifier = this.#add(session, extension, scripts, wanted, bootstrap)
      installed.set(key, { matched: wanted, identifier })
      return [identifier]
    })
    if (changes.length > 0)
      await Promise.race([Promise.all(changes), new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))])
  }

  /** A target that moved on to other sites keeps nothing of the former ones. */
  keepOnly(session: DevToolsSession, isWanted: (nativeId: string, script: string) => boolean): void {
    const installed = this.#installed.get(session)
    for (const [key, one] of installed ?? []) {
      const [nativeId = "", ...id] = key.split(" ")
      if (isWanted(nativeId, id.join(" "))) continue
      installed?.delete(key)
      void this.#withdraw(session, one)
    }
  }

  async #add(
    session: DevToolsSession,
    extension: LoadedExtension,
    scripts: ContentScripts,
    matched: MatchedScript,
    bootstrap: string,
  ): Promise<string | undefined> {
    const { script } = matched
    const isStart = script.runAt === "document_start"
    const [code, css] = await Promise.all([isStart ? scripts.read(script.js) : "", scripts.read(script.css)])
    const condition = conditionOf(matched)
    const address = `//# sourceURL=${extension.origin}/${script.js?.at(-1)?.replace(/^\//, "") ?? ""}`
    const isMain = script.world === "MAIN" && css === ""
    const source = isMain
      ? `if (${condition}) { (function () {\n${code}\n}).call(window) }\n${address}`
      : `if (${condition}) {
          if (!globalThis.ferruneContent) { ${bootstrap} }
          ${css === "" ? "" : `ferruneContent.style(${JSON.stringify(css)}, true)`}
          ${code === "" ? "" : `if (ferruneContent.begin(${JSON.stringify(script.id)})) try { (0, eval)(${JSON.stringify(`${code}\n${address}`)}) } catch (cause) { (${report})(cause) }`}
        }`
    const added = await unlessGone(
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source,
        ...(isMain ? {} : { worldName: worldOf(extension) }),
      }),
    )
    return added?.identifier
  }

  async #withdraw(session: DevToolsSession, { identifier }: Installed): Promise<void> {
    const known = await identifier
    if (known !== undefined)
      await unlessGone(session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: known }))
  }
}
