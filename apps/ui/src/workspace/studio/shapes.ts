/**
 * Defines the shapes that can be drawn on a picture and paints them on a canvas. `drawShape`
 * derives the line thickness from the canvas width, sets the common styles and hands over to the
 * drawing for the shape's kind. Coordinates and thickness are both in canvas pixels.
 */
export const SHAPE_KINDS = ["Cadre", "Flèche", "Masquer", "Texte"] as const
export type ShapeKind = (typeof SHAPE_KINDS)[number]

export type Point = { readonly x: number; readonly y: number }
/** In the picture's own pixels. */
export type Shape = { readonly kind: ShapeKind; readonly start: Point; readonly end: Point; readonly label: string }

const STROKE = "#f42d49"
const FILL = "#101927"

/** As thick on a large picture as on a small one. */
export const lineWidth = (pictureWidth: number): number => Math.max(3, Math.round(pictureWidth / 360))

/** Whole pixels, whichever corner the pen began at. */
export const maskedBox = ({ start, end }: Pick<Shape, "start" | "end">) => ({
  x: Math.floor(Math.min(start.x, end.x)),
  y: Math.floor(Math.min(start.y, end.y)),
  width: Math.ceil(Math.abs(end.x - start.x)) + 1,
  height: Math.ceil(Math.abs(end.y - start.y)) + 1,
})

type Draw = (context: CanvasRenderingContext2D, shape: Shape, thickness: number) => void

/**
 * The box is rounded outward, so an edge pixel that is only partly under the mask is filled whole.
 * From x 4.3 to 10.6 it starts at 4 and is 8 wide.
 */
const drawMask: Draw = (context, shape) => {
  const { x, y, width, height } = maskedBox(shape)
  context.fillRect(x, y, width, height)
}

const drawFrame: Draw = (context, { start, end }) =>
  context.strokeRect(start.x, start.y, end.x - start.x, end.y - start.y)

/**
 * `start` is the left end of the text's baseline, and `end` plays no part. At thickness 4 the font
 * is 20px and the box runs from 24 above the baseline to 8 below it. The box must be filled before
 * the style turns white.
 */
const drawLabel: Draw = (context, { start, label }, thickness) => {
  context.font = `bold ${Math.max(18, 5 * thickness)}px sans-serif`
  const { width } = context.measureText(label)
  context.fillRect(start.x - 5, start.y - 6 * thickness, width + 10, 8 * thickness)
  context.fillStyle = "white"
  context.fillText(label, start.x, start.y)
}

const drawArrow: Draw = (context, { start, end }, thickness) => {
  const angle = Math.atan2(end.y - start.y, end.x - start.x)
  context.beginPath()
  context.moveTo(start.x, start.y)
  context.lineTo(end.x, end.y)
  // Both strokes of the head start at the tip and run back half a radian to either side of the
  // shaft.
  for (const side of [-0.5, 0.5]) {
    context.moveTo(end.x, end.y)
    context.lineTo(end.x - 5 * thickness * Math.cos(angle + side), end.y - 5 * thickness * Math.sin(angle + side))
  }
  context.stroke()
}

const DRAWINGS: Readonly<Record<ShapeKind, Draw>> = {
  Cadre: drawFrame,
  Flèche: drawArrow,
  Masquer: drawMask,
  Texte: drawLabel,
}

/**
 * Sets the styles anew for each shape, as a label leaves the fill white and a mask after it would
 * otherwise be white too.
 */
export const drawShape = (context: CanvasRenderingContext2D, shape: Shape): void => {
  const thickness = lineWidth(context.canvas.width)
  context.lineWidth = thickness
  context.lineJoin = "round"
  context.strokeStyle = STROKE
  context.fillStyle = FILL
  DRAWINGS[shape.kind](context, shape, thickness)
}
