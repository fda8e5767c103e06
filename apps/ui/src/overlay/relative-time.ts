const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const UNITS = [
  { below: HOUR, unit: "minute", millis: MINUTE },
  { below: DAY, unit: "hour", millis: HOUR },
  { below: 7 * DAY, unit: "day", millis: DAY },
  { below: 30 * DAY, unit: "week", millis: 7 * DAY },
  { below: 365 * DAY, unit: "month", millis: 30 * DAY },
  { below: Number.POSITIVE_INFINITY, unit: "year", millis: 365 * DAY },
] as const

/** Too slow to be made while the document loads. */
let format: Intl.RelativeTimeFormat | undefined

/** How long ago it was: "Just now", "3 weeks ago". */
export const relativeTime = (then: number, now: number): string => {
  const passed = Math.max(0, now - then)
  const step = UNITS.find(({ below }) => passed < below)
  if (passed < MINUTE || step === undefined) return "Just now"
  format ??= new Intl.RelativeTimeFormat("en", { numeric: "always" })
  return format.format(-Math.floor(passed / step.millis), step.unit)
}
