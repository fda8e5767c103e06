/**
 * These functions run in the main process and, sent as their text, in scripts: each uses nothing from outside its body.
 */

/** JSON in which byte arrays survive. */
export const writeJson = (value: unknown): string => {
  const toBase64 = (bytes: Uint8Array): string => {
    let binary = ""
    for (let at = 0; at < bytes.length; at += 8192) binary += String.fromCharCode(...bytes.subarray(at, at + 8192))
    return btoa(binary)
  }
  // What is found under the key has not yet been asked for its own JSON, which for some byte arrays is a list.
  const replace = function (this: Record<string, unknown>, key: string, converted: unknown): unknown {
    const original = this[key]
    if (original instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(original)) }
    if (!ArrayBuffer.isView(original)) return converted
    return { $bytes: toBase64(new Uint8Array(original.buffer, original.byteOffset, original.byteLength)) }
  }
  return JSON.stringify([value], replace)
}

export const readJson = (text: string): unknown => {
  const revive = (_: string, value: unknown): unknown => {
    const { $bytes: encoded } = (value ?? {}) as Record<string, unknown>
    if (typeof encoded !== "string" || Object.keys(value as object).length !== 1) return value
    return Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0))
  }
  const [value] = JSON.parse(text, revive) as [unknown]
  return value ?? undefined
}
