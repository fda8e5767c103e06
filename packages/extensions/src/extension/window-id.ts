/** Chromium has no window of its own for a tab, and all tabs of a profile are in one. */
export const MAIN_WINDOW = 1
