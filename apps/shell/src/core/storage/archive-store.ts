import { randomUUID } from "node:crypto"
import { join } from "node:path"
import {
  type Archive,
  type ArchiveAfter,
  type ArchivedTab,
  ArchivedTabId,
  type ArchiveReason,
  type ProfileId,
} from "@ferrune/protocol"
import { Clock, Context, Effect, Layer } from "effect"
import { iconWorthKeeping, type LeavingTab, NO_ARCHIVE, savedArchive, withArchived, worthKeeping } from "./archive.ts"
import { Storage } from "./storage.ts"

/** The archive of each open public profile. */
export class ArchiveStore extends Context.Service<
  ArchiveStore,
  {
    readonly open: (profile: ProfileId, dir: string) => Effect.Effect<void>
    readonly of: (profile: ProfileId) => Archive
    /** Whether the tabs are safe in the archive's file, so that they may close. */
    readonly add: (profile: ProfileId, tabs: ReadonlyArray<LeavingTab>, reason: ArchiveReason) => Effect.Effect<boolean>
    readonly forget: (profile: ProfileId, id: ArchivedTabId) => Effect.Effect<void>
    readonly setAfter: (profile: ProfileId, after: ArchiveAfter) => Effect.Effect<void>
    /** Lets go of the archive of a profile that is being deleted. */
    readonly close: (profile: ProfileId) => void
  }
>()("vesk/ArchiveStore") {
  static readonly layer = Layer.effect(
    ArchiveStore,
    Effect.suspend(() => makeArchiveStore),
  )
}

const makeArchiveStore = Effect.gen(function* () {
  const storage = yield* Storage
  const opened = new Map<ProfileId, { readonly file: string; archive: Archive }>()

  const of = (profile: ProfileId) => opened.get(profile)?.archive ?? NO_ARCHIVE

  const change = (profile: ProfileId, next: (archive: Archive) => Archive) =>
    Effect.suspend(() => {
      const kept = opened.get(profile)
      if (kept === undefined) return Effect.succeed(false)
      kept.archive = next(kept.archive)
      return storage.save(kept.file, savedArchive.write(kept.archive))
    })

  const open = Effect.fnUntraced(function* (profile: ProfileId, dir: string) {
    const file = join(dir, savedArchive.name)
    opened.set(profile, { file, archive: savedArchive.read(yield* storage.load(file, savedArchive.readable)) })
  })

  const add = Effect.fnUntraced(function* (
    profile: ProfileId,
    leaving: ReadonlyArray<LeavingTab>,
    reason: ArchiveReason,
  ) {
    const archivedAt = yield* Clock.currentTimeMillis
    const added = leaving.filter(worthKeeping).map(
      ({ url, title, favicon }): ArchivedTab => ({
        id: ArchivedTabId.make(randomUUID()),
        url,
        title,
        favicon: iconWorthKeeping(favicon),
        archivedAt,
        reason,
      }),
    )
    if (added.length === 0) return true
    return yield* change(profile, (archive) => ({ ...archive, tabs: withArchived(archive.tabs, added) }))
  })

  const forget = Effect.fnUntraced(function* (profile: ProfileId, id: ArchivedTabId) {
    if (!of(profile).tabs.some((tab) => tab.id === id)) return
    yield* change(profile, (archive) => ({ ...archive, tabs: archive.tabs.filter((tab) => tab.id !== id) }))
  })

  return ArchiveStore.of({
    open,
    of,
    add,
    forget,
    setAfter: (profile, after) => Effect.asVoid(change(profile, (archive) => ({ ...archive, after }))),
    close: (profile) => void opened.delete(profile),
  })
})
