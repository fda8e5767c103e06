import { execFile } from "node:child_process"
import { existsSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { ContextMenuRequest } from "@ferrune/engine"
import { keepFile } from "../../chromium/keep-file.ts"

type Finding = Pick<ContextMenuRequest, "misspelledWord" | "suggestions">

const NOTHING: Finding = { misspelledWord: "", suggestions: [] }
const WORD = /^[\p{L}\p{M}'\u2019]{2,60}$/u
/** The menu waits for it. */
const PATIENCE_MS = 1_500

/** Empty on a system without the program, or without a dictionary for its user's language. */
const askHunspell = (word: string): Promise<string> =>
  new Promise((resolve) => {
    const { stdin } = execFile("hunspell", ["-a", "-i", "utf-8"], { timeout: PATIENCE_MS }, (_, answer) =>
      resolve(answer),
    )
    stdin?.on("error", () => resolve("")).end(`^${word}\n`)
  })

/** Chromium underlines words, and keeps its findings to its own menu: ours asks the system's spell checker. */
export class Spelling {
  /** Chromium's own list, one for all partitions. It reads it when it starts. */
  readonly #file: string
  /** By partition, for those that leave nothing on the disk. */
  readonly #unsaved = new Map<string, Set<string>>()

  constructor(profileFolder: string) {
    this.#file = join(profileFolder, "Default", "Custom Dictionary.txt")
  }

  async check(partition: string, word: string): Promise<Finding> {
    if (!WORD.test(word) || this.#unsaved.get(partition)?.has(word) || this.#saved().includes(word)) return NOTHING
    const [miss, guesses] = /^(?:& .*?: (.*)|# .*)$/m.exec(await askHunspell(word)) ?? []
    return miss ? { misspelledWord: word, suggestions: guesses?.split(", ") ?? [] } : NOTHING
  }

  learn(partition: string, word: string): void {
    if (!WORD.test(word)) return
    if (partition.startsWith("persist:")) this.#save(word)
    else this.#unsaved.set(partition, (this.#unsaved.get(partition) ?? new Set()).add(word))
  }

  forget(partition: string): void {
    this.#unsaved.delete(partition)
  }

  /** Without the line of Chromium's checksum, which it doesn't insist on. */
  #saved(): ReadonlyArray<string> {
    const lines = existsSync(this.#file) ? readFileSync(this.#file, "utf8").split("\n") : []
    return lines.filter((line) => WORD.test(line))
  }

  #save(word: string): void {
    try {
      keepFile(this.#file, `${[...new Set([...this.#saved(), word])].join("\n")}\n`)
    } catch (cause) {
      console.error("A word could not be learned", cause)
    }
  }
}
