import { foldedOn, type Hinge, type Point3, type Turn, viewOf } from "./view.ts"

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Box extends Size {
  readonly left: number
  readonly top: number
}

/** Turned in space, and seen from that many times the longer side of the card away. */
export interface SeenTurn extends Turn {
  readonly distance: number
}

export interface Placement {
  readonly canvas: Size | "auto"
  /** In design pixels, like the depth and the reach. */
  readonly card: Size
  readonly depth: number
  /** Points about the card's middle that must be in the picture too. */
  readonly reach: ReadonlyArray<Point3>
  /** In design units. */
  readonly band: number
  readonly padding: number
  readonly fit: "contain" | "width" | "height"
  readonly zoom: number
  readonly position: string
  readonly offsetX: number
  readonly offsetY: number
  readonly turn: SeenTurn
}

export interface ShotLayout extends Size {
  /** CSS pixels for each design unit. */
  readonly unit: number
  /** CSS pixels for each design pixel of the card. */
  readonly scale: number
  readonly band: number
  readonly depth: number
  /** The card with its band, before it is turned. */
  readonly box: Box
  readonly eye: number
}

const tilts = (table: Readonly<Record<string, readonly [number, number, number, number]>>) =>
  Object.fromEntries(Object.entries(table).map(([name, [x, y, z, distance]]) => [name, { x, y, z, distance }]))

export const TILTS: Readonly<Record<string, SeenTurn>> = tilts({
  none: [0, 0, 0, 3],
  left: [4, 24, -1, 2.2],
  right: [4, -24, 1, 2.2],
  up: [28, 0, 0, 2.2],
  down: [-22, 0, 0, 2.2],
  "iso-left": [46, 0, -30, 4],
  "iso-right": [46, 0, 30, 4],
})

export const LAPTOP_TILTS: Readonly<Record<string, SeenTurn>> = tilts({
  none: [-7, 0, 0, 3],
  left: [-6, 26, -1.5, 2.4],
  right: [-6, -26, 1.5, 2.4],
  up: [6, 0, 0, 2.4],
  down: [-24, 0, 0, 2.4],
  "iso-left": [-20, 34, -6, 2.6],
  "iso-right": [-20, -34, 6, 2.6],
})

const DESIGN_SIDE = 900
const AUTO_MIN_WIDTH = 520
const AUTO_MAX_WIDTH = 1400
const AUTO_MAX_HEIGHT = 1600
const AUTO_MIN_SIDE = 420
const AUTO_MAX_SIDE = 1400
const AUTO_DESIGN_SIDE = 700
const CANVAS_MIN = 200
const CANVAS_MAX = 4096
const REFINEMENTS = 6
const LEAST_SCALE = 0.01

/** How far the folded deck of a laptop is folded out of the lid's plane. */
export const FOLD = 72

const held = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** The corners of a laptop's deck, once it is folded. */
export const reachOf = (
  { width, length, thick }: { readonly width: number; readonly length: number; readonly thick: number },
  hinge: Hinge,
): ReadonlyArray<Point3> =>
  [0, -thick].flatMap((z) =>
    (
      [
        [-width / 2, 0, z],
        [width / 2, 0, z],
        [width / 2, length, z],
        [-width / 2, length, z],
      ] as const
    ).map((point) => foldedOn(hinge, point)),
  )

/** What the eye sees of a turned box, from the box's middle. */
export const outlineOf = (
  width: number,
  height: number,
  turn: SeenTurn,
  depth = 0,
  reach: ReadonlyArray<Point3> = [],
): Box => {
  const { seen } = viewOf(turn, turn.distance * Math.max(width, height))
  const [right, bottom] = [width / 2, height / 2]
  const corners = (depth === 0 ? [0] : [0, -depth]).flatMap(
    (z): ReadonlyArray<Point3> => [
      [-right, -bottom, z],
      [right, -bottom, z],
      [right, bottom, z],
      [-right, bottom, z],
    ],
  )
  const points = [...corners, ...reach].map((point) => seen(...point))
  const [across, down] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [left, top] = [Math.min(...across), Math.min(...down)]
  return { left, top, width: Math.max(...across) - left, height: Math.max(...down) - top }
}

