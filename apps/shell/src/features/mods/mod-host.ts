/*
 * Keeps the mods of a profile as a list of views that is replaced, not altered, at each change.
 * Saving, switching and removing a mod all go through `install`, which ends the old feed, swaps
 * the view, writes the list and starts the new feed. Hiding a surface and sharing state change the
 * view in place of its installation and keep its instance. Each enabled mod with a source has one
 * fiber that reads, fills rows and pauses, over and over. Two counters tell whether the storage is
 * behind the list.
 */
import { randomUUID } from "node:crypto"
import {
  hasModSurface,
  type InstalledMod,
  type ModManifest,
  type ModSurface,
  type ModView,
  modProblem,
} from "@ferrune/protocol"
import { Effect, type Fiber, FiberSet } from "effect"
import { makeTimer } from "../../process/timer.ts"
import { modRows } from "./mod-rows.ts"
import { isSharedState, type SavedMod, savedMods } from "./saved-mods.ts"

const SAVE_DELAY_MS = 350

export interface ModHostOptions {
  readonly initial: ReadonlyArray<SavedMod>
  /** Absent where nothing may be kept. */
  readonly storage?: {
    readonly save: (text: string) => Effect.Effect<boolean>
    readonly saveNow: (text: string) => boolean
  }
  readonly read: (url: string) => Effect.Effect<string, unknown>
  readonly publish: () => void
  /** Other mods are installed now, or other ones enabled. */
  readonly changed: () => void
}

/**
 * A disabled mod counts as having no feed, so it is neither read nor shown as loading.
 */
const feedOf = ({ enabled, manifest }: InstalledMod) => (enabled ? manifest.sidebar?.source : undefined)

/** Each installation has an instance of its own, by which its frames are told from those of an earlier one. */
const viewOf = (mod: SavedMod): ModView => {
  const isLoading = feedOf(mod) !== undefined
  return {
    ...mod,
    rows: isLoading || !mod.enabled ? [] : modRows(mod.manifest),
    status: isLoading ? "Loading" : "Ready",
    ...(mod.enabled && mod.manifest.ui !== undefined && { instance: randomUUID() }),
  }
}

/**
 * State lasts for the session unless the mod says otherwise; a mod without a UI has no lifetime at
 * all.
 */
const lifetimeOf = ({ ui }: ModManifest) => ui && (ui.state ?? "session")

/** What an installation takes over from the one before it: hidden surfaces that it still has, and state that lives as long. */
const inherited = (before: ModView | undefined, manifest: ModManifest, enabled: boolean) => {
  const hidden = before?.hidden?.filter((surface) => hasModSurface(manifest, surface)) ?? []
  const lifetime = lifetimeOf(manifest)
  // State for a session is lost when the mod is switched off, while state for a profile waits
  // until it is on again. A change from one lifetime to the other drops it in both directions.
  const keepsState =
    lifetime !== undefined &&
    before !== undefined &&
    lifetimeOf(before.manifest) === lifetime &&
    (lifetime === "profile" || enabled)
  return {
    ...(hidden.length > 0 && { hidden }),
    ...(keepsState && before.shared !== undefined && { shared: before.shared }),
  }
}

/**
 * JSON has no `undefined`, so that result can't be confused with a feed that says `null`.
 */
