/*
 * Draws one look of the sphere into the WebGL canvas in two passes: the ring and the dust are
 * summed in an offscreen texture, then the composite program turns that sum into the picture on
 * the canvas. Programs, data textures and palettes are kept between draws. Call resize before the
 * first draw, since it gives the offscreen texture its storage and ties it to the framebuffer.
 * Time, presence and sparks come from the caller, so that all looks of a frame can share one
 * moment.
 */
import { programOf, setValue, useProgram } from "../../webgl-program.ts"
import { DATA_WIDTH, type Dust, type Harmonics, orbDust, orbHarmonics } from "./matter.ts"
import { type OrbLook, type OrbPalette, orbLookKey, orbPalette } from "./palette.ts"
import { smoothstep } from "./seeded.ts"
import { COMPOSITE, COVER, DUST, DUST_POINT, RING } from "./shaders.ts"

const [HARMONIC_SEED, DUST_SEED, DUST_COUNT] = [99, 1337, 60]
const STRANDS = 2
const FILL = 0.65

/** What moves, in seconds of the animation and parts of the appearance. */
export interface Moment {
  readonly time: number
  readonly presence: number
  readonly sparks: Float32Array
}

const dataTexture = (gl: WebGL2RenderingContext, { rows }: Dust, data: Float32Array): WebGLTexture => {
  const texture = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, texture)
  // The default filter expects mipmaps, without which the texture could not be read. Nearest also
  // keeps the values of one particle from blending with its neighbour's.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA32F, DATA_WIDTH, rows, 0, gl.RGBA, gl.FLOAT, data)
  return texture
}

const strandsOf = (harmonics: Harmonics): Record<string, ReadonlyArray<number>> => {
  // orbHarmonics makes eight strands, of which the first two are drawn: eight values from each
  // list, or two groups of four.
  const first = (values: ReadonlyArray<number>) => values.slice(0, STRANDS * 4)
  return {
    uHarmonics: first(harmonics.harmonics),
    uRates: first(harmonics.rates),
    uPhases: first(harmonics.phases),
    uFlareHarmonics: first(harmonics.flareHarmonics),
    uFlareRates: first(harmonics.flareRates),
    uFlarePhases: first(harmonics.flarePhases),
  }
}

const easeOut = (part: number): number => 1 - (1 - part) ** 3

/** How far each part of the sphere has appeared. */
const appearance = (presence: number) => {
  // The ring is complete at a presence of 0.42, while the inside and the dust go on to 0.95 and 1.
  // The ease makes it come fast: at 0.21 it is already at 0.875. The swell is 0 at both ends and
  // peaks at 0.35 when the presence is 0.5.
  const ring = easeOut(smoothstep(0, 0.42, presence))
  return {
    ring,
    unfold: easeOut(smoothstep(0, 0.32, presence)),
    inside: smoothstep(0.2, 0.95, presence),
    reveal: smoothstep(0.18, 1, presence),
    swell: 0.35 * Math.sin(Math.PI * smoothstep(0.22, 0.78, presence)),
  }
}

