/*
 * Checks the steps from a picture's colours and a wished look to the finished shot, mostly by
 * calling them directly with small made-up inputs. The helpers fill in whatever a test doesn't
 * care about: filled makes pixels, placement makes a layout request, and drawn runs a look through
 * styleOf and composeShot. Expected values are partly exact numbers and partly comparisons between
 * two results, so that drawing details can change without breaking a test.
 */
import { expect, test } from "vitest"
import { isPaint } from "./backgrounds.ts"
import { composeShot } from "./compose.ts"
import { phone } from "./frames/devices.ts"
import { layoutOf, outlineOf, type Placement, TILTS } from "./layout.ts"
import { type ShotLook, styleOf } from "./look.ts"
import { overlayOf } from "./overlays/overlays.ts"
import { paletteOf } from "./palette.ts"
import { viewOf } from "./view.ts"

const SIDE = 8
/**
 * Repeats the given colours in turn until count pixels are filled, with alpha 255 where none is
 * given. Two colours thus alternate along the edge too.
 */
const filled = (colors: ReadonlyArray<readonly [number, number, number, number?]>, count = SIDE * SIDE) =>
  new Uint8Array(
    Array.from({ length: count }, (_, at) => colors[at % colors.length]!).flatMap(([r, g, b, a = 255]) => [r, g, b, a]),
  )
const WHITE = paletteOf({ pixels: filled([[255, 255, 255]]), edge: filled([[255, 255, 255]], SIDE), side: SIDE })

test("finds the colour that stands out, also around red, and none in greys or where nothing is drawn", () => {
  const palette = (...colors: ReadonlyArray<readonly [number, number, number, number?]>) =>
    paletteOf({ pixels: filled(colors), edge: filled(colors, SIDE), side: SIDE })
  const red = palette([235, 50, 140], [235, 60, 120]).accent!
  // Measures the distance from 0 degrees either way round: a hue of 357 counts as 3.
  expect(Math.min(red.hue, 360 - red.hue)).toBeLessThan(6)
  expect(palette([180, 180, 180])).toMatchObject({ accent: null, topUniform: true, dark: false })
  // The channels of the edge range from 20 to 240, far beyond what counts as uniform.
  expect(palette([20, 20, 30], [240, 240, 240]).topUniform).toBe(false)
  // With alpha 0 nothing is drawn, so the average falls back to white and the empty edge isn't
  // uniform.
  expect(palette([9, 9, 9, 0])).toMatchObject({ average: { r: 255 }, accent: null, topUniform: false })
  expect(palette([20, 20, 30]).dark).toBe(true)
})

test("takes colours and gradients for a background, and nothing that could load or read", () => {
  const paints = ["red", "linear-gradient(45deg, #fff 0%, rgb(1 2 3 / 0.5))", "conic-gradient(red,blue)"]
  // Covers loading functions, also with capitals and a space, a second declaration, a variable,
  // unbalanced brackets, excessive length and an empty text.
  const others = ["url(x)", "URL (x)", "red;color:blue", 'image("a")', "var(--x)", ")(", "rgb(1", "a".repeat(601), ""]
  // Compares the filtered lists rather than counts, so a failure names the paint that was judged
  // wrongly.
  expect([paints.filter(isPaint), others.filter(isPaint)]).toEqual([paints, []])
})

/**
 * A wide card in the middle of a 1600 by 900 canvas, not turned. Values in over replace whole
 * entries, not parts of them.
 */
const placement = (over: Partial<Placement> = {}): Placement => ({
  ...{ canvas: { width: 1600, height: 900 }, card: { width: 1000, height: 500 }, depth: 0, reach: [], band: 0 },
  ...{ padding: 8, fit: "contain", zoom: 1, position: "center", offsetX: 0, offsetY: 0, turn: TILTS.none! },
  ...over,
})

test("fills the room on a canvas, turned or not, and wraps an automatic canvas around the card", () => {
  // The padding is 8 percent of the shorter side, 900, and so 72; 1600 less 72 on both sides
  // leaves 1456. The height of 728 then fits into the 756 that are left.
  expect(layoutOf(placement())).toMatchObject({ unit: 1, box: { left: 72, width: 1456 } })
  for (const turn of [TILTS.left!, TILTS["iso-right"]!]) {
    const layout = layoutOf(placement({ padding: 0, fit: "width", turn }))
    // The box itself is not 1600 wide here: what must fill the canvas is the outline of the card
    // once turned.
    expect(outlineOf(layout.box.width, layout.box.height, turn).width).toBeCloseTo(1600, 0)
  }
  const held = layoutOf(placement({ zoom: 2, position: "top-left" }))
  // Even a card zoomed beyond the room keeps its corner at the padding.
  expect([held.box.left, held.box.top]).toEqual([72, 72])
  const small = layoutOf(placement({ canvas: "auto", card: { width: 300, height: 200 } }))
  expect([small.box.width, small.unit.toFixed(2)]).toEqual([520, "0.60"])
  // A very tall page must not make an automatic canvas of unbounded height.
  expect(layoutOf(placement({ canvas: "auto", card: { width: 100, height: 90_000 } })).height).toBeLessThanOrEqual(4096)
})

