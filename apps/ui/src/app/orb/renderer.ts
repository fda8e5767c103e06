/*
 * Runs one WebGL canvas and one animation loop for a set of orbs, and copies the result into each
 * orb's own 2D canvas. A frame advances the clock and the sparks, fits the shared canvas to the
 * largest orb, then draws once for each distinct look. The loop ends by itself when the set is
 * empty or reduced motion is asked for; add, wake or a change of that setting starts it again.
 * After dispose the renderer is spent, since its context is given up.
 */
import { type OrbLook, orbLookKey } from "./palette.ts"
import { makeScene } from "./scene.ts"
import { makeSparks } from "./sparks.ts"

const PRESENCE_SECONDS = 2.2
const [SHORTEST_STEP, LONGEST_STEP] = [1 / 240, 0.05]
const PACE = 1.2
const SPARK_SEED = 913
const SPARKS_FROM = 0.55
const MOST_RATIO = 2

export interface Orb {
  readonly canvas: HTMLCanvasElement
  look: OrbLook
}

export type OrbRenderer = NonNullable<ReturnType<typeof makeRenderer>>

const copyTo = ({ canvas }: Orb, drawn: HTMLCanvasElement, ratio: number): void => {
  const [width, height] = [Math.round(canvas.clientWidth * ratio), Math.round(canvas.clientHeight * ratio)]
  // A canvas that is not laid out, for instance a hidden one, measures 0 and is left as it was.
  if (width === 0 || height === 0) return
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  const context = canvas.getContext("2d")
  context?.clearRect(0, 0, width, height)
  context?.drawImage(drawn, 0, 0, width, height)
  canvas.dataset.drawn = ""
}

/** Without a GPU the main processor draws, which at each frame of the display would take most of one core. */
const isDrawnSlowly = (gl: WebGL2RenderingContext): boolean => {
  const info = gl.getExtension("WEBGL_debug_renderer_info")
  return info !== null && /swiftshader|llvmpipe|basic render/i.test(gl.getParameter(info.UNMASKED_RENDERER_WEBGL))
}

/** Draws the sphere once for each look, and copies it to every orb of that look. Nothing where there is no WebGL 2. */
export const makeRenderer = () => {
  const canvas = document.createElement("canvas")
  const gl = canvas.getContext("webgl2", { alpha: true, premultipliedAlpha: true, antialias: false, depth: false })
  if (gl === null) return undefined
  const scene = makeScene(gl)
  const sparks = makeSparks(SPARK_SEED)
  const orbs = new Set<Orb>()
  const still = matchMedia("(prefers-reduced-motion: reduce)")
  let [width, height, ratio] = [0, 0, 0]
  let [time, presence, last] = [0, 0, 0]
  // A pause of 50 milliseconds between frames holds software drawing to 20 frames a second at
  // most.
  const pause = isDrawnSlowly(gl) ? LONGEST_STEP * 1000 : 0
  let request = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const advance = (seconds: number): void => {
    // With reduced motion the sphere is fully there at once, time stands still and no sparks fly.
    if (still.matches) {
      presence = 1
      sparks.clear()
      return
    }
    // Appearing takes 2.2 seconds, untouched by PACE; sparks may start once 0.55 of it is done,
    // after about 1.2 seconds.
    presence = Math.min(1, presence + seconds / PRESENCE_SECONDS)
    time += seconds * PACE
    sparks.advance(seconds * PACE, presence > SPARKS_FROM)
  }

  const fit = (): void => {
    // The leading 1 keeps the size valid when no orb is left or none is laid out.
    const largest = (side: "clientWidth" | "clientHeight") => Math.max(1, ...[...orbs].map((orb) => orb.canvas[side]))
    const [nextWidth, nextHeight] = [largest("clientWidth"), largest("clientHeight")]
    const nextRatio = Math.min(devicePixelRatio, MOST_RATIO)
    if (nextWidth === width && nextHeight === height && nextRatio === ratio) return
    ;[width, height, ratio] = [nextWidth, nextHeight, nextRatio]
    scene.resize(width, height, ratio)
  }

  const draw = (): void => {
    const moment = { time, presence, sparks: sparks.values() }
    // Each look overwrites the shared canvas, so its orbs must be copied before the next look is
    // drawn.
    for (const [, alike] of Map.groupBy(orbs, ({ look }) => orbLookKey(look))) {
      if (alike[0]) scene.draw(alike[0].look, moment)
      for (const orb of alike) copyTo(orb, canvas, ratio)
    }
  }

  const frame = (now: number): void => {
    request = 0
    // A gap of three seconds, as after a hidden tab, counts as 0.05, so the animation goes on
    // without a jump.
    const seconds = Math.min(LONGEST_STEP, Math.max(SHORTEST_STEP, (now - last) / 1000))
    last = now
    advance(seconds)
    fit()
    draw()
    if (orbs.size === 0 || still.matches) return
    if (pause === 0) goOn()
    else timer = setTimeout(goOn, pause)
  }

  const goOn = (): void => {
    request = requestAnimationFrame(frame)
  }

  const wake = (): void => {
    // A frame already asked for is enough. During a pause request is 0, so the timer is cleared
    // and the frame comes now; otherwise two loops would run side by side.
    if (request !== 0 || orbs.size === 0) return
    clearTimeout(timer)
    last = performance.now()
    goOn()
  }
  still.addEventListener("change", wake)

  return {
    add: (orb: Orb): void => {
      // Only the first orb sees the sphere appear; one added later joins it as it is.
      if (orbs.size === 0) presence = 0
      orbs.add(orb)
      wake()
    },
    remove: (orb: Orb): void => void orbs.delete(orb),
    wake,
    isEmpty: (): boolean => orbs.size === 0,
    dispose: (): void => {
      clearTimeout(timer)
      cancelAnimationFrame(request)
      still.removeEventListener("change", wake)
      scene.release()
    },
  }
}
