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
