import type { Bounds, Point } from "@ferrune/engine"
import { Effect } from "effect"

interface Retouching {
  /** Where in the page the picture begins. */
  readonly from: Point
  /** The part that is wanted, unless it is all. */
  readonly part?: Bounds | undefined
  readonly secrets: ReadonlyArray<Bounds>
  /** How many pixels the picture has for each of the page's. */
  readonly density: number
}

/** Cuts a finished picture, and paints over secrets. The page itself is left alone: its user sees whatever changes there. */
export const retouch = (image: Uint8Array, { from, part, secrets, density }: Retouching): Effect.Effect<Uint8Array> =>
  Effect.promise(async () => {
    if (part === undefined && secrets.length === 0) return image
    const { default: sharp } = await import("sharp")
    const picture = sharp(image)
    const pixels = (length: number) => Math.floor(length * density)
    const cut = part && {
      ...{ left: pixels(part.x - from.x), top: pixels(part.y - from.y) },
      ...{ width: pixels(part.width) || 1, height: pixels(part.height) || 1 },
    }
    if (cut) picture.extract(cut)
    const { width, height } = cut ?? (await picture.metadata())
    const { x, y } = part ?? from
    const boxes = secrets.map((box) => `<rect x="${box.x}" y="${box.y}" width="${box.width}" height="${box.height}"/>`)
    const cover = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"
      viewBox="${x} ${y} ${width / density} ${height / density}">${boxes.join("")}</svg>`
    const covered = picture.composite([{ input: Buffer.from(cover) }])
    return covered.png().toBuffer()
  })
