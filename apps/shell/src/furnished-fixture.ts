/*
 * Fills a test browser with sample content, so that its commands have something to act on.
 * `furnish` first changes the desktop, session, storage and extensions in place to give fixed
 * answers, then opens the archive, starts the features, and last adds tabs, folders and page
 * history. That order matters: the archive and the features are given the changed storage, so they
 * must be built after `standIns` has run. What comes back is the `send` function that `listen`
 * makes.
 */
import { fileURLToPath } from "node:url"
import { Desktop, UiHost } from "@ferrune/engine"
import {
  BoostId,
  emptyBoost,
  FolderId,
  folderNode,
  GroupId,
  LiveFolderId,
  ONE_PASSWORD_MOD,
  PRESET_THEMES,
  tabNode,
} from "@ferrune/protocol"
import { Effect, Scope, Stream } from "effect"
import { pageOf, type TestBrowser } from "./core/browser-fixture.ts"
import { commanding, listen } from "./core/state/state-fixture.ts"
import { savedArchive } from "./core/storage/archive.ts"
import { ArchiveStore } from "./core/storage/archive-store.ts"
import { savedTelemetry } from "./core/storage/saved-settings.ts"
import { Storage } from "./core/storage/storage.ts"
import { savedDownloads } from "./features/downloads/saved-downloads.ts"
import { makeFeatures } from "./features/features.ts"
import { Feedback } from "./features/feedback/feedback.ts"
import { savedMods } from "./features/mods/saved-mods.ts"
import { Updater } from "./features/updates/native-updater.ts"
import { makeTelemetry } from "./features/usage/telemetry.ts"
import { Telemetry } from "./features/usage/telemetry-service.ts"

/**
 * The third preset theme. The `!` only quiets the type check: with fewer than three presets,
 * reading `id` would throw as soon as this module is imported.
 */
export const SECOND_THEME = PRESET_THEMES[2]!.id

/** A file that is there. */
export const DOWNLOADED = fileURLToPath(import.meta.url)

/**
 * The part that both entries below share. Its path is this module's own file, so a check that the
 * file exists on disk succeeds for either of them.
 */
const download = { url: "https://files.test/", receivedBytes: 1, totalBytes: 2, startedAt: 0, path: DOWNLOADED }
/**
 * What the storage gives back, keyed by bare file name without a folder. The mods go through their
 * own `write`, while the downloads and the archive are spelled out as JSON and so have to be kept
 * in step with what their readers accept.
 */
const FILES: Readonly<Record<string, string>> = {
  [savedDownloads.name]: JSON.stringify([
    { ...download, id: "whole", name: "picture.png", state: "Completed" },
    { ...download, id: "cut", name: "film.mp4", state: "Interrupted" },
  ]),
  [savedMods.name]: savedMods.write([
    {
      enabled: true,
      manifest: {
        manifestVersion: 1,
        id: "notes",
        name: "Notes",
        sidebar: { rows: [{ text: "All", url: "https://notes.test/all" }] },
        ui: { source: "<p>", sidebar: { height: 48 }, commands: [{ id: "write", title: "Write", height: 48 }] },
      },
    },
    { enabled: true, manifest: ONE_PASSWORD_MOD },
  ]),
  [savedArchive.name]: JSON.stringify({
    after: "12Hours",
    tabs: [{ id: "old", url: "https://old.test/", title: "Old", favicon: null, archivedAt: 0, reason: "Archived" }],
  }),
}

/** Functions that note that they were called, as before, and now answer that. */
const answering = <Thing extends object>(thing: Thing, answers: { readonly [Name in keyof Thing]?: unknown }) => {
  // The functions are replaced on the object itself, so code that already holds the object gets
  // the new answers too.
  for (const [name, answer] of Object.entries(answers)) {
    // Fetched before the replacement below, or the new function would call itself without end. It
    // is later called without its object, so it must not depend on `this`.
    const noted = Reflect.get(thing, name) as (...values: ReadonlyArray<unknown>) => void
    // The old function still runs first and its own result is dropped. One answer serves each
    // call: two calls of `writeText` get the same resolved promise.
    Reflect.set(thing, name, (...values: ReadonlyArray<unknown>) => {
      noted(...values)
      return answer
    })
  }
}

/**
 * Changes the objects that the browser already holds instead of making new ones, so it has to run
 * before anything reads a value from them and keeps it.
 */
