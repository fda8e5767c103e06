import { createHash } from "node:crypto"

/** The id that belongs to a public key, as 32 letters from a to p. */
export const idOfKey = (key: Uint8Array): string =>
  [...createHash("sha256").update(key).digest("hex").slice(0, 32)]
    .map((digit) => "abcdefghijklmnop"[Number.parseInt(digit, 16)])
    .join("")

interface NativeIdentity {
  /** What the manifest gives Chromium to derive the id from. */
  readonly key: string
  readonly id: string
}

/**
 * Chromium loads an extension once for all partitions. Each partition has a copy, under an id of its own, and so with its own
 * storage. One partition may keep the real id, which some sites and native applications know.
 */
export const nativeIdentity = (id: string, partition: string, ownKey: string | undefined): NativeIdentity => {
  const bytes =
    ownKey === undefined ? createHash("sha256").update(`${partition}\n${id}`).digest() : Buffer.from(ownKey, "base64")
  return { key: bytes.toString("base64"), id: idOfKey(bytes) }
}
