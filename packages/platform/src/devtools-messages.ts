/**
 * What Chromium's pipe carries: of CBOR, only what the protocol is written in. Each message, map and array comes in an
 * envelope that tells its length. Maps and arrays end with a mark instead of a count.
 */

const ENVELOPE = 0xd8185a
const ENVELOPE_HEAD = 7
const USUAL_ROOM = 64 * 1024
const SHORT = 32

const MAP = 0xbf
const ARRAY = 0x9f
const END = 0xff
const FALSE = 0xf4
const TRUE = 0xf5
const NULL = 0xf6
const DOUBLE = 0xfb

/** The upper three bits of a first byte; the lower five give the size, or how many bytes tell it. */
const POSITIVE = 0
const NEGATIVE = 1
const UTF16 = 2
const UTF8 = 3
const BINARY = 0xd6

/** Messages are written one after the other, and leave without being copied. */
let room: Buffer = Buffer.allocUnsafeSlow(USUAL_ROOM)
let begin = 0
let end = 0

const reserve = (size: number): void => {
  if (end + size <= room.length) return
  const written = end - begin
  const next = Buffer.allocUnsafeSlow(Math.max(USUAL_ROOM, 2 * (written + size)))
  room.copy(next, 0, begin, end)
  room = next
  begin = 0
  end = written
}

const writeByte = (byte: number): void => {
  reserve(1)
  room[end++] = byte
}

const writeHead = (type: number, size: number): void => {
  reserve(5)
  if (size < 24) room[end++] = (type << 5) | size
  else if (size < 0x100) {
    room[end++] = (type << 5) | 24
    room[end++] = size
  } else if (size < 0x10000) {
    room[end++] = (type << 5) | 25
    room[end++] = size >> 8
    room[end++] = size
  } else {
    room[end++] = (type << 5) | 26
    end = room.writeUInt32BE(size, end)
  }
}

/** Most are short, and calls into Node's own code would cost more than they are worth. */
const writeShort = (value: string): boolean => {
  const { length } = value
  reserve(length + 2)
  const start = end
  if (length < 24) room[end++] = (UTF8 << 5) | length
  else {
    room[end++] = (UTF8 << 5) | 24
    room[end++] = length
  }
  for (let at = 0; at < length; at++) {
    const code = value.charCodeAt(at)
    if (code > 0x7f) {
      end = start
      return false
    }
    room[end++] = code
  }
  return true
}

const writeString = (value: string): void => {
  if (value.length <= SHORT && writeShort(value)) return
  const isText = value.isWellFormed()
  const size = isText ? Buffer.byteLength(value) : 2 * value.length
  writeHead(isText ? UTF8 : UTF16, size)
  reserve(size)
  end += room.write(value, end, isText ? "utf8" : "utf16le")
}

const writeNumber = (value: number): void => {
  if ((value | 0) === value) writeHead(value < 0 ? NEGATIVE : POSITIVE, value < 0 ? -1 - value : value)
  else if (!Number.isFinite(value)) writeByte(NULL)
  else {
    writeByte(DOUBLE)
    reserve(8)
    end = room.writeDoubleBE(value, end)
  }
}

const writeEnvelope = (value: object): void => {
  reserve(ENVELOPE_HEAD + 1)
  const before = end - begin
  end += ENVELOPE_HEAD
  if (Array.isArray(value)) {
    room[end++] = ARRAY
    for (const item of value) writeValue(item)
  } else {
    room[end++] = MAP
    for (const key in value) {
      const item = (value as Record<string, unknown>)[key]
      if (item === undefined) continue
      writeString(key)
      writeValue(item)
    }
  }
  writeByte(END)
  const start = begin + before
  room[start] = ENVELOPE >> 16
  room[start + 1] = ENVELOPE >> 8
  room[start + 2] = ENVELOPE
  const size = end - start - ENVELOPE_HEAD
  room[start + 3] = size >> 24
  room[start + 4] = size >> 16
  room[start + 5] = size >> 8
  room[start + 6] = size
}

