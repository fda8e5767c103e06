import type { UsageEvent } from "./usage-event.ts"

const DAY_MS = 86_400_000

/** The day in UTC: 2026-12-26. */
export const dayOf = (time: number): string => new Date(time).toISOString().slice(0, 10)

/** Nothing for a text that names no day of the calendar. */
const timeOf = (day: string | null): number | undefined => {
  if (day === null || !/^\d{4}-\d\d-\d\d$/.test(day)) return undefined
  const time = Date.parse(`${day}T00:00:00Z`)
  return Number.isNaN(time) || dayOf(time) !== day ? undefined : time
}

/** The day's week, counted in Mondays; 1970 began on a Thursday. */
const weekOf = (time: number): number => Math.floor((time / DAY_MS + 3) / 7)

/** That the browser is in use today, unless that is told already. */
export const activeUsage = (last: string | null, today: string): UsageEvent | undefined => {
  const before = timeOf(last)
  if (before !== undefined && last === today) return undefined
  return {
    name: "app_active",
    attributes: {
      new_week: before === undefined || weekOf(before) !== weekOf(timeOf(today) ?? 0),
      new_month: before === undefined || last?.slice(0, 7) !== today.slice(0, 7),
    },
  }
}
