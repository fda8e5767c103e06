/*
 * Makes the glow textures for the lens's last step. Bright parts are picked out once, then each
 * level shrinks and blurs the one before, so softness builds up from level to level.
 */
import { HalfFloatType, type Texture, Vector2, type WebGLRenderer, WebGLRenderTarget } from "three"
import { passOf, value } from "./passes.ts"

/**
 * The finishing shader in `lens.ts` reads exactly `glow0` to `glow3`, so both must change
 * together.
 */
const LEVELS = 4

/**
 * The strongest channel decides: up to 0.72 gives nothing, 0.86 gives half the light, and 1.0 or
 * more gives all of it.
 */
const BRIGHT = `
uniform sampler2D picture;
void main() {
  vec3 light = texture(picture, at).rgb;
  color = vec4(light * smoothstep(0.72, 1.0, max(light.r, max(light.g, light.b))), 1.0);
}`

const COPY = `
uniform sampler2D picture;
void main() { color = texture(picture, at); }`

/** Nine taps in five samples that lie between pixels. */
const BLUR = `
uniform sampler2D picture;
uniform vec2 towards;
void main() {
  vec4 sum = texture(picture, at) * 0.2270270270;
  sum += (texture(picture, at + towards * 1.3846153846) + texture(picture, at - towards * 1.3846153846)) * 0.3162162162;
  sum += (texture(picture, at + towards * 3.2307692308) + texture(picture, at - towards * 3.2307692308)) * 0.0702702703;
  color = sum;
}`

/** The glow around bright parts: the same light, ever smaller and softer. */
export const bloomOf = (renderer: WebGLRenderer, picture: Texture, width: number, height: number) => {
  const bright = passOf(BRIGHT, { picture: value<Texture>() })
  const copy = passOf(COPY, { picture: value<Texture>() })
  const blur = passOf(BLUR, { picture: value<Texture>(), towards: value(new Vector2()) })
  const levels: Array<WebGLRenderTarget> = []
  for (let level = 0; level < LEVELS; level++) {
    // The divisors are 4, 8, 16 and 32, so a width of 1600 gives 400, 200, 100 and 50.
    const share = 2 ** (level + 2)
    const size = [Math.max(2, Math.round(width / share)), Math.max(2, Math.round(height / share))] as const
    const [held, spare] = [0, 1].map(
      () => new WebGLRenderTarget(...size, { type: HalfFloatType, depthBuffer: false }),
    ) as [WebGLRenderTarget, WebGLRenderTarget]
    const before = levels.at(-1)
    if (before === undefined) bright(renderer, held, { picture })
    else copy(renderer, held, { picture: before.texture })
    for (let round = 0; round < 2; round++) {
      // A pass can't read the target it writes, so the sideways blur goes to `spare` and the
      // upright one returns to `held`.
      blur(renderer, spare, { picture: held.texture, towards: new Vector2(1 / size[0], 0) })
      blur(renderer, held, { picture: spare.texture, towards: new Vector2(0, 1 / size[1]) })
    }
    spare.dispose()
    levels.push(held)
  }
  return levels.map(({ texture }) => texture)
}
