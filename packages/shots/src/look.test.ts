import { expect, test } from "vitest"
import { type Pictured, type ShotLook, styleOf } from "./look.ts"

const CANVASES = {
  names: ["twitter", "og"],
  find: (name: string) => (name === "twitter" ? { width: 1600, height: 900 } : undefined),
}
const PAGE: Pictured = { kind: "page", url: "https://www.shop.example:8080/cart" }
const PIECE: Pictured = { kind: "piece", url: "" }

const styled = (look: ShotLook, pictured = PAGE) => {
  const resolved = styleOf(look, pictured, CANVASES)
  if (!resolved.ok) throw new Error(resolved.problems)
  return resolved
}

test("settles what was left open by what is pictured", () => {
  const { style, scale, quality } = styled({})
  expect(style).toMatchObject({ frame: "browser", title: "shop.example:8080", lens: "none", zoom: 1, page: true })
  expect([scale, quality, style.canvas]).toEqual([2, 92, { width: 1600, height: 900 }])
  expect(styled({}, PIECE).style).toMatchObject({ frame: "none", title: "", page: false })
  expect([
    styled({ tilt: "left" }).style.lens,
    styled({ tilt: "left", lens: "none" }).style.lens,
    styled({ frame: "laptop" }).style.lens,
  ]).toEqual(["portrait", "none", "portrait"])
})

test("keeps every wish, and shares of a whole as such", () => {
  const words = { background: "ocean", title: "Mine", frame: "tablet", theme: "dark", border: "glass" } as const
  const places = {
    fit: "width",
    position: "top",
    tilt: "left",
    rotate: 7,
    offsetX: 5,
    offsetY: -5,
    padding: 20,
  } as const
  const light = {
    shadow: "hard",
    overlay: "palm",
    overlayMode: "light",
    lens: "wide",
    radius: 9,
    backgroundBlur: 3,
  } as const
  const shares = { noise: 1, shadowStrength: 20, zoom: 30, overlayStrength: 40, focus: 60, lensStrength: 70 }
  expect(styled({ ...words, ...places, ...light, ...shares }).style).toMatchObject({
    ...{ ...words, ...places, ...light },
    ...Object.fromEntries(Object.entries(shares).map(([name, percent]) => [name, percent / 100])),
  })
})

test("tells everything that is wrong at once", () => {
  const refusal = styleOf({ canvas: "wall", background: "url(x)", padding: 50, zoom: 5 }, PAGE, CANVASES)
  expect(refusal).toEqual({
    ok: false,
    problems: [
      "No canvas wall: use twitter, og, auto, or WIDTHxHEIGHT (200 to 4096 a side)",
      "No background url(x): use a name, or a CSS colour or gradient (no url())",
      "padding is 0 to 45, not 50",
      "zoom is 10 to 400, not 5",
    ].join("; "),
  })
})
