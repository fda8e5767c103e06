import { seeded } from "./seeded.ts"

const MOST = 4
const RATE = 0.225

/** A short arc of light on the rim; angles in radians, counted from the right against the clock. */
interface Spark {
  start: number
  readonly span: number
  readonly curl: number
  life: number
  readonly duration: number
  readonly drift: number
}

/** Strikes sparks now and then. */
export const makeSparks = (seed: number) => {
  const draw = seeded(seed)
  const sparks: Array<Spark> = []
  let pause = 0.3

  const strike = (): Spark => {
    const start = draw() < 0.7 ? Math.PI / 2 + (draw() - 0.5) * 1.5 : draw() * 2 * Math.PI
    const span = 0.05 + draw() * 0.07
    const isBack = draw() < 0.5
    const curl = 0.02 + draw() * 0.04
    const duration = 0.2 + draw() * 0.2
    return { start, span: isBack ? -span : span, curl, life: 0, duration, drift: (draw() - 0.5) * 0.3 }
  }

  return {
    /** `begins` is false while the sphere is still appearing. */
    advance: (time: number, begins: boolean): void => {
      if (begins) pause -= time * RATE
      if (begins && pause <= 0 && sparks.length < MOST) {
        sparks.push(strike())
        pause = 0.15 + draw() * 0.6
      }
      for (let at = sparks.length - 1; at >= 0; at--) {
        const spark = sparks[at]
        if (spark === undefined) continue
        spark.life += time
        spark.start += spark.drift * time
        if (spark.life >= spark.duration) sparks.splice(at, 1)
      }
    },
    clear: (): void => void sparks.splice(0),
    /** Start, span, curl and strength of each, with zeros for those that there are not. */
    values: (): Float32Array => {
      const values = new Float32Array(MOST * 4)
      sparks.forEach(({ start, span, curl, life, duration }, at) => {
        values.set([start, span, curl, 0.8 * Math.sin((Math.PI * life) / duration)], at * 4)
      })
      return values
    },
  }
}
