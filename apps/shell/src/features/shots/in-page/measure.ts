interface MeasureRequest {
  /** The side of the square sample, in pixels. */
  readonly sample: number
  /** How many rows of the picture's top are taken for its edge. */
  readonly edge: number
  /** A background of the agent's own, to be tried by the page's CSS. */
  readonly paint: string | null
}

type MeasuredPage =
  | { readonly ok: false }
  | {
      readonly ok: true
      readonly width: number
      readonly height: number
      /** Base64 of red, green, blue, alpha, row by row. */
      readonly pixels: string
      /** One row of the same. */
      readonly edge: string
      readonly backdrop: boolean
      readonly paint: boolean
    }

/** Runs inside the page that holds the pictures. */
export const measurePage = async ({ sample, edge, paint }: MeasureRequest): Promise<MeasuredPage> => {
  const decoded = async (id: string) => {
    const image = document.getElementById(id)
    if (!(image instanceof HTMLImageElement)) return undefined
    const isDecoded = await image.decode().then(
      () => true,
      () => false,
    )
    return isDecoded && image.naturalWidth > 0 && image.naturalHeight > 0 ? image : undefined
  }
  const [shot, backdrop] = await Promise.all([decoded("shot"), decoded("backdrop")])
  if (shot === undefined) return { ok: false }

  const canvas = document.createElement("canvas")
  canvas.width = sample
  canvas.height = sample
  const context = canvas.getContext("2d", { willReadFrequently: true })
  if (context === null) return { ok: false }
  const read = (height: number) => {
    const { data } = context.getImageData(0, 0, sample, height)
    let text = ""
    for (const byte of data) text += String.fromCharCode(byte)
    return btoa(text)
  }

  const { naturalWidth: width, naturalHeight: height } = shot
  context.drawImage(shot, 0, 0, sample, sample)
  const pixels = read(sample)
  context.clearRect(0, 0, sample, 1)
  context.drawImage(shot, 0, 0, width, Math.min(edge, height), 0, 0, sample, 1)
  return {
    ok: true,
    width,
    height,
    pixels,
    edge: read(1),
    backdrop: backdrop !== undefined,
    paint: paint === null || CSS.supports("background", paint),
  }
}
