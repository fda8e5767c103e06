/*
 * Builds signed packages for tests, in the layout that `readPackage` takes apart. `pack` works
 * from the inside out: it zips the files, signs the archive together with the id, wraps key and
 * signature as a proof, and puts prefix and header in front. Both sides use `signedBytes`, so they
 * agree on what is signed.
 */
import { createHash, generateKeyPairSync, type KeyObject, sign } from "node:crypto"
import { readdirSync, readFileSync, statSync } from "node:fs"
import { join, relative } from "node:path"
import { zipSync } from "fflate"
import { idOfKey } from "../extension/manifest/identity.ts"
import { signedBytes } from "./package-file.ts"

const numberBytes = (value: number): Buffer => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}

/**
 * Seven bits a byte, lowest first, with 128 added while more follow: 80002 becomes 130, 241, 4.
 */
const varint = (value: number): Array<number> =>
  value < 128 ? [value] : [(value & 127) | 128, ...varint(Math.floor(value / 128))]

/**
 * The 2 marks a field of bytes with its length in front, so field 1 has the tag 10.
 */
const field = (number: number, value: Uint8Array): Buffer =>
  Buffer.concat([Buffer.from([...varint(number * 8 + 2), ...varint(value.length)]), value])

/** The files of a folder, by their names in it. */
export const filesIn = (folder: string): Record<string, Uint8Array> =>
  Object.fromEntries(
    (readdirSync(folder, { recursive: true }) as Array<string>)
      .map((name) => join(folder, name))
      .filter((path) => statSync(path).isFile())
      .map((path) => [relative(folder, path), readFileSync(path)]),
  )

/** Makes extensions for a store, with a key of its own. */
export class Publisher {
  readonly id: string
  readonly #privateKey: KeyObject
  readonly #publicKey: Buffer

  constructor() {
    // A fresh key for each publisher, so two of them have different ids.
    const { privateKey, publicKey } = generateKeyPairSync("rsa", { modulusLength: 2048 })
    this.#privateKey = privateKey
    this.#publicKey = publicKey.export({ format: "der", type: "spki" })
    this.id = idOfKey(this.#publicKey)
  }

  pack(files: Readonly<Record<string, Uint8Array | string>>): Buffer {
    const bytes = Object.entries(files).map(([name, content]) => [name, Buffer.from(content)] as const)
    const archive = zipSync(Object.fromEntries(bytes))
    // Made before the signature, which covers it as well as the archive.
    const signedData = field(1, createHash("sha256").update(this.#publicKey).digest().subarray(0, 16))
    const signature = sign("sha256", signedBytes(signedData, archive), this.#privateKey)
    const proof = Buffer.concat([field(1, this.#publicKey), field(2, signature)])
    const header = Buffer.concat([field(2, proof), field(10_000, signedData)])
    return Buffer.concat([Buffer.from("Cr24"), numberBytes(3), numberBytes(header.length), header, archive])
  }
}
