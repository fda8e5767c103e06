export interface PaneSpan {
  readonly x: number
  readonly width: number
}

export const evenSizes = (count: number): ReadonlyArray<number> =>
  Array.from({ length: Math.max(0, count) }, () => 1 / count)

export const normalSizes = (sizes: ReadonlyArray<number>, count: number): ReadonlyArray<number> => {
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const shares = sizes.map((size) => size / total)
  // Sizes far apart or very large give shares of 0, although each size is valid on its own.
  const usable = sizes.length === count && sizes.every((size) => size > 0) && shares.every((share) => share > 0)
  return usable ? shares : evenSizes(count)
}

export const withoutPane = (sizes: ReadonlyArray<number>, index: number): ReadonlyArray<number> =>
  normalSizes(
    sizes.filter((_, at) => at !== index),
    Math.max(0, sizes.length - 1),
  )

/** Neighbouring panes share their rounded edge, so the widths and gaps fill the width exactly. */
export const paneSpans = (
  x: number,
  width: number,
  sizes: ReadonlyArray<number>,
  gap: number,
): ReadonlyArray<PaneSpan> => {
  const room = Math.max(0, width - gap * Math.max(0, sizes.length - 1))
  let sum = 0
  return sizes.map((size, at) => {
    const start = Math.round(room * sum)
    sum += size
    const end = at === sizes.length - 1 ? room : Math.round(room * sum)
    return { x: x + start + gap * at, width: Math.max(0, end - start) }
  })
}
