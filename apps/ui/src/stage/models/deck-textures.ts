/*
 * Paints the deck's small pictures on canvases and hands them out as textures: key legends,
 * speaker dots, and two gradients for light and shade. They all go through `drawn`, which gives
 * null without a 2D context, so a caller has to check before it builds a mesh. Legends take their
 * places from the key table in cells, which are scaled to pixels only here.
 */
import { CanvasTexture, RepeatWrapping, SRGBColorSpace } from "three"
import { isSmallLabel, KEY_COLUMNS, KEY_ROWS, KEYS, type Key } from "./keys.ts"

const FONT = '-apple-system,BlinkMacSystemFont,"SF Pro Text","Helvetica Neue",Arial,sans-serif'
const SHARPNESS = 16

/** Null where the page draws nothing in two dimensions; its part is then left out. */
const drawn = (width: number, height: number, draw: (context: CanvasRenderingContext2D) => void) => {
  const canvas = document.createElement("canvas")
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext("2d")
  if (context === null) return null
  draw(context)
  const texture = new CanvasTexture(canvas)
  // Canvas colours are sRGB; unmarked, they would be taken for linear values and come out too
  // light.
  texture.colorSpace = SRGBColorSpace
  return texture
}

const LEGENDS_WIDTH = 4096

const drawLabel = (context: CanvasRenderingContext2D, key: Key, cell: { width: number; height: number }) => {
  const { label, column, row, width, height, align } = key
  // The height test comes first because `isSmallLabel` also holds for half-height keys. With the
  // laptop's proportion the canvas is 4096 by 1599 and a cell 266.5 high: an arrow gets 35px,
  // "tab" 43px, a letter 80px.
  const share = height < 1 ? 0.13 : isSmallLabel(key) ? 0.16 : 0.3
  context.font = `500 ${Math.round(cell.height * share)}px ${FONT}`
  context.textAlign = align === "middle" ? "center" : align
  const inset = 0.17
  const x = { left: column + inset, middle: column + width / 2, right: column + width - inset }[align]
  const y = align === "middle" ? row + height / 2 : row + 0.76
  context.fillText(label, x * cell.width, y * cell.height)
}

/** What is written on the keys, over the whole keyboard. */
export const keyLegends = (proportion: number) => {
  // The canvas has the proportion of the plane it will cover, so that letters are not stretched.
  const height = Math.round(LEGENDS_WIDTH * proportion)
  const cell = { width: LEGENDS_WIDTH / KEY_COLUMNS, height: height / KEY_ROWS }
  const texture = drawn(LEGENDS_WIDTH, height, (context) => {
    context.fillStyle = "rgb(255 255 255 / 0.92)"
    context.textBaseline = "middle"
    for (const key of KEYS) if (key.label !== "") drawLabel(context, key, cell)
  })
  if (texture !== null) texture.anisotropy = SHARPNESS
  return texture
}

export const grilleDots = (across: number, along: number) => {
  const texture = drawn(32, 32, (context) => {
    context.fillStyle = "rgb(0 0 0 / 0.78)"
    // Two dots on the tile's diagonal make staggered rows once it repeats. A tile is thus two dot
    // columns wide, and `across` and `along` count tiles, not dots.
    for (const at of [8, 24]) {
      context.beginPath()
      context.arc(at, at, 5.2, 0, 2 * Math.PI)
      context.fill()
    }
  })
  if (texture === null) return null
  texture.wrapS = RepeatWrapping
  texture.wrapT = RepeatWrapping
  texture.repeat.set(across, along)
  texture.anisotropy = SHARPNESS
  return texture
}

type Stops = ReadonlyArray<readonly [at: number, color: string]>

/**
 * Colour changes only from top to bottom, so four pixels of width are enough. Stop 0 ends up at
 * the plane's upper edge, which on the deck is the hinge side.
 */
const gradient = (stops: Stops) =>
  drawn(4, 128, (context) => {
    const fill = context.createLinearGradient(0, 0, 0, 128)
    for (const stop of stops) fill.addColorStop(...stop)
    context.fillStyle = fill
    context.fillRect(0, 0, 4, 128)
  })

export const glowGradient = () =>
  gradient([
    [0, "rgb(255 255 255)"],
    [0.35, "rgb(120 120 120)"],
    [1, "rgb(0 0 0)"],
  ])

/**
 * Fades by alpha, since it is blended over the deck; the glow fades to black instead, since it is
 * added.
 */
export const hingeShadow = () =>
  gradient([
    [0, "rgb(0 0 0 / 0.62)"],
    [0.25, "rgb(0 0 0 / 0.3)"],
    [0.6, "rgb(0 0 0 / 0.08)"],
    [1, "rgb(0 0 0 / 0)"],
  ])
