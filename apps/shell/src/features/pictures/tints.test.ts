/*
 * Feeds made-up bitmaps, SVG texts and icon files to the colour functions and compares the result
 * with exact colours. The helpers build their bytes by hand, so the tests control each share of
 * pixels, each header field and the place where a file is cut off.
 */
import { Effect } from "effect"
import sharp from "sharp"
import { expect, it } from "vitest"
import { edgeColorOf, mainColorOf } from "./colours.ts"
import { largestIcoImage } from "./icon-files.ts"
import { colorOfBytes, svgColorOf } from "./tints.ts"

const RED = [255, 0, 0, 255]
const GREEN = [0, 200, 0, 255]
const WHITE = [255, 255, 255, 255]
const BLACK = [0, 0, 0, 255]
/**
 * An alpha of 127 lies just below the 128 that counts as opaque; if counted, this green would win
 * over red.
 */
const CLEAR = [9, 200, 9, 127]

type Part = readonly [count: number, pixel: ReadonlyArray<number>]

const bitmap = (...parts: ReadonlyArray<Part>) =>
  Uint8Array.from(parts.flatMap(([count, pixel]) => Array(count).fill(pixel).flat()))

// In the second case 5 vivid pixels of 100 are too few, so the light tone is averaged: green and
// blue come to 242, which is f2. In the fourth both hues weigh the same, and red wins because its
// bucket comes first, not because of the order of the pixels.
it.each<[string, ReadonlyArray<Part>, string | null]>([
  [
    "its colour, however much white surrounds it",
    [
      [90, WHITE],
      [10, RED],
    ],
    "#ff0000",
  ],
  [
    "its ground, when colour is only a speck",
    [
      [95, WHITE],
      [5, RED],
    ],
    "#fff2f2",
  ],
  [
    "grey, when black and white",
    [
      [50, WHITE],
      [50, BLACK],
    ],
    "#808080",
  ],
  [
    "the first of two equal hues",
    [
      [20, GREEN],
      [20, RED],
    ],
    "#ff0000",
  ],
  [
    "what can be seen of it",
    [
      [90, CLEAR],
      [10, RED],
    ],
    "#ff0000",
  ],
  ["nothing, when it is clear", [[10, CLEAR]], null],
])("remembers an icon by %s", (_, parts, color) => expect(mainColorOf(bitmap(...parts), "rgba")).toBe(color))

it("takes a page's edge for one colour when half of it is", () => {
  // Red fills 10 pixels of 20 and passes; 9 of 19 is about 0.47 and gives null.
  const edge = (red: number) => edgeColorOf(bitmap([red, [0, 0, 255, 255]], [5, WHITE], [5, BLACK]), "bgra")
  expect([edge(10), edge(9), edgeColorOf(new Uint8Array(), "bgra")]).toEqual(["#ff0000", null, null])
})

// The first row writes red in two ways and uses it twice against one green. In the rows with
// tomato, none and currentColor the black stroke is what remains.
it.each<[string, string | null]>([
  [`<svg><path fill="#F00"/><path fill="#ff0000"/><path fill="#00c800"/></svg>`, "#ff0000"],
  [`<svg><style>@media (prefers-color-scheme : dark){path{fill:white}}</style><path fill="black"/></svg>`, "#808080"],
  [`<svg><path stroke=black /><path style="fill: white"/><path fill='white'/></svg>`, "#ffffff"],
  [`<svg><path fill="hsl(120, 100%, 40%)"/><path fill="#fff"/></svg>`, "#ffffff"],
  [`<svg><path fill="hsl(120, 100%, 40%)"/><path style="fill:rgb(0 204 0 / 50%)"/></svg>`, "#00cc00"],
  [`<svg><path fill="tomato" stroke="black"/></svg>`, "#000000"],
  [`<svg fill="none"><path fill="currentColor" stroke="black"/></svg>`, "#000000"],
  [`<svg><path/></svg>`, null],
])("finds the colour of %s", (svg, color) => expect(svgColorOf(svg)).toBe(color))

const bitmapEntry = (side: number, blueGreenRed: ReadonlyArray<number>) => {
  const data = Buffer.alloc(40 + side * side * 4)
  data.writeUInt32LE(40, 0)
  data.writeInt32LE(side, 4)
  // Stored doubled, as icon files count the mask's rows too; the reader halves it.
  data.writeInt32LE(side * 2, 8)
  data.writeUInt16LE(32, 14)
  for (let at = 40; at < data.length; at += 4) data.set([...blueGreenRed, 255], at)
  return data
}

const icoOf = (...images: ReadonlyArray<readonly [side: number, data: Uint8Array]>) => {
  const header = Buffer.alloc(6 + images.length * 16)
  header.writeUInt16LE(1, 2)
  header.writeUInt16LE(images.length, 4)
  let start = header.length
  for (const [index, [side, data]] of images.entries()) {
    const at = 6 + index * 16
    // A side of 256 does not fit into a byte and is written as 0, which the reader takes for 256.
    header.writeUInt8(side % 256, at)
    header.writeUInt32LE(data.length, at + 8)
    header.writeUInt32LE(start, at + 12)
    start += data.length
  }
  return Buffer.concat([header, ...images.map(([, data]) => data)])
}

/**
 * Resolves to undefined, and does not reject, where sharp cannot read the bytes.
 */
const decode = (image: Uint8Array) =>
  Effect.promise(() =>
    sharp(image)
      .ensureAlpha()
      .raw()
      .toBuffer()
      .then(
        // Red and blue change places.
        (pixels) => pixels.map((_, at) => pixels[at % 4 === 0 ? at + 2 : at % 4 === 2 ? at - 2 : at]!),
        () => undefined,
      ),
  )

it("takes the largest picture of an icon file", async () => {
  const png = await sharp({ create: { width: 4, height: 4, channels: 4, background: "#00c800" } })
    .png()
    .toBuffer()
  const small = bitmapEntry(16, [0, 0, 255])
  const tint = (file: Uint8Array) => Effect.runPromise(colorOfBytes(decode, file, "image/x-icon"))
  expect(await tint(icoOf([16, small]))).toBe("#ff0000")
  // The picture of side 256 wins from the middle of the list, so size decides and not position.
  expect(await tint(icoOf([16, small], [256, png], [32, small]))).toBe("#00c800")
  // A bare PNG still gets its colour, although its type says icon.
  expect(await tint(png)).toBe("#00c800")
  const whole = icoOf([16, small])
  // Lengths 0 and 5 cut the header of 6 bytes, and 21 cuts the directory, which ends at 22. With
  // 60 and one byte less than the whole, the directory is complete but the picture runs past the
  // end.
  for (const length of [0, 5, 21, 60, whole.length - 1]) expect(largestIcoImage(whole.subarray(0, length))).toBeNull()
})
