/*
 * Tells whether a formula's window is open and words that window in French. `parisClock` turns a
 * moment into date, weekday and minute, and `isWithinWindow` compares just these, without reading
 * a clock itself.
 */
import type { FormulaWindow } from "../../records/catalogue.ts"

interface ParisTime {
  /** "2026-12-24" */
  readonly date: string
  /** Monday is 1, Sunday 7. */
  readonly weekday: number
  /** Since midnight. */
  readonly minute: number
}

/**
 * The position gives the number, so the order must start on Monday and the spelling must match the
 * short English names of `format`.
 */
const DAYS = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"]

const format = () =>
  new Intl.DateTimeFormat("en-GB", {
    timeZone: "Europe/Paris",
    hourCycle: "h23",
    weekday: "short",
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
  })

const deviceClock = (moment: Date): ParisTime => ({
  date: moment.toISOString().slice(0, 10),
  weekday: moment.getDay() || 7,
  minute: moment.getHours() * 60 + moment.getMinutes(),
})

/** Meals are served by the clock of Paris, whatever the device says. */
export const parisClock = (moment: Date = new Date()): ParisTime => {
  try {
    const parts = Object.fromEntries(
      format()
        .formatToParts(moment)
        .map(({ type, value }) => [type, value]),
    )
    return {
      date: `${parts.year}-${parts.month}-${parts.day}`,
      weekday: DAYS.indexOf(parts.weekday ?? "") + 1,
      minute: (Number(parts.hour) % 24) * 60 + Number(parts.minute),
    }
  } catch {
    return deviceClock(moment)
  }
}

/**
 * "11:30" gives 690. Whatever doesn't look like a time, such as "midi", gives the fallback.
 */
const minuteOf = (time: string | undefined, otherwise: number): number => {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(time ?? "") ?? []
  return hours === undefined ? otherwise : Number(hours) * 60 + Number(minutes)
}

/** Whether it is open now. Hours after midnight belong to the evening before. */
export const isWithinWindow = (window: FormulaWindow | null | undefined, clock: ParisTime): boolean => {
  if (!window) return true
  // A missing start is midnight and a missing end is minute 1440, so a window without hours lasts
  // all day.
  const [start, end] = [minuteOf(window.start, 0), minuteOf(window.end, 24 * 60)]
  const { minute } = clock
  if (start < end && (minute < start || minute >= end)) return false
  // A start after the end spans midnight: from 1320 to 120, minute 90 is open and 600 is closed.
  // Equal ends pass both tests and never close.
  if (start > end && minute < start && minute >= end) return false
  const sinceYesterday = start > end && minute < end
  // Steps back one weekday within 1 to 7: Saturday's 6 becomes 5, and Monday's 1 becomes 7.
  const weekday = sinceYesterday ? ((clock.weekday + 5) % 7) + 1 : clock.weekday
  if (window.days?.length && !window.days.includes(weekday)) return false
  if (sinceYesterday) return true
  // Dates written as year, month, day sort correctly as text; the first and last day both count.
  return (window.from ?? "") <= clock.date && (!window.to || clock.date <= window.to)
}

const DAY_NAMES = ["lun", "mar", "mer", "jeu", "ven", "sam", "dim"]

/** "lun, mar 11 h 30 à 14 h 00" */
export const windowLabel = ({ days = [], start, end }: FormulaWindow): string => {
  const named = days.map((day) => DAY_NAMES[day - 1]).join(", ")
  const hours = start && end ? `${start.replace(":", " h ")} à ${end.replace(":", " h ")}` : ""
  return [named, hours].filter(Boolean).join(" ")
}
