/** A search may find two thousand items; more tiles come as one scrolls. */
export const TILES_AT_ONCE = 96
