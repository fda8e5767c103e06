import { px, rgb } from "../color.ts"
import { isDark } from "./bar.ts"
import { type BodyButton, type CardFrame, FONT, type FrameInput } from "./card-frame.ts"

const BUTTON_PROUD = 3.2

/** Lengths in points: the device is that many points wide. */
interface Slab {
  readonly points: number
  readonly edge: number
  readonly bezel: number
  readonly corner: number
  readonly depth: number
  readonly round: number
  readonly buttons: ReadonlyArray<BodyButton>
  readonly island: { readonly top: number; readonly width: number; readonly height: number } | null
  readonly camera: { readonly top: number; readonly radius: number } | null
  readonly port: boolean
  /** Above the picture. */
  readonly header: number
  readonly parts: (unit: number) => { readonly above: string; readonly below: string; readonly rules: string }
}

const SCREEN = ".screen{position:relative;width:100%;height:100%;overflow:hidden;background:#000}.shot{display:block}"

const device = ({ image, theme }: FrameInput, made: Slab): CardFrame => {
  const unit = image.width / made.points
  const rim = (made.edge + made.bezel) * unit
  const screen = { width: image.width, height: image.height + made.header * unit }
  const size = { width: screen.width + 2 * rim, height: screen.height + 2 * rim }
  const corner = Math.min(made.corner * unit, Math.min(size.width, size.height) / 2)
  const { above, below, rules } = made.parts(unit)
  const { island, camera } = made
  return {
    ...size,
    corner,
    dark: theme !== "light",
    screen: { left: rim, top: rim, ...screen, corner: Math.max(0, corner - rim) },
    body: {
      kind: "slab",
      depth: made.depth * unit,
      round: made.round * unit,
      buttons: made.buttons.map(({ side, top, height }) => ({ side, top: top * unit, height: height * unit })),
      proud: BUTTON_PROUD * unit,
      island: island && {
        left: (size.width - island.width * unit) / 2,
        top: island.top * unit,
        width: island.width * unit,
        height: island.height * unit,
        corner: (island.height * unit) / 2,
      },
      camera: camera && { x: size.width / 2, y: camera.top * unit, radius: camera.radius * unit },
      port: made.port,
    },
    markup: (picture) => `<div class="screen">${above}${picture}${below}</div>`,
    rules: `${SCREEN}${rules}`,
  }
}

const WITHOUT_PARTS = () => ({ above: "", below: "", rules: "" })

const SIGNAL =
  '<svg viewBox="0 0 18 12"><rect y="8" width="3" height="4" rx="1"/><rect x="5" y="5.5" width="3" height="6.5" rx="1"/><rect x="10" y="3" width="3" height="9" rx="1"/><rect x="15" width="3" height="12" rx="1"/></svg>'
const WIFI =
  '<svg viewBox="0 0 16 12"><g fill="none" stroke="currentColor" stroke-width="1.8"><path d="M1.2 4.4a9.6 9.6 0 0 1 13.6 0"/><path d="M3.9 7.2a5.8 5.8 0 0 1 8.2 0"/></g><circle cx="8" cy="10.1" r="1.6"/></svg>'
const BATTERY =
  '<svg viewBox="0 0 27 13"><rect x=".5" y=".5" width="23" height="12" rx="3.6" fill="none" stroke="currentColor" opacity=".4"/><rect x="2" y="2" width="20" height="9" rx="2.2"/><path opacity=".45" d="M25 4.3a2.4 2.4 0 0 1 0 4.4Z"/></svg>'

const PHONE_POINTS = 393
const TALL = 420
const STATUS_BAR = 54

const statusBar = ({ palette }: FrameInput) => {
  const ink = isDark(palette.top) ? "#fff" : "#000"
  return (unit: number) => {
    const size = (length: number) => px(length * unit)
    return {
      above: `<div class="status"><b>9:41</b><span>${SIGNAL}${WIFI}${BATTERY}</span></div>`,
      below: '<div class="home"></div>',
      rules: `
.status{display:flex;align-items:center;justify-content:space-between;height:${size(STATUS_BAR)};padding:${size(8)} ${size(30)} 0 ${size(46)};
background:${rgb(palette.top)};color:${ink};font:600 ${size(16.5)}/1 ${FONT};letter-spacing:-0.01em}
.status b{font-weight:700}
.status span{display:flex;align-items:center;gap:${size(6)}}
.status svg{height:${size(12)};fill:currentColor}
.home{position:absolute;left:50%;bottom:${size(8)};width:${size(138)};height:${size(5)};margin-left:${size(-69)};border-radius:${size(3)};
background:${palette.dark ? "#fff" : "#000"};opacity:.85}`,
    }
  }
}

const PHONE_BUTTONS: ReadonlyArray<BodyButton> = [
  { side: "left", top: 122, height: 30 },
  { side: "left", top: 178, height: 56 },
  { side: "left", top: 246, height: 56 },
  { side: "right", top: 208, height: 92 },
]

export const phone = (input: FrameInput): CardFrame => {
  const isTall = (input.image.height / input.image.width) * PHONE_POINTS >= TALL
  const hasStatusBar = isTall && input.page
  return device(input, {
    ...{ points: PHONE_POINTS, edge: 4, bezel: 10, corner: 63, depth: 50, round: 6, port: true, camera: null },
    buttons: isTall ? PHONE_BUTTONS : [],
    island: isTall ? { top: 25, width: 122, height: 35 } : null,
    header: hasStatusBar ? STATUS_BAR : 0,
    parts: hasStatusBar ? statusBar(input) : WITHOUT_PARTS,
  })
}

export const tablet = (input: FrameInput): CardFrame =>
  device(input, {
    ...{ points: 820, edge: 3, bezel: 21, corner: 42, depth: 31, round: 3.5, port: false, header: 0 },
    buttons: [],
    island: null,
    camera: { top: 13.5, radius: 3 },
    parts: WITHOUT_PARTS,
  })

export const laptop = ({ image, theme }: FrameInput): CardFrame => {
  const unit = image.width / 1440
  const size = { width: image.width + 32 * unit, height: image.height + 46 * unit }
  const corner = 20 * unit
  return {
    ...size,
    corner,
    dark: theme === "dark",
    screen: { left: 16 * unit, top: 22 * unit, ...image, corner: 5 * unit },
    body: {
      kind: "laptop",
      depth: 18 * unit,
      camera: { x: size.width / 2, y: 11 * unit, radius: 2.6 * unit },
      deck: { width: size.width, length: 0.7 * size.width, thick: 46 * unit, corner: 1.1 * corner },
    },
    markup: (picture) => `<div class="screen">${picture}</div>`,
    rules: SCREEN,
  }
}
