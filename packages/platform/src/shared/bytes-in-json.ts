/** JSON in which byte arrays survive. */
export const writeJson = (value: unknown): string => {
  // Pages have the method, and Node.js has the buffers.
  const toBase64 = (bytes: Uint8Array): string => bytes.toBase64?.() ?? Buffer.from(bytes).toString("base64")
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
    return Uint8Array.fromBase64?.(encoded) ?? new Uint8Array(Buffer.from(encoded, "base64"))
  }
  const [value] = JSON.parse(text, revive) as [unknown]
  return value ?? undefined
}
