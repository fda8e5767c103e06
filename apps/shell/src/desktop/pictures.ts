import { Effect } from "effect"
import sharp, { type Matrix3x3, type SharpOptions } from "sharp"

/** A file may come from anywhere, and be larger than it says. */
const LIMITS: SharpOptions = { limitInputPixels: 100_000_000, sequentialRead: true }
const DEADLINE = { seconds: 10 }

const whenPossible = (picture: Promise<Buffer>): Effect.Effect<Uint8Array | undefined> =>
  Effect.promise(() => picture.catch(() => undefined))

/** Of a picture file. Other files have none. */
export const thumbnailOf = (path: string, size: number): Effect.Effect<Uint8Array | undefined> =>
  Effect.suspend(() => {
    const picture = sharp(path, LIMITS).timeout(DEADLINE).autoOrient()
    return whenPossible(picture.resize(size, size, { fit: "inside", withoutEnlargement: true }).png().toBuffer())
  })

const BLUE_FIRST: Matrix3x3 = [
  [0, 0, 1],
  [0, 1, 0],
  [1, 0, 0],
]

/** Four bytes for each pixel: blue, green, red, alpha. */
export const pixelsOf = (image: Uint8Array, size: number): Effect.Effect<Uint8Array | undefined> =>
  Effect.suspend(() => {
    const picture = sharp(image, LIMITS).timeout(DEADLINE).resize(size, size, { fit: "fill" })
    return whenPossible(picture.toColourspace("srgb").ensureAlpha().recomb(BLUE_FIRST).raw().toBuffer())
  })
