/**
 * Turns bytes into base64url text and back, without padding: 251 and 255 give "-_8", not "+/8=". A
 * view contributes only its own part of the buffer.
 */
export const textOf = (source: BufferSource): string => {
  const bytes = ArrayBuffer.isView(source)
    ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength)
    : new Uint8Array(source)
  const letters = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))
  return letters.replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "")
}

export const bytesOf = (text: string): ArrayBuffer => {
  const letters = atob(text.replaceAll("-", "+").replaceAll("_", "/"))
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0)).buffer
}
