import { radians } from "../view.ts"
import type { Random } from "./seeded.ts"

export interface Point {
  readonly x: number
  readonly y: number
}

export interface Growth {
  /** Degrees, clockwise from the right. */
  readonly angle: number
  readonly length: number
  readonly bend: number
}

interface LeafForm {
  readonly belly: number
  readonly swell: number
}

const SLIVER: LeafForm = { belly: 0.11, swell: 0.3 }
export const BROAD: LeafForm = { belly: 0.42, swell: 0.22 }

const at = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`
const from = ({ x, y }: Point, angle: number, length: number): Point => ({
  x: x + Math.cos(angle) * length,
  y: y + Math.sin(angle) * length,
})

export const filled = (paths: ReadonlyArray<string>): string => `<path d="${paths.join("")}"/>`

/** A curve that leaves grow on. */
export const stemOf = (base: Point, { angle, length, bend }: Growth) => {
  const heading = radians(angle)
  const tip = from(base, heading, length)
  const middle = { x: (base.x + tip.x) / 2, y: (base.y + tip.y) / 2 }
  const control = {
    x: middle.x - Math.sin(heading) * bend * length,
    y: middle.y + Math.cos(heading) * bend * length,
  }
  const curve = (t: number, axis: "x" | "y") =>
    (1 - t) ** 2 * base[axis] + 2 * (1 - t) * t * control[axis] + t ** 2 * tip[axis]
  const slope = (t: number, axis: "x" | "y") =>
    2 * (1 - t) * (control[axis] - base[axis]) + 2 * t * (tip[axis] - control[axis])
  return {
    point: (t: number): Point => ({ x: curve(t, "x"), y: curve(t, "y") }),
    /** In radians. */
    heading: (t: number) => Math.atan2(slope(t, "y"), slope(t, "x")),
    path: `<path d="M${at(base.x, base.y)}Q${at(control.x, control.y)} ${at(tip.x, tip.y)}" fill="none" stroke="currentColor" stroke-width="${(0.008 * length).toFixed(1)}" stroke-linecap="round"/>`,
  }
}

export const leaf = (base: Point, lean: number, reach: number, { belly, swell }: LeafForm): string => {
  const width = { x: -Math.sin(lean) * reach * belly, y: Math.cos(lean) * reach * belly }
  const tip = from(base, lean, reach)
  const near = from(base, lean, reach * swell)
  const far = from(base, lean, reach * Math.min(0.95, swell + 0.45))
  const beside = (point: Point, share: number) => at(point.x + width.x * share, point.y + width.y * share)
  return [
    `M${at(base.x, base.y)}`,
    `C${beside(near, 1)} ${beside(far, 0.55)} ${at(tip.x, tip.y)}`,
    `C${beside(far, -0.55)} ${beside(near, -1)} ${at(base.x, base.y)}Z`,
  ].join("")
}

const SIDES = [-1, 1] as const

export const frond = (random: Random, base: Point, growth: Growth, leaflets: number): string => {
  const stem = stemOf(base, growth)
  const leaves = Array.from({ length: leaflets }, (_, index) => {
    const t = 0.14 + (0.86 * index) / (leaflets - 1)
    const reach = growth.length * 0.3 * Math.sin(Math.PI * (0.12 + 0.88 * t) ** 0.7) * (0.85 + 0.3 * random())
    return SIDES.map((side) => {
      const lean = stem.heading(t) + side * radians(62 - 34 * t + (random() - 0.5) * 12)
      return leaf(stem.point(t), lean, reach, SLIVER)
    }).join("")
  })
  return filled(leaves) + stem.path
}

export const spray = (random: Random, base: Point, growth: Growth, leaves: number, size: number): string => {
  const stem = stemOf(base, growth)
  const along = Array.from({ length: leaves }, (_, index) => {
    const t = 0.2 + (0.8 * index) / leaves + (random() - 0.5) * 0.04
    const side = index % 2 === 0 ? 1 : -1
    const lean = stem.heading(t) + side * radians(48 + (random() - 0.5) * 26)
    return leaf(stem.point(t), lean, size * (0.75 + 0.4 * random()), BROAD)
  })
  const last = leaf(stem.point(1), stem.heading(1) + (random() - 0.5) * 0.3, size, BROAD)
  return filled([...along, last]) + stem.path
}
