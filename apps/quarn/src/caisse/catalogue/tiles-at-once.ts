import type { TillWindow } from "../environment.ts"

const SMALLEST_TILE = 150 * 116
const FEWEST = 48

/** A search may find two thousand items: somewhat more tiles than a window shows are enough until one scrolls. */
export const tilesAtOnce = ({ innerWidth = 0, innerHeight = 0 }: TillWindow): number =>
  Math.max(FEWEST, Math.ceil((1.25 * innerWidth * innerHeight) / SMALLEST_TILE))
