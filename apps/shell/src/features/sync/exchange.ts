import type { ProfileId } from "@ferrune/protocol"
import { Clock, Effect } from "effect"
import type { ProfileMeta } from "../../core/profiles/saved-profiles.ts"
import { byKey, type Item, itemsIn, sameItems } from "./items.ts"
import { type Entry, reconcile } from "./journal.ts"
import { materialize, recallPins, type Synced, type SyncModel, snapshot } from "./model.ts"
import { refuse } from "./problem.ts"
import { type ExchangeSession, ensureNewProfile } from "./vault.ts"

/** Which of this device's files were read whole at the start. */
export interface Restored {
  readonly profiles: boolean
  readonly themes: boolean
  readonly layout: boolean
  readonly sidebarsMissing: ReadonlySet<ProfileId>
}

/** What sync asks of the browser. */
export interface SyncedBrowser {
  /** The user-data folder. */
  readonly root: string
  readonly restored: Restored
  readonly available: () => boolean
  readonly model: () => SyncModel
  readonly addProfile: (meta: ProfileMeta) => Effect.Effect<void>
  readonly apply: (synced: Synced) => void
  /** Whether every file is written. */
  readonly persist: Effect.Effect<boolean>
}

const reliable = (restored: Restored, item: Item): boolean => {
  if ("profile" in item) return restored.profiles && !restored.sidebarsMissing.has(item.profile)
  if (item._tag === "Theme") return restored.themes
  return "id" in item ? restored.profiles : restored.layout
}

const sameEntries = (a: ReadonlyArray<Entry>, b: ReadonlyArray<Entry>) =>
  a.length === b.length && a.every(({ id }, at) => id === b[at]?.id)

/** Merges the vault and the browser into one another, and answers whether it came to its end. */
export const makeExchange = (browser: SyncedBrowser) => {
  let isFirst = true

  const missingOf = ({ metas }: Synced) =>
    metas.filter((meta) => !browser.model().profiles.some(({ id }) => id === meta.id))

  const addProfiles = Effect.fnUntraced(function* (metas: ReadonlyArray<ProfileMeta>) {
    for (const { id } of metas) yield* Effect.promise(() => ensureNewProfile(browser.root, id))
    for (const meta of metas) if (browser.available()) yield* browser.addProfile(meta)
  })

  /** Profiles that were just added are still empty, which is no change that the user made. */
  const localItems = (added: ReadonlyArray<ProfileMeta>) => {
    const model = browser.model()
    return snapshot({ ...model, profiles: model.profiles.filter(({ id }) => !added.some((meta) => meta.id === id)) })
  }

  const plan = Effect.fnUntraced(function* (
    session: ExchangeSession,
    recovered: ReadonlyArray<Item>,
    added: ReadonlyArray<ProfileMeta>,
  ) {
    const local = localItems(added)
    const whole = [...byKey([...local, ...recovered]).values()]
    const { entries, changes } = reconcile(session, whole, yield* Clock.currentTimeMillis)
    return { local, entries, synced: materialize(changes) }
  })

  return Effect.fn("Sync.exchange")(function* (session: ExchangeSession) {
    if (!browser.available()) return false
    const { previous } = session
    recallPins(browser.model(), previous?.applied ?? itemsIn(reconcile(session, [], 0).changes))
    // What a damaged file lost must not be taken for something that the user deleted.
    const recovered = (isFirst && previous?.applied.filter((item) => !reliable(browser.restored, item))) || []
    const first = yield* plan(session, recovered, [])
    const added = missingOf(first.synced)
    yield* addProfiles(added)
    if (!browser.available()) return false
    const { local, entries, synced } = added.length > 0 ? yield* plan(session, recovered, added) : first
    if (!sameItems(local, localItems(added))) refuse("Changed meanwhile")

    let next = previous
    if (next === undefined || recovered.length + added.length > 0 || !sameEntries(entries, next.entries)) {
      browser.apply(synced)
      next = { entries, applied: localItems([]) }
      if (!(yield* browser.persist)) refuse("Not saved")
    }
    yield* Effect.promise(() => session.commit(next))
    isFirst = false
    return true
  })
}