test("throws a turned card's shadow where a flat one's would fall", () => {
  // From so far away perspective all but vanishes. That matters since laid leaves perspective out
  // of its sums while seen applies it.
  const view = viewOf(TILTS.left!, 100_000)
  const { x, y } = view.laid(10, 40)
  const seen = view.seen(x, y, 0)
  // laid gives an offset within the turned card, and seen brings it back to the canvas, so the two
  // must cancel out to 10 and 40.
  expect([seen.x, seen.y]).toEqual([expect.closeTo(10, 1), expect.closeTo(40, 1)])
})

test("gives a phone its buttons and status bar only when it stands and shows a page", () => {
  const frame = (width: number, height: number, page: boolean) =>
    phone({ theme: "auto", image: { width, height }, palette: WHITE, title: "", page })
  const [standing, lying, picture] = [frame(393, 852, true), frame(852, 393, true), frame(393, 852, false)]
  // For each phone: the number of buttons, whether it has an island, and whether the clock of the
  // status bar is drawn.
  const facts = [standing, lying, picture].map(({ body, markup }) => [
    body?.kind === "slab" && body.buttons.length,
    body?.kind === "slab" && body.island !== null,
    markup("").includes("9:41"),
  ])
  // Rows are standing, lying and picture. A picture of something other than a page keeps the
  // buttons and the island but gets no clock.
  expect(facts).toEqual([
    [4, true, true],
    [0, false, false],
    [4, true, false],
  ])
})

test("draws an overlay alike each time, as strong as asked and never stronger than whole", () => {
  const cast = { kind: "beams", mode: "shade", strength: 1, width: 800, height: 450, unit: 1 } as const
  // Holds only while the overlay's randomness comes from a fixed seed; a call to Math.random would
  // break it.
  expect(overlayOf(cast)).toBe(overlayOf(cast))
  expect(overlayOf({ ...cast, strength: 0 })).toBe("")
  // A strength of 2 must be held at an opacity of 1.
  expect(overlayOf({ ...cast, kind: "vignette", strength: 2 })).toContain("opacity:1;")
})

/**
 * Takes a look all the way to a composed shot of a 1440 by 900 page. The stub finds a 1600 by 900
 * canvas for any name, and a look that is refused throws, so a misspelt wish can't pass unnoticed.
 */
const drawn = (look: ShotLook, backdrop: string | null = null) => {
  const canvases = { names: [], find: () => ({ width: 1600, height: 900 }) }
  const resolved = styleOf(look, { kind: "page", url: "https://a.test/<b>" }, canvases)
  if (!resolved.ok) throw new Error(resolved.problems)
  const measured = { width: 1440, height: 900, palette: WHITE }
  return composeShot(resolved.style, measured, { shot: "data:,", backdrop }, resolved.scale)
}

test("stays flat until something is turned, stands in space or is seen through a lens", () => {
  const looks: ReadonlyArray<ShotLook> = [{}, { rotate: 10 }, { tilt: "left" }, { frame: "phone" }, { lens: "wide" }]
  // Rotating within the plane stays flat; a tilt, a phone's body or a lens needs the stage.
  expect(looks.map((look) => drawn(look).kind)).toEqual(["flat", "flat", "staged", "staged", "staged"])
})

// Each row holds a name, the look to start from, and wishes laid over it one at a time. A wish
// replaces the same key of the start, so tilt "up" takes the place of "left". Add a new setting of
// a look here to prove that it has an effect.
test.each<[string, ShotLook, ReadonlyArray<ShotLook>]>([
  [
    "flat",
    {},
    [
      ...[
        { background: "ocean" },
        { noise: 50 },
        { frame: "none" },
        { frame: "window" },
        { theme: "dark" },
        { title: "Mine" },
      ],
      ...[{ border: "glass" }, { border: "solid" }, { radius: 99 }, { shadow: "hard" }, { shadowStrength: 50 }],
      ...[
        { padding: 20 },
        { fit: "width" },
        { zoom: 50 },
        { position: "left" },
        { offsetX: 9 },
        { offsetY: 9 },
        { rotate: 9 },
      ],
      ...[{ overlay: "palm" }, { overlay: "palm", overlayMode: "light" }, { overlay: "palm", overlayStrength: 50 }],
    ] as ReadonlyArray<ShotLook>,
  ],
  [
    "in space",
    { tilt: "left" },
    [
      ...[
        { background: "ocean" },
        { noise: 50 },
        { frame: "phone" },
        { frame: "laptop" },
        { theme: "dark" },
        { title: "Mine" },
      ],
      ...[{ border: "glass" }, { radius: 99 }, { shadow: "hard" }, { zoom: 50 }, { position: "left" }, { rotate: 9 }],
      ...[{ tilt: "up" }, { lens: "macro" }, { lensStrength: 50 }, { focus: 0 }, { overlay: "palm" }],
    ] as ReadonlyArray<ShotLook>,
  ],
])("each wish changes a shot that is %s, and no two do the same", (_, usual, wishes) => {
  const told = (look: ShotLook, backdrop?: string) => {
    const shot = drawn({ ...usual, ...look }, backdrop)
    // JSON leaves functions out, so the page of a staged shot is called and its result compared
    // instead.
    return JSON.stringify(shot.kind === "flat" ? shot : { ...shot, page: shot.page("") })
  }
  // The unchanged look and one with a backdrop come first, so a wish without effect shows up as a
  // repeat of the former.
  const shots = [told({}), told({}, "data:,x"), ...wishes.map((wish) => told(wish))]
  // Keeps each shot that already occurred earlier in the list; none may remain.
  expect(shots.filter((shot, at) => shots.indexOf(shot) !== at)).toEqual([])
})
