/*
 * Clears browsing data of a profile, in memory first and then on the disk, and carries unfinished
 * work over to the next start. For a public profile a clearing is noted as pending before the disk
 * work begins, and settled afterwards with whatever failed. At a start, finishClearing goes
 * through the pending ones and runs the same steps again. Private profiles take no part in the
 * pending list.
 */
import type { SessionFailed } from "@ferrune/engine"
import {
  type BrowsingData,
  type ClearingState,
  clearedSince,
  DEFAULT_THEME_ID,
  forgetHistorySince,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { live } from "../tabs/browser-model.ts"
import type { Clearing, PendingClearings } from "./pending-clearings.ts"
import { NOTHING_SAVED } from "./profile-record.ts"

/** Answers whether it was cleared. */
export const attemptClearing = (work: Effect.Effect<void, SessionFailed>, problem: string) =>
  work.pipe(
    Effect.as(true),
    Effect.catch((cause) => Effect.as(Effect.logWarning(problem, cause), false)),
  )

export const tellUncleared = ({ window }: Cores, owner: ProfileRecord) =>
  window.ask({
    kind: "Warning",
    message: "Some browsing data could not be cleared",
    detail: owner.private
      ? "It goes when the private profile closes."
      : "It will be cleared when Ferrune Browser starts the next time.",
  })

export const makeClearing = (browser: Cores, pending: PendingClearings) => {
  // Visits after until stay, because a clearing that is finished at a later start must not take
  // what came after the request. With since 0 and until 1000, an entry last visited at 1200 is
  // kept. Without an until, nothing counts as later.
  const forgetHistory = (owner: ProfileRecord, { since, until = Number.POSITIVE_INFINITY }: Clearing) => {
    const later = owner.history.filter(({ lastVisit }) => lastVisit > until)
    const kept = [...later, ...forgetHistorySince(owner.history, since)]
    if (kept.length < owner.history.length) browser.tabs.changeHistory(owner, kept)
    // Closed tabs and the back and forward lists of open tabs go only when the whole time is
    // cleared, which is a since of 0.
    if (since > 0) return
    owner.dispatch({ _tag: "ForgetClosed" })
    for (const tab of browser.tabs.all.values()) {
      if (tab.profile !== owner) continue
      live(tab)?.forgetHistory()
      tab.history = null
      tab.committed = null
    }
    browser.persistence.changed(owner)
  }

  /** Clears what lies on the disk and answers whether nothing is left of it. */
  const clear = Effect.fn("Browser.clearBrowsingData")(function* (owner: ProfileRecord, clearing: Clearing) {
    const { persistence } = browser
    const problem = "Could not clear browsing data"
    // The three run side by side. A kind that wasn't asked for counts as cleared, so it neither
    // fails the whole nor turns up in what is left to do.
    const cleared = yield* Effect.all(
      {
        history: clearing.history
          ? persistence.erase(owner, clearing.since > 0 ? "History" : "All")
          : Effect.succeed(true),
        cookies: clearing.cookies ? attemptClearing(owner.session.clearSiteData, problem) : Effect.succeed(true),
        cache: clearing.cache ? attemptClearing(owner.session.clearCache, problem) : Effect.succeed(true),
      },
      { concurrency: "unbounded" },
    )
    const { history, cookies, cache } = cleared
    const done = history && cookies && cache
    if (owner.private) return done
    // Only the failed kinds stay pending. If history succeeds, cookies fail and the cache wasn't
    // asked for, the remainder has cookies true and the other two false.
    yield* pending.settle(
      clearing,
      done ? undefined : { ...clearing, history: !history, cookies: !cookies, cache: !cache },
    )
    return done
  })

  /** At once: the settings wait for the end of what they saw begin, and a quick clearing ends before the next push. */
  const tellState = (state: ClearingState) => {
    browser.profiles.clearing = state
    browser.window.sendState()
  }

  const clearBrowsingData = (owner: ProfileRecord, { range, history, cookies, cache, downloads }: BrowsingData) => {
    const until = browser.now()
    const start = clearedSince(range, until)
    // A start below 0 becomes 0, the value that forgetHistory and clear take for the whole time.
    const clearing: Clearing = {
      profile: owner.id,
      deleted: false,
      since: Math.max(0, start),
      until,
      history,
      cookies,
      cache,
    }
    tellState("Clearing")
    if (history) forgetHistory(owner, clearing)
    if (downloads) browser.downloads.forgetSince(start)
    browser.runFork(
      Effect.gen(function* () {
        // Noted before the work, so that a run that ends halfway leaves the clearing for
        // finishClearing to find.
        if (!owner.private) yield* pending.add(clearing)
        const cleared = yield* clear(owner, clearing)
        tellState(cleared ? "Cleared" : "Failed")
        if (!cleared) yield* tellUncleared(browser, owner)
      }),
    )
  }

  // The deleted profile has no record any more, so one is made from its id with placeholder
  // details, just to be retired again. The clearing is settled last, so an interruption before
  // that leaves it pending.
  const finishDeleting = Effect.fnUntraced(function* (clearing: Clearing): Effect.fn.Return<void> {
    const meta = {
      id: clearing.profile,
      name: "",
      themeId: DEFAULT_THEME_ID,
      icon: { _tag: "Glyph", name: "home" },
    } as const
    const { owner } = yield* browser.profiles.make(meta, NOTHING_SAVED)
    yield* browser.profiles.retire(owner, undefined, false)
    yield* pending.settle(clearing)
  })

  /** Clears what an earlier run was asked to clear and could not. */
  const finishClearing: Effect.Effect<void> = Effect.gen(function* () {
    // A deleted profile that is gone from the list has its deletion finished. One that is marked
    // deleted but still there, or not marked but gone, is settled with nothing cleared. The others
    // are cleared again, up to their own until.
    for (const clearing of yield* pending.load) {
      const owner = browser.profiles.all.find(({ id }) => id === clearing.profile)
      if (clearing.deleted && owner === undefined) yield* finishDeleting(clearing)
      else if (clearing.deleted || owner === undefined) yield* pending.settle(clearing)
      else {
        if (clearing.history) forgetHistory(owner, clearing)
        yield* clear(owner, clearing)
      }
    }
  })

  return { clearBrowsingData, finishClearing }
}
