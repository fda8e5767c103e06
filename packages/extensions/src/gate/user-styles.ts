import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { ControlledFrame } from "@ferrune/platform"

/** The element hears later where its document is, and a page may give itself another address at any time. */
const TRIES = 50
const PAUSE_MS = 20

const insert = async (frame: ControlledFrame, code: string): Promise<void> => {
  const { document, url } = frame.tree.main
  const origin = URL.parse(url)?.origin ?? ""
  for (let tries = 0; tries < TRIES && document.isHere; tries++) {
    if (await frame.call("insertUserStyle", { code, origin })) return
    await wait(PAUSE_MS)
  }
  throw new Error("The frame was removed.")
}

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
    await insert(frame, code).catch((cause: unknown) => {
      shown.delete(css)
      throw cause
    })
  }

  async remove(frame: ControlledFrame, css: string): Promise<void> {
    const shown = this.#shownIn(frame)
    const property = shown.get(css)
    if (property === undefined) return
    shown.delete(css)
    await insert(frame, `:root { ${property}: off !important }`)
  }

  #shownIn({ tree }: ControlledFrame): Map<string, string> {
    const { document } = tree.main
    const shown = this.#properties.get(document) ?? new Map<string, string>()
    this.#properties.set(document, shown)
    return shown
  }
}
