/*
 * Gathers a DevTools stream, chunk after chunk, into one buffer and fails once the bytes pass a
 * limit.
 */
import type { DevToolsSession } from "../devtools.ts"

const MAX_BODY_BYTES = 128 * 1024 * 1024
const BODY_TIMEOUT_MS = 60_000
const CHUNK_BYTES = 1024 * 1024

/** In parts: a server may send without end. */
export const readBody = async (
  session: DevToolsSession,
  handle: string,
  maxBytes = MAX_BODY_BYTES,
): Promise<Buffer> => {
  const parts: Array<Buffer> = []
  for (let length = 0; length <= maxBytes; ) {
    const { data, base64Encoded, eof } = await session
      .send("IO.read", { handle, size: CHUNK_BYTES }, { timeout: BODY_TIMEOUT_MS })
      .catch((cause: unknown) => Promise.reject(new Error("The answer broke off", { cause })))
    const part = Buffer.from(data, base64Encoded ? "base64" : "utf8")
    parts.push(part)
    length += part.length
    // Exactly maxBytes still passes. One byte more leaves the loop for the error below, even when
    // the same chunk brings the end.
    if (!eof || length > maxBytes) continue
    await session.send("IO.close", { handle })
    return Buffer.concat(parts)
  }
  throw new RangeError("The answer is too long")
}
