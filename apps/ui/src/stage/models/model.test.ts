/*
 * Checks for each kind of body that the picture covers exactly its screen, by shooting rays at the
 * built model instead of rendering it. A ray's hits are reduced to the part that would be seen in
 * front, and its texture coordinates tell which spot of the picture lies there. One point inside
 * the screen and one beside it are tried.
 */
import type { StageModel } from "@ferrune/shots"
import { Color, Mesh, MeshBasicMaterial, Raycaster, Texture, Vector3 } from "three"
import { expect, test, vi } from "vitest"
import { buildModel } from "./model.ts"

const body = { width: 300, height: 200, corner: 10, depth: 8, finish: "light" } as const
const screen = { left: 20, top: 10, width: 200, height: 160, corner: 4 }
const camera = { x: 150, y: 5, radius: 2 }
const deck = { length: 210, thick: 10, corner: 11, fold: 72 }
const slab = { round: 2, island: null, buttons: [], proud: 1, port: true }

/**
 * A sheet has no screen of its own, so its picture spans the whole body.
 */
const bodies: ReadonlyArray<{ readonly model: StageModel; readonly shown: typeof screen }> = [
  { model: { kind: "sheet", ...body }, shown: { ...screen, left: 0, top: 0, width: 300, height: 200 } },
  { model: { kind: "slab", ...body, ...slab, screen, camera }, shown: screen },
  { model: { kind: "laptop", ...body, screen, camera, deck }, shown: screen },
]

test.each(bodies)("the picture fills the screen of a $model.kind", ({ model, shown }) => {
  const { left, top, width, height } = shown
  // Without a 2D context the deck's textures are null, so the laptop is built without its legends,
  // dots and gradients.
  vi.stubGlobal("document", { createElement: () => ({ getContext: () => null }) })
  const face = new Texture()
  const built = buildModel(model, { face, sheen: 0.1, glow: new Color() })
  // Rays use world matrices, which a render would otherwise bring up to date.
  built.updateMatrixWorld(true)
  /** Which part of the picture is in front there, counted from the body's top-left corner. */
  const pictureAt = (x: number, y: number) => {
    // Page coordinates start at the top left with y down, the scene's in the middle with y up.
    const ray = new Raycaster(new Vector3(x - body.width / 2, body.height / 2 - y, 1000), new Vector3(0, 0, -1))
    const hits = ray
      .intersectObject(built)
      .filter(({ object }) => object instanceof Mesh && !object.material.transparent)
    // Glass and picture lie in one plane, so distance cannot rank them; the layer, kept as render
    // order, does. The sheen above the picture is transparent and already filtered out.
    const [front] = hits.sort((one, other) => other.object.renderOrder - one.object.renderOrder)
    const material = (front?.object as Mesh | undefined)?.material
    return material instanceof MeshBasicMaterial && material.map === face ? front?.uv?.toArray() : undefined
  }
  const inside = [left + 0.1 * width, top + 0.2 * height] as const
  // Texture height counts from below: 0.2 down the screen is 0.8 up the picture.
  expect(pictureAt(...inside)).toEqual([expect.closeTo(0.1), expect.closeTo(0.8)])
  expect(pictureAt(left + width + 5, top + 0.5 * height)).toBeUndefined()
})
