import { Color, SRGBColorSpace } from "three"

export interface BackdropLight {
  /** From 0 to 1. */
  readonly level: number
  /** Null where little lies behind the card. */
  readonly color: Color | null
}

const SIDE = 24
const GLOW = 0.2

/** A picture, or its lower half, as a few pixels; null where nothing can be drawn. */
const sampleOf = (image: HTMLImageElement, from: number): Uint8ClampedArray | null => {
  const canvas = document.createElement("canvas")
  canvas.width = SIDE
  canvas.height = SIDE
  const context = canvas.getContext("2d", { willReadFrequently: true })
  if (context === null) return null
  const { naturalWidth: width, naturalHeight: height } = image
  context.drawImage(image, 0, height * from, width, height * (1 - from), 0, 0, SIDE, SIDE)
  return context.getImageData(0, 0, SIDE, SIDE).data
}

export const backdropLight = async (glance: string): Promise<BackdropLight> => {
  const image = new Image()
  image.src = glance
  await image.decode()
  const pixels = sampleOf(image, 0)
  const sums = [0, 0, 0, 0]
  for (let at = 0; pixels !== null && at < pixels.length; at += 4) {
    const cover = pixels[at + 3]! / 255
    for (let channel = 0; channel < 3; channel++) sums[channel]! += cover * pixels[at + channel]!
    sums[3]! += cover
  }
  const cover = sums[3]!
  if (cover < (SIDE * SIDE) / 2) return { level: 1, color: null }
  const [r, g, b] = sums.map((sum) => sum / cover / 255) as [number, number, number, number]
  return { level: 0.2126 * r + 0.7152 * g + 0.0722 * b, color: new Color().setRGB(r, g, b, SRGBColorSpace) }
}

/** What the lower half of a screen throws on the keyboard before it. */
export const faceGlow = (face: HTMLImageElement): Color => {
  const glow = new Color(0, 0, 0)
  const pixels = sampleOf(face, 0.5)
  if (pixels === null) return glow
  const one = new Color()
  for (let at = 0; at < pixels.length; at += 4) {
    glow.add(one.setRGB(pixels[at]! / 255, pixels[at + 1]! / 255, pixels[at + 2]! / 255, SRGBColorSpace))
  }
  return glow.multiplyScalar(GLOW / (SIDE * SIDE))
}
