/** The longer side of what hangs at the pointer. */
const PICTURE_SIDE = 64

const pictureOf = async (address: string): Promise<HTMLImageElement> => {
  const picture = Object.assign(new Image(), { src: address })
  await picture.decode()
  const { naturalWidth, naturalHeight } = picture
  // The longer side becomes 64: 256 by 128 is scaled by 0.25 to 64 by 32, and a 16 by 16 icon
  // grows fourfold. The 1 prevents a division by zero.
  const scale = PICTURE_SIDE / Math.max(naturalWidth, naturalHeight, 1)
  const canvas = document.createElement("canvas")
  canvas.width = Math.round(naturalWidth * scale)
  canvas.height = Math.round(naturalHeight * scale)
  canvas.getContext("2d")?.drawImage(picture, 0, 0, canvas.width, canvas.height)
  // The image now holds the scaled copy, and must be decoded again before its new size can centre
  // it at the pointer.
  picture.src = canvas.toDataURL()
  await picture.decode()
  return picture
}

/** The offer holds until the pointer is next pressed. `address` is that of the file's picture. */
export const makeCarrier = (address: string): HTMLInputElement => {
  const carrier = Object.assign(document.createElement("input"), { type: "file" })
  const ended = new AbortController()
  const options = { capture: true, signal: ended.signal }
  let picture: HTMLImageElement | undefined
  // Nobody waits for this: a drag that starts earlier, or after a failure, still carries the files
  // but sets no picture.
  pictureOf(address).then(
    (drawn) => {
      picture = drawn
    },
    (cause) => console.error("A dragged file has no picture", cause),
  )
  // One abort removes both listeners.
  addEventListener("pointerdown", () => ended.abort(), options)
  addEventListener(
    "dragstart",
    ({ dataTransfer }) => {
      for (const file of carrier.files ?? []) dataTransfer?.items.add(file)
      if (picture !== undefined) dataTransfer?.setDragImage(picture, picture.width / 2, picture.height / 2)
    },
    options,
  )
  return carrier
}
