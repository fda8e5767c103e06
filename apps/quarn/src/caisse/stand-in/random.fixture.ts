/** The same numbers for the same seed, each below what is asked for. */
export const randomOf = (seed: number) => {
  let state = seed
  return (below: number): number => {
    state = (state * 1664525 + 1013904223) % 4294967296
    return Math.floor((state / 4294967296) * below)
  }
}
