/** The picture at this point as a data address; nothing when it belongs to another site. */
export const drawPicture = (x: number, y: number): string | undefined => {
  const found = document.elementsFromPoint(x, y).find((element) => /^(img|canvas)$/i.test(element.tagName))
  if (!(found instanceof HTMLImageElement || found instanceof HTMLCanvasElement)) return undefined
  const canvas = document.createElement("canvas")
  canvas.width = found instanceof HTMLImageElement ? found.naturalWidth : found.width
  canvas.height = found instanceof HTMLImageElement ? found.naturalHeight : found.height
  try {
    canvas.getContext("2d")?.drawImage(found, 0, 0)
    return canvas.toDataURL("image/png")
  } catch {
    return undefined
  }
}
