import { join } from "node:path"
import type { BrowserStoreState, StoreChange } from "@ferrune/browser-state"
import { isSavedTab, type ProfileId } from "@ferrune/protocol"
import { Effect, Scope } from "effect"
import type { Profiles } from "../profiles.ts"
import type { ProfileRecord } from "../state/records.ts"
import { isSetAside } from "../storage/recovery.ts"
import { loadJudged } from "../storage/saved-file.ts"
import { savedClosedTabs, savedHistory, savedTabs } from "../storage/saved-tabs.ts"
import { makeSessionWriter, type SessionWriter, type SessionWriterOptions } from "../storage/session-writer.ts"
import { SNAPSHOT_DIR, type Snapshots, unusedSnapshots } from "../storage/snapshots.ts"
import type { Storage } from "../storage/storage.ts"
import type { MainWindow } from "../window.ts"
import { loadClosedTabs, type RestoredPlaces, restoreTabs } from "./restore-tabs.ts"
import { closedText, type SidebarTabs, sidebarText } from "./sidebar-text.ts"

const HISTORY_DELAY_MS = 2000

/** What it needs of the cores. */
export interface PersistedBrowser {
  readonly storage: Storage["Service"]
  readonly tabs: SidebarTabs & RestoredPlaces
  readonly profiles: Pick<Profiles, "all">
  readonly window: Pick<MainWindow, "tearingDown">
  readonly pictures: { readonly snapshots: Pick<Snapshots, "found"> }
}

interface Writers {
  readonly sidebar: SessionWriter
  readonly closed: SessionWriter
  readonly history: SessionWriter
  readonly recovery: SessionWriter
  /** The pins as they were before the first loss that is not written yet. */
  lostPins: string | undefined
}

/** Keeps the tabs, closed tabs and visits of each public profile on the disk. */
export interface TabPersistence {
  /** Gives a profile its files, for as long as its scope is open. */
  readonly register: (profile: ProfileRecord) => Effect.Effect<void>
  /** Without a change of the store: a tab's address, name, group, kept history or last showing changed. */
  readonly changed: (profile: ProfileRecord, change?: StoreChange) => void
  /** Only a title or an icon changed. */
  readonly cosmetic: (profile: ProfileRecord) => void
  readonly historyChanged: (profile: ProfileRecord) => void
  /** Writes at once, and leaves nothing of what was there before in the copies beside the files. */
  readonly erase: (profile: ProfileRecord, files: "History" | "All") => Effect.Effect<boolean>
  /** Whether every sidebar is in its file as it is now. */
  readonly checkpoint: Effect.Effect<boolean>
  /** Writes what is not saved yet before it returns. */
  readonly flush: () => void
  /** Whether the profile had a sidebar that read whole. */
  readonly restore: (profile: ProfileRecord) => Effect.Effect<boolean>
  readonly finishRestoring: () => void
}

