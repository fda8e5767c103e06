/*
 * Tests how profiles are started, shown, cleared, retired and offered in their menu, over a
 * storage in memory and sessions that note what they are told. keepProfiles puts these into the
 * test browser and returns the notes together with a switch that makes clearings and checkpoints
 * fail. A later start is imitated by building the clearing operations afresh over the same map of
 * files. Forked work moves on during browser.pass, so a test calls it before it looks at what such
 * work did.
 */
import type { MenuItem, Session, SessionOptions } from "@ferrune/engine"
import { SessionFailed } from "@ferrune/engine"
import {
  type ArchivedTab,
  ArchivedTabId,
  type BrowserUpdate,
  type BrowsingData,
  type HistoryEntry,
  ProfileId,
} from "@ferrune/protocol"
import { Effect, Stream } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, type TestBrowser } from "../browser-fixture.ts"
import { commanding, publishing } from "../state/state-fixture.ts"
import type { FakePage } from "../tabs/fake-page.ts"
import { makeClearing } from "./clearing.ts"
import { makePendingClearings } from "./pending-clearings.ts"
import { NOTHING_SAVED } from "./profile-record.ts"
import { type ProfileMeta, readProfiles } from "./saved-profiles.ts"

interface Run {
  readonly sessions: Array<SessionOptions>
  readonly cleared: Array<string>
  /** What was written, by the name of its file. */
  readonly files: Map<string, string>
  /**
   * Looked at when a clearing, an erase or a checkpoint runs, so a test can flip it halfway and
   * keep its sessions.
   */
  failing: boolean
}

/** Adds the profiles over a storage in memory and sessions that only note what they are told. */
const keepProfiles = (browser: TestBrowser, files = new Map<string, string>()): Run => {
  const run: Run = { sessions: [], cleared: [], files, failing: false }
  const nameOf = (file: string) => file.slice(browser.userData.length + 1)
  // Suspended because the effects for cookies and cache are built once, together with their
  // session. Without it they would keep the value that failing had at that moment.
  const clear = (options: SessionOptions, what: string) =>
    Effect.suspend(() => {
      if (run.failing) return Effect.fail(new SessionFailed({ cause: "busy" }))
      run.cleared.push(`${options.profile} ${what}`)
      return Effect.void
    })
  const storage: Partial<TestBrowser["storage"]> = {
    list: () => Effect.succeed([]),
    load: (file) => Effect.sync(() => files.get(nameOf(file))),
    // Map.set returns the map, which is truthy, so a save reports success even while failing is
    // set.
    save: (file, text) => Effect.sync(() => Boolean(files.set(nameOf(file), text))),
    // Noted by the path alone, without a profile id in front, and done even while failing is set.
    removeDirectory: (folder) => Effect.sync(() => void run.cleared.push(nameOf(folder))),
  }
  const createSession = (options: SessionOptions) =>
    Effect.sync(() => {
      run.sessions.push(options)
      const extensions = {
        // Every session made here holds this one extension, which is why "blocker" turns up both
        // among the pins and among what a retired profile uninstalls.
        list: () => [{ id: "blocker", name: "Blocker", version: "1" }],
        // Doesn't look at failing, so an uninstall is noted even when clearing the data fails.
        uninstall: (id: string) => run.cleared.push(`${options.profile} ${id}`),
        changes: Stream.never,
        sidePanels: Stream.never,
        popups: Stream.never,
      }
      return {
        profile: options.profile,
        extensions,
        ready: Effect.void,
        clearData: () => clear(options, "data"),
        clearSiteData: clear(options, "cookies"),
        clearCache: clear(options, "cache"),
      } as unknown as Session
    })
  Object.assign(browser.storage, storage)
  Object.assign(browser.engine, { createSession })
  Object.assign(browser.archives, { open: () => Effect.void })
  Object.assign(browser.persistence, {
    register: () => Effect.void,
    // Persistence tells of a failure by answering false, whereas the clearing of a session fails
    // with SessionFailed.
    erase: () => Effect.sync(() => !run.failing),
    checkpoint: Effect.promise(async () => !run.failing),
  })
  return run
}

/**
 * Sends a copy of home under another id through readProfiles, so the result has the shape that a
 * saved file gives. It may use home before its declaration because it is called only once the
 * module has loaded.
 */
const meta = (id: string): ProfileMeta =>
  readProfiles(JSON.stringify({ profiles: [{ ...home, id }] }), home.themeId).profiles[0]!
const home = readProfiles(undefined, "vesk" as never).profiles[0]!

const ids = (browser: TestBrowser) => browser.profiles.all.map(({ id }) => id)

const ALL: BrowsingData = { range: "AllTime", history: true, cookies: true, cache: true, downloads: true }

