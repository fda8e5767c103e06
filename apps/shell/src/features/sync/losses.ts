import { join } from "node:path"
import { ProfileId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { loadSaved, recordFile } from "../../core/storage/saved-file.ts"
import type { Storage } from "../../core/storage/storage.ts"
import { byKey, canonical, Item, itemKey } from "./items.ts"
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
  /** What was there all the same: what differs from that later is the user's doing. Earlier versions kept only the keys. */
  left: Schema.Array(Schema.Union([Item, Schema.String])),
})
type Unread = typeof Unread.Type

const NOTHING: Unread = { profiles: false, themes: false, layout: false, sidebars: [], left: [] }

const savedUnread = recordFile("sync-losses.json", {
  schema: Unread,
  missing: NOTHING,
  unreadable: { ...NOTHING, profiles: true, themes: true, layout: true },
  read: (unread) => unread,
})

const mayMiss = (unread: Omit<Unread, "left">, item: Item): boolean => {
  if ("profile" in item) return unread.profiles || unread.sidebars.includes(item.profile)
  if (item._tag === "Theme") return unread.themes
  return "id" in item ? unread.profiles : unread.layout
}

/** The tabs stay as they are: where they were pinned isn't known yet. */
const itemsIn = (model: SyncModel) =>
  Effect.sync(() => {
    const tabs = new Map([...model.tabs].map(([id, tab]) => [id, { ...tab }]))
    return snapshot({ ...model, tabs })
  }).pipe(Effect.catchCause(() => Effect.succeed([])))

/** What was lost, with what the user has changed of it since. */
const withChanges = (lost: Item, now: Item, then: Item | undefined): Item => {
  // A place in one folder means nothing in another.
  if (lost._tag === "Position") return canonical(now) === canonical(then) ? lost : now
  // The user pinned it again, and may have named it.
  const before = new Map<string, unknown>(Object.entries(then ?? (now._tag === "Pin" ? { ...now, name: null } : now)))
  const changed = Object.entries(now).filter(([field, value]) => canonical(value) !== canonical(before.get(field)))
  return { ...lost, ...Object.fromEntries(changed) }
}

/**
 * What damaged files lost must not be taken for something that the user deleted. The files are soon whole again, without it:
 * so it is remembered over further starts, until an exchange has brought it back.
 */
export const findLosses = Effect.fnUntraced(function* ({ root, storage, restored, model }: LosingBrowser) {
  const file = join(root, savedUnread.name)
  let unread = yield* loadSaved(storage, root, savedUnread)
  const { profiles, themes, layout, sidebarsMissing } = restored
  if (!profiles || !themes || !layout || sidebarsMissing.size > 0) {
    const news = { profiles: !profiles, themes: !themes, layout: !layout, sidebars: [...sidebarsMissing] }
    const left = yield* itemsIn(model())
    unread = {
      profiles: unread.profiles || news.profiles,
      themes: unread.themes || news.themes,
      layout: unread.layout || news.layout,
      sidebars: [...new Set([...unread.sidebars, ...news.sidebars])],
      left: [
        ...unread.left.filter((item) => typeof item === "string" || !mayMiss(news, item)),
        ...left.filter((item) => mayMiss(news, item)),
      ],
    }
    yield* storage.write(file, savedUnread.write(unread))
  }
  return {
    /**
     * Of what was here at the last exchange, all that the files may have lost or hold as it was earlier, with what the user has
     * made of it since.
     */
    among: (applied: ReadonlyArray<Item>): ReadonlyArray<Item> => {
      const lost = applied.filter((item) => mayMiss(unread, item))
      if (lost.length === 0) return lost
      adoptPins(model(), lost)
      const then = new Map(
        unread.left.map((item) => (typeof item === "string" ? [item, undefined] : [itemKey(item), item])),
      )
      const now = byKey(snapshot(model()))
      return lost.flatMap((item) => {
        const key = itemKey(item)
        const present = now.get(key)
        if (present !== undefined) return withChanges(item, present, then.get(key))
        return then.has(key) ? [] : item
      })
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
