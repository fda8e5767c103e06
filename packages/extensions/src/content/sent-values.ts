import { packJson } from "@ferrune/platform"
import { literal } from "../hub.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { Addresses } from "./addresses.ts"

/** Moving the text of such a value costs Chromium more than packing it costs us. */
const PACKED_FROM = 100_000

/** Writes values for extensions' worlds in pages. */
export class SentValues {
  readonly #addresses: Addresses
  /** All frames of a page mostly get the same one. */
  readonly #packed = new WeakMap<object, string>()

  constructor(addresses: Addresses) {
    this.#addresses = addresses
  }

  /** The code whose value it is there, or a promise of it. */
  codeOf(extension: LoadedExtension, value: unknown): string {
    const isObject = typeof value === "object" && value !== null
    const known = isObject ? this.#packed.get(value) : undefined
    if (known !== undefined) return known
    const text = JSON.stringify(value) ?? ""
    if (text.length < PACKED_FROM) return this.#addresses.forPage(extension, literal(value))
    const packed = `ferruneContent.unpack("${packJson(this.#addresses.forPage(extension, text))}")`
    if (isObject) this.#packed.set(value, packed)
    return packed
  }
}
