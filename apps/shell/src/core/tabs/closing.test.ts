/*
 * Runs the closing of tabs in a test browser whose pages follow flags: a page can hang, object, be
 * busy or have been touched. Most tests open tabs, set flags, ask for a close and then call
 * `pass`, which lets background work run and moves time on by the given milliseconds. `answer`
 * presses a button of the open question by its index, so for "Leave this site?" 0 leaves and 1
 * stays. Results are read from the tabs that remain, the active tab and the profile's list of
 * closed tabs.
 */
import type { TabZone } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"
import type { TabRecord } from "../state/records.ts"

const A = "https://a.test/"

const open = (browser: TestBrowser, zone: TabZone = "Today") => browser.tabs.open(browser.profiles.shown, A, true, zone)
const isOpen = (browser: TestBrowser, tab: TabRecord) => browser.tabs.has(tab.id)

it.each<[TabZone, "live" | "asleep"]>([
  ["Today", "live"],
  ["Today", "asleep"],
  ["Pinned", "live"],
  ["Favorite", "asleep"],
])("closes a %s tab that is %s, or lets it rest in its place", (zone, state) =>
  inBrowser(function* (browser) {
    const other = open(browser)
    const tab = state === "live" ? open(browser, zone) : browser.add(zone, A)
    yield* browser.pass()
    browser.tabs.closeAsking(tab.id, true)
    yield* browser.pass()
    const stays = zone !== "Today"
    expect([isOpen(browser, tab), browser.idsIn(zone).includes(tab.id)]).toEqual([stays, stays])
    // A tab that rests can be opened again from its place, so it isn't listed among the closed
    // ones.
    expect([tab.view, browser.profiles.shown.closed.length]).toEqual([null, stays ? 0 : 1])
    expect(browser.tabs.active()).toBe(other)
  })(),
)

it(
  "rests a pinned tab at the address and history that it had when it was closed",
  inBrowser(function* (browser) {
    const tab = open(browser, "Pinned")
    pageOf(tab).arrive(`${A}next`)
    yield* browser.pass()
    // Read before the close, since the page is gone afterwards.
    const history = pageOf(tab).history()
    browser.tabs.closeAsking(tab.id, true)
    yield* browser.pass()
    expect(tab).toMatchObject({ url: `${A}next`, title: `Title of ${A}next`, history })
  }),
)

it(
  "closes a page that doesn't answer after a second, but waits as long as the user is asked",
  inBrowser(function* (browser) {
    const [hanging, objecting] = [open(browser), open(browser)]
    yield* browser.pass()
    pageOf(hanging).hangs = true
    browser.tabs.closeAsking(hanging.id, true)
    // The tab is already unloading, so this second request is ignored. Had it replaced the first,
    // `reopenable` would be false and the list of closed tabs would stay empty.
    browser.tabs.closeAsking(hanging.id, false)
    // The deadline is 1000 ms: after 999 the tab is still there, and one more closes it.
    yield* browser.pass(999)
    expect(isOpen(browser, hanging)).toBe(true)
    yield* browser.pass(1)
    expect([isOpen(browser, hanging), browser.profiles.shown.closed.length]).toEqual([false, 1])

    pageOf(objecting).objects = true
    browser.tabs.closeAsking(objecting.id, true)
    // Asking stops the deadline, so even a minute without an answer closes nothing. It starts anew
    // once the user leaves.
    yield* browser.pass(60_000)
    expect([isOpen(browser, objecting), browser.question()?.message]).toEqual([true, "Leave this site?"])
    browser.answer(0)
    yield* browser.pass()
    expect(isOpen(browser, objecting)).toBe(false)
  }),
)

