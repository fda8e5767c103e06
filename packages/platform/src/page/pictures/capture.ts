import { setTimeout as wait } from "node:timers/promises"
import type { Picture } from "../../shared/host-requests.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"

/** Loaded with the first picture: it would hold up the start. */
const openImage = async (bytes: Buffer) => (await import("sharp")).default(bytes)

const JPEG_QUALITY = 80
const FRAME_MARKERS = [0xffc0, 0xffc1, 0xffc2]
/** Taking a picture holds up all of Chromium: the page that the user has just turned to comes first. */
const SNAPSHOT_YIELDS_MS = 250

const revealed = new WeakMap<ControlledFrame, number>()

/** Has the page drawn for as long as the work lasts, also while it or its window is hidden. The user sees nothing of it. */
export const whileDrawn = async <Result>(page: NativePage, work: () => Promise<Result>): Promise<Result> => {
  const rest = page.pages.windowOf(page)?.keepDrawing()
  try {
    return await whileRevealed(page, work)
  } finally {
    rest?.()
  }
}

const whileRevealed = async <Result>(page: NativePage, work: () => Promise<Result>): Promise<Result> => {
  const { frame } = page
  if (frame === undefined || page.isShown) return work()
  const count = (change: 1 | -1): number => {
    const now = (revealed.get(frame) ?? 0) + change
    revealed.set(frame, now)
    return now
  }
  if (count(1) === 1) await frame.call("reveal", { isRevealed: true })
  try {
    return await work()
  } finally {
    if (count(-1) === 0) frame.tell("reveal", { isRevealed: false })
  }
}

/**
 * None for a page without a size. Pictures that the protocol takes are compressed by Chromium's main thread, which holds up
 * everything else, and for a part of one it moves the page itself, which the user sees.
 */
const take = async (page: NativePage, wish: Picture): Promise<Buffer | undefined> => {
  const { frame, view } = page
  if (frame === undefined || view.bounds.width <= 0 || view.bounds.height <= 0) return undefined
  const address = await whileDrawn(page, () => frame.call("picture", wish))
  return Buffer.from(address.slice(address.indexOf(",") + 1), "base64")
}

export const capturePng = (page: NativePage): Promise<Buffer | undefined> => take(page, { format: "png" })

/** Read from the segment that begins the frame. */
const widthOf = (jpeg: Buffer): number => {
  let at = 2
  while (!FRAME_MARKERS.includes(jpeg.readUInt16BE(at))) at += 2 + jpeg.readUInt16BE(at + 2)
  return jpeg.readUInt16BE(at + 7)
}

/** A JPEG no wider than that. */
export const captureSnapshot = async (page: NativePage, maxWidth: number): Promise<Buffer | undefined> => {
  await wait(SNAPSHOT_YIELDS_MS)
  const full = await take(page, { format: "jpeg", quality: JPEG_QUALITY })
  if (full === undefined || widthOf(full) <= maxWidth) return full
  return (await openImage(full)).resize({ width: maxWidth }).jpeg({ quality: JPEG_QUALITY }).toBuffer()
}

/** The top rows: four bytes per pixel in blue, green, red, alpha order. */
export const captureTop = async (page: NativePage, width: number, height: number): Promise<Uint8Array | undefined> => {
  const png = await take(page, { format: "png", rect: { x: 0, y: 0, width: Math.floor(width), height } })
  if (png === undefined) return undefined
  const pixels = await (await openImage(png)).ensureAlpha().raw().toBuffer()
  for (let at = 0; at < pixels.length; at += 4) {
    const red = pixels[at] ?? 0
    pixels[at] = pixels[at + 2] ?? 0
    pixels[at + 2] = red
  }
  return pixels
}
