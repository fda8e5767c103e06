import { join } from "node:path"
import { ProfileId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { loadSaved, recordFile } from "../../core/storage/saved-file.ts"
import type { Storage } from "../../core/storage/storage.ts"
import { byKey, type Item, itemKey } from "./items.ts"
import { adoptPins, type SyncModel, snapshot } from "./model.ts"

/** Which of this device's files were read whole at the start. */
export interface Restored {
  readonly profiles: boolean
  readonly themes: boolean
  readonly layout: boolean
  readonly sidebarsMissing: ReadonlySet<ProfileId>
}

export interface LosingBrowser {
  /** The user-data folder. */
  readonly root: string
  readonly storage: Pick<Storage["Service"], "load" | "write" | "remove">
  readonly restored: Restored
  readonly model: () => SyncModel
}

const Unread = Schema.Struct({
  profiles: Schema.Boolean,
  themes: Schema.Boolean,
  layout: Schema.Boolean,
  sidebars: Schema.Array(ProfileId),
  /** The keys of what was there all the same: what is gone of that later was deleted by the user. */
  left: Schema.Array(Schema.String),
})
type Unread = typeof Unread.Type

const NOTHING: Unread = { profiles: false, themes: false, layout: false, sidebars: [], left: [] }

const savedUnread = recordFile("sync-losses.json", {
  schema: Unread,
  missing: NOTHING,
  unreadable: { ...NOTHING, profiles: true, themes: true, layout: true },
  read: (unread) => unread,
})

const mayMiss = (unread: Unread, item: Item): boolean => {
  if ("profile" in item) return unread.profiles || unread.sidebars.includes(item.profile)
  if (item._tag === "Theme") return unread.themes
  return "id" in item ? unread.profiles : unread.layout
}

/** The tabs stay as they are: where they were pinned isn't known yet. */
const keysIn = (model: SyncModel) =>
  Effect.sync(() => {
    const tabs = new Map([...model.tabs].map(([id, tab]) => [id, { ...tab }]))
    return snapshot({ ...model, tabs }).map(itemKey)
  }).pipe(Effect.catchCause(() => Effect.succeed([])))

/**
 * What damaged files lost must not be taken for something that the user deleted. The files are soon whole again, without it:
 * so it is remembered over further starts, until an exchange has brought it back.
 */
export const findLosses = Effect.fnUntraced(function* ({ root, storage, restored, model }: LosingBrowser) {
  const file = join(root, savedUnread.name)
  let unread = yield* loadSaved(storage, root, savedUnread)
  const { profiles, themes, layout, sidebarsMissing } = restored
  if (!profiles || !themes || !layout || sidebarsMissing.size > 0) {
    unread = {
      profiles: unread.profiles || !profiles,
      themes: unread.themes || !themes,
      layout: unread.layout || !layout,
      sidebars: [...new Set([...unread.sidebars, ...sidebarsMissing])],
      left: yield* keysIn(model()),
    }
    yield* storage.write(file, savedUnread.write(unread))
  }
  return {
    /** Of what was here at the last exchange, all that the files may have lost or hold as it was earlier. */
    among: (applied: ReadonlyArray<Item>): ReadonlyArray<Item> => {
      const lost = applied.filter((item) => mayMiss(unread, item))
      if (lost.length === 0) return lost
      adoptPins(model(), lost)
      const deleted = new Set(unread.left).difference(byKey(snapshot(model())))
      return lost.filter((item) => !deleted.has(itemKey(item)))
    },
    /** All of it is back. */
    forget: Effect.suspend(() => {
      if (unread === NOTHING) return Effect.void
      unread = NOTHING
      return storage.remove(file)
    }),
  }
})

export type Losses = Effect.Success<ReturnType<typeof findLosses>>