it(
  "pins every extension of a profile that never chose any, once",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    const { owner, ready } = yield* browser.profiles.start(meta("office"))
    yield* ready
    expect(owner.pinned).toEqual(new Set(["blocker"]))
    expect(run.files.get("profiles/office/extensions.json")).toBe('{"pinned":["blocker"]}')
    // An empty list is a choice as well: it says that every pin was taken away, so the next start
    // must not pin everything again.
    run.files.set("profiles/office/extensions.json", '{"pinned":[]}')
    const again = yield* browser.profiles.start(meta("office"))
    yield* again.ready
    expect(again.owner.pinned).toEqual(new Set())
    browser.profiles.select(again.owner)
    browser.profiles.toggleExtensionPinned("blocker")
    expect(browser.called("saveText")).toContainEqual([
      "saveText",
      "/user/profiles/office/extensions.json",
      '{"pinned":["blocker"]}',
    ])
  }),
)

it(
  "makes one private profile for two requests, which stays last and writes nothing",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    // The private profile has to take over these pins of the shown profile instead of pinning its
    // own extension, "blocker".
    browser.profiles.shown.pinned = new Set(["notes"])
    browser.profiles.openPrivate()
    // Asked again with no pass in between, so the first request may not have made its profile yet.
    // The look-up under the start permit then has to find it.
    browser.profiles.openPrivate()
    yield* browser.pass()
    // Made after the private profile, yet it must stand before it in the list.
    yield* browser.profiles.make(meta("office"), NOTHING_SAVED)
    const [, , secret] = browser.profiles.all
    expect(ids(browser)).toEqual(["default", "office", expect.stringMatching(/^private-[0-9a-f]{8}$/)])
    expect([browser.profiles.shown, secret?.pinned]).toEqual([secret, new Set(["notes"])])
    // The default profile was there before createSession was replaced, so the first session noted
    // is the private one.
    expect(run.sessions[0]).toMatchObject({
      storage: "Memory",
      extensionsPath: `/user/Private Extensions/${secret?.id}`,
      borrowedExtensionsPath: "/user/Extensions",
    })
    expect(browser.called("seal")).toEqual([["seal", `/user/profiles/${secret?.id}`]])
    expect(browser.overlays.shown).toEqual({ _tag: "Palette", mode: "NewTab" })
    // With false as the last argument the session is emptied but no folder is removed. Closing
    // through the menu, tested further down, removes the extensions folder as well.
    yield* browser.profiles.retire(secret!, browser.profiles.all[0], false)
    expect(run.cleared).toEqual(["data", "cache", "blocker"].map((what) => `${secret?.id} ${what}`))
    expect(run.files).toEqual(new Map())
  }),
)

it(
  "shows a profile without tabs with the interface focused, and the shown one not again",
  inBrowser(function* (browser) {
    keepProfiles(browser)
    const office = browser.addProfile("office")
    browser.overlays.replace({ _tag: "Find" } as never)
    // Selecting the profile that is already shown must leave the open overlay alone, while a real
    // switch closes it.
    browser.profiles.select(browser.profiles.shown)
    expect(browser.overlays.shown).not.toBeNull()
    browser.profiles.select(office)
    expect([browser.profiles.shown, browser.overlays.shown]).toEqual([office, null])
    // Belongs to the default profile while office is shown. Selecting the default profile must
    // then give the tab a view.
    const tab = browser.add("Today", "https://a.example/", browser.profiles.all[0])
    browser.profiles.all[0]?.dispatch({ _tag: "Select", id: tab.id })
    browser.profiles.select(browser.profiles.all[0]!)
    expect(tab.view).not.toBeNull()
  }),
)

it(
  "finishes deleting a profile at the next start when its data could not be cleared",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    const { owner } = yield* browser.profiles.start(meta("office"))
    browser.profiles.select(owner)
    const tab = browser.add("Today", "https://a.example/", owner)
    run.failing = true
    // Runs in a fiber of its own, since retiring waits for the answer to a question that the test
    // gives only further down.
    const retiring = browser.runFork(browser.profiles.retire(owner, browser.profiles.all[0], true))
    yield* browser.pass()
    expect([ids(browser), browser.profiles.shown.id, browser.tabs.has(tab.id)]).toEqual([["default"], "default", false])
    // Data and cache failed and are missing here. The uninstall and the removed folder went
    // through because they ignore failing.
    expect([browser.question()?.message, run.cleared]).toEqual([
      "Some browsing data could not be cleared",
      ["office blocker", "profiles/office"],
    ])
    browser.answer(0)
    yield* browser.pass()
    expect(retiring.pollUnsafe()).toBeDefined()

    run.failing = false
    // Emptied so that the next check sees the second attempt alone.
    run.cleared.length = 0
    // Imitates a restart: the list of pending clearings is made afresh instead of being carried
    // over from the failed attempt.
    Object.assign(browser.profiles, makeClearing(browser, makePendingClearings(browser)))
    yield* browser.profiles.finishClearing
    // The whole deletion runs again, including the uninstall and the folder that had gone through
    // before, so these steps must bear being repeated.
    expect([ids(browser), run.cleared]).toEqual([
      ["default"],
      ["office data", "office cache", "office blocker", "profiles/office"],
    ])
    expect(run.files.get("pending-clearings.json")).toBe("[]")
  }),
)