const standIns = (browser: TestBrowser) => {
  const { desktop, storage } = browser
  const { session } = browser.profiles.shown
  const { extensions } = session
  // Shared by the two effects below. Both look at it when they run, not when they are made, so
  // `isDefaultBrowser` gives false until `makeDefaultBrowser` has run, and true from then on.
  let isDefault = false
  Object.assign(desktop, {
    path: (folder: string) => `/user/${folder}`,
    resourcesPath: "/resources",
    prefersReducedMotion: () => true,
    isDefaultBrowser: Effect.sync(() => isDefault),
    makeDefaultBrowser: Effect.sync(() => {
      isDefault = true
    }),
  })
  Object.assign(session, { ready: Effect.void, clearSiteData: Effect.void })
  Object.assign(browser.engine, { createSession: () => Effect.succeed(session) })
  answering(desktop, { writeText: Promise.resolve(true), writePng: Effect.void })
  Object.assign(storage, {
    // Cuts the path after its last slash: `/user/userData/x.json` is looked up as `x.json`. A path
    // without a slash gives -1 + 1 = 0 and is looked up whole. A name that `FILES` lacks loads as
    // undefined.
    load: (file: string) => Effect.succeed(FILES[file.slice(file.lastIndexOf("/") + 1)]),
    read: () => Effect.undefined,
    list: () => Effect.succeed([]),
  })
  Object.assign(extensions, {
    list: () => [{ id: "blocker", origin: "chrome-extension://blocker", name: "Blocker", version: "1" }],
    // Has to agree with `list` above: an id added there must be accepted here too.
    has: (id: string) => id === "blocker",
    provider: () => ({ id: "passwords", setupPage: "", helpUrl: "" }),
    changes: Stream.never,
    sidePanels: Stream.never,
    popups: Stream.never,
  })
  // An install never ends, so what waits for it stays waiting until it is interrupted. Both
  // functions must already exist on `extensions`, since `answering` calls the old ones.
  answering(extensions, { activate: Effect.void, install: Effect.never })
}

const addFeatures = Effect.fnUntraced(function* (browser: TestBrowser) {
  const { desktop, runFork, storage, uiHost } = browser
  const telemetry = yield* makeTelemetry({
    reports: false,
    endpoint: "",
    version: "1.0.0",
    runtimes: {},
    places: { userData: "", app: "", home: "" },
    load: Effect.succeed(savedTelemetry.read(undefined)),
    save: () => Effect.void,
    holdQuit: () => {},
    runFork,
  })
  // An updater that stays idle. `onChange` still has to return a function, for that is how its
  // caller stops listening.
  const updater = {
    state: () => ({ version: "", status: { _tag: "Idle" }, manual: false }) as const,
    onChange: () => () => {},
    setBetaUpdates: () => {},
    check: () => {},
    restart: () => {},
  }
  const features = yield* makeFeatures(browser, browser.services).pipe(
    Effect.provideService(Desktop, desktop),
    Effect.provideService(Storage, storage),
    Effect.provideService(Telemetry, telemetry),
    Effect.provideService(UiHost, uiHost),
    Effect.provideService(Updater, updater),
    Effect.provide(Feedback.disabled),
  )
  // Copies the features into the object that `browser.asked` already is, so that whoever holds it
  // finds them. This comes before the profile starts, in case starting it asks for one.
  Object.assign(browser.asked, features)
  yield* features.features.startProfile(browser.profiles.shown)
})

/** Tabs get their ids in the order in which they are added. */
const fill = Effect.fnUntraced(function* (browser: TestBrowser) {
  const { shown } = browser.profiles
  browser.add("Favorite", "https://favorite.test/")
  const filed = browser.add("Pinned", "https://filed.test/")
  const pinned = browser.add("Pinned", "https://pinned.test/")
  const folder = folderNode(FolderId.make("folder"), "Work", [tabNode(filed.id)])
  const other = folderNode(FolderId.make("other"), "Fun", [])
  // The tree names both pinned tabs: the filed one inside the first folder, the other one beside
  // the folders. The second folder stays empty, so there is one of each kind.
  shown.dispatch({ _tag: "SetPinned", tree: [folder, other, tabNode(pinned.id)] })
  const behind = browser.tabs.open(shown, "https://behind.test/", true, "Today")
  pageOf(behind).load("https://behind.test/next")
  // The group refers to the tab by id, so the tab has to be opened first.
  browser.tabs.groups = [{ id: GroupId.make("group"), name: "", color: "Blue", collapsed: false, tabs: [behind.id] }]
  const page = pageOf(browser.tabs.open(shown, "https://shown.test/1", true, "Today"))
  // The tab opens at 1, then loads 2 and 3. The step back below leaves it at 2, with one page to
  // go back to and one to go forward to.
  for (const place of [2, 3]) page.load(`https://shown.test/${place}`)
  page.goBack()
  shown.boosts = [emptyBoost(BoostId.make("boost"), "behind.test")]
  shown.liveFolders = [
    {
      id: LiveFolderId.make("pulls"),
      profile: shown.id,
      source: "GitHubPullRequests",
      name: "Pull Requests",
      collapsed: false,
      status: "Ready",
      error: null,
      items: [
        {
          url: "https://pulls.test/1",
          title: "Draw the huts",
          repository: "me/atlas",
          number: 1,
          role: "Author",
          draft: false,
        },
      ],
    },
  ]
  yield* browser.pass()
})

/** A browser with all its features, and with something in it for each of its commands. Gives what a document sends them by. */
export const furnish = Effect.fnUntraced(function* (browser: TestBrowser) {
  browser.addProfile("second", { themeId: SECOND_THEME })
  commanding(browser)
  standIns(browser)
  const archives = yield* Effect.provide(ArchiveStore, ArchiveStore.layer).pipe(
    Effect.provideService(Storage, browser.storage),
  )
  Object.assign(browser.archives, archives)
  yield* archives.open(browser.profiles.shown.id, browser.profiles.shown.dir)
  const send = listen(browser)
  // The features belong to the browser's scope, so they outlive this call and end with the
  // browser.
  yield* Scope.provide(addFeatures(browser), browser.scope)
  yield* fill(browser)
  return send
})
