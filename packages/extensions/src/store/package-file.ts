/*
 * Takes a CRX3 package apart and proves whose it is before its archive is handed on. `readPackage`
 * checks the prefix, cuts the file into header and archive, and uses `fieldsOf` on the header and
 * again on the signed data and each proof inside it. Every proof must verify, and one key must
 * lead to the wanted id.
 */
import { createHash, createPublicKey, verify } from "node:crypto"
import { idOfKey } from "../extension/manifest/identity.ts"

/** A signed extension as a store hands it out: a header with keys and signatures, then a zip archive. */
interface PackageFile {
  readonly id: string
  readonly publicKey: Uint8Array
  readonly archive: Uint8Array
}

const MAGIC = "Cr24"
const VERSION = 3
/**
 * Four bytes each for the magic, the version and the length of the header.
 */
const PREFIX_BYTES = 12
const RSA_PROOFS = 2
const ECDSA_PROOFS = 3
const SIGNED_DATA = 10_000
const SIGNED_CONTEXT = "CRX3 SignedData\0"

interface Field {
  readonly number: number
  readonly value: Buffer
}

/** The fields of a protocol buffer that hold bytes. The header has no others. */
const fieldsOf = (bytes: Buffer): ReadonlyArray<Field> => {
  const fields: Array<Field> = []
  let at = 0
  // Reads seven bits from each byte, lowest first, until one is below 128. The bytes 130, 241, 4
  // give 2 + 113 * 128 + 4 * 16384 = 80002, which as a tag is field 10000 with type 2. It
  // multiplies because shifts would cut the value to 32 bits.
  const readNumber = (): number => {
    let value = 0
    for (let factor = 1; ; factor *= 128) {
      const byte = bytes[at++]
      if (byte === undefined || factor > 2 ** 35) throw new Error("Its package is damaged")
      value += (byte & 127) * factor
      if (byte < 128) return value
    }
  }
  while (at < bytes.length) {
    const tag = readNumber()
    const length = readNumber()
    // Type 2 is a length followed by that many bytes. The length is checked because `subarray`
    // would quietly give fewer.
    if (tag % 8 !== 2 || at + length > bytes.length) throw new Error("Its package is damaged")
    fields.push({ number: Math.floor(tag / 8), value: bytes.subarray(at, at + length) })
    at += length
  }
  return fields
}

const numberBytes = (value: number): Buffer => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}

/** What each signature covers. */
export const signedBytes = (signedData: Uint8Array, archive: Uint8Array): Buffer =>
  Buffer.concat([Buffer.from(SIGNED_CONTEXT, "latin1"), numberBytes(signedData.length), signedData, archive])

/** Fails unless every signature is right and one belongs to the id that was asked for. */
export const readPackage = (file: Buffer, wantedId: string): PackageFile => {
  if (file.length < PREFIX_BYTES || file.toString("latin1", 0, 4) !== MAGIC || file.readUInt32LE(4) !== VERSION)
    throw new Error("What the store sent is no extension")
  const end = PREFIX_BYTES + file.readUInt32LE(8)
  if (end > file.length) throw new Error("Its package is damaged")
  const header = fieldsOf(file.subarray(PREFIX_BYTES, end))
  const archive = file.subarray(end)
  // Without signed data there is no id to compare, so no key is found below and the package is
  // refused.
  const signedData = header.find(({ number }) => number === SIGNED_DATA)?.value ?? Buffer.alloc(0)
  const crxId = fieldsOf(signedData).find(({ number }) => number === 1)?.value
  const proofs = header.filter(({ number }) => number === RSA_PROOFS || number === ECDSA_PROOFS)
  const signed = signedBytes(signedData, archive)
  const keys = proofs.map(({ value }) => {
    const fields = fieldsOf(value)
    const key = fields.find(({ number }) => number === 1)?.value
    const signature = fields.find(({ number }) => number === 2)?.value
    const isRight =
      key && signature && verify("sha256", signed, createPublicKey({ key, format: "der", type: "spki" }), signature)
    if (!isRight) throw new Error("Its signature is wrong")
    return key
  })
  // Several keys may have signed. The extension's own is the one whose SHA-256 hash starts with
  // the 16 bytes of the signed id.
  const own = keys.find((key) => crxId?.equals(createHash("sha256").update(key).digest().subarray(0, 16)))
  if (own === undefined || idOfKey(own) !== wantedId) throw new Error("It is signed for another extension")
  return { id: wantedId, publicKey: own, archive }
}
