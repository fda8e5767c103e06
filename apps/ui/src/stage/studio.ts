/*
 * Makes the light that the stage's metals and glass reflect. A small room of glowing surfaces is
 * put together around the origin, in a bright or a dark version, and rendered once into a
 * prefiltered environment texture. There are no lamps in it: brightness is the colour of unlit
 * surfaces, and values above 1 give the highlights.
 */
import {
  BackSide,
  CircleGeometry,
  Color,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  SphereGeometry,
  type Texture,
  type WebGLRenderer,
} from "three"

type Three = readonly [x: number, y: number, z: number]

interface Panel {
  readonly at: Three
  readonly size: readonly [width: number, height: number]
  /**
   * Multiplies the tint, which is white if left out.
   */
  readonly light: number
  readonly tint?: Three
}

interface Room {
  readonly walls: number
  readonly floor: number
  readonly panels: ReadonlyArray<Panel>
}

const LIGHT_ROOM: Room = {
  walls: 0.46,
  floor: 0.62 * 0.46,
  panels: [
    { at: [-5, 6, 5], size: [7, 7], light: 2.6 },
    { at: [0, 9, 1], size: [14, 10], light: 1.25 },
    { at: [8, 1, 3], size: [5, 9], light: 0.9 },
    { at: [-7, 2, -6], size: [2, 11], light: 2.4 },
    { at: [7, 3, -6], size: [2, 11], light: 1.8 },
  ],
}

const DARK_ROOM: Room = {
  walls: 0.035,
  floor: 0.4 * 0.035,
  panels: [
    { at: [-5, 6, 5], size: [6, 6], light: 3.4 },
    { at: [0, 9, 0], size: [12, 7], light: 1.5 },
    { at: [8, 2, 2], size: [3, 8], light: 1, tint: [0.8, 0.88, 1] },
    { at: [-7, 2, -6], size: [1.8, 11], light: 6 },
    { at: [7, 3, -6], size: [1.8, 11], light: 4.6, tint: [0.85, 0.9, 1] },
  ],
}

/**
 * Has to stay below 100, the distance to which `fromScene` sees by default, or the walls would be
 * cut away.
 */
const RADIUS = 40
const BLUR = 0.02

/** A level above 1 shines. */
const lit = (light: number, [r, g, b]: Three = [1, 1, 1]) =>
  new MeshBasicMaterial({ color: new Color(r * light, g * light, b * light) })

const roomOf = ({ walls, floor, panels }: Room): Scene => {
  const scene = new Scene()
  const around = lit(walls)
  // The room is seen from within, where a sphere's front faces do not show.
  around.side = BackSide
  scene.add(new Mesh(new SphereGeometry(RADIUS, 32, 16), around))
  const ground = new Mesh(new CircleGeometry(RADIUS, 32), lit(floor))
  // A circle faces along z and shows one side only; this turns that side up.
  ground.rotation.x = -Math.PI / 2
  ground.position.y = -6
  scene.add(ground)
  for (const { at, size, light, tint } of panels) {
    const panel = new Mesh(new PlaneGeometry(...size), lit(light, tint))
    panel.position.set(...at)
    // Turns the panel's visible side to the origin, from where the room is captured. It needs the
    // position set before it.
    panel.lookAt(0, 0, 0)
    scene.add(panel)
  }
  return scene
}

/** All the light that there is: what the bodies reflect. */
export const studioEnvironment = (renderer: WebGLRenderer, bright: boolean): Texture => {
  const generator = new PMREMGenerator(renderer)
  const { texture } = generator.fromScene(roomOf(bright ? LIGHT_ROOM : DARK_ROOM), BLUR)
  // Frees the generator's own working buffers; the texture returned stays usable and is the
  // caller's to keep.
  generator.dispose()
  return texture
}
