import type { ConsoleLine } from "@ferrune/platform"
import { cutBetweenWords } from "../../process/cut-between-words.ts"

const MAX_LINES = 36
const MAX_MESSAGE = 500
const MAX_READ = 4 * MAX_MESSAGE
const LISTENING = "En écoute…"

/** What must not reach the assistant: addresses, logins and whatever looks like a key. */
const mask = (text: string): string =>
  cutBetweenWords(text, MAX_READ)
    .replace(/https?:\/\/\S+/gi, "[lien]")
    .replace(/[\w.+-]+@[\w.-]+/g, "[e-mail]")
    .replace(/(?:password|token|secret|authorization|cookie)\s*[:=].*/gi, "[masqué]")
    .replace(/[\w-]{32,}/g, "[masqué]")
    .slice(0, MAX_MESSAGE)

/** Records the console of one address for the assistant. */
export class ConsoleRecorder {
  readonly #currentUrl: () => string
  readonly #listen: (tell: (line: ConsoleLine) => void) => () => void
  #recording = ""
  #lines: ReadonlyArray<string> = []
  #stop: (() => void) | undefined

  constructor(currentUrl: () => string, listen: (tell: (line: ConsoleLine) => void) => () => void) {
    this.#currentUrl = currentUrl
    this.#listen = listen
  }

  /** "start" and "stop" do so, anything else only reads. */
  readonly ask = (mode: string): string => {
    if (mode === "start") {
      this.#end()
      this.#recording = this.#currentUrl()
      if (this.#recording) this.#stop = this.#listen((line) => this.#hear(line))
    }
    if (mode === "stop" || this.#recording !== this.#currentUrl()) this.#end()
    if (this.#recording === "") return ""
    return this.#lines.length === 0 ? LISTENING : this.#lines.join("\n")
  }

  /** The page goes to a new document: a reload starts an empty list, any other address ends the recording. */
  navigate(url: string): void {
    this.#lines = []
    if (url !== this.#recording) this.#end()
  }

  #hear({ level, text, line }: ConsoleLine): void {
    if (this.#recording === "" || this.#recording !== this.#currentUrl()) return
    this.#lines = [...this.#lines, `${level} · L${line} · ${mask(text)}`].slice(-MAX_LINES)
  }

  #end(): void {
    this.#stop?.()
    this.#stop = undefined
    this.#recording = ""
    this.#lines = []
  }
}
