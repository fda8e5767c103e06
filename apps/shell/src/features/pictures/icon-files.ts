/** What an icon file holds: another picture, or pixels of four bytes in red, green, blue, alpha order. */
type IcoImage =
  { readonly _tag: "Png"; readonly bytes: Uint8Array } | { readonly _tag: "Pixels"; readonly rgba: Uint8Array }

const HEADER_SIZE = 6
const ENTRY_SIZE = 16
const BITMAP_HEADER_SIZE = 40
const PNG_START = [137, 80, 78, 71]

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

/** The pictures of the file with their sides; null when its directory is cut off. */
const entriesOf = (file: Uint8Array) => {
  const view = viewOf(file)
  const count = view.getUint16(4, true)
  if (HEADER_SIZE + count * ENTRY_SIZE > file.length) return null
  return Array.from({ length: count }, (_, index) => {
    const at = HEADER_SIZE + index * ENTRY_SIZE
    const [length, start] = [view.getUint32(at + 8, true), view.getUint32(at + 12, true)]
    const data = start + length <= file.length ? file.subarray(start, start + length) : undefined
    return { side: view.getUint8(at) || 256, data }
  })
}

/** The pixels of a bitmap without its file header; its stored height covers the mask too. */
const bitmapPixels = (data: Uint8Array): Uint8Array | null => {
  if (data.length < BITMAP_HEADER_SIZE) return null
  const view = viewOf(data)
  const start = view.getUint32(0, true)
  const [width, height] = [view.getInt32(4, true), Math.trunc(view.getInt32(8, true) / 2)]
  const end = start + width * height * 4
  if (view.getUint16(14, true) !== 32 || width <= 0 || height <= 0 || end > data.length) return null
  const rgba = data.slice(start, end)
  for (let at = 0; at < rgba.length; at += 4) [rgba[at], rgba[at + 2]] = [rgba[at + 2]!, rgba[at]!]
  return rgba
}

/** The largest picture of a Windows icon file. */
export const largestIcoImage = (file: Uint8Array): IcoImage | null => {
  if (file.length < HEADER_SIZE || viewOf(file).getUint32(0, true) !== 0x10000) return null
  let largest: { readonly side: number; readonly data: Uint8Array } | undefined
  for (const { side, data } of entriesOf(file) ?? []) {
    if (data !== undefined && side > (largest?.side ?? 0)) largest = { side, data }
  }
  if (largest === undefined) return null
  const { data } = largest
  if (PNG_START.every((byte, index) => data[index] === byte)) return { _tag: "Png", bytes: data }
  const rgba = bitmapPixels(data)
  return rgba && { _tag: "Pixels", rgba }
}
