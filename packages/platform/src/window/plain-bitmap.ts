/** Unpacking a bitmap of that size costs a document next to nothing. */
const MOST_SIDE = 1024

const PNG_START = Buffer.from("89504e470d0a1a0a", "hex")
const ICO_START = Buffer.from("00000100", "hex")
const ICO_HEADER = 6
const ICO_ENTRY = 16
const BITMAP_HEADER = 40

const isSmall = (...sides: ReadonlyArray<number>) => sides.every((side) => Math.abs(side) <= MOST_SIDE)

/** The mark of an animation comes before the first pixels. */
const isSmallPng = (file: Buffer): boolean =>
  file.length > 33 &&
  file.subarray(0, 8).equals(PNG_START) &&
  file.toString("latin1", 12, 16) === "IHDR" &&
  isSmall(file.readUInt32BE(16), file.readUInt32BE(20)) &&
  !file.subarray(0, file.indexOf("IDAT")).includes("acTL")

const isSmallBitmap = (data: Buffer): boolean =>
  data.length > BITMAP_HEADER &&
  data.readUInt32LE(0) === BITMAP_HEADER &&
  isSmall(data.readInt32LE(4), data.readInt32LE(8))

/** Each of its pictures says once more how large it is. */
const isSmallIco = (file: Buffer): boolean => {
  if (file.length < ICO_HEADER || !file.subarray(0, 4).equals(ICO_START)) return false
  const count = file.readUInt16LE(4)
  if (file.length < ICO_HEADER + count * ICO_ENTRY) return false
  return Array.from({ length: count }, (_, nth) => {
    const start = file.readUInt32LE(ICO_HEADER + nth * ICO_ENTRY + 12)
    return file.subarray(start)
  }).every((data) => isSmallPng(data) || isSmallBitmap(data))
}

/** Whether the file is a still bitmap that is drawn at once, whoever made it. All other pictures may cost any amount. */
export const isPlainBitmap = (file: Uint8Array): boolean => {
  const bytes = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  return isSmallPng(bytes) || isSmallIco(bytes)
}
