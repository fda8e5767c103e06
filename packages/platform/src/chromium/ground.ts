import { readFileSync } from "node:fs"
import { join } from "node:path"
import { keepFile } from "./keep-file.ts"

const COLOR = /^#[0-9a-f]{6}$/i

/** The colour of the interface's theme, which a window has before the interface is there to say so. */
export class Ground {
  readonly #path: string

  constructor(profileFolder: string) {
    this.#path = join(profileFolder, "window-colour")
  }

  /** Nothing before the first start has come so far. */
  read(): string | undefined {
    try {
      const color = readFileSync(this.#path, "utf8")
      return COLOR.test(color) ? color : undefined
    } catch {
      return undefined
    }
  }

  get isDark(): boolean {
    const [red = 255, green = 255, blue = 255] = (this.read()?.match(/[0-9a-f]{2}/gi) ?? []).map((hex) =>
      parseInt(hex, 16),
    )
    return 0.3 * red + 0.6 * green + 0.1 * blue < 128
  }

  keep(color: string): void {
    try {
      keepFile(this.#path, color)
    } catch (cause) {
      console.warn("The next start begins with white windows", cause)
    }
  }
}
