import type { LoadedExtension } from "../loaded-extension.ts"
import { conditionOf } from "./condition.ts"
import type { ContentScripts } from "./content-scripts.ts"
import type { EarlyScript } from "./early-scripts.ts"
import type { RegisteredScript } from "./registered-script.ts"
import { worldOf } from "./world.ts"

/** The part of a content script that comes before the page's own scripts. `bootstrap` gives its world what extensions have. */
export const earlyScriptOf = async (
  extension: LoadedExtension,
  scripts: ContentScripts,
  script: RegisteredScript,
  bootstrap: string,
): Promise<ReadonlyArray<EarlyScript>> => {
  const [code, css] = await Promise.all([
    script.runAt === "document_start" ? scripts.read(script.js) : "",
    scripts.read(script.css),
  ])
  const condition = conditionOf(script)
  const address = `//# sourceURL=${extension.origin}/${script.js?.at(-1)?.replace(/^\//, "") ?? ""}`
  const isMain = script.world === "MAIN"
  const inMain = `if (${condition}) { (function () {\n${code}\n}).call(window) }\n${address}`
  const steps = [
    `if (!globalThis.ferruneContent) ${bootstrap}`,
    css && `ferruneContent.style(${JSON.stringify(css)}, true)`,
    // As one text it shares its names with what runs there later, and costs little where it isn't meant.
    code &&
      !isMain &&
      `if (ferruneContent.begin(${JSON.stringify(script.id)})) (0, eval)(${JSON.stringify(`${code}\n${address}`)})`,
  ].filter(Boolean)
  return [
    ...(isMain && code ? [{ source: inMain }] : []),
    ...(css || !isMain ? [{ source: `if (${condition}) { ${steps.join("\n")} }`, worldName: worldOf(extension) }] : []),
  ]
}
