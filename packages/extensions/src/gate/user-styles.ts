import { randomUUID } from "node:crypto"
import type { ControlledFrame } from "@ferrune/platform"

/** Rules within a condition never reach the document's root, and some may not stand in one. */
const MUST_STAND_ALONE = /@(import|namespace|charset)|(^|[\s,}])(html|:root)([.#:[][^\s>+~,{}]*)?\s*[,{]/i

/**
 * Styles that a page can't overrule. Chromium takes none of them back: each holds as long as a property of its own doesn't say
 * otherwise, which a later style does.
 */
export class UserStyles {
  /** By the document that they are in. */
  readonly #properties = new WeakMap<object, Map<string, string>>()

  async add(frame: ControlledFrame, css: string): Promise<void> {
    const shown = this.#shownIn(frame)
    if (shown.has(css)) return
    const property = `--${randomUUID()}`
    if (!MUST_STAND_ALONE.test(css)) shown.set(css, property)
    const code = shown.has(css) ? `@container not style(${property}: off) {\n${css}\n}` : css
    await frame.call("insertUserStyle", { code })
  }

  async remove(frame: ControlledFrame, css: string): Promise<void> {
    const shown = this.#shownIn(frame)
    const property = shown.get(css)
    if (property === undefined) return
    shown.delete(css)
    await frame.call("insertUserStyle", { code: `:root { ${property}: off !important }` })
  }

  #shownIn({ tree }: ControlledFrame): Map<string, string> {
    const { document } = tree.main
    const shown = this.#properties.get(document) ?? new Map<string, string>()
    this.#properties.set(document, shown)
    return shown
  }
}
