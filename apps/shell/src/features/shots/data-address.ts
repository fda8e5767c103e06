const STARTS: ReadonlyArray<readonly [type: string, isOne: (bytes: Uint8Array) => boolean]> = [
  ["image/png", ([a, b, c, d]) => a === 137 && b === 80 && c === 78 && d === 71],
  ["image/jpeg", ([a, b]) => a === 255 && b === 216],
  [
    "image/webp",
    (bytes) => Buffer.from(bytes.subarray(0, 4)).toString() === "RIFF" && bytes[8] === 87 && bytes[9] === 69,
  ],
]

/** What a document shows a picture from; nothing for what isn't a PNG, JPEG or WebP. */
export const dataUrlOf = (bytes: Uint8Array): string | undefined => {
  const type = STARTS.find(([, isOne]) => isOne(bytes))?.[0]
  return type && `data:${type};base64,${Buffer.from(bytes).toString("base64")}`
}
