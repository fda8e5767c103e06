import {
  DEFAULT_PROFILE_ID,
  DEFAULT_THEME,
  DEFAULT_THEME_ID,
  type SyncRequest,
  type TabId,
  ThemeId,
} from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, type TestBrowser } from "../../core/browser-fixture.ts"
import { listen } from "../../core/state/state-fixture.ts"
import { openStorage } from "../../core/storage/storage-fixture.ts"
import { configured } from "./files.ts"
import { type Item, itemKey } from "./items.ts"
import { reconcile } from "./journal.ts"
import type { Restored } from "./losses.ts"
import { folders, keeper, PASSPHRASE } from "./sync-fixture.ts"
import { SyncHost } from "./sync-host.ts"
import { listenForSync, wireSync } from "./sync-wiring.ts"
import { connect, resume } from "./vault.ts"

// Each test derives keys, which is slow on purpose.
vi.setConfig({ testTimeout: 60_000 })

const WHOLE: Restored = { profiles: true, themes: true, layout: true, sidebarsMissing: new Set() }
const CREATE: SyncRequest = { _tag: "Create", passphrase: PASSPHRASE }
const NOW: SyncRequest = { _tag: "Now" }

/** This browser and a second device, with a folder between them. */
const share = (browser: TestBrowser) => {
  const at = folders()
  Object.assign(browser, { userData: at("here") })
  Object.assign(browser.persistence, { checkpoint: Effect.succeed(true) })
  const host: SyncHost = { ...keeper, dropbox: () => undefined, openSettings: false, choose: async () => at("shared") }

  const start = Effect.fnUntraced(function* (restored = WHOLE, over: Partial<SyncHost> = {}) {
    Object.assign(browser, { storage: yield* Effect.scoped(openStorage()) })
    return yield* Effect.provideService(wireSync(browser, restored), SyncHost, { ...host, ...over })
  })

  /** The other device changes what is shared, and tells what that is then. */
  const elsewhere = (change = (item: Item): Item | ReadonlyArray<Item> => item) =>
    Effect.promise(async () => {
      const root = at("there")
      const session = await ((await configured(root))
        ? resume(root, keeper)
        : connect(root, keeper, at("shared"), PASSPHRASE, false))
      const known = reconcile(session, session.previous?.applied ?? [], 0)
      const previous = { entries: known.entries, applied: known.changes.flatMap(({ value }) => value ?? []) }
      const applied = previous.applied.flatMap(change)
      await session.commit({ entries: reconcile({ ...session, previous }, applied, 0).entries, applied })
      return applied
    })

  return { start, elsewhere }
}

const urlsOf = (items: ReadonlyArray<Item>) => items.flatMap((item) => (item._tag === "Pin" ? item.url : [])).sort()

it(
  "follows another device's pins, and keeps what stays on this one",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const [moved, local, renamed] = ["https://a.test/", "https://b.test/?token=1", "https://c.test/"].map((url) =>
      browser.add("Pinned", url),
    )
    Object.assign(moved!, { name: "Mine" })
    browser.add("Today", "https://today.test/")
    browser.add("Pinned", "https://hidden.test/", browser.addProfile("private-1", { private: true }))
    const sync = yield* start()
    yield* sync(CREATE)
    expect(urlsOf(yield* elsewhere())).toEqual(["https://a.test/", "https://c.test/"])

    yield* elsewhere((item) => {
      if (item._tag !== "Pin") return item
      return item.url === moved?.url ? { ...item, url: "https://new.test/" } : { ...item, name: "Theirs" }
    })
    yield* browser.pass(24 * 3_600_000)
    yield* sync(NOW)
    const pins = browser.idsIn("Pinned").map((id) => browser.tabs.get(id))
    expect(pins.map((tab) => tab?.url)).toEqual(["https://new.test/", local?.url, renamed?.url])
    expect([pins[2] === renamed, renamed?.name]).toEqual([true, "Theirs"])
    expect(browser.idsIn("Today")).toContain(moved?.id)
    expect([moved?.lastShown, moved?.name, moved?.syncId]).toEqual([browser.now(), null, undefined])
    expect(browser.profiles.shown.activeTabId).toBe(moved?.id)
    expect(browser.profiles.syncStatus).toEqual({
      connected: true,
      busy: false,
      lastSync: browser.now(),
      problem: null,
    })
  }),
)

