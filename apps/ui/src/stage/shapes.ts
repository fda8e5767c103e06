import {
  type BufferGeometry,
  CircleGeometry,
  ExtrudeGeometry,
  type Material,
  MathUtils,
  Mesh,
  Shape,
  ShapeGeometry,
} from "three"
import { toCreasedNormals } from "three/addons/utils/BufferGeometryUtils.js"

const CREASE = MathUtils.degToRad(38)
const CURVE_SEGMENTS = 14
const BEVEL_SEGMENTS = 5
/** A body as thin as its bevels would turn inside out. */
const LEAST = 0.001

const roundedRect = (width: number, height: number, radius: number): Shape => {
  const [right, top] = [width / 2, height / 2]
  const corner = Math.max(0, Math.min(radius, right, top))
  const shape = new Shape()
  if (corner === 0) {
    return shape.moveTo(-right, -top).lineTo(right, -top).lineTo(right, top).lineTo(-right, top).closePath() as Shape
  }
  const quarter = Math.PI / 2
  return shape
    .moveTo(-right + corner, -top)
    .lineTo(right - corner, -top)
    .absarc(right - corner, -top + corner, corner, -quarter, 0, false)
    .lineTo(right, top - corner)
    .absarc(right - corner, top - corner, corner, 0, quarter, false)
    .lineTo(-right + corner, top)
    .absarc(-right + corner, top - corner, corner, quarter, 2 * quarter, false)
    .lineTo(-right, -top + corner)
    .absarc(-right + corner, -top + corner, corner, 2 * quarter, 3 * quarter, false) as Shape
}

/** A body whose front lies at z 0 and whose back at minus the depth. */
export const roundedSlab = (
  width: number,
  height: number,
  corner: number,
  depth: number,
  bevel: number,
): BufferGeometry => {
  const edge = Math.max(0, Math.min(bevel, depth / 2 - LEAST, width / 2 - LEAST, height / 2 - LEAST))
  const outline = roundedRect(width - 2 * edge, height - 2 * edge, corner - edge)
  const body = new ExtrudeGeometry(outline, {
    depth: depth - 2 * edge,
    bevelEnabled: edge > 0,
    bevelThickness: edge,
    bevelSize: edge,
    bevelSegments: BEVEL_SEGMENTS,
    curveSegments: CURVE_SEGMENTS,
  })
  body.translate(0, 0, edge - depth)
  body.deleteAttribute("uv")
  return toCreasedNormals(body, CREASE)
}

/** A flat part that a picture spans. */
export const roundedPlane = (width: number, height: number, corner: number): BufferGeometry => {
  const plane = new ShapeGeometry(roundedRect(width, height, corner), CURVE_SEGMENTS)
  const { position, uv } = plane.attributes
  for (let at = 0; at < position!.count; at++) {
    uv!.setXY(at, position!.getX(at) / width + 0.5, position!.getY(at) / height + 0.5)
  }
  return plane
}

export const disc = (radius: number): BufferGeometry => new CircleGeometry(radius, 32)

/** Parts that lie in one plane show in the order of their layers. */
export const layered = (geometry: BufferGeometry, material: Material, layer: number): Mesh => {
  material.polygonOffset = true
  material.polygonOffsetFactor = -layer
  material.polygonOffsetUnits = -2 * layer
  const mesh = new Mesh(geometry, material)
  mesh.renderOrder = layer
  return mesh
}

/** Puts a part where it lies on the page, whose y goes down. */
export const placed = <Part extends Mesh>(part: Part, x: number, y: number, z = 0): Part => {
  part.position.set(x, -y, z)
  return part
}