const writeValue = (value: unknown): void => {
  if (typeof value === "string") writeString(value)
  else if (typeof value === "number") writeNumber(value)
  else if (typeof value === "boolean") writeByte(value ? TRUE : FALSE)
  else if (typeof value === "object" && value !== null) writeEnvelope(value)
  else writeByte(NULL)
}

export const writeMessage = (message: object): Buffer => {
  begin = end
  writeEnvelope(message)
  return room.subarray(begin, end)
}

let bytes: Buffer = room
let at = 0

/** Tells where what is skipped begins. */
const skip = (size: number): number => {
  const start = at
  at += size
  if (at > bytes.length) throw new Error("Chromium sent less than it announced")
  return start
}

const readSize = (first: number): number => {
  const size = first & 31
  if (size < 24) return size
  if (size === 24) return bytes[skip(1)]!
  if (size === 25) return bytes.readUInt16BE(skip(2))
  if (size === 26) return bytes.readUInt32BE(skip(4))
  throw new Error(`Chromium sent an unknown size: ${first}`)
}

/** Fields' names come again and again, and to compare one costs less than to make it. */
const names: Array<string> = Array.from({ length: 512 }, () => "")

const readName = (): string => {
  const size = bytes[at]! - (UTF8 << 5)
  if (size < 1 || size > 23) return String(readValue())
  const start = at + 1
  const place = (37 * size + 7 * bytes[start]! + 17 * bytes[start + (size >> 1)]! + 131 * bytes[at + size]!) & 511
  const name = names[place]!
  let same = 0
  while (same < size && name.charCodeAt(same) === bytes[start + same]) same++
  if (same === size && name.length === size) at = start + size
  else names[place] = String(readValue())
  return names[place]!
}

const readMap = (): object => {
  const map: Record<string, unknown> = {}
  while (bytes[at] !== END) {
    const name = readName()
    const value = readValue()
    // Assigned, this one would become the prototype.
    if (name === "__proto__")
      Object.defineProperty(map, name, { value, enumerable: true, configurable: true, writable: true })
    else map[name] = value
  }
  at += 1
  return map
}

const readArray = (): Array<unknown> => {
  const array: Array<unknown> = []
  while (bytes[at] !== END) array.push(readValue())
  at += 1
  return array
}

const readValue = (): unknown => {
  const first = bytes[skip(1)]!
  switch (first) {
    case ENVELOPE >> 16:
      skip(ENVELOPE_HEAD - 1)
      return readValue()
    case MAP:
      return readMap()
    case ARRAY:
      return readArray()
    case TRUE:
      return true
    case FALSE:
      return false
    case NULL:
      return null
    case DOUBLE:
      return bytes.readDoubleBE(skip(8))
    case BINARY:
      return bytes.toString("base64", skip(readSize(bytes[skip(1)]!)), at)
  }
  const size = readSize(first)
  switch (first >> 5) {
    case POSITIVE:
      return size
    case NEGATIVE:
      return -1 - size
    case UTF8:
      return bytes.toString("utf8", skip(size), at)
    case UTF16:
      return bytes.toString("utf16le", skip(size), at)
  }
  throw new Error(`Chromium sent an unknown kind of value: ${first}`)
}

/** Throws where the bytes are no whole message, or one that is nested too deep. */
export const readMessage = (message: Buffer): unknown => {
  bytes = message
  at = 0
  return readValue()
}

/** How long the message is that begins here, or at least; nothing where none does. */
export const messageSize = (bytes: Buffer): number | undefined => {
  if (bytes.length < ENVELOPE_HEAD) return ENVELOPE_HEAD
  return bytes.readUIntBE(0, 3) === ENVELOPE ? ENVELOPE_HEAD + bytes.readUInt32BE(3) : undefined
}
