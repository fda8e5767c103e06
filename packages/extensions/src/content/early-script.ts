import { ownGlobalText } from "@ferrune/platform/shared/own-global.ts"
import { isScript, NO_SCRIPT } from "../extension/ascii.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { conditionOf } from "./condition.ts"
import type { ContentScripts } from "./content-scripts.ts"
import { type EarlyScript, WHEN_ROOTED } from "./early-scripts.ts"
import type { PageScript } from "./page-script.ts"
import { asText } from "./script-text.ts"
import { userWorldOf, worldOf } from "./world.ts"

/** Under which name a script shows in the page's tools. The extension chose it, and this lies in the pages of all sites. */
export const addressOf = ({ origin }: LoadedExtension, { id, sources }: PageScript): string => {
  const last = sources.at(-1)
  const name = last && "file" in last ? last.file.replace(/^\//, "") : id.replace(/\s/g, "-")
  return `//# sourceURL=${origin}/${encodeURI(name.toWellFormed())}`
}

/** Runs once the document has its root. Chromium reads what stands in parentheses only once, and much of this is large. */
const rooted = (code: string): string => `${WHEN_ROOTED}((function () {\n${code}\n}))`

/** Gives the extension's world what extensions have. */
export const withBootstrap = (bootstrap: string): string => `if (!${ownGlobalText("ferruneContent")}) ${bootstrap}`

interface Early {
  readonly extension: LoadedExtension
  readonly scripts: ContentScripts
  readonly script: PageScript
  readonly css: string
  /** Gives the world what extensions have. */
  readonly bootstrap: string
}

/** The part of a content script that comes before the page's own scripts. */
export const earlyScriptOf = async ({ extension, scripts, script, css, bootstrap }: Early): Promise<EarlyScript> => {
  const { world } = script
  const texts = script.runAt === "document_start" ? await scripts.readEach(script.sources) : []
  const code = texts.map((text) => (isScript(text) ? text : NO_SCRIPT))
  const condition = conditionOf(script.scope, extension.hosts)
  const address = addressOf(extension, script)
  const isMain = world === "Main"
  const steps = [
    withBootstrap(bootstrap),
    css ? `ferruneContent.style(${JSON.stringify(css)}, true)` : "",
    code.length > 0 && !isMain
      ? rooted(`if (ferruneContent.begin(${JSON.stringify(script.id)})) ${asText([...code, address])}`)
      : "",
  ].filter((step) => step !== "")
  const worldName = typeof world === "object" ? userWorldOf(extension, world.user) : worldOf(extension)
  const { allFrames } = script.scope
  const parts = css || !isMain ? steps : []
  return {
    condition,
    isOnlyTop: !allFrames,
    parts,
    worldName,
    ...(isMain && code.length > 0 ? { inPage: [...code, address].join("\n;\n") } : {}),
  }
}