/** Draws the sphere into the context's canvas: its light is gathered first, then turned into colour. */
export const makeScene = (gl: WebGL2RenderingContext) => {
  // Asking for the extension is also what switches it on: without one of the two, WebGL 2 cannot
  // render into the RGBA16F texture that resize makes.
  const isExact = gl.getExtension("EXT_color_buffer_float") ?? gl.getExtension("EXT_color_buffer_half_float")
  // Highlights above white fit into eight bits at a quarter of their strength.
  const encode = isExact ? 1 : 0.25
  const ring = programOf(gl, COVER, RING)
  const points = programOf(gl, DUST, DUST_POINT)
  const composite = programOf(gl, COVER, COMPOSITE)
  const strands = strandsOf(orbHarmonics(HARMONIC_SEED))
  const dust = orbDust(DUST_SEED, DUST_COUNT)
  const [home, seed] = [dataTexture(gl, dust, dust.home), dataTexture(gl, dust, dust.seed)]
  const light = gl.createTexture()
  const target = gl.createFramebuffer()
  const palettes = new Map<string, OrbPalette>()
  let [width, height, ratio] = [1, 1, 1]

  const resize = (nextWidth: number, nextHeight: number, nextRatio: number): void => {
    ;[width, height, ratio] = [nextWidth, nextHeight, nextRatio]
    const [columns, rows] = [Math.round(width * ratio), Math.round(height * ratio)]
    Object.assign(gl.canvas, { width: columns, height: rows })
    gl.bindTexture(gl.TEXTURE_2D, light)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST)
    const [format, type] = isExact ? [gl.RGBA16F, gl.HALF_FLOAT] : [gl.RGBA8, gl.UNSIGNED_BYTE]
    // Passing null allocates the storage without filling it from data. The texture must have the
    // size of the canvas, since draw uses one viewport for both passes.
    gl.texImage2D(gl.TEXTURE_2D, 0, format, columns, rows, 0, gl.RGBA, type, null)
    gl.bindFramebuffer(gl.FRAMEBUFFER, target)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, light, 0)
  }

  const bind = (unit: number, texture: WebGLTexture, program: WebGLProgram, name: string): void => {
    gl.activeTexture(gl.TEXTURE0 + unit)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.uniform1i(gl.getUniformLocation(program, name), unit)
  }

  const gather = (look: OrbLook, { rim, tones, ...palette }: OrbPalette, { time, presence, sparks }: Moment): void => {
    const { ring: shown, unfold, inside, reveal, swell } = appearance(presence)
    // A canvas of 64 by 48 gives a radius of 12, so that half of the shorter side is left over
    // around the circle.
    const radius = Math.max(4, Math.min(width, height) / 4)
    const shared = {
      uCentre: [width / 2, height / 2],
      uRadius: radius,
      uRatio: ratio,
      uEncode: encode,
      uFill: FILL,
      uInside: inside,
      uTime: time,
      uRim: rim,
    }
    // Several values follow the radius: uBins is 242 at a radius of 100, and held at 48 for a
    // radius of 12. uFrame steps 24 times for each second of the animation, so a time of 2.5 gives
    // 60. On a light ground the glow and the haze are weakened.
    useProgram(gl, ring, {
      ...shared,
      uLine: Math.max(1.2, 0.0035 * radius),
      uBins: Math.min(900, Math.max(48, Math.round((2 * Math.PI * radius) / 2.6))),
      uFrame: Math.floor(time * 24) % 100_000,
      uCrackle: 0.25 + swell,
      uGlow: 1.3 * (1 + swell) * (look.light ? 0.35 : 1),
      uHaze: 1.1 * (look.light ? 0.6 : 1),
      uPresence: shown,
      uUnfold: unfold,
      uBloom: shown ** 2,
      uRimHot: palette.rimHot,
      uRimMid: palette.rimMid,
      uRimDeep: palette.rimDeep,
      uSpark: palette.spark,
      uSparkGlow: palette.sparkGlow,
      uHazeColor: palette.haze,
      uEdgeColor: palette.edge,
    })
    // WebGL sets uniforms on the program in use, so these lists have to follow the ring's
    // useProgram and come before its draw call.
    for (const [name, values] of Object.entries(strands)) setValue(gl, ring, name, values, 4)
    setValue(gl, ring, "uSparks", sparks, 4)
    gl.drawArrays(gl.TRIANGLES, 0, 3)

    // Sways rather than spins: the two angles stay within 0.126 and 0.036 of zero, with periods of
    // about 27 and 37 seconds of animation time.
    const turn = [0.126 * Math.sin(0.23 * time), 0.036 * Math.sin(0.17 * time + 1.3)]
    useProgram(gl, points, { ...shared, uSize: [width, height], uTurn: turn, uReveal: reveal })
    setValue(gl, points, "uTones", tones.flat(), 3)
    // The points program reads both textures in one draw, so each needs a unit of its own.
    bind(0, home, points, "uHome")
    bind(1, seed, points, "uSeed")
    // Draws count points rather than the 256 texels of the row, as the texels past count hold
    // zeros.
    gl.drawArrays(gl.POINTS, 0, dust.count)
  }

  const paletteOf = (look: OrbLook): OrbPalette => {
    const key = orbLookKey(look)
    const palette = palettes.get(key) ?? orbPalette(look)
    palettes.set(key, palette)
    return palette
  }

  return {
    resize,
    draw: (look: OrbLook, moment: Moment): void => {
      gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight)
      gl.clearColor(0, 0, 0, 0)
      gl.bindFramebuffer(gl.FRAMEBUFFER, target)
      gl.clear(gl.COLOR_BUFFER_BIT)
      gl.enable(gl.BLEND)
      // Adds each fragment to what is there, so overlapping light grows brighter and the order of
      // ring and dust does not matter.
      gl.blendFunc(gl.ONE, gl.ONE)
      gather(look, paletteOf(look), moment)
      // The composite pass has to write its colours as they are, not add them to the canvas.
      gl.disable(gl.BLEND)
      gl.bindFramebuffer(gl.FRAMEBUFFER, null)
      gl.clear(gl.COLOR_BUFFER_BIT)
      useProgram(gl, composite, { uEncode: encode, uLight: look.light })
      bind(0, light, composite, "uScene")
      gl.drawArrays(gl.TRIANGLES, 0, 3)
    },
    release: (): void => {
      for (const program of [ring, points, composite]) gl.deleteProgram(program)
      for (const texture of [home, seed, light]) gl.deleteTexture(texture)
      gl.deleteFramebuffer(target)
      // Comes last, as the deletions need a live context. Browsers limit how many contexts may
      // live at once, and this gives one back without waiting for garbage collection.
      gl.getExtension("WEBGL_lose_context")?.loseContext()
    },
  }
}
