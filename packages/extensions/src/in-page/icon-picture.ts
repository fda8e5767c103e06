interface Details {
  readonly imageData?: ImageData | Readonly<Record<string, ImageData>>
}

/** Pictures leave the context as text. Of several sizes the largest is taken, which is scaled down. */
export const pictureOf = async (details: Details): Promise<object> => {
  const { imageData, ...rest } = details
  if (imageData === undefined) return details
  const pictures = imageData instanceof ImageData ? [imageData] : Object.values(imageData)
  const picture = pictures.toSorted((a, b) => a.width - b.width).at(-1)
  if (picture === undefined) return rest
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  canvas.getContext("2d")?.putImageData(picture, 0, 0)
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
  return { ...rest, picture: btoa(String.fromCharCode(...bytes)) }
}
