import { fileIcon } from "@ferrune/platform"
import { drawInTurn } from "@ferrune/platform/draw-in-turn"
import { Effect } from "effect"
import type { Matrix3x3, Sharp, SharpOptions } from "sharp"

/** A file may come from anywhere, and be larger than it says. */
const LIMITS: SharpOptions = { limitInputPixels: 100_000_000, sequentialRead: true }
const DEADLINE = { seconds: 10 }

/** Nothing for what is no picture. The library is loaded with the first one: it would hold up the start. */
const convert = (input: string | Uint8Array, steps: (picture: Sharp) => Sharp): Effect.Effect<Uint8Array | undefined> =>
  Effect.promise(() =>
    drawInTurn(async () => {
      const { default: sharp } = await import("sharp")
      return steps(sharp(input, LIMITS).timeout(DEADLINE)).toBuffer()
    }).catch(() => undefined),
  )

const LARGE_ICON = 48

const iconOf = Effect.fnUntraced(function* (path: string) {
  const icon = yield* Effect.promise(() => fileIcon(path))
  return icon && (yield* convert(icon, (picture) => picture.resize(LARGE_ICON, LARGE_ICON, { fit: "inside" }).png()))
})

/** Of a picture file. Other files have their large icon. */
export const thumbnailOf = Effect.fnUntraced(function* (path: string, size: number) {
  const fitted = { fit: "inside", withoutEnlargement: true } as const
  const picture = yield* convert(path, (picture) => picture.autoOrient().resize(size, size, fitted).png())
  return picture ?? (yield* iconOf(path))
})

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
