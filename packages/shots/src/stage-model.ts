/*
 * Converts a framed card into the body that the stage draws, as a sheet, a slab or a laptop. The
 * frame's own lengths are multiplied by the layout's scale, so that all parts stay in proportion
 * to the card.
 */
import type { CardFrame, Patch } from "./frames/card-frame.ts"
import { FOLD, type ShotLayout } from "./layout.ts"
import type { StageModel } from "./stage-spec.ts"

/** In design units: how thick a card is that has no body of its own. */
export const SHEET_DEPTH = 7

const scaledPatch = ({ left, top, width, height, corner }: Patch, scale: number): Patch => ({
  left: left * scale,
  top: top * scale,
  width: width * scale,
  height: height * scale,
  corner: corner * scale,
})

/** The framed card as a body on the canvas. */
export const modelOf = (frame: CardFrame, { scale, unit }: ShotLayout, corner: number): StageModel => {
  const { body } = frame
  // The corner is passed on as given, without scaling, unlike the frame's width and height.
  const shared = {
    width: frame.width * scale,
    height: frame.height * scale,
    corner,
    finish: frame.dark ? "dark" : "light",
  } as const
  // Design units grow with the canvas's unit and not with the card's scale: at unit 2 the sheet is
  // 14 thick.
  if (body === null) return { kind: "sheet", ...shared, depth: SHEET_DEPTH * unit }
  const screen = scaledPatch(frame.screen, scale)
  const depth = body.depth * scale
  // A body without a camera keeps its null.
  const camera = body.camera && {
    x: body.camera.x * scale,
    y: body.camera.y * scale,
    radius: body.camera.radius * scale,
  }
  if (body.kind === "laptop") {
    const { length, thick, corner: deckCorner } = body.deck
    // The fold is an angle and so is not scaled.
    const deck = { length: length * scale, thick: thick * scale, corner: deckCorner * scale, fold: FOLD }
    return { kind: "laptop", ...shared, depth, screen, camera: camera!, deck }
  }
  return {
    kind: "slab",
    ...shared,
    depth,
    screen,
    camera,
    round: body.round * scale,
    island: body.island && scaledPatch(body.island, scale),
    buttons: body.buttons.map(({ side, top, height }) => ({ side, top: top * scale, height: height * scale })),
    proud: body.proud * scale,
    port: body.port,
  }
}
