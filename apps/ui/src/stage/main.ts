/*
 * Draws a card as a solid body on the page's canvas and then puts a still picture in its place.
 * The backdrop's brightness is measured first, since it decides the lighting, the face's glow and
 * the bloom. The model is then built, given its reflections, turned, hazed and rendered through
 * the lens. The turn must come before the haze, which measures how deep the turned model reaches.
 * The entry point is the global `veskStage`, which resolves to a report.
 */
import type { StageReport, StageSpec } from "@ferrune/shots"
import {
  Box3,
  Fog,
  type Group,
  MathUtils,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  Scene,
  SRGBColorSpace,
  Texture,
  WebGLRenderer,
} from "three"
import { renderThroughLens } from "./lens.ts"
import { type BackdropLight, backdropLight, faceGlow } from "./light.ts"
import { buildModel } from "./models/model.ts"
import { studioEnvironment } from "./studio.ts"

/**
 * A level above this counts as bright. At or below it the face glows and bloom is multiplied by
 * 2.4, so 0.5 becomes 1.2.
 */
const BRIGHT_LEVEL = 0.3
const DARK_BLOOM = 2.4

const rendererOn = (canvas: HTMLCanvasElement) => {
  const renderer = new WebGLRenderer({
    canvas,
    alpha: true,
    premultipliedAlpha: true,
    antialias: false,
    preserveDrawingBuffer: true,
    powerPreference: "high-performance",
  })
  // Targets keep their content between draws, which summing the passes relies on; each clear is
  // therefore called by hand.
  renderer.autoClear = false
  return renderer
}

const faceTexture = (face: HTMLImageElement, renderer: WebGLRenderer) => {
  const texture = new Texture(face)
  texture.colorSpace = SRGBColorSpace
  texture.anisotropy = renderer.capabilities.getMaxAnisotropy()
  texture.needsUpdate = true
  return texture
}

/** The page's y goes down and its turns are seen from the other side. */
const turnModel = (model: Group, { x, y, z }: StageSpec["turn"]) => {
  const about = (axis: "X" | "Y" | "Z", degrees: number) =>
    new Matrix4()[`makeRotation${axis}`](MathUtils.degToRad(degrees))
  // Points are turned about Z first, then Y, then X; swapping the factors gives another pose.
  model.applyMatrix4(about("X", -x).multiply(about("Y", y)).multiply(about("Z", -z)))
}

const reflect = (model: Group, environment: Texture) =>
  model.traverse((part) => {
    if (part instanceof Mesh && part.material instanceof MeshStandardMaterial) part.material.envMap = environment
  })

/** What lies beyond the plane in focus fades towards what is behind it. */
const hazeOf = ({ eye, focus, haze }: StageSpec, { color }: BackdropLight, model: Group): Fog | null => {
  // Both are distances from the eye. With `eye` 1000, `focus` 0, the deepest point at -200 and
  // `haze` 0.5, fog runs from 1000 to 1400, so that point is half faded.
  const [near, far] = [eye - focus, eye - new Box3().setFromObject(model).min.z]
  return haze > 0 && color !== null && far > near ? new Fog(color, near, near + (far - near) / haze) : null
}

const finish = (renderer: WebGLRenderer) => {
  const context = renderer.getContext()
  // Waits for the graphics card, so that a lost context or an error shows up here and not as a
  // blank picture.
  context.finish()
  const error = context.getError()
  if (!context.isContextLost() && error === context.NO_ERROR) return
  throw new Error(`the graphics card gave the drawing up (${context.isContextLost() ? "lost" : error})`)
}

/** The page is pictured once more, and a picture stays where a drawing may be dropped. */
const replaceByPicture = async (canvas: HTMLCanvasElement) => {
  const picture = new Image()
  picture.src = canvas.toDataURL("image/png")
  // Decoded before the swap, so the page has no moment without an image.
  await picture.decode()
  picture.id = canvas.id
  canvas.replaceWith(picture)
}

const drawerOf = (renderer: WebGLRenderer): string => {
  const context = renderer.getContext()
  const names = context.getExtension("WEBGL_debug_renderer_info")
  return names === null ? "" : String(context.getParameter(names.UNMASKED_RENDERER_WEBGL))
}

/** Draws the card as a body in space, into the canvas that the page holds for it. */
const drawStage = async (spec: StageSpec, glance: string): Promise<StageReport> => {
  const start = performance.now()
  const [canvas, face] = ["stage", "face"].map((id) => document.getElementById(id))
  // A finished run leaves an image under the id `stage`, so another call on the same page needs a
  // new canvas.
  if (!(canvas instanceof HTMLCanvasElement) || !(face instanceof HTMLImageElement)) {
    throw new Error("the page has no stage to draw on")
  }
  await face.decode()
  const backdrop = await backdropLight(glance)
  const isBright = backdrop.level > BRIGHT_LEVEL

  const renderer = rendererOn(canvas)
  try {
    const look = {
      face: faceTexture(face, renderer),
      sheen: spec.sheen,
      glow: isBright ? null : faceGlow(face),
    }
    const model = buildModel(spec.model, look)
    reflect(model, studioEnvironment(renderer, isBright))
    turnModel(model, spec.turn)
    const scene = new Scene().add(model)
    scene.updateMatrixWorld(true)
    scene.fog = hazeOf(spec, backdrop, model)
    const passes = renderThroughLens(renderer, scene, { ...spec, bloom: spec.bloom * (isBright ? 1 : DARK_BLOOM) })
    finish(renderer)
    const drawnBy = drawerOf(renderer)
    await replaceByPicture(canvas)
    return { passes, ms: Math.round(performance.now() - start), drawnBy }
  } finally {
    // Runs after failures too, as browsers limit how many contexts may live at once; the picture
    // no longer depends on this one.
    renderer.dispose()
    renderer.forceContextLoss()
  }
}

Object.defineProperty(globalThis, "veskStage", { value: drawStage, configurable: true })
