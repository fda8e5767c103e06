import { deflateRawSync } from "node:zlib"

/** JSON for `unpackJson`: deflated, in base64. */
export const packJson = (text: string): string => deflateRawSync(text, { level: 1 }).toString("base64")
