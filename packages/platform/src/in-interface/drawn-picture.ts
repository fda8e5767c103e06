/** Enough for the largest icon of ours on the densest screen. */
const SIDE = 128
/** Whatever holds more pixels isn't unpacked at all. */
const MOST_PIXELS = 4096 * 4096

const SCHEMES = ["light", "dark"] as const

const sizeOf = ({ naturalWidth, naturalHeight }: HTMLImageElement, isDrawing: boolean) => {
  const fitting = SIDE / Math.max(naturalWidth, naturalHeight, 1)
  const scale = isDrawing && naturalWidth > 1 ? fitting : Math.min(1, fitting)
  return { width: Math.ceil(naturalWidth * scale), height: Math.ceil(naturalHeight * scale) }
}

/** The picture as a still bitmap, once as it is in light windows and, where it differs, as it is in dark ones. */
export const draw = async (address: string) => {
  const image = new Image()
  await new Promise((resolve, reject) => Object.assign(image, { onload: resolve, onerror: reject, src: address }))
  const { naturalWidth: width, naturalHeight: height } = image
  const isDrawing = address.startsWith("data:image/svg+xml")
  if (!isDrawing && width * height > MOST_PIXELS) throw new RangeError("The picture is too large")
  document.body.append(image)
  const canvas = Object.assign(document.createElement("canvas"), sizeOf(image, isDrawing))
  // Chromium would leave the drawing to the process that draws every window.
  const context = canvas.getContext("2d", { willReadFrequently: true })!
  context.imageSmoothingQuality = "high"
  const bitmaps = SCHEMES.map((scheme) => {
    image.style.colorScheme = scheme
    // Only a picture that was laid out follows the scheme.
    image.getBoundingClientRect()
    context.clearRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL()
  })
  image.remove()
  return { width, height, bitmaps: [...new Set(bitmaps)] }
}
