/*
 * Paints an animated background onto a canvas with WebGL. A new style, a resized canvas or a
 * changed motion preference only asks for a frame; draw then reads the current style, clocks and
 * density, fits the canvas and hands the values to the program. Draw asks for the next frame
 * itself, but with reduced motion it stops once the bloom is over. Release must come last, as it
 * takes the program away.
 */
import { mount } from "@ferrune/interface/runtime"
import type { Scheme } from "@ferrune/protocol"
import { hexToOklab } from "@ferrune/protocol"
import { bloomAt, type PaperBloom } from "./bloom.ts"
import { fullScreenProgram } from "./program.ts"
import { FRAGMENT, VERTEX } from "./shader.ts"

type PaperStyle = { readonly scheme: Scheme; readonly bloom: PaperBloom }

/** The paper, then the fields from the top left clockwise. */
const PAPER_COLORS: Readonly<Record<Scheme, ReadonlyArray<string>>> = {
  Light: ["#f6eee4", "#ffab73", "#f98aa4", "#ffd071", "#b3a1ff"],
  Dark: ["#161413", "#e2601c", "#d2387a", "#dba31c", "#5a44e6"],
}
const COLOR_NAMES = ["uPaper", "uField1", "uField2", "uField3", "uField4"]

const PAPER_GRAIN = 0.05
/** On coarse pixels the grain would look like dirt. */
const LOW_DENSITY_GRAIN = 0.5
const LOW_DENSITY = 1.5
/** The fields have drifted apart by then. */
const PAPER_TIME_ORIGIN = 12
const MAX_CANVAS_SIDE = 8192

const oklabOf = (hex: string) => {
  const value = Number.parseInt(hex.slice(1), 16)
  // Six hex digits hold three bytes: for #f6eee4 they are 246, 238 and 228, each divided by 255 to
  // lie between 0 and 1.
  return hexToOklab([(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255])
}

const colorsOf = (scheme: Scheme) =>
  Object.fromEntries(COLOR_NAMES.map((name, at) => [name, oklabOf(PAPER_COLORS[scheme][at] ?? "#000000")]))

/** The canvas's own pixels for each pixel of the page. */
export const pixelRatio = (density: number, width: number, height: number): number =>
  Math.min(density, MAX_CANVAS_SIDE / Math.max(width, height))

const contextOf = (canvas: HTMLCanvasElement): WebGLRenderingContext | null => {
  try {
    return canvas.getContext("webgl", {
      alpha: false,
      depth: false,
      antialias: false,
      powerPreference: "low-power",
    })
  } catch {
    return null
  }
}

const fitCanvas = (canvas: HTMLCanvasElement, density: number): void => {
  // At least 1, so that an element without a size can't cause a division by zero in the ratio.
  const [width, height] = [Math.max(1, canvas.clientWidth), Math.max(1, canvas.clientHeight)]
  const ratio = pixelRatio(density, width, height)
  // A page of 3000 by 2000 at density 3 gets the ratio 8192 / 3000, about 2.73, and so 8192 by
  // 5461 pixels.
  const [columns, rows] = [Math.round(width * ratio), Math.round(height * ratio)]
  // Setting a canvas's size clears it even when the number is the same, so it is only set when it
  // differs.
  if (canvas.width !== columns) canvas.width = columns
  if (canvas.height !== rows) canvas.height = rows
}

/** Paints the paper of the opening scene; nothing where there is no GPU to paint with. */
const createIntroPaper = (canvas: HTMLCanvasElement, first: PaperStyle) => {
  const gl = contextOf(canvas)
  const program = gl && fullScreenProgram(gl, VERTEX, FRAGMENT)
  if (!program) return undefined
  const stillness = matchMedia("(prefers-reduced-motion: reduce)")
  const createdAt = performance.now()
  let style = first
  let colors = colorsOf(style.scheme)
  let bloomedAt = createdAt
  let pending = 0

  const draw = () => {
    // Cleared first, since ask does nothing while pending holds a number; the loop would end after
    // one picture otherwise.
    pending = 0
    const density = devicePixelRatio || 1
    const secondsSince = (moment: number) => (performance.now() - moment) / 1000
    const { amount, scale, moving } = bloomAt(style.bloom, secondsSince(bloomedAt), stillness.matches)
    fitCanvas(canvas, density)
    program.draw({
      ...colors,
      uResolution: [canvas.width, canvas.height],
      uGrain: PAPER_GRAIN * (density < LOW_DENSITY ? LOW_DENSITY_GRAIN : 1),
      uTime: PAPER_TIME_ORIGIN + (stillness.matches ? 0 : secondsSince(createdAt)),
      uBloom: amount,
      uScale: scale,
    })
    if (moving || !stillness.matches) ask()
  }
  const ask = () => {
    pending ||= requestAnimationFrame(draw)
  }

  const sizes = new ResizeObserver(ask)
  sizes.observe(canvas)
  stillness.addEventListener("change", ask)
  ask()
  return {
    restyle: (next: PaperStyle) => {
      // Only the step into Blooming starts the clock; a new scheme amid the bloom leaves it
      // running.
      if (next.bloom === "Blooming" && style.bloom !== "Blooming") bloomedAt = performance.now()
      if (next.scheme !== style.scheme) colors = colorsOf(next.scheme)
      style = next
      ask()
    },
    release: () => {
      // A frame left waiting would draw with the deleted program and ask for the next.
      cancelAnimationFrame(pending)
      sizes.disconnect()
      stillness.removeEventListener("change", ask)
      program.release()
    },
  }
}

/** Paints on its canvas for as long as that is drawn. */
export const DrawIntroPaper = mount("intro/DrawIntroPaper", (element, style: PaperStyle) => {
  const paper = element instanceof HTMLCanvasElement ? createIntroPaper(element, style) : undefined
  return { follow: (next) => paper?.restyle(next), end: () => paper?.release() }
})
