/*
 * Finds changes of cookies by reading the session's cookies every second and comparing them with
 * the reading before. `refresh` starts the timer once an extension listens, and a tick that finds
 * no listener stops it and drops the last reading. Whatever happens to a cookie between two
 * readings is told as one difference.
 */
import type { NativeCookie } from "@ferrune/platform"
import { describeCookie } from "../api/cookies.ts"
import type { WholePartition } from "../gate/whole-partition.ts"

const EVENT = "cookies.onChanged"
/** Chromium tells of no changes, so they are looked for. */
const EVERY_MS = 1_000

/**
 * The value isn't part of the key, so a cookie with a new value is an overwritten one and not
 * another.
 */
const keyOf = ({ name, domain, url, path, partitionKey }: NativeCookie) =>
  JSON.stringify([domain ?? new URL(url).hostname, path, name, partitionKey])

const isSame = (one: NativeCookie, other: NativeCookie) => JSON.stringify(one) === JSON.stringify(other)

/**
 * `expirationDate` counts seconds and the clock milliseconds. A cookie without a date is never
 * over.
 */
const isOver = ({ expirationDate = Number.POSITIVE_INFINITY }: NativeCookie) => expirationDate * 1000 <= Date.now()

/** Tells extensions that listen what becomes of the cookies. Without a page that is awake, none change. */
export const makeCookieChanges = ({ session, tabs, all }: WholePartition) => {
  let told: ReadonlyMap<string, NativeCookie> | undefined
  let timer: NodeJS.Timeout | undefined
  let isLooking = false
  const listeners = () => all().filter((extension) => extension.has("cookies") && extension.listened.has(EVENT))

  const tell = (cookie: NativeCookie, removed: boolean, cause: string) => {
    for (const extension of listeners())
      if (extension.reaches(cookie.url)) extension.tell(EVENT, { removed, cause, cookie: describeCookie(cookie) })
  }

  const look = async () => {
    const page = tabs.active?.page ?? tabs.listed.find((tab) => tab.page)?.page
    if (page?.frame === undefined) return
    const now = new Map((await session.cookies(page)).map((cookie) => [keyOf(cookie), cookie]))
    // The first reading is compared with itself, so cookies that were there already aren't told as
    // new.
    const before = told ?? now
    told = now
    for (const [key, cookie] of before) if (!now.has(key)) tell(cookie, true, isOver(cookie) ? "expired" : "explicit")
    for (const [key, cookie] of now) {
      const known = before.get(key)
      if (known && isSame(known, cookie)) continue
      if (known) tell(known, true, "overwrite")
      tell(cookie, false, "explicit")
    }
  }

  const stop = () => {
    clearInterval(timer)
    timer = undefined
    told = undefined
  }

  const tick = () => {
    if (listeners().length === 0) return stop()
    // A reading may take longer than a second. Two at once could end in the wrong order and tell
    // old cookies as changes.
    if (isLooking) return
    isLooking = true
    void look()
      .catch(() => {})
      .finally(() => {
        isLooking = false
      })
  }

  return {
    refresh: () => {
      if (timer !== undefined || listeners().length === 0) return
      timer = setInterval(tick, EVERY_MS).unref()
      tick()
    },
  }
}
