/*
 * Builds a laptop from an upright screen half and a deck hinged to its lower edge. The deck's
 * parts are laid out flat, with y 0 at the hinge and growing towards the front edge, mostly as
 * shares of the deck's width; only then is the whole group moved and tilted. Parts in one plane
 * are told apart by their layer numbers, so a new part needs a number that fits between its
 * neighbours. Where a texture could not be drawn, its part is left out and the rest still stands.
 */
import type { LaptopModel } from "@ferrune/shots"
import { type BufferGeometry, type Color, CylinderGeometry, Group, MathUtils, Mesh } from "three"
import { aluminium, darkPlastic, type Finish, glass, glowing, printed } from "../materials.ts"
import { layered, placed, roundedPlane, roundedSlab } from "../shapes.ts"
import { glowGradient, grilleDots, hingeShadow, keyLegends } from "./deck-textures.ts"
import { KEY_COLUMNS, KEY_ROWS, KEYS } from "./keys.ts"
import { cameraOf, type Look, screenFace } from "./look.ts"

interface DeckTop {
  readonly width: number
  readonly length: number
  readonly finish: Finish
  readonly glow: Color | null
}

/** Shares of the deck's width. */
const WELL = { width: 0.884, top: 0.05, length: 0.345 }
/**
 * `room` is kept free both above the pad and below it.
 */
const PAD = { width: 0.416, length: 0.26, room: 0.021 }

const keyboard = ({ width }: DeckTop): ReadonlyArray<Mesh> => {
  const well = { width: WELL.width * width, top: WELL.top * width, length: WELL.length * width }
  const cell = { width: well.width / KEY_COLUMNS, height: well.length / KEY_ROWS }
  // Both come from the cell's width, so the gap is the same across and along.
  const [gap, rise] = [0.13 * cell.width, 0.07 * cell.width]
  const middle = well.top + well.length / 2
  const plastic = darkPlastic(0.56)
  // Keys of one size share a geometry: the 78 keys need only seven.
  const shapes = new Map<string, BufferGeometry>()

  const shapeOf = (across: number, along: number) => {
    const size = `${across} ${along}`
    const known = shapes.get(size)
    if (known !== undefined) return known
    const shape = roundedSlab(
      across * cell.width - gap,
      along * cell.height - gap,
      0.085 * cell.width,
      rise,
      0.02 * cell.width,
    )
    shapes.set(size, shape)
    return shape
  }

  // A slab's front lies at z 0 and its back at minus its depth, here `rise`; lifting it by `rise`
  // stands it on the deck.
  const keys = KEYS.map(({ column, row, width: across, height: along }) =>
    placed(
      new Mesh(shapeOf(across, along), plastic),
      -well.width / 2 + (column + across / 2) * cell.width,
      well.top + (row + along / 2) * cell.height,
      rise,
    ),
  )
  const floor = layered(roundedPlane(well.width, well.length, 0.16 * cell.width), darkPlastic(0.7), 1)
  // The legends are one sheet over the whole well, level with the key tops; its layer's offset
  // brings it in front of them.
  const legends = keyLegends(WELL.length / WELL.width)
  return [
    placed(floor, 0, middle),
    ...keys,
    ...(legends
      ? [placed(layered(roundedPlane(well.width, well.length, 0), printed(legends), 1), 0, middle, rise)]
      : []),
  ]
}

/** Light from the screen and the shade of the hinge. */
const lighting = ({ width, length, glow }: DeckTop): ReadonlyArray<Mesh> => {
  const shade = hingeShadow()
  const gradient = glow && glowGradient()
  // Has to equal the `rise` in `keyboard`, or the glow would sink into the keys or float above
  // them.
  const rise = (0.07 * WELL.width * width) / KEY_COLUMNS
  return [
    ...(shade
      ? [placed(layered(roundedPlane(0.985 * width, 0.075 * width, 0), printed(shade), 3), 0, 0.0375 * width)]
      : []),
    ...(glow && gradient
      ? [placed(layered(roundedPlane(width, 0.8 * length, 0), glowing(gradient, glow), 4), 0, 0.4 * length, rise)]
      : []),
  ]
}