it(
  "asks about each tab over its own page, and goes back once it is closed",
  inBrowser(function* (browser) {
    const [first, second, shown] = [open(browser), open(browser), open(browser)]
    yield* browser.pass()
    for (const tab of [first, second]) {
      pageOf(tab).objects = true
      browser.tabs.closeAsking(tab.id, true)
    }
    yield* browser.pass()
    // Both pages object, but questions take turns: the second waits until the first is answered.
    expect([browser.tabs.active(), browser.question()?.detail]).toEqual([first, "Changes you made may not be saved."])
    browser.answer(0)
    yield* browser.pass()
    // Leaving the first page led back to `shown`, and then the second question brought up its own
    // tab.
    expect([browser.tabs.active(), isOpen(browser, first)]).toEqual([second, false])
    // Staying doesn't lead back, so the user remains on the page that was asked about.
    browser.answer(1)
    yield* browser.pass()
    expect([browser.tabs.active(), isOpen(browser, shown)]).toEqual([second, true])
  }),
)

it(
  "gives a slow page with unsaved input longer to object",
  inBrowser(function* (browser) {
    const tab = open(browser)
    // A busy page counts as in use, which raises its deadline from 1000 to 5000 ms.
    Object.assign(pageOf(tab), { hangs: true, busy: true })
    browser.tabs.closeAsking(tab.id, true)
    yield* browser.pass(4999)
    expect(isOpen(browser, tab)).toBe(true)
    yield* browser.pass(1)
    expect(isOpen(browser, tab)).toBe(false)
  }),
)

it(
  "keeps a tab whose user stays, and can close it later",
  inBrowser(function* (browser) {
    const tab = open(browser, "Pinned")
    yield* browser.pass()
    pageOf(tab).objects = true
    browser.tabs.closeAsking(tab.id, true)
    yield* browser.pass()
    browser.answer(1)
    // Long enough for either deadline, so one that still ran after "Stay" would have closed the
    // tab.
    yield* browser.pass(5000)
    expect([pageOf(tab).isDestroyed(), browser.tabs.isUnloading(tab.id)]).toEqual([false, false])

    pageOf(tab).arrive(`${A}next`)
    yield* browser.pass()
    // The page now goes by itself, without a close being asked for. No choice to rest is on record
    // any more, so even a pinned tab closes for good, and can be reopened.
    pageOf(tab).destroy()
    yield* browser.pass()
    expect(isOpen(browser, tab)).toBe(false)
    // Index 1 shows that the history is the current one. The first attempt kept a history with a
    // single entry, which "Stay" has to clear, or it would be used here.
    expect(browser.profiles.shown.closed[0]).toMatchObject({ url: `${A}next`, history: { index: 1 } })
  }),
)

it(
  "doesn't turn to another profile when its active tab closes",
  inBrowser(function* (browser) {
    const shown = open(browser)
    const other = browser.addProfile("other")
    const active = browser.tabs.open(other, A, false, "Today")
    const next = browser.add("Today", A, other)
    browser.tabs.close(active.id, true)
    // The other profile does get a new active tab, but its page isn't loaded, as that profile
    // isn't shown.
    expect([browser.tabs.active(), other.activeTabId, next.view]).toEqual([shown, next.id, null])
    yield* browser.pass()
  }),
)

it(
  "leaves no record of what an agent closes",
  inBrowser(function* (browser) {
    const [asked, direct] = [open(browser), open(browser)]
    yield* browser.pass()
    browser.tabs.closeAsking(asked.id, false)
    browser.tabs.close(direct.id, false)
    yield* browser.pass()
    expect([browser.tabs.all.size, browser.profiles.shown.closed]).toEqual([0, []])
  }),
)

it(
  "asks pages with unsaved input when many tabs close, and loads none on the way",
  inBrowser(function* (browser) {
    const [active, draft] = [open(browser), open(browser)]
    // Neither has a page yet, so loading one would show up as a call of `createPageView`.
    const [asleep, heir] = [browser.add("Today"), browser.add("Today")]
    yield* browser.pass()
    browser.tabs.select(active.id)
    Object.assign(pageOf(draft), { busy: true, objects: true })
    const woken = vi.spyOn(browser.engine, "createPageView")
    // The active tab comes first in the list but is closed last. `draft` is asked to unload and
    // `asleep` closes at once, so neither `asleep` nor `heir` is loaded while the others go.
    browser.tabs.remove([active.id, draft.id, asleep.id], true)
    yield* browser.pass()
    expect([browser.question() !== undefined, browser.idsIn("Today")]).toEqual([true, [draft.id, heir.id]])
    expect(browser.tabs.active()).toBe(draft)
    browser.answer(0)
    yield* browser.pass()
    // The single page created is that of `heir`, shown after `draft` has closed.
    expect([browser.tabs.active(), woken.mock.calls.length]).toEqual([heir, 1])
  }),
)

