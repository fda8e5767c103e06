import { backgroundOf } from "./backgrounds.ts"
import { BAND, bandLook } from "./band.ts"
import { px, round } from "./color.ts"
import { documentOf, escapeHtml } from "./documents.ts"
import type { CardFrame, LaptopBody } from "./frames/card-frame.ts"
import { deckShadow } from "./frames/deck-shadow.ts"
import { FRAMES } from "./frames/frames.ts"
import { FOLD, LAPTOP_TILTS, layoutOf, reachOf, type SeenTurn, type ShotLayout, type Size, TILTS } from "./layout.ts"
import { finishOf, LENSES } from "./lens.ts"
import { grainOf, overlayOf } from "./overlays/overlays.ts"
import type { ShotPalette } from "./palette.ts"
import { boxShadow, type ShadeLayer, shadeOf } from "./shadows.ts"
import { modelOf, SHEET_DEPTH } from "./stage-model.ts"
import type { StageSpec } from "./stage-spec.ts"
import type { ShotStyle } from "./style.ts"
import { type View, viewOf } from "./view.ts"

/** The picture as it is laid out, in CSS pixels. */
export interface Measured extends Size {
  readonly palette: ShotPalette
}

/** Data addresses. */
export interface Pictures {
  readonly shot: string
  readonly backdrop: string | null
}

interface Face extends Size {
  /** Device pixels for each CSS pixel at which it is pictured. */
  readonly scale: number
  readonly html: string
}

export type ComposedShot =
  | ({ readonly kind: "flat"; readonly html: string } & Size)
  | ({
      readonly kind: "staged"
      readonly face: Face
      readonly spec: StageSpec
      /** The document around the card, given the address of the face's picture. */
      readonly page: (face: string) => string
    } & Size)

const DECK_DISTANCE = 1.5
const SHEEN = { device: 0.09, sheet: 0.13 }
const FACE_FINER = 1.2
const FACE_SIDE = 8192
const FACE_PIXELS = 16_000_000
const FACE_LEAST_SCALE = 0.1

const deckOf = ({ body }: CardFrame): LaptopBody["deck"] | null => (body?.kind === "laptop" ? body.deck : null)

const turnOf = ({ tilt, rotate, lens }: ShotStyle, hasDeck: boolean): SeenTurn => {
  const { x, y, z, distance } = (hasDeck ? LAPTOP_TILTS : TILTS)[tilt]!
  return { x, y, z: z + rotate, distance: distance * LENSES[lens].distance * (hasDeck ? DECK_DISTANCE : 1) }
}

interface Composition {
  readonly style: ShotStyle
  readonly palette: ShotPalette
  readonly frame: CardFrame
  readonly layout: ShotLayout
  readonly turn: SeenTurn
  readonly ratio: number
  readonly radius: number
  readonly shades: ReadonlyArray<ShadeLayer>
  readonly hairline: number
  readonly band: string
  /** Nothing lies behind the card, so nothing of a film or lens may either. */
  readonly isClear: boolean
  readonly pictures: Pictures
  /** The picture, at its measured size. */
  readonly image: string
  readonly imageRules: string
}

const radiusOf = ({ radius, frame: kind }: ShotStyle, frame: CardFrame, { scale, unit }: ShotLayout) => {
  if (frame.corner !== null) return frame.corner * scale
  return radius ?? (kind === "none" ? 14 : 12) * unit
}

const backdropOf = ({ style, layout, pictures }: Composition) => {
  if (pictures.backdrop === null) return { markup: "", rules: "" }
  const blur = style.backgroundBlur * layout.unit
  return {
    markup: `<img class="backdrop" src="${pictures.backdrop}">`,
    rules: `
.backdrop{position:absolute;left:${px(-2 * blur)};top:${px(-2 * blur)};width:${px(layout.width + 4 * blur)};height:${px(layout.height + 4 * blur)};
object-fit:cover${blur > 0 ? `;filter:blur(${px(blur)})` : ""}}`,
  }
}

const commonRules = ({ style, palette, layout, band, radius }: Composition) => {
  const { width, height, unit, box } = layout
  const size = `width:${px(width)};height:${px(height)}`
  return `
html,body{${size};overflow:hidden;background:transparent}
.stage{position:relative;${size};overflow:hidden;isolation:isolate}
.back{position:absolute;inset:0;${backgroundOf(style.background, palette, unit)}}
.cast{position:absolute;inset:0;width:100%;height:100%;pointer-events:none}
.mover{position:absolute;left:${px(box.left)};top:${px(box.top)};width:${px(box.width)};height:${px(box.height)}}
.band{width:100%;height:100%;padding:${px(layout.band)};border-radius:${px(radius + layout.band)};${band}}`
}