it(
  "shares a pin under the address where it was pinned, wherever its page goes, also after a restart",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const tab = browser.add("Today", "https://mail.test/")
    browser.tabs.move(tab.id, "Pinned", 0)
    const sync = yield* start()
    tab.url = "https://mail.test/1"
    yield* sync(CREATE)
    for (const url of ["https://mail.test/2", "https://mail.test/login?code=3"]) {
      Object.assign(tab, { url, pinnedUrl: undefined })
      yield* elsewhere((item) => (item._tag === "AddressBar" ? { ...item, place: "TopBar" } : item))
      yield* sync(NOW)
      expect(urlsOf(yield* elsewhere())).toEqual(["https://mail.test/"])
    }
    yield* sync({ _tag: "Disconnect" })
    tab.pinnedUrl = undefined
    yield* sync({ _tag: "Join", passphrase: PASSPHRASE })
    expect(urlsOf(yield* elsewhere())).toEqual(["https://mail.test/"])
    expect([browser.idsIn("Pinned"), browser.idsIn("Today")]).toEqual([[tab.id], []])
  }),
)

it(
  "falls back to the default theme when another device deletes the one in use",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const themeId = ThemeId.make("custom-1")
    browser.profiles.themes = { themeId, themes: [{ ...DEFAULT_THEME, id: themeId, origin: "Custom" }] }
    browser.profiles.shown.themeId = themeId
    const sync = yield* start()
    yield* sync(CREATE)
    expect(browser.profiles.themes.themeId).toBe(themeId)
    yield* elsewhere((item) => (itemKey(item) === "theme/custom-1" ? [] : item))
    yield* sync(NOW)
    expect([browser.profiles.themes, browser.profiles.shown.themeId]).toEqual([
      { themeId: DEFAULT_THEME_ID, themes: [] },
      DEFAULT_THEME_ID,
    ])
  }),
)

it(
  "gets the pins of a damaged sidebar back instead of deleting them everywhere",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const { id, url } = browser.add("Pinned")
    yield* (yield* start())(CREATE)
    browser.profiles.shown.dispatch({ _tag: "Close", id, keep: false })
    const restarted = yield* start({ ...WHOLE, sidebarsMissing: new Set([DEFAULT_PROFILE_ID]) })
    yield* restarted(NOW)
    expect(urlsOf(yield* elsewhere())).toEqual([url])
    const [back] = browser.idsIn("Pinned")
    browser.profiles.shown.dispatch({ _tag: "Close", id: back!, keep: false })
    yield* restarted(NOW)
    expect(urlsOf(yield* elsewhere())).toEqual([])
  }),
)

it(
  "remembers over further starts that pins were lost, and what the user has deleted since",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const [lost, deleted, kept] = ["lost", "deleted", "kept"].map((name) =>
      browser.add("Pinned", `https://${name}.test/`),
    )
    const close = (id: TabId) => browser.profiles.shown.dispatch({ _tag: "Close", id, keep: false })
    yield* (yield* start())(CREATE)
    close(lost!.id)
    const unlock = () => Promise.reject(new Error("Locked"))
    yield* (yield* start({ ...WHOLE, sidebarsMissing: new Set([DEFAULT_PROFILE_ID]) }, { unlock }))(NOW)
    close(deleted!.id)
    // As in a backup from before the first exchange.
    kept!.syncId = undefined
    yield* (yield* start())(NOW)
    expect(urlsOf(yield* elsewhere())).toEqual([kept?.url, lost?.url])
    for (const id of browser.idsIn("Pinned")) close(id)
    yield* (yield* start())(NOW)
    expect(urlsOf(yield* elsewhere())).toEqual([])
  }),
)

