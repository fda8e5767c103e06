/*
 * Keeps one extension's content scripts ready to be matched against addresses, and reads their
 * sources. Each script is turned into a `Known`, which pairs it with a test built from its
 * patterns and globs. Declared scripts are prepared once in the constructor; registered ones are
 * looked up in the kept values at each use, with `Registered` sparing the repeated work. Reading
 * is separate from matching and shares one store of file texts.
 */
import { readFile } from "node:fs/promises"
import { matchesOne } from "@ferrune/platform/shared/glob.ts"
import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { innerFile } from "../files/inner-file.ts"
import { PatternSet } from "../shared/match-pattern.ts"
import { fromManifest, fromRegistered, fromUser, type PageScript, type ScriptSource } from "./page-script.ts"
import type { RegisteredScript } from "./registered-script.ts"
import type { UserScript } from "./user-script.ts"

interface Known {
  readonly script: PageScript
  readonly isMatched: (url: string) => boolean
}

const globTest = (globs: ReadonlyArray<string>) => (url: string) => matchesOne(globs, withoutFragment(url))

const known = (script: PageScript): Known => {
  const { matches, excludeMatches, includeGlobs, excludeGlobs, isWidenedByGlobs } = script.scope
  const [wanted, unwanted] = [new PatternSet(matches), new PatternSet(excludeMatches)]
  const [isIncluded, isExcluded] = [globTest(includeGlobs), globTest(excludeGlobs)]
  const isWanted = (url: string) =>
    isWidenedByGlobs
      ? wanted.has(url) || isIncluded(url)
      : wanted.has(url) && (includeGlobs.length === 0 || isIncluded(url))
  return { script, isMatched: (url) => isWanted(url) && !unwanted.has(url) && !isExcluded(url) }
}

/** What an extension has registered, prepared only once for each script. */
class Registered<Script extends object> {
  readonly #prepare: (script: Script) => PageScript
  #from: ReadonlyArray<Script> = []
  #known: ReadonlyArray<Known> = []

  constructor(prepare: (script: Script) => PageScript) {
    this.#prepare = prepare
  }

  /**
   * Compares lists by identity, so a changed list has to be a new array: one altered in place
   * would go unnoticed.
   */
  of(scripts: ReadonlyArray<Script>): ReadonlyArray<Known> {
    if (scripts !== this.#from) {
      // Pairs each old script object with its prepared form by index, which works because `#from`
      // and `#known` are always set together. Objects that are still in the new list keep their
      // form, and the others are prepared.
      const before = new Map(this.#from.map((script, index) => [script, this.#known[index]]))
      this.#known = scripts.map((script) => before.get(script) ?? known(this.#prepare(script)))
      this.#from = scripts
    }
    return this.#known
  }
}

/** The content scripts of one extension: those of its manifest, and those that it registered. */
export class ContentScripts {
  readonly #extension: LoadedExtension
  readonly #declared: ReadonlyArray<Known>
  readonly #registered = new Registered<RegisteredScript>(fromRegistered)
  readonly #user = new Registered<UserScript>(fromUser)
  readonly #texts = new Map<string, Promise<string>>()

  constructor(extension: LoadedExtension) {
    this.#extension = extension
    this.#declared = (extension.manifest.content_scripts ?? []).map((script, index) =>
      known(fromManifest(script, index)),
    )
  }

  /** Those that the pages of its sites get. */
  get all(): ReadonlyArray<PageScript> {
    return this.#known.map(({ script }) => script)
  }

  matching(url: string): ReadonlyArray<PageScript> {
    return this.#known
      .filter(({ script, isMatched }) => isMatched(url) && (!script.scope.needsHost || this.#extension.reaches(url)))
      .map(({ script }) => script)
  }

  get #known(): ReadonlyArray<Known> {
    const { scripts, userScripts } = this.#extension.kept.values
    // Without the permission the kept user scripts are left out here but not deleted, so they
    // count again once `has` says yes.
    const ofUser = this.#extension.has("userScripts") ? this.#user.of(userScripts) : []
    return [...this.#declared, ...this.#registered.of(scripts), ...ofUser]
  }

  /** The text of these files one after the other, as if they were one. */
  async read(files: ReadonlyArray<string> = []): Promise<string> {
    // The line break ends a comment on a file's last line, and the semicolon keeps the next file
    // from continuing its last statement.
    return (await this.readEach(files.map((file) => ({ file })))).join("\n;\n")
  }

  /**
   * Texts come back in the order of the sources, however long each takes. One file that fails
   * rejects the whole call.
   */
  readEach(sources: ReadonlyArray<ScriptSource>): Promise<ReadonlyArray<string>> {
    return Promise.all(sources.map((source) => ("code" in source ? source.code : this.#read(source.file))))
  }

  #read(file: string): Promise<string> {
    const text =
      this.#texts.get(file) ??
      innerFile(this.#extension.folder, file).then((path) => {
        if (path === undefined) throw new Error(`Could not load file: '${file}'.`)
        return readFile(path, "utf8")
      })
    // The promise is stored, not the text, so reads that overlap share one access to the file.
    this.#texts.set(file, text)
    // A failed read is forgotten, so the next call tries again. Whoever holds `text` still gets
    // the error.
    text.catch(() => this.#texts.delete(file))
    return text
  }
}
