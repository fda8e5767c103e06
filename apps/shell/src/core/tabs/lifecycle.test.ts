/*
 * Checks how pages are chosen to sleep, freeze or resume, and how idle or cleared tabs reach the
 * archive. The first tests call the planning functions with plain candidates and a clock at 0. The
 * others run a whole browser with fake pages, move its clock by hours and replace the archive,
 * memory or page methods where a certain outcome is needed. A tab whose `view` is null counts as
 * asleep.
 */
import { type ArchiveAfter, type MemorySaver, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../browser-fixture.ts"
import { type LifecycleCandidate, lifecyclePolicy, planTabLifecycle, sleepOrder } from "./memory-saver.ts"

const GIB = 1024 ** 3
const MINUTE = 60_000
const HOUR = 60 * MINUTE

/**
 * Tests plan with the time at 0, so a page shown 50 minutes ago has a `lastShown` of -3,000,000.
 * Unless overridden it is idle, in the background and unable to freeze.
 */
const page = (id: string, minutesAgo: number, over: Partial<LifecycleCandidate> = {}): LifecycleCandidate => ({
  id: TabId.make(id),
  state: "Background",
  lastShown: -minutesAgo * MINUTE,
  busy: false,
  canFreeze: false,
  ...over,
})

// The saver being off lifts the budget while memory suffices, but with 0.9 of 8 GiB available the
// budget is 6 all the same, and with 0.3 it falls to 3.
it.each([
  [{ total: 4 * GIB }, "Balanced", { budget: 6, idle: HOUR / 2, limit: 2 }],
  [undefined, "Balanced", { budget: 12, idle: HOUR, limit: 2 }],
  [{ total: 32 * GIB }, "Balanced", { budget: 48, idle: 2 * HOUR, limit: 2 }],
  [{ total: 8 * GIB }, "Maximum", { budget: 6, idle: HOUR / 2, limit: 4 }],
  [{ total: 8 * GIB }, "Off", { budget: Number.POSITIVE_INFINITY, limit: 2 }],
  [{ total: 8 * GIB, available: 0.9 * GIB }, "Off", { budget: 6, grace: 2 * MINUTE, limit: 4 }],
  [{ total: 8 * GIB, available: 0.3 * GIB }, "Off", { budget: 3, grace: MINUTE, limit: 6 }],
] as const)("with memory %j and the saver on %s allows %j", (memory, saver, policy) => {
  // Compares just the fields that a row names, so a row may leave out `idle` or `grace`.
  expect(lifecyclePolicy(memory, saver)).toMatchObject(policy)
})

it("puts the pages to sleep that are out of view the longest and hold the most", () => {
  // The big page goes before the small one although it was seen ten minutes later, because it
  // holds a whole GiB. Between the two tiny pages, age decides.
  const pages = [page("small", 50, { memory: 1 }), page("big", 40, { memory: GIB }), page("new", 10, { memory: 2 })]
  expect(sleepOrder(pages).map(({ id }) => id)).toEqual(["big", "small", "new"])

  // Page 0 was shown 20 minutes ago and page 13 seven minutes ago, so the two longest out of view
  // go. With twelve pages in all, none has to.
  const many = [page("shown", 0, { state: "Active" }), ...Array.from({ length: 14 }, (_, at) => page(`${at}`, 20 - at))]
  expect(planTabLifecycle(many, 0).sleep).toEqual(["0", "1"])
  expect(planTabLifecycle(many.slice(0, 12), 0).sleep).toEqual([])
})

it("leaves pages alone that are busy or were just shown, and freezes the others that can", () => {
  // One page for each outcome: a busy one and one seen four minutes ago are left alone, a frozen
  // one that became busy resumes, a calm one freezes, one already frozen is not listed again, and
  // one that cannot freeze sleeps after an hour.
  const pages = [
    page("busy", 500, { busy: true }),
    page("new", 4),
    page("thawing", 500, { busy: true, state: "Frozen" }),
    page("calm", 10, { canFreeze: true }),
    page("frozen", 11, { canFreeze: true, state: "Frozen" }),
    page("idle", 60),
  ]
  expect(planTabLifecycle(pages, 0)).toEqual({ sleep: ["idle"], freeze: ["calm"], resume: ["thawing"] })
})

it(
  "puts idle pages to sleep, but none that is shown, driven or holds unsaved input",
  inBrowser(function* (browser) {
    const open = (url: string) => browser.tabs.open(browser.profiles.shown, url, true, "Today")
    const [idle, draft, driven, shown] = ["a", "b", "c", "d"].map((name) => open(`https://${name}.test/`))
    yield* browser.pass()
    pageOf(draft).busy = true
    browser.tabs.setAgent({ clients: 1, driving: [driven!.id] })
    yield* browser.pass(2 * HOUR)
    // No page here was touched, so `manage` puts them to sleep before it returns and the views can
    // be read at once.
    const asleepAfter = (memorySaver: MemorySaver) => {
      browser.window.prefs = { ...browser.window.prefs, memorySaver }
      browser.tabs.manage()
      return [idle, draft, driven, shown].map((tab) => tab?.view === null)
    }
    expect(asleepAfter("Off")).toEqual([false, false, false, false])
    expect(asleepAfter("Balanced")).toEqual([true, false, false, false])
    // The history outlives the page, so the tab can be restored where it was.
    expect(idle?.history?.entries).toHaveLength(1)
    // It is idle only from now on.
    browser.tabs.select(draft!.id)
    expect(asleepAfter("Balanced")).toEqual([true, false, false, false])
  }),
)

it(
  "neither puts to sleep nor archives what objects to being left, and keeps pages awake that may notify while there is memory",
  inBrowser(function* (browser) {
    const open = (url: string) => browser.tabs.open(browser.profiles.shown, url, true, "Today")
    // The fourth tab has no name here. Being opened last, it is the one shown and leaves the other
    // three in the background.
    const [drawing, read, chat] = ["a", "b", "c", "d"].map((name) => open(`https://${name}.test/`))
    browser.profiles.shown.decisions = [{ origin: "https://c.test", permission: "Notifications", setting: "Allow" }]
    yield* browser.pass()
    // Both pages count as touched and are therefore asked before they are left, but just the
    // drawing objects.
    for (const tab of [drawing, read])
      Object.assign(pageOf(tab), { isTouched: () => true, objectsToClosing: async () => tab === drawing })
    yield* browser.pass(3 * HOUR)
    browser.tabs.manage()
    // The pages answer through a promise, so the touched one is not asleep until time has passed.
    yield* browser.pass()
    expect([drawing, read, chat].map((tab) => tab?.view === null)).toEqual([false, true, false])
    // Memory is now short, so permission to notify no longer keeps the chat awake. The drawing
    // stays, because its objection still stands.
    Object.assign(browser.desktop, { memory: () => ({ total: 8 * GIB, available: 0.9 * GIB }) })
    browser.tabs.manage()
    yield* browser.pass()
    expect([drawing, chat].map((tab) => tab?.view === null)).toEqual([false, true])

    yield* browser.pass(12 * HOUR)
    browser.tabs.archiveIdle()
    yield* browser.pass()
    expect([drawing, read, chat].map((tab) => browser.tabs.has(tab!.id))).toEqual([true, false, false])
  }),
)

it(
  "archives idle Today tabs, each in its profile, once the archive is on the disk, but none in use",
  inBrowser(function* (browser) {
    const [old, draft] = [browser.add("Today", "https://old.test/"), browser.add("Today", "https://draft.test/")]
    const pin = browser.add("Pinned")
    // The draft is shown once and then left for a new tab, so it is its unsaved input that
    // protects it, not being in view.
    browser.tabs.select(draft.id)
    browser.tabs.select(browser.add("Today").id)
    yield* browser.pass()
    pageOf(draft).busy = true
    const other = browser.add("Today", "https://other.test/", browser.addProfile("other"))
    yield* browser.pass(12 * HOUR)

    const archived: Array<string> = []
    // Runs one round with a given age limit. `landed` decides whether the replaced archive reports
    // that it was written.
    const archiveIdle = (after: ArchiveAfter, landed: boolean) => {
      const add = (owner: string, tabs: ReadonlyArray<{ url: string }>) =>
        Effect.sync(() => landed && archived.push(...tabs.map(({ url }) => `${owner} ${url}`)) > 0)
      Object.assign(browser.archives, { of: () => ({ after, tabs: [] }), add })
      browser.tabs.archiveIdle()
      return browser.pass()
    }
    // Twelve idle hours are too few for the first limit. The second round meets its limit, but the
    // write does not land, so the tab must stay. In the third both hold.
    yield* archiveIdle("24Hours", true)
    yield* archiveIdle("12Hours", false)
    expect(browser.tabs.has(old.id)).toBe(true)
    yield* archiveIdle("12Hours", true)
    expect([old, other, draft, pin].map(({ id }) => browser.tabs.has(id))).toEqual([false, false, true, true])
    // Tabs archived for being idle are not offered for reopening, so the list of closed tabs stays
    // empty.
    expect([archived, browser.profiles.shown.closed]).toEqual([[`default ${old.url}`, `other ${other.url}`], []])
  }),
)

it(
  "archives what was cleared, but not the page that its user stays on",
  inBrowser(function* (browser) {
    const [stays, leaves, idle] = [1, 2, 3].map((name) => browser.add("Today", `https://${name}.test/`))
    // A further tab is selected last, so neither busy page is current and each is free to be
    // asked. The third tab is never selected.
    for (const tab of [stays!, leaves!, browser.add("Today")]) browser.tabs.select(tab.id)
    yield* browser.pass()
    for (const tab of [stays, leaves]) Object.assign(pageOf(tab), { busy: true, objects: tab === stays })
    const archived: Array<string> = []
    const add = (_: string, tabs: ReadonlyArray<{ url: string }>) =>
      Effect.sync(() => archived.push(...tabs.map(({ url }) => url)) > 0)
    Object.assign(browser.archives, { add })
    const ids = [stays, leaves, idle].flatMap((tab) => tab?.id ?? [])
    browser.tabs.archive(browser.profiles.shown, ids, "Cleared", true)
    yield* browser.pass()
    // Answers the question that the objecting page raised. With this answer it stays, and so must
    // not be in the archive either.
    browser.answer(1)
    yield* browser.pass()
    // Sorted, because the idle tab and the closing one are archived separately and their order is
    // of no interest.
    expect([ids.map(browser.tabs.has), archived.toSorted()]).toEqual([
      [true, false, false],
      ["https://2.test/", "https://3.test/"],
    ])
  }),
)

it(
  "clears a private profile's tabs without archiving them",
  inBrowser(function* (browser) {
    const secret = browser.addProfile("secret", { private: true })
    const [shown, tab] = [
      browser.add("Today", "https://a.test/", secret),
      browser.add("Today", "https://b.test/", secret),
    ]
    // The selected tab is current, and clearing leaves the current tab in place.
    browser.tabs.select(shown.id)
    browser.tabs.archive(secret, [shown.id, tab.id], "Cleared", true)
    yield* browser.pass()
    expect(browser.idsIn("Today", secret)).toEqual([shown.id])
    expect(browser.called("archived")).toEqual([])
  }),
)