export const makeTabPersistence = (browser: PersistedBrowser): TabPersistence => {
  const { storage } = browser
  const writers = new Map<ProfileId, Writers>()
  let restoring = true

  const isOpen = () => !browser.window.tearingDown()
  const isSettled = () => !restoring && isOpen()

  const makeWriters = Effect.fnUntraced(function* (profile: ProfileRecord) {
    const writer = (name: string, options: Pick<SessionWriterOptions, "read" | "enabled" | "delayMs">) =>
      makeSessionWriter({ storage, file: join(profile.dir, name), ...options })
    const made: Writers = {
      lostPins: undefined,
      history: yield* writer(savedHistory.name, {
        read: () => savedHistory.write(profile.history),
        enabled: isOpen,
        delayMs: HISTORY_DELAY_MS,
      }),
      sidebar: yield* writer(savedTabs.name, { read: () => sidebarText(profile, browser.tabs), enabled: isSettled }),
      closed: yield* writer(savedClosedTabs.name, { read: () => closedText(profile.closed), enabled: isSettled }),
      recovery: yield* writer("pinned-recovery.json", {
        read: () => made.lostPins ?? "[]",
        enabled: () => isSettled() && made.lostPins !== undefined,
      }),
    }
    return made
  })

  const register = Effect.fnUntraced(function* (profile: ProfileRecord) {
    if (profile.private) return
    writers.set(profile.id, yield* makeWriters(profile))
    yield* Effect.addFinalizer(() => Effect.sync(() => writers.delete(profile.id)))
  })

  const preserve = (own: Writers, before: BrowserStoreState) => {
    if (own.recovery.pending()) return
    own.lostPins = sidebarText(before, browser.tabs, "Pins")
    own.recovery.changed()
  }

  const changed: TabPersistence["changed"] = (profile, change) => {
    const own = writers.get(profile.id)
    if (own === undefined || !isSettled()) return
    if (change?.pinsBefore !== undefined) preserve(own, change.pinsBefore)
    if (change === undefined || change.tabs) own.sidebar.changed()
    if (change?.closed) own.closed.changed()
  }

  /** Damaged files that were kept hold pages and visits too. */
  const removeSetAside = Effect.fnUntraced(function* ({ dir }: ProfileRecord) {
    const files = [savedHistory, savedTabs, savedClosedTabs].map(({ name }) => join(dir, name))
    for (const entry of yield* storage.list(dir)) {
      if (files.some((file) => isSetAside(file, entry))) yield* storage.remove(join(dir, entry))
    }
  })

  const erase: TabPersistence["erase"] = (profile, files) =>
    Effect.suspend(() => {
      const own = writers.get(profile.id)
      if (own === undefined) return Effect.succeed(profile.private)
      if (files === "History") return own.history.erase
      return Effect.forEach([own.history, own.sidebar, own.closed], (writer) => writer.erase).pipe(
        Effect.tap(removeSetAside(profile)),
        Effect.map((done) => done.every(Boolean)),
      )
    })

  const checkpoint = Effect.suspend(() =>
    Effect.forEach(
      browser.profiles.all.filter((profile) => !profile.private),
      (profile) => writers.get(profile.id)?.sidebar.checkpoint ?? Effect.succeed(false),
    ),
  ).pipe(Effect.map((landed) => landed.every(Boolean)))

  const flush = () => {
    for (const profile of browser.profiles.all) {
      const own = writers.get(profile.id)
      if (own === undefined) continue
      own.recovery.flush()
      own.sidebar.flush()
      own.closed.flush()
      if (own.history.pending()) own.history.flush()
    }
  }

  /** Shows the pictures that tabs still need and removes the others. */
  const restoreSnapshots = Effect.fnUntraced(function* (profile: ProfileRecord, urls: ReadonlyArray<string>) {
    const folder = join(profile.dir, SNAPSHOT_DIR)
    const names = yield* storage.list(folder)
    const unused = new Set(unusedSnapshots(names, urls))
    browser.pictures.snapshots.found(
      profile.dir,
      names.filter((name) => !unused.has(name)),
    )
    yield* Effect.forkIn(
      Effect.forEach(unused, (name) => storage.remove(join(folder, name)), { discard: true }),
      profile.scope,
    )
  })

  const restore = Effect.fn("TabPersistence.restore")(function* (profile: ProfileRecord) {
    const { value: entries, whole } = yield* loadJudged(storage, profile.dir, savedTabs)
    const closed = yield* loadClosedTabs(storage, profile.dir)
    yield* restoreSnapshots(
      profile,
      entries.filter(isSavedTab).map(({ url }) => url),
    )
    const own = writers.get(profile.id)
    own?.sidebar.restored(savedTabs.write(entries))
    own?.closed.restored(closedText(closed))
    restoreTabs(profile, entries, closed, browser.tabs)
    return whole
  })

  const finishRestoring = () => {
    restoring = false
    for (const profile of browser.profiles.all) changed(profile)
  }

  return {
    register: (profile) => Scope.provide(register(profile), profile.scope),
    changed,
    cosmetic: (profile) => {
      if (isSettled()) writers.get(profile.id)?.sidebar.changed(true)
    },
    historyChanged: (profile) => writers.get(profile.id)?.history.changed(),
    erase,
    checkpoint,
    flush,
    restore,
    finishRestoring,
  }
}
