import { drawInTurn } from "@ferrune/platform/draw-in-turn"

/** As a PNG picture that fits into a square of this side. */
export const drawIcon = async (picture: Uint8Array, side: number): Promise<Uint8Array> => {
  const { default: sharp } = await import("sharp")
  return drawInTurn(() => sharp(picture, { density: 288 }).resize(side, side, { fit: "inside" }).png().toBuffer())
}