/**
 * The time also serves as the host name, so visits at different times have different addresses.
 */
const visit = (lastVisit: number): HistoryEntry => ({
  url: `https://${lastVisit}.example/`,
  title: "",
  favicon: null,
  lastVisit,
})

it(
  "clears the visits of the range and forgets every way back for all time",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    const { owner } = yield* browser.profiles.start(meta("office"))
    const tab = browser.add("Today", "https://a.example/", owner)
    const elsewhere = browser.add("Today", "https://a.example/")
    for (const one of [tab, elsewhere])
      one.history = { entries: [{ url: "https://before.example/", title: "" }], index: 0 }
    const HOUR = 3_600_000
    // The clock now stands at 10 hours, so the last hour begins at 9. The visit at 9.5 goes and
    // the one at 8.5 stays.
    yield* browser.pass(10 * HOUR)
    owner.history = [9.5, 8.5].map((hours) => visit(hours * HOUR))
    browser.profiles.clearBrowsingData(owner, { ...ALL, range: "LastHour", cache: false })
    yield* browser.pass()
    expect(owner.history).toEqual([visit(8.5 * HOUR)])
    // Clearing one hour leaves the tab its way back, which only a clearing for all time takes.
    expect([tab.history?.entries.length, run.cleared]).toEqual([1, ["office cookies"]])
    // Opens and closes a tab, so that owner.closed holds something for the next clearing to empty.
    browser.tabs.close(browser.add("Today", "https://b.example/", owner).id, true)
    browser.profiles.clearBrowsingData(owner, ALL)
    yield* browser.pass()
    // The tab called elsewhere lies in the default profile, so clearing office must not touch its
    // way back.
    expect([owner.history, tab.history, owner.closed, elsewhere.history?.entries.length]).toEqual([[], null, [], 1])
    // All time is passed on as minus infinity, a start that no moment comes before.
    expect(browser.called("forgetSince").map(([, since]) => since)).toEqual([9 * HOUR, Number.NEGATIVE_INFINITY])
    expect(run.files.get("pending-clearings.json")).toBe("[]")
  }),
)

it(
  "tells the interface that a clearing began and that it ended, however quick it is",
  inBrowser(function* (browser) {
    keepProfiles(browser)
    publishing(browser)
    const { owner } = yield* browser.profiles.start(meta("office"))
    browser.window.publish()
    yield* browser.pass(0)
    // Only downloads are left to clear, so the session has nothing to do and the beginning and the
    // end fall close together. Both must still be sent, in this order.
    browser.profiles.clearBrowsingData(owner, { ...ALL, history: false, cookies: false, cache: false })
    yield* browser.pass(16)
    const sent = (browser.window.ui.page as FakePage).sent.map(([, update]) => update as BrowserUpdate)
    // Keeps just the values of the clearing field; other updates, and changes without that field,
    // add nothing.
    expect(sent.flatMap((update) => (update._tag === "Changes" ? (update.fields.clearing ?? []) : []))).toEqual([
      "Clearing",
      "Cleared",
    ])
  }),
)

it(
  "clears at the next start what could not be cleared, and nothing more",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    const { owner } = yield* browser.profiles.start(meta("office"))
    run.failing = true
    browser.profiles.clearBrowsingData(owner, { ...ALL, history: false, cache: false })
    yield* browser.pass()
    expect(browser.question()?.detail).toBe("It will be cleared when Ferrune Browser starts the next time.")
    run.failing = false
    // Set after the failed clearing. History wasn't asked for, so this visit must outlast the next
    // start, as the cache does.
    owner.history = [visit(1)]
    Object.assign(browser.profiles, makeClearing(browser, makePendingClearings(browser)))
    yield* browser.profiles.finishClearing
    expect([run.cleared, owner.history, run.files.get("pending-clearings.json")]).toEqual([
      ["office cookies"],
      [visit(1)],
      "[]",
    ])

    // The span runs from 3 to 5, so of the visits at 6, 4 and 2 only the one at 4 is removed.
    // Visits made after the clearing was asked for are kept.
    const ended = { profile: "office", deleted: false, since: 3, until: 5, history: true, cookies: false, cache: false }
    run.files.set("pending-clearings.json", JSON.stringify([ended]))
    owner.history = [6, 4, 2].map(visit)
    yield* browser.profiles.finishClearing
    expect(owner.history).toEqual([6, 2].map(visit))
  }),
)

