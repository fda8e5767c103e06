import type { SlabModel } from "@ferrune/shots"
import type { Color, Mesh, Texture } from "three"
import { cameraLens, screen, sheen } from "../materials.ts"
import { disc, layered, placed, roundedPlane } from "../shapes.ts"

export interface Look {
  readonly face: Texture
  readonly sheen: number
  /** What the screen throws before it; null in bright surroundings. */
  readonly glow: Color | null
}

interface Within {
  readonly width: number
  readonly height: number
}

type Patch = SlabModel["screen"]

/** The middle of a part, from the body's. */
export const middleOf = ({ left, top, width, height }: Patch, body: Within) =>
  [left + width / 2 - body.width / 2, top + height / 2 - body.height / 2] as const

/** The pictured face, and the reflection over it. */
export const screenFace = (patch: Patch, body: Within, layer: number, look: Look): ReadonlyArray<Mesh> => {
  const plane = roundedPlane(patch.width, patch.height, patch.corner)
  const at = middleOf(patch, body)
  const face = placed(layered(plane, screen(look.face), layer), ...at)
  return look.sheen > 0 ? [face, placed(layered(plane, sheen(look.sheen), layer + 1), ...at)] : [face]
}

export const cameraOf = (camera: { x: number; y: number; radius: number }, body: Within): Mesh =>
  placed(layered(disc(camera.radius), cameraLens(), 4), camera.x - body.width / 2, camera.y - body.height / 2)
