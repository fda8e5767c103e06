/** Numbers from 0 up to 1 that look random and are the same each time. */
export const seeded = (seed: number): (() => number) => {
  let state = seed >>> 0
  return () => {
    state = (state + 1831565813) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const clamped = (value: number): number => Math.min(1, Math.max(0, value))

export const smoothstep = (from: number, to: number, value: number): number => {
  const part = clamped((value - from) / (to - from))
  return part * part * (3 - 2 * part)
}
