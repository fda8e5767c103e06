import { readFile } from "node:fs/promises"
import type { LoadedExtension } from "../loaded-extension.ts"
import { innerFile } from "../manifest/inner-file.ts"
import { PatternSet } from "../manifest/match-pattern.ts"
import { fromManifest, type RegisteredScript } from "./registered-script.ts"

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

  /** Those that the pages of its sites get. */
  get all(): ReadonlyArray<RegisteredScript> {
    return this.#known.map(({ script }) => script)
  }

  matching(url: string): ReadonlyArray<RegisteredScript> {
    return this.#known
      .filter(({ script, matches, excludes }) => {
        const isOpen = script.id.startsWith("manifest ") || this.#extension.reaches(url)
        return matches.has(url) && !excludes.has(url) && isOpen
      })
      .map(({ script }) => script)
  }

  get #known(): ReadonlyArray<Known> {
    const { scripts } = this.#extension.kept.values
    if (scripts !== this.#from) {
      const before = new Map(this.#registered.map((one) => [one.script, one]))
      this.#registered = scripts.map((script) => before.get(script) ?? known(script))
      this.#from = scripts
    }
    return [...this.#declared, ...this.#registered]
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
