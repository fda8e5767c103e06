/*
 * Renders a scene with depth of field by averaging many sharp views from points across a lens
 * opening. The views add up in a floating-point target in linear light; a last pass then adds glow
 * and colour fringes, encodes for the screen and writes to the canvas. The number of views follows
 * from how far the scene's nearest and farthest parts would blur.
 */
import type { StageSpec } from "@ferrune/shots"
import {
  Box3,
  Camera,
  FloatType,
  HalfFloatType,
  LinearFilter,
  NearestFilter,
  type Scene,
  type Texture,
  Vector2,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three"
import { bloomOf } from "./bloom.ts"
import { apertureSamples, drawingScale, frustumOf, jitterOf, type Offset, passCount } from "./lens-math.ts"
import { passOf, value } from "./passes.ts"

const GLOW = 0.08
const FRINGE = 0.0034

/**
 * `share` is one over the number of passes, so the finished sum is already the mean. `kept` is 1
 * where the earlier sum must be read back and 0 where blending adds it.
 */
const ACCUMULATE = `
uniform sampler2D picture;
uniform sampler2D before;
uniform float share;
uniform float kept;
void main() { color = texture(picture, at) * share + texture(before, at) * kept; }`

/**
 * Light arrives multiplied by its cover. It is divided out before encoding, because the curve
 * isn't linear, and multiplied in again afterwards. Noise of at most half an 8-bit step breaks up
 * bands, but is left out where there is neither cover nor halo, so empty parts stay transparent.
 * Alpha is at least the brightest channel, which keeps the glow outside the body valid as
 * premultiplied colour.
 */
const FINISH = `
uniform sampler2D picture;
uniform sampler2D glow0;
uniform sampler2D glow1;
uniform sampler2D glow2;
uniform sampler2D glow3;
uniform vec2 fringe;
uniform float glow;
vec3 encoded(vec3 light) {
  vec3 held = clamp(light, 0.0, 1.0);
  return mix(12.92 * held, 1.055 * pow(held, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, held));
}
void main() {
  vec2 out_ = at - 0.5;
  vec2 shift = out_ * dot(out_, out_) * fringe;
  vec4 here = texture(picture, at);
  vec3 light = vec3(texture(picture, at - shift).r, here.g, texture(picture, at + shift).b);
  float cover = clamp(here.a, 0.0, 1.0);
  vec3 own = cover > 0.0 ? light / cover : vec3(0.0);
  vec3 halo = 0.4 * texture(glow0, at).rgb + 0.3 * texture(glow1, at).rgb + 0.2 * texture(glow2, at).rgb + 0.1 * texture(glow3, at).rgb;
  vec3 done = encoded(own) * cover + encoded(halo * glow) * (1.0 - 0.75 * cover);
  if (cover + halo.r + halo.g + halo.b > 0.0001)
    done += (fract(sin(dot(gl_FragCoord.xy, vec2(12.9898, 78.233))) * 43758.5453) - 0.5) / 255.0;
  done = clamp(done, 0.0, 1.0);
  color = vec4(done, max(cover, max(done.r, max(done.g, done.b))));
}`

/** One look through the lens, from a point of its opening. */
const lensCamera = (spec: StageSpec, [x, y]: Offset, jitter: Offset): Camera => {
  const camera = new Camera()
  const { left, right, top, bottom, near, far } = frustumOf(spec, [x, y], jitter)
  // The matrices are written by hand; with automatic updates on, three would rebuild the world
  // matrix from an unset position.
  camera.matrixAutoUpdate = false
  camera.matrixWorldAutoUpdate = false
  camera.matrixWorld.makeTranslation(x, y, spec.eye)
  camera.matrixWorldInverse.copy(camera.matrixWorld).invert()
  camera.projectionMatrix.makePerspective(left, right, top, bottom, near, far)
  camera.projectionMatrixInverse.copy(camera.projectionMatrix).invert()
  return camera
}

/** Colours are taken from between the sum's pixels, where that can be done: a filter is settled with its texture. */
const sumOf = (renderer: WebGLRenderer, width: number, height: number) => {
  const filter = renderer.extensions.has("OES_texture_float_linear") ? LinearFilter : NearestFilter
  return new WebGLRenderTarget(width, height, {
    type: FloatType,
    depthBuffer: false,
    minFilter: filter,
    magFilter: filter,
  })
}

/** The mean of what all points of the lens see, in linear light. */
const accumulate = (renderer: WebGLRenderer, scene: Scene, spec: StageSpec, passes: number, size: Offset) => {
  const scale = drawingScale(spec)
  const picture = new WebGLRenderTarget(...size, {
    type: HalfFloatType,
    minFilter: NearestFilter,
    magFilter: NearestFilter,
  })
  // Blending into 32-bit float targets needs this extension. Without it two sums take turns, one
  // read while the other is written.
  const adds = renderer.extensions.has("EXT_float_blend")
  const sums = Array.from({ length: adds ? 1 : 2 }, () => sumOf(renderer, ...size))
  const add = passOf(
    ACCUMULATE,
    { picture: value(picture.texture), before: value<Texture>(), share: value(1 / passes), kept: value(adds ? 0 : 1) },
    adds,
  )
  renderer.setClearColor(0x000000, 0)
  // The sums must start at zero, since the first pass already adds to what is there.
  for (const sum of sums) {
    renderer.setRenderTarget(sum)
    renderer.clear()
  }
  apertureSamples(passes, spec.aperture).forEach((offset, pass) => {
    renderer.setRenderTarget(picture)
    renderer.clear()
    renderer.render(scene, lensCamera(spec, offset, jitterOf(pass, scale)))
    // Without blending, even passes write the first sum and read the second, odd passes the
    // reverse. With blending, `before` is bound to the picture because the sum can't be read while
    // it is written.
    const [next, before] = adds ? [sums[0]!, picture] : [sums[pass % 2]!, sums[(pass + 1) % 2]!]
    add(renderer, next, { before: before.texture })
  })
  picture.dispose()
  // The last pass decides which sum is complete: 21 passes end with number 20, which wrote the
  // first.
  return adds ? sums[0]! : sums[(passes - 1) % 2]!
}

/** Draws the scene into the canvas as a lens sees it, and tells in how many passes. */
export const renderThroughLens = (renderer: WebGLRenderer, scene: Scene, spec: StageSpec): number => {
  const scale = drawingScale(spec)
  const size = [Math.round(spec.width * scale), Math.round(spec.height * scale)] as const
  // The scale already includes the pixel ratio, so a ratio other than 1 would count it twice;
  // `false` leaves the canvas's style size alone.
  renderer.setPixelRatio(1)
  renderer.setSize(...size, false)
  const { max, min } = new Box3().setFromObject(scene)
  const passes = passCount(spec, max.z, min.z)
  const sum = accumulate(renderer, scene, spec, passes, size)
  // Without bloom the sum itself fills the four glow inputs, and a `glow` of 0 cancels their
  // light.
  const glows = spec.bloom > 0 ? bloomOf(renderer, sum.texture, ...size) : [0, 1, 2, 3].map(() => sum.texture)
  const finish = passOf(FINISH, {
    picture: value(sum.texture),
    ...Object.fromEntries(glows.map((glow, level) => [`glow${level}`, value(glow)])),
    fringe: value(new Vector2(spec.fringe * FRINGE, (spec.fringe * FRINGE * size[0]) / size[1])),
    glow: value(spec.bloom * GLOW),
  })
  renderer.setRenderTarget(null)
  renderer.clear()
  finish(renderer, null)
  return passes
}
