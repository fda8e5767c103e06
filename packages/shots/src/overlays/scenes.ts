import { BROAD, filled, frond, type Growth, leaf, type Point, spray, stemOf } from "./plants.ts"
import { type Random, seeded } from "./seeded.ts"

/** The canvas that light and shadow are cast on, in CSS pixels. */
export interface Ground {
  readonly width: number
  readonly height: number
}

export interface CastScene {
  /** Whether the shapes are the lit patches, or what stands in the sun's way. */
  readonly drawn: "sun" | "shadow"
  /** From the farthest, softest one to the nearest. */
  readonly depths: ReadonlyArray<{ readonly blur: number; readonly weight: number; readonly body: string }>
  readonly shade: number
  readonly light: number
}

const fixed = (value: number) => value.toFixed(1)
const rectangle = (x: number, y: number, width: number, height: number, corner = 0) =>
  `<rect x="${fixed(x)}" y="${fixed(y)}" width="${fixed(width)}" height="${fixed(height)}"${corner > 0 ? ` rx="${fixed(corner)}"` : ""}/>`

const sideOf = ({ width, height }: Ground) => Math.max(width, height)

/** Shapes around the origin, moved to a place of the canvas and leaned. */
const leaned = ({ width, height }: Ground, x: number, y: number, turn: number, skew: number, shapes: string) =>
  `<g transform="translate(${fixed(x * width)} ${fixed(y * height)}) rotate(${turn}) skewX(${skew})">${shapes}</g>`

const panes = (ground: Ground): string => {
  const side = sideOf(ground)
  const [wide, tall, gap] = [0.25 * side, 0.33 * side, 0.02 * side]
  const shapes = [-1, 0, 1].flatMap((row) =>
    [-1, 0, 1].map((column) => rectangle(column * (wide + gap) - wide / 2, row * (tall + gap) - tall / 2, wide, tall)),
  )
  return leaned(ground, 0.44, 0.46, -9, -26, shapes.join(""))
}

const slats = (ground: Ground): string => {
  const side = sideOf(ground)
  const [tall, gap] = [0.034 * side, 0.022 * side]
  const shapes = Array.from({ length: 19 }, (_, index) =>
    rectangle(-0.65 * side, (index - 9.5) * (tall + gap), 1.3 * side, tall, 0.2 * tall),
  )
  return leaned(ground, 0.47, 0.5, -17, -22, shapes.join(""))
}

type Range = readonly [low: number, high: number]

const bars = (ground: Ground, random: Random, angle: number, thick: Range, apart: Range): string => {
  const side = sideOf(ground)
  const between = ([low, high]: Range) => side * (low + random() * (high - low))
  const shapes: Array<string> = []
  for (let y = -side; y < side; ) {
    const height = between(thick)
    shapes.push(rectangle(-1.2 * side, y, 2.4 * side, height))
    y += height + between(apart)
  }
  return `<g transform="translate(${fixed(ground.width / 2)} ${fixed(ground.height / 2)}) rotate(${angle})">${shapes.join("")}</g>`
}

const place = ({ width, height }: Ground, x: number, y: number): Point => ({ x: x * width, y: y * height })

const growthOf = (ground: Ground, angle: number, length: number, bend: number): Growth => ({
  angle,
  length: length * sideOf(ground),
  bend,
})

const palm = (ground: Ground): CastScene => {
  const random = seeded(7)
  const grow = (x: number, y: number, angle: number, length: number, bend: number, leaflets: number) =>
    frond(random, place(ground, x, y), growthOf(ground, angle, length, bend), leaflets)
  const near = grow(-0.06, 0.08, 24, 0.62, 0.16, 15) + grow(0.16, -0.12, 62, 0.5, -0.14, 13)
  const far = grow(-0.1, 0.5, -18, 0.46, 0.2, 12) + grow(1.08, 0.3, 152, 0.52, -0.18, 14)
  const depths = [
    { blur: 13, weight: 0.65, body: far },
    { blur: 6, weight: 1, body: near },
  ]
  return { drawn: "shadow", depths, shade: 0.24, light: 0.16 }
}

const branch = (ground: Ground): CastScene => {
  const random = seeded(23)
  const grow = (x: number, y: number, angle: number, length: number, bend: number, leaves: number, size: number) =>
    spray(random, place(ground, x, y), growthOf(ground, angle, length, bend), leaves, size * sideOf(ground))
  const depths = [
    { blur: 20, weight: 0.6, body: grow(1.06, 0.72, 196, 0.42, 0.2, 5, 0.12) },
    {
      blur: 11,
      weight: 1,
      body: grow(-0.08, -0.06, 30, 0.66, 0.18, 7, 0.17) + grow(0.2, -0.14, 74, 0.36, -0.2, 4, 0.14),
    },
  ]
  return { drawn: "shadow", depths, shade: 0.26, light: 0.16 }
}

