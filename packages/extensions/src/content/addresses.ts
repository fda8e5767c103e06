import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { translate } from "../shared/i18n.ts"

/** Web pages find an extension's files under another address than the extension does. Each side is told the one that it can use. */
export class Addresses {
  readonly #filesOf: (extension: LoadedExtension) => string

  constructor(filesOf: (extension: LoadedExtension) => string) {
    this.#filesOf = filesOf
  }

  forPage(extension: LoadedExtension, text: string): string {
    return text.replaceAll(`${extension.origin}/`, this.#filesOf(extension))
  }

  forExtension(extension: LoadedExtension, text: string): string {
    return text.replaceAll(this.#filesOf(extension), `${extension.origin}/`)
  }

  /** Style sheets can name messages, mostly to find the extension's pictures. */
  styleForPage(extension: LoadedExtension, css: string): string {
    if (!css.includes("__MSG_")) return this.forPage(extension, css)
    const read = translate(JSON.stringify(extension.messages), extension.locale, extension.nativeId)
    return this.forPage(
      extension,
      css.replace(/__MSG_([\w@]+)__/g, (_, key: string) => read(key)),
    )
  }
}
