/*
 * Makes the numbers the orb is drawn from: wave settings for the strands of its rim and resting
 * places for the dust inside. Both builders take their randomness from one seeded sequence, so the
 * same seed gives the same matter as long as the draws keep their order and number. Adding,
 * dropping or moving a draw changes what comes after it. Results are laid out flat in groups of
 * four, one group for each strand or particle.
 */
import { seeded, smoothstep } from "./seeded.ts"

const TURN = 2 * Math.PI
const STRANDS = 8
const BANDS = [
  { harmonics: [6, 12], rates: [0.6, 1.6] },
  { harmonics: [18, 34], rates: [1.5, 3.5] },
  { harmonics: [40, 70], rates: [3, 7] },
  { harmonics: [80, 130], rates: [6, 12] },
] as const
const FLARES = 3

/** The waves of the rim's strands: four values for each. */
export interface Harmonics {
  readonly harmonics: ReadonlyArray<number>
  readonly rates: ReadonlyArray<number>
  readonly phases: ReadonlyArray<number>
  /** The fourth values are the strand's amplitude, width and brightness. */
  readonly flareHarmonics: ReadonlyArray<number>
  readonly flareRates: ReadonlyArray<number>
  readonly flarePhases: ReadonlyArray<number>
}

export const orbHarmonics = (seed: number): Harmonics => {
  const draw = seeded(seed)
  const within = ([low, high]: readonly [number, number]) => low + draw() * (high - low)
  const signed = (rate: number) => (draw() < 0.5 ? -rate : rate)
  const made = {
    harmonics: [] as Array<number>,
    rates: [] as Array<number>,
    phases: [] as Array<number>,
    flareHarmonics: [] as Array<number>,
    flareRates: [] as Array<number>,
    flarePhases: [] as Array<number>,
  }
  for (let strand = 0; strand < STRANDS; strand++) {
    for (const { harmonics, rates } of BANDS) {
      made.harmonics.push(Math.round(within(harmonics)))
      made.rates.push(signed(within(rates)))
      made.phases.push(draw() * TURN)
    }
    for (let flare = 0; flare < FLARES; flare++) {
      made.flareHarmonics.push(4 + Math.floor(draw() * 6))
      made.flareRates.push(signed(0.4 + draw() * 0.8))
      made.flarePhases.push(draw() * TURN)
    }
    // Closes each flare list's group of four after the three flares above. The first strand has
    // fixed values and takes no draws; the others get an amplitude from 0.95 to 1.25, a width from
    // 0.8 to 1 and a brightness from 0.7 to 0.95.
    made.flareHarmonics.push(strand === 0 ? 0.75 : 0.95 + draw() * 0.3)
    made.flareRates.push(strand === 0 ? 1.15 : 0.8 + draw() * 0.2)
    made.flarePhases.push(strand === 0 ? 1 : 0.7 + draw() * 0.25)
  }
  return made
}

export const DATA_WIDTH = 256
const TRIES_EACH = 80

/** The dust inside the sphere: four values for each particle. */
export interface Dust {
  /** Where it rests, and its tone. */
  readonly home: Float32Array
  /** Size, phase, life in seconds, and how far it rises. */
  readonly seed: Float32Array
  readonly count: number
  readonly rows: number
}

interface Place {
  readonly x: number
  readonly y: number
  readonly tone: number
}

type Draw = () => number

/** They gather at the bottom. */
const onRim = (draw: Draw): Place | undefined => {
  const angle = draw() * TURN
  // Lies between 0.87 and 0.975, the same outer limit as in inBody; the square root crowds the
  // particles towards the outside.
  const distance = 0.87 + Math.sqrt(draw()) * 0.105
  const [x, y] = [Math.cos(angle) * distance, Math.sin(angle) * distance]
  // The chance to stay is 1 for y at -0.3 or below, about 0.74 at y = 0, and falls to 0 at y =
  // 0.6.
  if (draw() > smoothstep(-0.6, 0.3, -y)) return undefined
  const tone = draw()
  return { x, y, tone: tone < 0.5 ? 3 : tone < 0.8 ? 2 : 1 }
}

const inBody = (draw: Draw): Place | undefined => {
  const [x, y] = [draw() * 2 - 1, draw() * 2 - 1]
  const distance = Math.hypot(x, y)
  if (distance > 0.975) return undefined
  const weight = Math.max(
    smoothstep(-0.25, 0.85, -y) ** 1.3,
    0.9 * smoothstep(0.66, 0.96, distance) * smoothstep(-0.7, 0.3, -y),
  )
  // Even where the weight is 0, a place stays with a chance of 1.2 percent. These strays get tone
  // 4 below, which orbDust makes larger than most.
  if (draw() > 0.012 + 0.988 * weight) return undefined
  if (weight < 0.12) return { x, y, tone: 4 }
  const tone = draw()
  return { x, y, tone: tone < 0.32 ? 0 : tone < 0.52 ? 1 : tone < 0.8 ? 2 : 3 }
}

export const orbDust = (seed: number, wanted: number): Dust => {
  const draw = seeded(seed)
  const rows = Math.max(1, Math.ceil(wanted / DATA_WIDTH))
  const home = new Float32Array(rows * DATA_WIDTH * 4)
  const seeds = new Float32Array(rows * DATA_WIDTH * 4)
  let count = 0
  // Places can be refused, so the tries are capped: 60 wanted particles allow 4800. Should that
  // run out, count is lower than wanted and the rest of the arrays stays zero.
  for (let tries = 0; count < wanted && tries < wanted * TRIES_EACH; tries++) {
    const place = draw() < 0.28 ? onRim(draw) : inBody(draw)
    if (place === undefined) continue
    const { x, y, tone } = place
    // Near the outer limit x * x + y * y reaches 0.9506, which is more than 0.95; without the
    // floor at 0 the root would be NaN.
    const z = (draw() * 2 - 1) * Math.sqrt(Math.max(0, 0.95 - x * x - y * y))
    const size = tone === 4 ? 1.8 : draw() < 0.22 ? 2.1 : 1.3
    home.set([x, y, z, tone], count * 4)
    seeds.set([size, draw(), 2.5 + draw() * 3.5, 0.16 + draw() * 0.26], count * 4)
    count++
  }
  return { home, seed: seeds, count, rows }
}
