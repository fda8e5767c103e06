/*
 * Builds the two flat bodies: a plain sheet that is all picture, and a slab with glass, screen,
 * side buttons and, where the model has them, island, camera and port. Every part is placed from
 * the body's middle, with the front at z 0. Layers order what lies on the front: glass 1, picture
 * 2, sheen 3, island and camera 4.
 */
import type { SheetModel, SlabModel } from "@ferrune/shots"
import { Group, Mesh } from "three"
import { black, darkPlastic, glass, paper, titanium } from "../materials.ts"
import { disc, layered, placed, roundedPlane, roundedSlab } from "../shapes.ts"
import { cameraOf, type Look, middleOf, screenFace } from "./look.ts"

export const sheetModel = (model: SheetModel, look: Look): Group => {
  const { width, height, corner, depth, finish } = model
  const body = new Mesh(roundedSlab(width, height, corner, depth, 0), paper(finish))
  return new Group().add(body, ...screenFace({ left: 0, top: 0, width, height, corner }, model, 1, look))
}

const buttonsOf = ({ width, height, depth, buttons, proud, finish }: SlabModel) => {
  const thick = 0.3 * depth
  return buttons.map(({ side, top, height: length }) => {
    // Twice as deep as it stands out, so half of it stays sunk in the body.
    const button = new Mesh(roundedSlab(thick, length, thick / 2, 2 * proud, 0.5 * proud), titanium(finish))
    button.rotation.y = Math.PI / 2
    // After the quarter turn the slab reaches from here back by 2 * `proud` along x. With width
    // 300 and `proud` 1, the right button spans 149 to 151 and the left one -151 to -149, so one
    // sum serves both sides.
    const x = (side === "left" ? -width / 2 : width / 2) + proud
    return placed(button, x, top + length / 2 - height / 2, -depth / 2 + thick / 2)
  })
}

const HOLES = 5

/** A socket between two rows of holes, at the middle of the bottom edge. */
const portOf = ({ height, depth }: SlabModel) => {
  // The port is measured in fiftieths of the body's depth and so scales with it.
  const unit = depth / 50
  const plastic = () => darkPlastic(0.5)
  const port = new Group().add(layered(roundedPlane(52 * unit, 15 * unit, 7.5 * unit), plastic(), 1))
  for (const side of [-1, 1]) {
    for (let hole = 0; hole < HOLES; hole++) {
      // Holes are centred 58, 72.5 and so on up to 116 units from the middle, clear of the socket,
      // which ends at 26.
      port.add(placed(layered(disc(4.4 * unit), plastic(), 1), side * (58 + 14.5 * hole) * unit, 0))
    }
  }
  // Built facing the viewer, then turned to face down; its y now runs through the body's depth.
  port.rotation.x = Math.PI / 2
  port.position.set(0, -height / 2, -depth / 2)
  return port
}

export const slabModel = (model: SlabModel, look: Look): Group => {
  const { width, height, corner, depth, round, island, camera, finish } = model
  const inset = 0.86 * round
  const group = new Group().add(
    new Mesh(roundedSlab(width, height, corner, depth, round), titanium(finish)),
    layered(roundedPlane(width - 2 * inset, height - 2 * inset, corner - inset), glass(), 1),
    ...screenFace(model.screen, model, 2, look),
    ...buttonsOf(model),
  )
  if (island !== null) {
    const plane = roundedPlane(island.width, island.height, island.corner)
    group.add(placed(layered(plane, black(), 4), ...middleOf(island, model)))
  }
  if (camera !== null) group.add(cameraOf(camera, model))
  if (model.port) group.add(portOf(model))
  return group
}