it(
  "brings back what damaged files lost, but not over what the user has changed since, over all starts",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    const { shown } = browser.profiles
    const [one, two, three] = ["one", "two", "three"].map((name) => browser.add("Pinned", `https://${name}.test/`))
    Object.assign(shown, { name: "Bakery", icon: { _tag: "Emoji", emoji: "🥐" } })
    Object.assign(two!, { name: "Second" })
    browser.window.changeLayout({ confirmQuit: true })
    yield* (yield* start())(CREATE)

    // What the files had before.
    Object.assign(shown, { name: "Old", icon: { _tag: "Glyph", name: "home" } })
    Object.assign(two!, { name: null })
    browser.window.changeLayout({ confirmQuit: false })
    const unlock = () => Promise.reject(new Error("Locked"))
    const damaged = { profiles: false, themes: true, layout: false, sidebarsMissing: new Set([DEFAULT_PROFILE_ID]) }
    yield* (yield* start(damaged, { unlock }))(NOW)

    shown.name = "Mine"
    Object.assign(one!, { name: "First" })
    browser.tabs.move(three!.id, "Pinned", 0)
    yield* (yield* start({ ...WHOLE, themes: false }, { unlock }))(NOW)
    yield* (yield* start())(NOW)
    expect([shown.name, shown.icon, browser.window.prefs.confirmQuit]).toEqual([
      "Mine",
      { _tag: "Emoji", emoji: "🥐" },
      true,
    ])
    const pins = browser.idsIn("Pinned").map((id) => browser.tabs.get(id))
    expect(pins.map((tab) => [tab?.url, tab?.name])).toEqual([
      [three?.url, null],
      [one?.url, "First"],
      [two?.url, "Second"],
    ])
    expect(yield* elsewhere()).toContainEqual({ _tag: "Profile", id: shown.id, name: "Mine", icon: shown.icon })
  }),
)

it(
  "tells of failures, and shares nothing that isn't saved here or while the private profile is shown",
  inBrowser(function* (browser) {
    const { start, elsewhere } = share(browser)
    yield* (yield* start(WHOLE, { choose: async () => undefined }))(CREATE)
    expect(browser.profiles.syncStatus).toEqual({ connected: false, busy: false, lastSync: null, problem: null })
    const sync = yield* start()
    yield* sync({ ...CREATE, dropbox: true })
    expect(browser.profiles.syncStatus?.problem).toMatch(/^Création impossible/)
    yield* sync({ _tag: "Join", passphrase: PASSPHRASE })
    expect(browser.profiles.syncStatus?.problem).toMatch(/^Connexion impossible/)
    yield* sync(CREATE)

    const { url, profile } = browser.add("Pinned")
    browser.profiles.shown = browser.addProfile("private-1", { private: true })
    yield* sync(NOW)
    browser.profiles.shown = profile
    Object.assign(browser.persistence, { checkpoint: Effect.succeed(false) })
    yield* sync(NOW)
    expect(browser.profiles.syncStatus).toMatchObject({
      connected: true,
      problem: expect.stringMatching(/^Synchronisation imp/),
    })
    expect(urlsOf(yield* elsewhere())).toEqual([])

    Object.assign(browser.persistence, { checkpoint: Effect.succeed(true) })
    yield* sync(NOW)
    yield* sync({ _tag: "Disconnect" })
    expect(urlsOf(yield* elsewhere())).toEqual([url])
    yield* start()
    expect(browser.profiles.syncStatus?.connected).toBe(false)
  }),
)

it(
  "takes sync requests from the open settings of a public profile alone",
  inBrowser(function* (browser) {
    const send = listen(browser)
    const requests: Array<unknown> = []
    listenForSync(browser, (request) => Effect.sync(() => void requests.push(request)))
    const asked = { page: browser.window.overlayView.page, payload: { _tag: "Now" } }
    yield* send("vesk:sync", asked)
    browser.overlays.open({ _tag: "Settings", section: "Profiles" })
    const wrongs = [
      { page: browser.window.ui.page },
      { fromMainFrame: false },
      { fromUiDocument: false },
      { payload: { _tag: "Join", passphrase: "short" } },
    ]
    for (const wrong of wrongs) yield* send("vesk:sync", { ...asked, ...wrong })
    const profile = browser.profiles.shown
    browser.profiles.shown = browser.addProfile("private-1", { private: true })
    yield* send("vesk:sync", asked)
    expect(requests).toEqual([])
    browser.profiles.shown = profile
    yield* send("vesk:sync", asked)
    expect(requests).toEqual([asked.payload])
  }),
)