const overlaysOf = ({ style, layout }: Composition) =>
  overlayOf({
    kind: style.overlay,
    mode: style.overlayMode,
    strength: style.overlayStrength,
    width: layout.width,
    height: layout.height,
    unit: layout.unit,
  })

const behind = (composition: Composition, backdrop: string) =>
  `<div class="back"></div>${backdrop}${composition.isClear ? "" : grainOf(composition.style.noise)}`

const flatShot = (composition: Composition): ComposedShot => {
  const { frame, layout, turn, radius, shades, style, palette, hairline, image } = composition
  const backdrop = backdropOf(composition)
  const isBare = BAND[frame.corner === null ? style.border : "none"] === 0
  const cast = isBare && shades.length > 0 ? `;box-shadow:${boxShadow(shades)}` : ""
  const ring = frame.dark || palette.dark ? "rgb(255 255 255 / 0.1)" : "rgb(0 0 0 / 0.08)"
  const rules = `${commonRules(composition)}${backdrop.rules}
${turn.z === 0 ? "" : `.mover{transform:rotate(${round(turn.z, 2)}deg)}`}
.card{position:relative;width:${px(frame.width * layout.scale)};height:${px(frame.height * layout.scale)};border-radius:${px(radius)};overflow:hidden${cast}}
.ring{position:absolute;inset:0;border-radius:inherit;box-shadow:inset 0 0 0 ${px(hairline)} ${ring};pointer-events:none}
.unit{width:${px(frame.width)};height:${px(frame.height)};transform:scale(${round(layout.scale, 5)});transform-origin:0 0}
${composition.imageRules}${frame.rules}`
  const card = `<div class="card"><div class="unit">${frame.markup(image)}</div><div class="ring"></div></div>`
  const body = `<div class="stage">${behind(composition, backdrop.markup)}<div class="mover"><div class="band">${card}</div></div>${overlaysOf(composition)}</div>`
  return { kind: "flat", width: layout.width, height: layout.height, html: documentOf(rules, body) }
}

const CONTACT = [
  { y: 1, blur: 5, alpha: 0.32 },
  { y: 5, blur: 20, alpha: 0.3 },
]

/** The card's shadows on the ground behind it, for an element that is turned as the view says. */
const castOf =
  ({ shades, layout: { unit } }: Composition) =>
  (view: View): ReadonlyArray<ShadeLayer> => {
    if (shades.length === 0) return []
    const contact = CONTACT.map(({ y, blur, alpha }) => ({
      ...{ x: 0, y: y * unit, blur: blur * unit, spread: 0 },
      color: `rgb(0 0 0 / ${alpha})`,
    }))
    return [...contact, ...shades].map((layer) => ({ ...layer, ...view.laid(layer.x, layer.y) }))
  }

/** The face as fine as its nearest point needs, and no finer than can be pictured. */
const faceScale = ({ frame: { screen }, layout: { scale, eye }, ratio }: Composition, reach: number) => {
  const finest = (scale * ratio * FACE_FINER * eye) / Math.max(0.3 * eye, eye - reach)
  const side = FACE_SIDE / Math.max(screen.width, screen.height)
  const area = Math.sqrt(FACE_PIXELS / (screen.width * screen.height))
  return Math.max(FACE_LEAST_SCALE, Math.min(finest, side, area))
}

const faceOf = (composition: Composition, reach: number): Face => {
  const { frame, image, imageRules } = composition
  const { width, height } = frame.screen
  const size = `width:${px(width)};height:${px(height)}`
  const rules = `
html,body{${size};overflow:hidden;background:transparent}
.card{position:relative;${size};overflow:hidden}
${imageRules}${frame.rules}`
  const html = documentOf(rules, `<div class="card">${frame.markup(image)}</div>`)
  return { width, height, scale: faceScale(composition, reach), html }
}

const specOf = (composition: Composition, reach: number): StageSpec => {
  const { style, frame, layout, turn, ratio, radius } = composition
  const { width, height, box, eye } = layout
  const lens = LENSES[style.lens]
  const strong = (value: number, most: number) => Math.min(most, value * style.lensStrength)
  return {
    width,
    height,
    ratio,
    origin: { x: box.left + box.width / 2, y: box.top + box.height / 2 },
    eye,
    turn: { x: turn.x, y: turn.y, z: turn.z },
    model: modelOf(frame, layout, radius),
    aperture: lens.aperture * Math.max(box.width, box.height) * style.lensStrength,
    focus: reach * (1 - 2 * style.focus),
    bloom: strong(lens.bloom, 1),
    haze: strong(lens.haze, 0.9),
    fringe: strong(lens.fringe, 1),
    sheen: frame.body === null ? SHEEN.sheet : SHEEN.device,
  }
}

