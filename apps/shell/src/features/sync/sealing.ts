import { createCipheriv, createDecipheriv, randomBytes, scrypt } from "node:crypto"
import { refuse } from "./problem.ts"

const CIPHER = "aes-256-gcm"
const VERSION_LABEL = "vesk-sync-v1"
const [KEY_BYTES, NONCE_BYTES, TAG_BYTES] = [32, 12, 16]
const COST = { N: 131_072, r: 8, p: 1, maxmem: 192 * 1024 * 1024 }

/** Both in Base64. */
interface VaultKey {
  readonly salt: string
  readonly key: string
}

export const deriveKey = (passphrase: string, salt: Buffer): Promise<VaultKey> =>
  new Promise((resolve, reject) =>
    scrypt(passphrase, salt, KEY_BYTES, COST, (error, key) =>
      error ? reject(error) : resolve({ salt: salt.toString("base64"), key: key.toString("base64") }),
    ),
  )

/** A sealed file opens only under its own name and in its own vault. */
const aad = (salt: string, name: string) => Buffer.from(`${VERSION_LABEL}/${salt}/${name}`)

export const seal = ({ salt, key }: VaultKey, name: string, text: string): Buffer => {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv(CIPHER, Buffer.from(key, "base64"), nonce).setAAD(aad(salt, name))
  return Buffer.concat([nonce, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()])
}

export const unseal = ({ salt, key }: VaultKey, name: string, bytes: Buffer): string => {
  if (bytes.length < NONCE_BYTES + TAG_BYTES) refuse("Truncated sync file")
  const decipher = createDecipheriv(CIPHER, Buffer.from(key, "base64"), bytes.subarray(0, NONCE_BYTES))
  decipher.setAAD(aad(salt, name)).setAuthTag(bytes.subarray(-TAG_BYTES))
  return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]).toString()
}