const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** One profile's mods: what is installed, what their feeds say, and what their frames share. */
export const makeModHost = Effect.fnUntraced(function* (options: ModHostOptions) {
  const { storage, publish } = options
  // The fibers belong to the scope around the host and are interrupted when it closes.
  const run = yield* FiberSet.makeRuntime<never>()
  const saveSoon = yield* makeTimer
  const feeds = new Map<string, Fiber.Fiber<unknown, unknown>>()
  let views: ReadonlyArray<ModView> = options.initial.map(viewOf)
  // `revision` rises with each change worth keeping, and `written` is the latest one known to be
  // stored. When they are equal there is nothing to save.
  let revision = 0
  let written = 0

  const find = (id: string) => views.find(({ manifest }) => manifest.id === id)

  const put = (id: string, change: Partial<ModView>) => {
    views = views.map((view) => (view.manifest.id === id ? { ...view, ...change } : view))
  }

  const persist = () => {
    if (storage === undefined) return
    // This write covers what a delayed one was waiting to save.
    saveSoon.cancel()
    // Noted before the write starts: if 3 is being written while a change makes it 4, `written`
    // becomes 3 and the change still counts as unsaved. The maximum keeps a slow, older write from
    // setting it back.
    const saved = revision
    const keep = (isSaved: boolean) => {
      if (isSaved) written = Math.max(written, saved)
    }
    run(Effect.map(storage.save(savedMods.write(views)), keep))
  }

  /** Only while the feed's own installation is still there. */
  const finish = (manifest: ModManifest, rows: ModView["rows"]) => {
    const view = find(manifest.id)
    // Compares the manifest object itself, not its id, so rows made for a replaced manifest are
    // dropped.
    if (view?.manifest !== manifest || !view.enabled) return
    // No rows means failure, whether the read failed, the text wasn't JSON or no row could be
    // filled. `rows` is then left out, so the earlier ones stay on show.
    put(manifest.id, rows.length > 0 ? { status: "Ready", rows } : { status: "Failed" })
    publish()
  }

  const stopFeed = (id: string) => {
    feeds.get(id)?.interruptUnsafe()
    feeds.delete(id)
  }

  const startFeed = (mod: ModView) => {
    const source = feedOf(mod)
    if (source === undefined) return
    const { manifest } = mod
    // A failed read becomes an empty list of rows, so the loop lives on and tries again after the
    // pause.
    const refresh = options.read(source.url).pipe(
      Effect.map((text) => {
        const feed = parsed(text)
        return feed === undefined ? [] : modRows(manifest, feed)
      }),
      Effect.catch((cause) => Effect.as(Effect.logInfo(`The feed of ${manifest.id} failed`, cause), [])),
      Effect.map((rows) => finish(manifest, rows)),
    )
    // Counted from the end of a read, so slow reads push the next one back and never overlap.
    const pause = Effect.sleep(`${source.minutes} minutes`)
    feeds.set(manifest.id, run(Effect.forever(Effect.andThen(refresh, pause))))
  }

  /** Puts an installation in the place of the one before it, or takes that away. */
  const install = (id: string, next: InstalledMod | undefined) => {
    stopFeed(id)
    const before = find(id)
    const view =
      next &&
      viewOf({ manifest: next.manifest, enabled: next.enabled, ...inherited(before, next.manifest, next.enabled) })
    const others = views.filter((known) => known !== before)
    // Everything before the old view keeps its index: replacing `b` in `a, b, c` leaves `a, c` and
    // inserts at 1. A new mod goes to the end.
    const at = before === undefined ? others.length : views.indexOf(before)
    views = others.toSpliced(at, 0, ...(view ? [view] : []))
    // Has to come before `persist`, which notes the number it is writing.
    revision++
    persist()
    options.changed()
    // Follows the swap of `views`, because a finished read looks its mod up there.
    if (view) startFeed(view)
    publish()
  }

  views.forEach(startFeed)

  return {
    views: () => views,
    find,

    // An update leaves a disabled mod disabled, and a new mod starts enabled. A manifest with a
    // problem changes nothing.
    save: (manifest: ModManifest, enabled = find(manifest.id)?.enabled ?? true) => {
      if (modProblem(manifest) === null) install(manifest.id, { manifest, enabled })
    },

    enable: (id: string, enabled: boolean) => {
      const mod = find(id)
      if (mod !== undefined && mod.enabled !== enabled) install(id, { manifest: mod.manifest, enabled })
    },

    remove: (id: string) => {
      if (find(id) !== undefined) install(id, undefined)
    },

    show: (id: string, surface: ModSurface, visible: boolean) => {
      const mod = find(id)
      const hidden = mod?.hidden ?? []
      // The last test means that nothing would change: showing what isn't hidden, or hiding what
      // is.
      if (mod === undefined || !hasModSurface(mod.manifest, surface) || visible !== hidden.includes(surface)) return
      put(id, { hidden: visible ? hidden.filter((other) => other !== surface) : [...hidden, surface] })
      revision++
      persist()
      publish()
    },

    share: (id: string, instance: string, value: string) => {
      const mod = find(id)
      // The instance keeps frames of an earlier installation from writing into the present one.
      if (!mod?.enabled || mod.instance !== instance || mod.shared === value || !isSharedState(value)) return
      put(id, { shared: value })
      if (storage !== undefined && mod.manifest.ui?.state === "profile") {
        revision++
        // Values that follow each other within the delay share one write, which takes the views as
        // they are by then.
        saveSoon.startIfIdle(SAVE_DELAY_MS, Effect.sync(persist))
      }
      publish()
    },

    refresh: (id: string) => {
      const mod = find(id)
      if (mod === undefined || feedOf(mod) === undefined || mod.status === "Loading") return
      // Ends the pause as well, so the time to the next read starts anew.
      stopFeed(id)
      put(id, { status: "Loading" })
      startFeed(mod)
      publish()
    },

    saveNow: () => {
      if (storage === undefined || written === revision) return
      saveSoon.cancel()
      // After a failed write the counters stay apart, so a later call tries again.
      if (storage.saveNow(savedMods.write(views))) written = revision
    },
  }
})

export type ModHost = Effect.Success<ReturnType<typeof makeModHost>>