it(
  "lets go of an archived tab only when the sidebar's file holds it",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    const id = ArchivedTabId.make("1")
    const archived = { id, url: "https://a.example/", title: "A", favicon: null } as ArchivedTab
    const forgotten: Array<string> = []
    Object.assign(browser.archives, {
      // Goes on listing the tab even after forget was called, so the same id serves for the whole
      // test.
      of: () => ({ after: "12Hours", tabs: [archived] }),
      forget: (_: string, tab: string) => Effect.sync(() => forgotten.push(tab)),
    })
    // The checkpoint now answers false. The archive must keep its copy then, or a tab that never
    // reached the sidebar's file could be lost.
    run.failing = true
    browser.tabs.restoreArchived(id)
    // Asked again while the first request is under way, which must not open the tab twice.
    browser.tabs.restoreArchived(id)
    yield* browser.pass()
    expect([browser.idsIn("Today").length, forgotten]).toEqual([1, []])
    run.failing = false
    browser.tabs.restoreArchived(id)
    yield* browser.pass()
    expect(forgotten).toEqual([id])
    commanding(browser)
    browser.commands.run({ _tag: "ForgetArchivedTab", id })
    yield* browser.pass()
    expect([browser.idsIn("Today").length, forgotten]).toEqual([2, [id, id]])
  }),
)

it(
  "offers to delete neither the default profile nor the last public one",
  inBrowser(function* (browser) {
    keepProfiles(browser)
    // Opens the menu and turns its items into text. Separators have no label and drop out, the
    // header stays first, and an item that can't be chosen gets a dash.
    const menuOf = (id: string) => {
      browser.profiles.showMenu(id as never, 1, 2)
      const items = browser.called("popup").at(-1)?.[1] as ReadonlyArray<{ label?: string; enabled?: boolean }>
      return items.flatMap(({ label, enabled }) =>
        label === undefined ? [] : [`${label}${enabled === false ? " –" : ""}`],
      )
    }
    const own = ["Edit Name and Icon…", "Edit Theme…"]
    browser.addProfile("office", { name: "Office" })
    browser.addProfile("private-1", { name: "Private", private: true })
    expect(menuOf("default")).toEqual(["Profile default", ...own, "Delete Profile… –"])
    expect(menuOf("office")).toEqual(["Office", ...own, "Delete Profile…"])
    expect(menuOf("private-1")).toEqual(["Private", "Close Private Profile"])
    // Takes the default profile out, which leaves office as the only public one beside the private
    // one, so deleting it must be turned off.
    browser.profiles.all = browser.profiles.all.slice(1)
    expect(menuOf("office").at(-1)).toBe("Delete Profile… –")
  }),
)

it(
  "does with a profile what its menu says, whichever is shown",
  inBrowser(function* (browser) {
    const run = keepProfiles(browser)
    yield* browser.profiles.start(meta("office"))
    browser.profiles.openPrivate()
    yield* browser.pass()
    const secret = browser.profiles.shown.id
    // Opens the menu of the profile and runs the item with this label, whether it is enabled or
    // not, then lets the forked work go on.
    const choose = (id: ProfileId, label: string) => {
      browser.profiles.showMenu(id, 1, 2)
      const items = browser.called("popup").at(-1)?.[1] as ReadonlyArray<MenuItem>
      for (const item of items) if (item._tag === "Action" && item.label === label) item.run()
      return browser.pass()
    }
    const office = ProfileId.make("office")
    yield* choose(office, "Edit Name and Icon…")
    expect(browser.overlays.shown).toMatchObject({ _tag: "EditProfile", id: office })
    // The theme editor must open on office, so office has to be shown first.
    yield* choose(office, "Edit Theme…")
    expect([browser.profiles.shown.id, browser.overlays.shown?._tag]).toEqual([office, "ThemeEditor"])
    // Refuses once, so the first attempt to close the private profile leaves it in the list and
    // the second goes through.
    vi.spyOn(browser.tabs, "mayClose").mockResolvedValueOnce(false)
    yield* choose(secret, "Close Private Profile")
    expect(ids(browser)).toContain(secret)
    yield* choose(secret, "Close Private Profile")
    expect([ids(browser), browser.called("forgetPrivate")]).toEqual([["default", office], [["forgetPrivate", secret]]])
    expect(run.cleared).toContain(`Private Extensions/${secret}`)
    // Shows the default profile, so that office is deleted while another one is shown.
    browser.profiles.select(browser.profiles.all[0]!)
    yield* choose(office, "Delete Profile…")
    browser.answer(0)
    yield* browser.pass()
    expect([ids(browser), run.cleared.at(-1)]).toEqual([["default"], "profiles/office"])
  }),
)