const grilles = ({ width }: DeckTop): ReadonlyArray<Mesh> => {
  const pitch = 0.0038 * width
  const size = { width: 0.034 * width, length: WELL.length * width }
  // Halved because a tile of the texture holds two dots each way: 0.034 / 0.0038 is about 9 dots
  // across, so about 4.5 tiles.
  const dots = grilleDots(size.width / pitch / 2, size.length / pitch / 2)
  if (dots === null) return []
  // The strip's middle is at 0.466 of the width, so it runs from 0.449 to 0.483, between the
  // well's edge at 0.442 and the deck's at 0.5.
  const x = (WELL.width / 2 + 0.024) * width
  const y = (WELL.top + WELL.length / 2) * width
  return [-x, x].map((at) => placed(layered(roundedPlane(size.width, size.length, 0), printed(dots), 1), at, y))
}

const trackpad = ({ width, length, finish }: DeckTop): ReadonlyArray<Mesh> => {
  const top = (WELL.top + WELL.length + PAD.room) * width
  // A short deck shortens the pad. At width 300 the pad starts at 124.8 and wants 78; a deck 210
  // long has 78.9 to give, one of 180 only 48.9, and at 131.1 or less there is no pad.
  const size = { width: PAD.width * width, length: Math.min(PAD.length * width, length - top - PAD.room * width) }
  if (size.length <= 0) return []
  // The lower bound keeps the rim from vanishing on a small body.
  const edge = Math.max(0.5, 0.0011 * width)
  const corner = 0.012 * width
  // The corner grows with the rim, so the border stays equally wide around the bends.
  const rim = roundedPlane(size.width + 2 * edge, size.length + 2 * edge, corner + edge)
  const y = top + size.length / 2
  return [
    placed(layered(rim, darkPlastic(0.8), 1), 0, y),
    placed(layered(roundedPlane(size.width, size.length, corner), aluminium(finish, 0.36), 2), 0, y),
  ]
}

const deckOf = ({ width, height, depth, deck, finish }: LaptopModel, glow: Color | null): Group => {
  // The base reaches past the hinge line by this much. With length 210 and depth 8 it is 222 long
  // and centred at 99, so it runs from -12 to 210.
  const behind = 1.5 * depth
  const base = roundedSlab(width, deck.length + behind, deck.corner, deck.thick, 0.16 * deck.thick)
  const hinge = new Mesh(new CylinderGeometry(0.62 * depth, 0.62 * depth, 0.78 * width, 24), darkPlastic(0.5))
  // A cylinder stands along y; this lays it along the width.
  hinge.rotation.z = Math.PI / 2
  const top: DeckTop = { width, length: deck.length, finish, glow }
  const group = new Group().add(
    placed(new Mesh(base, aluminium(finish)), 0, (deck.length - behind) / 2),
    ...keyboard(top),
    ...lighting(top),
    ...grilles(top),
    ...trackpad(top),
    placed(hinge, 0, -0.5 * depth, 0.1 * depth),
  )
  // The group's origin is the hinge line, so it is moved to the screen's lower edge and turns
  // about it. A fold of 0 leaves the deck in the screen's plane, and 90 points it straight at the
  // viewer.
  group.position.y = -height / 2
  group.rotation.x = -MathUtils.degToRad(deck.fold)
  return group
}

export const laptopModel = (model: LaptopModel, look: Look): Group => {
  const { width, height, corner, depth, finish } = model
  // Taken from the corner as well as from the sides, so the metal border has an even width.
  const inset = 0.12 * depth
  return new Group().add(
    new Mesh(roundedSlab(width, height, corner, depth, 0.3 * depth), aluminium(finish)),
    layered(roundedPlane(width - 2 * inset, height - 2 * inset, corner - inset), glass(), 1),
    ...screenFace(model.screen, model, 2, look),
    cameraOf(model.camera, model),
    deckOf(model, look.glow),
  )
}
