type Color = string | ReadonlyArray<number>

/** As CSS reads it. Damaged ones leave the brush as it was. */
const normalized = (color: string, before: string): string => {
  const brush = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D
  brush.fillStyle = before
  brush.fillStyle = color
  return brush.fillStyle
}

/** The channels of a colour that may have any form. Only a document or a worker can read them all. */
export const channelsOf = (color: Color): ReadonlyArray<number> => {
  if (typeof color !== "string") return color
  const text = normalized(color, "#000")
  if (text !== normalized(color, "#fff")) throw new Error("The color specification could not be parsed.")
  if (text.startsWith("#")) return [1, 3, 5].map((at) => Number.parseInt(text.slice(at, at + 2), 16)).concat(255)
  const [red = 0, green = 0, blue = 0, alpha = 1] = (text.match(/[\d.]+/g) ?? []).map(Number)
  return [red, green, blue, Math.round(alpha * 255)]
}
