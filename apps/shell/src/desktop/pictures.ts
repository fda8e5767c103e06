import { Effect } from "effect"
import type { Matrix3x3, Sharp, SharpOptions } from "sharp"

/** A file may come from anywhere, and be larger than it says. */
const LIMITS: SharpOptions = { limitInputPixels: 100_000_000, sequentialRead: true }
const DEADLINE = { seconds: 10 }

/** Nothing for what is no picture. The library is loaded with the first one: it would hold up the start. */
const convert = (input: string | Uint8Array, steps: (picture: Sharp) => Sharp): Effect.Effect<Uint8Array | undefined> =>
  Effect.promise(() =>
    import("sharp")
      .then(({ default: sharp }) => steps(sharp(input, LIMITS).timeout(DEADLINE)).toBuffer())
      .catch(() => undefined),
  )

/** Of a picture file. Other files have none. */
export const thumbnailOf = (path: string, size: number): Effect.Effect<Uint8Array | undefined> =>
  convert(path, (picture) => picture.autoOrient().resize(size, size, { fit: "inside", withoutEnlargement: true }).png())

const BLUE_FIRST: Matrix3x3 = [
  [0, 0, 1],
  [0, 1, 0],
  [1, 0, 0],
]

/** Four bytes for each pixel: blue, green, red, alpha. */
export const pixelsOf = (image: Uint8Array, size: number): Effect.Effect<Uint8Array | undefined> =>
  convert(image, (picture) =>
    picture.resize(size, size, { fit: "fill" }).toColourspace("srgb").ensureAlpha().recomb(BLUE_FIRST).raw(),
  )