it(
  "asks nobody when agents close many tabs, and keeps those in which the user did something that isn't saved",
  inBrowser(function* (browser) {
    const [agents, users, saved, shown] = [open(browser), open(browser), open(browser), open(browser)]
    yield* browser.pass()
    // It would object, but the user never touched it, so it closes without being asked.
    Object.assign(pageOf(agents), { busy: true, objects: true })
    // Touched and objecting: its page is asked to close, and the objection keeps the tab without a
    // question to the user.
    Object.assign(pageOf(users), { busy: true, objects: true, touched: true })
    // Touched as well, but it doesn't object, so it closes.
    Object.assign(pageOf(saved), { busy: true, touched: true })
    browser.tabs.remove([agents.id, users.id, saved.id], false)
    yield* browser.pass(60_000)
    expect([agents, users, saved].map((tab) => isOpen(browser, tab))).toEqual([false, true, false])
    expect([browser.question(), browser.tabs.active(), browser.tabs.isUnloading(users.id)]).toEqual([
      undefined,
      shown,
      false,
    ])
  }),
)

it(
  "lets several tabs close only once the user leaves all pages that object, and then shows the tab from before",
  inBrowser(function* (browser) {
    const [first, second, shown] = [open(browser), open(browser), open(browser)]
    for (const tab of [first, second])
      Object.assign(pageOf(tab), { frozen: true, objectsToClosing: async () => !pageOf(tab).frozen })
    // The first page is left in both rounds, and the answer here is for the second. Staying there
    // refuses the whole close and ends on `second`; leaving allows it and goes back to `shown`.
    for (const [answer, active] of [
      [1, second],
      [0, shown],
    ] as const) {
      // Needed for the second round, as the first one ends on another tab.
      browser.tabs.select(shown.id)
      const closes = browser.tabs.mayClose([first.id, second.id])
      yield* browser.pass()
      browser.answer(0)
      yield* browser.pass()
      browser.answer(answer)
      expect(yield* Effect.promise(() => closes)).toBe(answer === 0)
      // `mayClose` only asks, so the tab is still open even when the result is true.
      expect([browser.tabs.active(), isOpen(browser, first)]).toEqual([active, true])
    }
  }),
)

it(
  "asks once about a page that hangs, while its tab is shown and until it answers again",
  inBrowser(function* (browser) {
    const tab = open(browser)
    const emit = function* (tag: "Unresponsive" | "Responsive") {
      pageOf(tab).emit({ _tag: tag })
      yield* browser.pass()
    }
    yield* emit("Unresponsive")
    // A repeated event must not add a second question, or one would remain after the answer below.
    yield* emit("Unresponsive")
    expect(browser.question()?.detail).toContain(`“Title of ${A}” has stopped responding.`)
    // In this question, button 1 reloads the page by force.
    browser.answer(1)
    yield* browser.pass()
    expect([pageOf(tab).loads.at(-1), browser.question()]).toEqual(["force reload", undefined])

    yield* emit("Unresponsive")
    const other = open(browser)
    browser.tabs.select(other.id)
    yield* browser.pass()
    // The question goes away with its tab, and comes back below when the tab is selected again,
    // without a new event.
    expect(browser.question()).toBeUndefined()
    browser.tabs.select(tab.id)
    yield* browser.pass()
    expect(browser.question()).toBeDefined()
    yield* emit("Responsive")
    browser.answer(1)
    yield* browser.pass()
    // The one reload is from the first answer: once the page responded, the question was withdrawn
    // and the last answer had no effect.
    expect(pageOf(tab).loads.filter((load) => load === "force reload")).toHaveLength(1)
  }),
)
