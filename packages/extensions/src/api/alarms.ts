/*
 * Keeps the alarms of all extensions of a partition and tells each extension when one of its own
 * is due. The lists live in what is kept for each extension, while a single timer serves them all.
 * Each call that alters a list stores it and then refreshes, which rings what is due and sets the
 * timer anew. Until the first such call or an outside refresh, no timer runs.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

export interface Alarm {
  readonly name: string
  /**
   * In milliseconds since 1970, as Date.now() counts.
   */
  readonly scheduledTime: number
  readonly periodInMinutes?: number
  /** Unless it says no, it is there again after a restart. */
  readonly persistAcrossSessions?: boolean
}

interface Wanted extends Partial<Omit<Alarm, "name" | "scheduledTime">> {
  readonly when?: number
  readonly delayInMinutes?: number
}

/**
 * Also the longest that the timer waits before it looks at the clock again.
 */
const MINUTE_MS = 60_000
const MOST = 500
const SHORTEST_PERIOD_MINUTES = 0.5

const alarmOf = (name: string, { when, delayInMinutes: delay, periodInMinutes: period, ...rest }: Wanted): Alarm => {
  if (when !== undefined && delay !== undefined) throw new Error("Cannot set both when and delayInMinutes.")
  // With a period alone, the first ring comes after one period: { periodInMinutes: 5 } is first
  // due in five minutes.
  const wait = delay ?? period
  if (when === undefined && wait === undefined)
    throw new Error("Must set at least one of when, delayInMinutes, or periodInMinutes.")
  return {
    name,
    scheduledTime: when ?? Date.now() + Number(wait) * MINUTE_MS,
    ...(period === undefined ? {} : { periodInMinutes: Math.max(SHORTEST_PERIOD_MINUTES, period) }),
    persistAcrossSessions: rest.persistAcrossSessions ?? true,
  }
}

/** What is left of an alarm that has gone off. Those that were missed meanwhile don't come any more. */
const nextOf = (alarm: Alarm, now: number): ReadonlyArray<Alarm> => {
  const { scheduledTime: last, periodInMinutes } = alarm
  if (periodInMinutes === undefined) return []
  const period = periodInMinutes * MINUTE_MS
  // Steps on in whole periods from the old time, so a late ring doesn't shift the rhythm. Due at 0
  // with a period of 60,000 and rung at 150,000, it gets 0 + 60,000 * (2 + 1) = 180,000.
  return [{ ...alarm, scheduledTime: last + period * (Math.floor((now - last) / period) + 1) }]
}

/** Chromium writes the names of its own alarms down, also those of a private profile, and forgets the alarms at each start. */
export const makeAlarms = ({ all }: Pick<PartitionContext, "all">) => {
  let timer: NodeJS.Timeout | undefined

  const ring = (extension: LoadedExtension, now: number) => {
    const { alarms } = extension.kept.values
    const due = alarms.filter(({ scheduledTime }) => scheduledTime <= now)
    if (due.length === 0) return
    // The new list is stored before anyone is told, so an alarm that has rung isn't found due a
    // second time. Those without a period drop out here, as nextOf gives nothing for them.
    extension.kept.change({ alarms: alarms.flatMap((alarm) => (due.includes(alarm) ? nextOf(alarm, now) : alarm)) })
    for (const alarm of due) extension.tell("alarms.onAlarm", alarm)
  }

  // An alarm 2.5 minutes away is reached in three waits, of 1, 1 and 0.5 minutes. The old timer is
  // cleared first, so that calls in between don't leave several running.
  const refresh = () => {
    clearTimeout(timer)
    const now = Date.now()
    for (const extension of all()) ring(extension, now)
    // With no alarms at all, the minimum of nothing is Infinity and no timer is set. The timer is
    // unreferenced, so it doesn't keep the process alive.
    const next = Math.min(...all().flatMap(({ kept }) => kept.values.alarms.map((alarm) => alarm.scheduledTime)))
    // The machine may sleep, or its clock be set anew.
    if (next < Number.POSITIVE_INFINITY) timer = setTimeout(refresh, Math.min(next - now, MINUTE_MS)).unref()
  }

  const change = ({ extension }: Caller, alarms: ReadonlyArray<Alarm>) => {
    extension.kept.change({ alarms })
    refresh()
  }
  const others = ({ extension }: Caller, name: string) =>
    extension.kept.values.alarms.filter((one) => one.name !== name)

  const api: ApiFunctions = {
    "alarms.create": (caller, name = "", wanted: Wanted) => {
      // Comes first, so that times which are refused leave an alarm of the same name as it was.
      const alarm = alarmOf(name, wanted)
      const kept = others(caller, name)
      // An alarm of the same name isn't counted, so one of 500 can still be replaced.
      if (kept.length >= MOST) throw new Error(`An extension cannot have more than ${MOST} active alarms.`)
      change(caller, [...kept, alarm])
    },
    "alarms.get": ({ extension }, name = "") => extension.kept.values.alarms.find((one) => one.name === name),
    "alarms.getAll": ({ extension }) => extension.kept.values.alarms,
    "alarms.clear": (caller, name = "") => {
      const left = others(caller, name)
      // The list is shorter only if the name was in it; otherwise nothing is written and the timer
      // stays.
      const isThere = left.length < caller.extension.kept.values.alarms.length
      if (isThere) change(caller, left)
      return isThere
    },
    "alarms.clearAll": (caller) => {
      const isThere = caller.extension.kept.values.alarms.length > 0
      if (isThere) change(caller, [])
      return isThere
    },
  }
  return { api, refresh }
}
