/*
 * Plans a merge of browser and vault, adds the profiles that are missing, applies the result and
 * commits it. Adding profiles changes the browser, so the plan is then made a second time. Nothing
 * is committed unless the browser's files were written first.
 */
import { Clock, Effect } from "effect"
import type { ProfileMeta } from "../../core/profiles/saved-profiles.ts"
import { byKey, itemsIn, sameItems } from "./items.ts"
import { type Entry, reconcile } from "./journal.ts"
import type { LosingBrowser, Losses } from "./losses.ts"
import { materialize, recallPins, type Synced, snapshot } from "./model.ts"
import { refuse } from "./problem.ts"
import { type ExchangeSession, ensureNewProfile } from "./vault.ts"

/** What sync asks of the browser. */
export interface SyncedBrowser extends LosingBrowser {
  readonly available: () => boolean
  readonly addProfile: (meta: ProfileMeta) => Effect.Effect<void>
  readonly apply: (synced: Synced) => void
  /** Whether every file is written. */
  readonly persist: Effect.Effect<boolean>
}

/**
 * Ids are enough: reconcile sorts by id, and check refuses one id with two contents.
 */
const sameEntries = (a: ReadonlyArray<Entry>, b: ReadonlyArray<Entry>) =>
  a.length === b.length && a.every(({ id }, at) => id === b[at]?.id)

/** Merges the vault and the browser into one another, and answers whether it came to its end. */
export const makeExchange = (browser: SyncedBrowser, losses: Losses) => {
  const missingOf = ({ metas }: Synced) =>
    metas.filter((meta) => !browser.model().profiles.some(({ id }) => id === meta.id))

  const addProfiles = Effect.fnUntraced(function* (
    metas: ReadonlyArray<ProfileMeta>,
    fresh: ReadonlyArray<ProfileMeta>,
  ) {
    // All new profiles are prepared before the first is added.
    for (const { id } of fresh) yield* Effect.promise(() => ensureNewProfile(browser.root, id))
    for (const meta of metas) if (browser.available()) yield* browser.addProfile(meta)
  })

  /** Profiles that were just added are still empty, which is no change that the user made. */
  const localItems = (added: ReadonlyArray<ProfileMeta>) => {
    const model = browser.model()
    return snapshot({ ...model, profiles: model.profiles.filter(({ id }) => !added.some((meta) => meta.id === id)) })
  }

  const plan = Effect.fnUntraced(function* (session: ExchangeSession, fresh: ReadonlyArray<ProfileMeta>) {
    const { previous } = session
    // Before the first exchange there is no earlier state, so reconciling with no local items
    // gives just what the vault holds.
    recallPins(browser.model(), previous?.applied ?? itemsIn(reconcile(session, [], 0).changes))
    const recovered = losses.among(previous?.applied ?? [])
    const local = localItems(fresh)
    // Without the recovered items, reconcile would take what a damaged file lost for deletions by
    // the user. On the same key the recovered item wins, as it comes later.
    const whole = [...byKey([...local, ...recovered]).values()]
    const { entries, changes } = reconcile(session, whole, yield* Clock.currentTimeMillis)
    return { local, recovered, entries, synced: materialize(changes) }
  })

  return Effect.fn("Sync.exchange")(function* (session: ExchangeSession) {
    if (!browser.available()) return false
    const first = yield* plan(session, [])
    const added = missingOf(first.synced)
    // What a lost list of profiles named lies here still, with its tabs.
    const isOwn = ({ id }: ProfileMeta) => first.recovered.some((item) => item._tag === "Profile" && item.id === id)
    const fresh = added.filter((meta) => !isOwn(meta))
    yield* addProfiles(added, fresh)
    if (!browser.available()) return false
    const { local, recovered, entries, synced } = added.length > 0 ? yield* plan(session, fresh) : first
    // The plan rests on an older snapshot; applying it now would overwrite what the user did
    // since.
    if (!sameItems(local, localItems(fresh))) refuse("Changed meanwhile")

    let next = session.previous
    // If nothing is new, the browser is left alone and the previous checkpoint is committed again.
    if (next === undefined || recovered.length + added.length > 0 || !sameEntries(entries, next.entries)) {
      browser.apply(synced)
      // Taken after apply and with no profile left out, as the next exchange finds the user's
      // edits by comparing with it.
      next = { entries, applied: localItems([]) }
      // A checkpoint ahead of the files would make unsaved items look deleted next time.
      if (!(yield* browser.persist)) refuse("Not saved")
    }
    yield* losses.forget
    yield* Effect.promise(() => session.commit(next))
    return true
  })
}
