import { readFile } from "node:fs/promises"
import type { LoadedExtension } from "../loaded-extension.ts"
import { innerFile } from "../manifest/inner-file.ts"
import { PatternSet, patternSource } from "../manifest/match-pattern.ts"
import { fromManifest, type RegisteredScript } from "./registered-script.ts"

/** A script with those of its patterns that match an address. */
export interface MatchedScript {
  readonly script: RegisteredScript
  readonly matches: ReadonlyArray<string>
  readonly excludes: ReadonlyArray<string>
}

interface Known {
  readonly script: RegisteredScript
  readonly matches: PatternSet
  readonly excludes: PatternSet
}

const known = (script: RegisteredScript): Known => ({
  script,
  matches: new PatternSet(script.matches ?? []),
  excludes: new PatternSet(script.excludeMatches ?? []),
})

/** The content scripts of one extension: those of its manifest, and those that it registered. */
export class ContentScripts {
  readonly #extension: LoadedExtension
  readonly #declared: ReadonlyArray<Known>
  #registered: ReadonlyArray<Known> = []
  #from: ReadonlyArray<RegisteredScript> = []
  readonly #texts = new Map<string, Promise<string>>()

  constructor(extension: LoadedExtension) {
    this.#extension = extension
    this.#declared = (extension.manifest.content_scripts ?? []).map((script, index) =>
      known(fromManifest(script, index)),
    )
  }

  matching(url: string): ReadonlyArray<MatchedScript> {
    const { scripts } = this.#extension.kept.values
    if (scripts !== this.#from) {
      const before = new Map(this.#registered.map((one) => [one.script, one]))
      this.#registered = scripts.map((script) => before.get(script) ?? known(script))
      this.#from = scripts
    }
    return [...this.#declared, ...this.#registered].flatMap(({ script, matches, excludes }) => {
      const found = matches.matching(url)
      const isMeant =
        found.length > 0 && !excludes.has(url) && (script.id.startsWith("manifest ") || this.#extension.reaches(url))
      return isMeant ? [{ script, matches: found, excludes: excludes.ofHost(url) }] : []
    })
  }

  /** The text of these files one after the other, as if they were one. */
  async read(files: ReadonlyArray<string> = []): Promise<string> {
    return (await Promise.all(files.map((file) => this.#read(file)))).join("\n;\n")
  }

  #read(file: string): Promise<string> {
    const text =
      this.#texts.get(file) ??
      innerFile(this.#extension.folder, file).then((path) => {
        if (path === undefined) throw new Error(`Could not load file: '${file}'.`)
        return readFile(path, "utf8")
      })
    this.#texts.set(file, text)
    text.catch(() => this.#texts.delete(file))
    return text
  }
}

/** The script's own condition: other frames of the page may run what was meant for one of them. */
export const conditionOf = ({ script, matches, excludes }: MatchedScript): string => {
  const sources = (patterns: ReadonlyArray<string>) => JSON.stringify(patterns.map(patternSource))
  return `(${isMeantHere})(${sources(matches)}, ${sources(excludes)}, ${script.allFrames === true}, ${script.matchOriginAsFallback === true})`
}

/** Runs in the page, as its text. */
const isMeantHere = (
  matches: ReadonlyArray<string>,
  excludes: ReadonlyArray<string>,
  inFrames: boolean,
  inBlank: boolean,
): boolean => {
  if (!inFrames && parent !== self) return false
  const isPlain = /^https?:/.test(location.href)
  if (!isPlain && (!inBlank || origin === "null")) return false
  const url = isPlain ? location.href.replace(/#.*$/s, "") : `${origin}/`
  const hits = (source: string) => new RegExp(source, "is").test(url)
  return !/^https:\/\/[^/]*\.invalid\//.test(url) && matches.some(hits) && !excludes.some(hits)
}