/** Where a position holds the card: 0 at the left or top, 1 at the right or bottom. */
export const along = (position: string): { readonly x: number; readonly y: number } => ({
  x: position.endsWith("left") ? 0 : position.endsWith("right") ? 1 : 0.5,
  y: position.startsWith("top") ? 0 : position.startsWith("bottom") ? 1 : 0.5,
})

/** The card at a scale, with its band, and what is seen of it. */
const trial = ({ card, depth, reach, turn }: Placement, scale: number, band: number) => {
  const sized = { width: card.width * scale + 2 * band, height: card.height * scale + 2 * band }
  const points = reach.map(([x, y, z]): Point3 => [x * scale, y * scale, z * scale])
  return { sized, seen: outlineOf(sized.width, sized.height, turn, depth * scale, points) }
}

const boxAbout = (x: number, y: number, { width, height }: Size): Box => ({
  left: x - width / 2,
  top: y - height / 2,
  width,
  height,
})

const eyeOf = ({ turn }: Placement, { width, height }: Size) => turn.distance * Math.max(width, height)

const aroundCard = (placement: Placement): ShotLayout => {
  const { card, padding, zoom } = placement
  const scale =
    Math.min(held(card.width, AUTO_MIN_WIDTH, AUTO_MAX_WIDTH) / card.width, AUTO_MAX_HEIGHT / card.height) * zoom
  const shorter = Math.min(card.width, card.height) * scale
  const unit = held(shorter, AUTO_MIN_SIDE, AUTO_MAX_SIDE) / AUTO_DESIGN_SIDE
  const band = placement.band * unit
  const { sized, seen } = trial(placement, scale, band)
  const room = (padding / 100) * Math.max(Math.min(seen.width, seen.height), AUTO_DESIGN_SIDE * unit)
  const side = (length: number) => held(Math.ceil(length + 2 * room), CANVAS_MIN, CANVAS_MAX)
  const [width, height] = [side(seen.width), side(seen.height)]
  const x = (width - seen.width) / 2 - seen.left + (placement.offsetX / 100) * width
  const y = (height - seen.height) / 2 - seen.top + (placement.offsetY / 100) * height
  const box = boxAbout(x, y, sized)
  return { width, height, unit, scale, band, depth: placement.depth * scale, box, eye: eyeOf(placement, box) }
}

const onCanvas = (placement: Placement, { width, height }: Size): ShotLayout => {
  const { card, fit } = placement
  const shorter = Math.min(width, height)
  const unit = shorter / DESIGN_SIDE
  const band = placement.band * unit
  const room = (placement.padding / 100) * shorter
  const free = { width: Math.max(1, width - 2 * room), height: Math.max(1, height - 2 * room) }
  const growth = (seen: Size) => {
    const [across, down] = [free.width / seen.width, free.height / seen.height]
    return fit === "width" ? across : fit === "height" ? down : Math.min(across, down)
  }

  let scale = Math.min(free.width / card.width, free.height / card.height)
  // Perspective and the band grow otherwise than the card, so one step doesn't fit it.
  for (let pass = 0; pass < REFINEMENTS; pass++) {
    const { sized, seen } = trial(placement, scale, band)
    scale = Math.max(LEAST_SCALE, (sized.width * growth(seen) - 2 * band) / card.width)
  }
  scale *= placement.zoom

  const { sized, seen } = trial(placement, scale, band)
  const at = along(placement.position)
  const x = room + (free.width - seen.width) * at.x - seen.left + (placement.offsetX / 100) * width
  const y = room + (free.height - seen.height) * at.y - seen.top + (placement.offsetY / 100) * height
  const box = boxAbout(x, y, sized)
  return { width, height, unit, scale, band, depth: placement.depth * scale, box, eye: eyeOf(placement, box) }
}

/** Places the framed card on its canvas, or sizes the canvas around it. */
export const layoutOf = (placement: Placement): ShotLayout =>
  placement.canvas === "auto" ? aroundCard(placement) : onCanvas(placement, placement.canvas)