const stagedShot = (composition: Composition): ComposedShot => {
  const { style, frame, layout, turn, radius, shades, isClear } = composition
  const { box, eye, scale, unit } = layout
  const border = frame.corner === null ? style.border : "none"
  const transform = `perspective(${px(eye)}) rotateX(${turn.x}deg) rotateY(${turn.y}deg) rotateZ(${round(turn.z, 2)}deg)`
  const view = viewOf(turn, eye)
  const cast = castOf(composition)
  const deck = deckOf(frame)
  const folded =
    deck === null
      ? { markup: "", rules: "" }
      : deckShadow(
          {
            ...{ width: deck.width * scale, length: deck.length * scale, thick: deck.thick * scale },
            corner: deck.corner * scale,
            origin: { x: box.left + box.width / 2, y: box.top + box.height / 2 },
            hinge: { y: box.height / 2, fold: FOLD },
            ...{ turn, eye, transform },
          },
          cast,
        )
  const depth = frame.body === null ? SHEET_DEPTH * unit : layout.depth
  const hasGround = border === "none" && deck === null && shades.length > 0
  const reach = (box.width * Math.abs(view.facing(1, 0, 0)[2]) + box.height * Math.abs(view.facing(0, 1, 0)[2])) / 2
  const backdrop = backdropOf(composition)

  const page = (face: string) => {
    const rules = `${commonRules(composition)}${backdrop.rules}
.mover{transform:${transform}}
.ground{position:absolute;left:${px(box.left)};top:${px(box.top)};width:${px(box.width)};height:${px(box.height)};
border-radius:${px(radius)};transform:${transform} translateZ(${px(-depth)});box-shadow:${hasGround ? boxShadow(cast(view)) : "none"}}
#stage{position:absolute;left:0;top:0;width:${px(layout.width)};height:${px(layout.height)}}
#face{display:none}${folded.rules}`
    const parts = [
      behind(composition, backdrop.markup),
      folded.markup,
      hasGround ? '<div class="ground"></div>' : "",
      border === "none" ? "" : '<div class="mover"><div class="band"></div></div>',
      '<canvas id="stage"></canvas>',
      isClear ? "" : finishOf(style.lens, style.lensStrength),
      overlaysOf(composition),
      `<img id="face" src="${face}">`,
    ]
    return documentOf(rules, `<div class="stage">${parts.join("")}</div>`)
  }
  return {
    kind: "staged",
    width: layout.width,
    height: layout.height,
    face: faceOf(composition, reach),
    spec: specOf(composition, reach),
    page,
  }
}

/** Makes the documents that a styled shot is pictured from. */
export const composeShot = (style: ShotStyle, measured: Measured, pictures: Pictures, ratio: number): ComposedShot => {
  const { palette } = measured
  const image = { width: measured.width, height: measured.height }
  const frame = FRAMES[style.frame]({
    ...{ theme: style.theme, image, palette, page: style.page },
    title: escapeHtml(style.title),
  })
  const border = frame.corner === null ? style.border : "none"
  const deck = deckOf(frame)
  const turn = turnOf(style, deck !== null)
  const layout = layoutOf({
    ...{ canvas: style.canvas, card: frame, band: BAND[border], turn },
    ...{ padding: style.padding, fit: style.fit, zoom: style.zoom, position: style.position },
    ...{ offsetX: style.offsetX, offsetY: style.offsetY },
    depth: frame.body?.depth ?? 0,
    reach: deck === null ? [] : reachOf(deck, { y: frame.height / 2, fold: FOLD }),
  })
  const { unit } = layout
  const shades = shadeOf(style.shadow, style.shadowStrength, unit, palette)
  const hairline = Math.max(0.5, 0.75 * unit)
  const composition: Composition = {
    ...{ style, palette, frame, layout, turn, ratio, shades, hairline, pictures },
    radius: radiusOf(style, frame, layout),
    band: bandLook(border, style.theme, palette, shades, unit, hairline),
    isClear: style.background.trim().toLowerCase() === "transparent" && pictures.backdrop === null,
    image: `<img class="shot" id="shot" src="${pictures.shot}">`,
    imageRules: `.shot{width:${px(image.width)};height:${px(image.height)}}`,
  }
  const isStaged = frame.body !== null || turn.x !== 0 || turn.y !== 0 || style.lens !== "none"
  return isStaged ? stagedShot(composition) : flatShot(composition)
}
