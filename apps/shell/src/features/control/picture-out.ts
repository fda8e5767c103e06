import type { CodeResult, ImageFormat } from "@ferrune/control"

const MAX_VALUE_CHARS = 60_000

type Image = CodeResult["images"][number]
type Fields = Readonly<Record<string, unknown>>

const bytesOf = (value: unknown): Uint8Array | undefined => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : undefined
}

const formatOf = ([first, second]: Uint8Array): ImageFormat => {
  if (first === 0xff && second === 0xd8) return "jpeg"
  return first === 0x52 && second === 0x49 ? "webp" : "png"
}

/** A picture of a device carries that device's name, any other one the place where it was found. */
const labelOf = (holder: Fields | undefined, path: string): string => {
  const { device, width, height } = holder ?? {}
  if (device !== undefined && width !== undefined && height !== undefined) return `${device} ${width}×${height}`
  return path || "the returned picture"
}

/** Gives a script's result as text, with its pictures taken out and numbered. */
export const pictureOut = (value: unknown, logs: ReadonlyArray<string>, ms: number): CodeResult => {
  const images: Array<Image> = []

  const walk = (part: unknown, path: string, holder?: Fields): unknown => {
    const image = bytesOf(part)
    if (image !== undefined) {
      images.push({ label: labelOf(holder, path), format: formatOf(image), image })
      return `[image ${images.length}]`
    }
    if (Array.isArray(part)) return part.map((item, index) => walk(item, `${path}[${index}]`))
    if (typeof part !== "object" || part === null) return part
    const fields = part as Fields
    return Object.fromEntries(
      Object.entries(fields).map(([name, field]) => [
        name,
        walk(field, path === "" ? name : `${path}.${name}`, fields),
      ]),
    )
  }

  const text = JSON.stringify(walk(value, ""), null, 1) ?? "undefined"
  const isLong = text.length > MAX_VALUE_CHARS
  return { value: isLong ? `${text.slice(0, MAX_VALUE_CHARS)}\n… (cut: return less)` : text, images, logs, ms }
}
