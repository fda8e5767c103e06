import type { LoadedExtension } from "../loaded-extension.ts"
import { conditionOf } from "./condition.ts"
import type { ContentScripts } from "./content-scripts.ts"
import type { EarlyScript } from "./early-scripts.ts"
import type { PageScript } from "./page-script.ts"
import { userWorldOf, worldOf } from "./world.ts"

/** Under which name a script shows in the page's tools. */
export const addressOf = ({ origin }: LoadedExtension, { id, sources }: PageScript): string => {
  const last = sources.at(-1)
  const name = last && "file" in last ? last.file.replace(/^\//, "") : id.replace(/\s/g, "-")
  return `//# sourceURL=${origin}/${name}`
}

/** Runs in the page, as its text: extensions expect the document's root, which comes just before the page's first script. */
const whenRooted = (run: () => void): void => {
  if (document.documentElement) run()
  else
    new MutationObserver((_, observer) => {
      if (!document.documentElement) return
      observer.disconnect()
      run()
    }).observe(document, { childList: true })
}

const rooted = (code: string): string => `(${whenRooted})(() => {\n${code}\n})`

/** The part of a content script that comes before the page's own scripts. `bootstrap` gives its world what extensions have. */
export const earlyScriptOf = async (
  extension: LoadedExtension,
  scripts: ContentScripts,
  script: PageScript,
  bootstrap: string,
): Promise<ReadonlyArray<EarlyScript>> => {
  const { world } = script
  const [code, css] = await Promise.all([
    script.runAt === "document_start" ? scripts.readAll(script.sources) : "",
    scripts.read(script.css),
  ])
  const condition = conditionOf(script.scope, extension.hosts)
  const address = addressOf(extension, script)
  const isMain = world === "Main"
  const inMain = `if (${condition}) ${rooted(`(function () {\n${code}\n}).call(window)`)}\n${address}`
  const steps = [
    `if (!globalThis.ferruneContent) ${bootstrap}`,
    css && `ferruneContent.style(${JSON.stringify(css)}, true)`,
    // As one text it shares its names with what runs there later, and costs little where it isn't meant.
    code &&
      !isMain &&
      rooted(
        `if (ferruneContent.begin(${JSON.stringify(script.id)})) (0, eval)(${JSON.stringify(`${code}\n${address}`)})`,
      ),
  ].filter(Boolean)
  const worldName = typeof world === "object" ? userWorldOf(extension, world.user) : worldOf(extension)
  return [
    ...(isMain && code ? [{ source: inMain }] : []),
    ...(css || !isMain ? [{ source: `if (${condition}) { ${steps.join(";\n")} }`, worldName }] : []),
  ]
}