const foliage = (ground: Ground): CastScene => {
  const random = seeded(41)
  const twig = (x: number, y: number, angle: number, reach: number) => {
    const bend = (random() - 0.5) * 0.5
    return spray(random, place(ground, x, y), growthOf(ground, angle, reach, bend), 6, 0.075 * sideOf(ground))
  }
  const depths = [
    {
      blur: 15,
      weight: 0.6,
      body:
        twig(-0.05, 0.62, -24, 0.5) +
        twig(0.5, 1.08, -70, 0.42) +
        twig(1.05, 0.15, 160, 0.46) +
        twig(0.72, -0.08, 112, 0.4),
    },
    {
      blur: 6,
      weight: 1,
      body:
        twig(-0.06, 0.1, 22, 0.52) +
        twig(0.34, -0.1, 68, 0.44) +
        twig(1.06, 0.6, 204, 0.5) +
        twig(0.14, 1.08, -52, 0.4),
    },
  ]
  return { drawn: "shadow", depths, shade: 0.24, light: 0.16 }
}

const CLUSTERS = 6
const CLUSTER_LEAVES = 34

const canopy = (ground: Ground): CastScene => {
  const random = seeded(59)
  const side = sideOf(ground)
  const leafAbout = (middle: Point) => {
    const distance = ((random() + random()) / 2) * 0.11 * side
    const direction = random() * 2 * Math.PI
    const base = { x: middle.x + Math.cos(direction) * distance, y: middle.y + Math.sin(direction) * distance }
    const lean = random() * 2 * Math.PI
    return leaf(base, lean, side * (0.022 + 0.018 * random()), BROAD)
  }
  const bough = (angle: number, reach: number, bend: number) => {
    const stem = stemOf(place(ground, 1.08, -0.1), growthOf(ground, angle, reach, bend))
    const leaves = Array.from({ length: CLUSTERS }, (_, cluster) => stem.point(0.28 + 0.145 * cluster)).flatMap(
      (middle) => Array.from({ length: CLUSTER_LEAVES }, () => leafAbout(middle)),
    )
    return filled(leaves) + stem.path
  }
  const depths = [
    { blur: 12, weight: 0.6, body: bough(128, 0.74, -0.1) + bough(172, 0.5, 0.08) },
    { blur: 4.5, weight: 1, body: bough(150, 0.66, 0.12) + bough(106, 0.52, -0.14) },
  ]
  return { drawn: "shadow", depths, shade: 0.26, light: 0.16 }
}

const spots = (ground: Ground, random: Random): string => {
  const side = sideOf(ground)
  const patch = () => {
    const middle = place(ground, random(), random())
    return Array.from({ length: 5 + Math.floor(random() * 7) }, () => {
      const distance = random() * 0.12 * side
      const direction = random() * 2 * Math.PI
      const [x, y] = [middle.x + Math.cos(direction) * distance, middle.y + Math.sin(direction) * distance]
      return `<circle cx="${fixed(x)}" cy="${fixed(y)}" r="${fixed(side * (0.016 + 0.04 * random()))}"/>`
    }).join("")
  }
  return Array.from({ length: 26 }, patch).join("")
}

const single = (
  drawn: CastScene["drawn"],
  blur: number,
  [shade, light]: readonly [number, number],
  body: (ground: Ground) => string,
) => {
  return (ground: Ground): CastScene => ({ drawn, depths: [{ blur, weight: 1, body: body(ground) }], shade, light })
}

/** Light through windows and leaves, as shapes. */
export const SCENES = {
  window: single("sun", 9, [0.18, 0.2], panes),
  blinds: single("sun", 7, [0.18, 0.2], slats),
  stripes: single("sun", 17, [0.22, 0.2], (ground) => bars(ground, seeded(3), -34, [0.035, 0.085], [0.03, 0.07])),
  beams: single("shadow", 3, [0.22, 0.16], (ground) => bars(ground, seeded(11), 32, [0.04, 0.1], [0.13, 0.24])),
  palm,
  branch,
  foliage,
  canopy,
  dapple: single("sun", 15, [0.22, 0.2], (ground) => spots(ground, seeded(71))),
} satisfies Record<string, (ground: Ground) => CastScene>
