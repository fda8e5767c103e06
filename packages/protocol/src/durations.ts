/**
 * An hour is 3,600,000 milliseconds and a week 604,800,000.
 */
export const HOUR_MS = 60 * 60 * 1000
export const WEEK_MS = 7 * 24 * HOUR_MS
