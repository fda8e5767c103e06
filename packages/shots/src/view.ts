export interface Turn {
  /** Degrees about each axis, as by CSS rotations about X, Y and Z in that order. */
  readonly x: number
  readonly y: number
  readonly z: number
}

/** The horizontal line, that far below the card's middle, about which a part of the card is folded. */
export interface Hinge {
  readonly y: number
  readonly fold: number
}

export type Point3 = readonly [x: number, y: number, z: number]

export const radians = (degrees: number): number => (degrees * Math.PI) / 180

const aboutX = ([x, y, z]: Point3, angle: number): Point3 => {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return [x, y * cos - z * sin, y * sin + z * cos]
}

const aboutY = ([x, y, z]: Point3, angle: number): Point3 => {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return [x * cos + z * sin, y, z * cos - x * sin]
}

const aboutZ = ([x, y, z]: Point3, angle: number): Point3 => {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return [x * cos - y * sin, x * sin + y * cos, z]
}

export const foldedOn = ({ y: hinge, fold }: Hinge, [x, y, z]: Point3): Point3 => {
  const [, down, near] = aboutX([0, y, z], radians(fold))
  return [x, hinge + down, near]
}

/** An element seen from its edge throws no shadow to the side. */
const LEAST_AREA = 0.05

/** How a turned card is seen by an eye at that distance. X goes to the right, y down and z towards the eye. */
export const viewOf = (turn: Turn, eye: number, hinge?: Hinge) => {
  const facing = (x: number, y: number, z: number): Point3 =>
    aboutX(aboutY(aboutZ([x, y, z], radians(turn.z)), radians(turn.y)), radians(turn.x))

  return {
    facing,
    /** Where a point of the card lands on the canvas, from the card's middle. */
    seen: (x: number, y: number, z: number) => {
      const [right, down, near] = facing(x, y, z)
      const scale = eye / Math.max(eye - near, eye / 1000)
      return { x: right * scale, y: down * scale }
    },
    /** The offset, within the turned element, of a shadow that falls on the canvas where a flat card's would. */
    laid: (x: number, y: number) => {
      const across = facing(1, 0, 0)
      const along = hinge === undefined ? facing(0, 1, 0) : facing(...aboutX([0, 1, 0], radians(hinge.fold)))
      const area = across[0] * along[1] - along[0] * across[1]
      const least = Math.abs(area) < LEAST_AREA ? Math.sign(area || 1) * LEAST_AREA : area
      return { x: (x * along[1] - y * along[0]) / least, y: (y * across[0] - x * across[1]) / least }
    },
  }
}

export type View = ReturnType<typeof viewOf>
