import type * as fs from "node:fs"
import { makeBrowserStore } from "@ferrune/browser-state"
import type { PageHistory } from "@ferrune/engine"
import { type ProfileId, TabId, type TabZone } from "@ferrune/protocol"
import { Effect, Scope } from "effect"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { makeSnapshots } from "../storage/snapshots.ts"
import { openStorage } from "../storage/storage-fixture.ts"
import type { NewPage } from "../tabs/opening.ts"
import type { Tabs } from "../tabs.ts"
import { profileDir } from "./profile-files.ts"
import { makeTabPersistence, type PersistedBrowser } from "./tab-persistence.ts"

export const historyOver = (...urls: ReadonlyArray<string>): PageHistory => ({
  entries: urls.map((url) => ({ url, title: url, state: "scrolled" })),
  index: urls.length - 1,
})

/** One run of a browser that has tabs and profiles but no pages, over the files in the folder. */
export const startRun = Effect.fnUntraced(function* (folder: string, ids: ReadonlyArray<ProfileId>, disk?: typeof fs) {
  const storage = yield* openStorage(disk)
  const records = new Map<TabId, TabRecord>()
  let closing = false

  const makeRecord = (profile: ProfileRecord, page: NewPage) => {
    const id = TabId.make(`${records.size + 1}`)
    const { url, title = "", favicon = null, name = null } = page
    const tab = { id, profile, url, title, favicon, name, history: null, committed: null, view: null }
    const record = { ...tab, lastShown: 0 } as TabRecord
    records.set(id, record)
    return record
  }

  const addTab: Tabs["add"] = (profile, zone, page, index = zone === "Today" ? 0 : Infinity) => {
    const tab = makeRecord(profile, page)
    profile.dispatch({ _tag: "Insert", id: tab.id, zone, index })
    return tab
  }

  const addTabs: Tabs["addAll"] = (profile, pages, arranged) => {
    const made = pages.map((page) => ({ zone: page.zone, tab: makeRecord(profile, page) }))
    const rows = made.map(({ zone, tab }) => ({ id: tab.id, zone }))
    profile.dispatch({ _tag: "InsertAll", rows, tree: arranged(made.map(({ tab }) => tab)) })
    return made.map(({ tab }) => tab)
  }

  const tabs: PersistedBrowser["tabs"] = {
    get: (id) => records.get(id),
    groups: [],
    groupOf: (id) => tabs.groups.find((group) => group.tabs.includes(id)),
    addAll: addTabs,
  }
  const browser: PersistedBrowser = {
    storage,
    tabs,
    profiles: {
      get all() {
        return profiles
      },
    },
    window: { tearingDown: () => closing },
    pictures: { snapshots: makeSnapshots() },
  }
  const persistence = makeTabPersistence(browser)

  const addProfile = Effect.fnUntraced(function* (id: ProfileId) {
    const store = makeBrowserStore((change) => persistence.changed(profile, change))
    const profile = {
      id,
      private: id.startsWith("private-"),
      dir: profileDir(folder, id),
      history: [],
      dispatch: store.dispatch,
      scope: yield* Scope.fork(yield* Effect.scope),
    } as unknown as ProfileRecord
    for (const part of ["order", "pinnedTree", "activeTabId", "splits", "closed"] as const)
      Object.defineProperty(profile, part, { get: () => store.state[part] })
    if (!profile.private) yield* storage.makeDirectory(profile.dir)
    yield* persistence.register(profile)
    return profile
  })
  const profiles: ReadonlyArray<ProfileRecord> = yield* Effect.forEach(ids, addProfile)
  const wholes = yield* Effect.forEach(profiles, persistence.restore)
  persistence.finishRestoring()

  return {
    tabs,
    addTab,
    persistence,
    profiles,
    /** Whether each profile's sidebar was whole. */
    wholes,
    urls: (profile: ProfileRecord, zone: TabZone) =>
      profile.order.filter((row) => row.zone === zone).map((row) => tabs.get(row.id)?.url),
    quit: () => {
      persistence.flush()
      closing = true
    },
  }
})
