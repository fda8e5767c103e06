/**
 * What Chromium's pipe carries: of CBOR, only what the protocol is written in. Each message, map and array comes in an
 * envelope that tells its length. Maps and arrays end with a mark instead of a count.
 */

const ENVELOPE = 0xd8185a
const ENVELOPE_HEAD = 7
const USUAL_ROOM = 64 * 1024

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

class Writer {
  #bytes = Buffer.allocUnsafeSlow(USUAL_ROOM)
  #at = 0

  /** A large message leaves with the room that was made for it. */
  message(value: object): Buffer {
    this.#at = 0
    this.#value(value)
    const message = this.#bytes.subarray(0, this.#at)
    if (this.#bytes.length === USUAL_ROOM) return Buffer.from(message)
    this.#bytes = Buffer.allocUnsafeSlow(USUAL_ROOM)
    return message
  }

  #room(size: number): void {
    if (this.#at + size <= this.#bytes.length) return
    const larger = Buffer.allocUnsafeSlow(Math.max(2 * this.#bytes.length, this.#at + size))
    this.#bytes.copy(larger, 0, 0, this.#at)
    this.#bytes = larger
  }

  #byte(byte: number): void {
    this.#room(1)
    this.#bytes[this.#at++] = byte
  }

  #head(type: number, size: number): void {
    this.#room(5)
    if (size < 24) this.#bytes[this.#at++] = (type << 5) | size
    else if (size < 0x100) {
      this.#bytes[this.#at++] = (type << 5) | 24
      this.#bytes[this.#at++] = size
    } else if (size < 0x10000) {
      this.#bytes[this.#at++] = (type << 5) | 25
      this.#at = this.#bytes.writeUInt16BE(size, this.#at)
    } else {
      this.#bytes[this.#at++] = (type << 5) | 26
      this.#at = this.#bytes.writeUInt32BE(size, this.#at)
    }
  }

  #value(value: unknown): void {
    if (typeof value === "string") this.#string(value)
    else if (typeof value === "number") this.#number(value)
    else if (typeof value === "boolean") this.#byte(value ? TRUE : FALSE)
    else if (typeof value === "object" && value !== null) this.#envelope(value)
    else this.#byte(NULL)
  }

  #string(value: string): void {
    if (!value.isWellFormed()) {
      this.#head(UTF16, 2 * value.length)
      this.#room(2 * value.length)
      this.#at += this.#bytes.write(value, this.#at, "utf16le")
      return
    }
    const size = Buffer.byteLength(value)
    this.#head(UTF8, size)
    this.#room(size)
    this.#at += this.#bytes.write(value, this.#at, "utf8")
  }

  #number(value: number): void {
    if ((value | 0) === value) this.#head(value < 0 ? NEGATIVE : POSITIVE, value < 0 ? -1 - value : value)
    else if (!Number.isFinite(value)) this.#byte(NULL)
    else {
      this.#byte(DOUBLE)
      this.#room(8)
      this.#at = this.#bytes.writeDoubleBE(value, this.#at)
    }
  }

  #envelope(value: object): void {
    this.#room(ENVELOPE_HEAD)
    const start = this.#at
    this.#bytes.writeUIntBE(ENVELOPE, start, 3)
    this.#at += ENVELOPE_HEAD
    if (Array.isArray(value)) {
      this.#byte(ARRAY)
      for (const item of value) this.#value(item)
    } else {
      this.#byte(MAP)
      for (const [key, item] of Object.entries(value)) {
        if (item === undefined) continue
        this.#string(key)
        this.#value(item)
      }
    }
    this.#byte(END)
    this.#bytes.writeUInt32BE(this.#at - start - ENVELOPE_HEAD, start + 3)
  }
}

class Reader {
  readonly #bytes: Buffer
  #at = 0

  constructor(bytes: Buffer) {
    this.#bytes = bytes
  }

  value(): unknown {
    const first = this.#byte()
    switch (first) {
      case ENVELOPE >> 16:
        this.#skip(ENVELOPE_HEAD - 1)
        return this.value()
      case MAP:
        return this.#map()
      case ARRAY:
        return this.#array()
      case TRUE:
        return true
      case FALSE:
        return false
      case NULL:
        return null
      case DOUBLE:
        return this.#bytes.readDoubleBE(this.#skip(8))
      case BINARY:
        return this.#bytes.toString("base64", this.#skip(this.#size(this.#byte())), this.#at)
    }
    const size = this.#size(first)
    switch (first >> 5) {
      case POSITIVE:
        return size
      case NEGATIVE:
        return -1 - size
      case UTF16:
        return this.#bytes.toString("utf16le", this.#skip(size), this.#at)
      case UTF8:
        return this.#bytes.toString("utf8", this.#skip(size), this.#at)
    }
    throw new Error(`Chromium sent an unknown kind of value: ${first}`)
  }

  #byte(): number {
    return this.#bytes[this.#skip(1)]!
  }

  /** Tells where what is skipped begins. */
  #skip(size: number): number {
    const start = this.#at
    this.#at += size
    if (this.#at > this.#bytes.length) throw new Error("Chromium sent less than it announced")
    return start
  }

  #size(first: number): number {
    const size = first & 31
    if (size < 24) return size
    if (size === 24) return this.#byte()
    if (size === 25) return this.#bytes.readUInt16BE(this.#skip(2))
    if (size === 26) return this.#bytes.readUInt32BE(this.#skip(4))
    throw new Error(`Chromium sent an unknown size: ${first}`)
  }

  #map(): object {
    const map: Record<string, unknown> = {}
    while (this.#bytes[this.#at] !== END) {
      const key = String(this.value())
      const value = this.value()
      // Assigned, this one would become the prototype.
      if (key === "__proto__")
        Object.defineProperty(map, key, { value, enumerable: true, configurable: true, writable: true })
      else map[key] = value
    }
    this.#at += 1
    return map
  }

  #array(): Array<unknown> {
    const array: Array<unknown> = []
    while (this.#bytes[this.#at] !== END) array.push(this.value())
    this.#at += 1
    return array
  }
}

const writer = new Writer()
export const writeMessage = (message: object): Buffer => writer.message(message)

/** Throws where the bytes are no whole message, or one that is nested too deep. */
export const readMessage = (bytes: Buffer): unknown => new Reader(bytes).value()

/** How long the message is that begins here, or at least; nothing where none does. */
export const messageSize = (bytes: Buffer): number | undefined => {
  if (bytes.length < ENVELOPE_HEAD) return ENVELOPE_HEAD
  return bytes.readUIntBE(0, 3) === ENVELOPE ? ENVELOPE_HEAD + bytes.readUInt32BE(3) : undefined
}
