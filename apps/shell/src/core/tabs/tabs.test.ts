/*
 * Follows tabs through opening, waking, sleeping, loading, full screen, closing and reopening, in
 * a fake browser. A test typically opens tabs, plays the part of the page or the window by
 * emitting events, lets the work settle with browser.pass() and compares tab records, fake pages
 * and the profile's history. Tests that run commands call commanding first, and those that need
 * window events go through windowOf. Where a page must not arrive by itself, slowView takes the
 * place of the engine's views.
 */
import type { PageEvent, WindowEvent } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"
import { commanding } from "../state/state-fixture.ts"
import { followWindow } from "../window/window-events.ts"
import { historyOf } from "./browser-model.ts"
import { FakeView, slowView } from "./fake-page.ts"

const A = "https://a.test/"
const B = "https://b.test/"

/**
 * The index counts from zero: historyAt(1, A, B, A) stands on B, with one entry to go back to and
 * one to go forward to.
 */
const historyAt = (index: number, ...urls: ReadonlyArray<string>) => ({
  entries: urls.map((url) => ({ url, title: "" })),
  index,
})

it(
  "opens a tab at the top of Today; one in the background loads without being shown",
  inBrowser(function* (browser) {
    // Becomes the active tab although it was not asked to, because the shown profile had none.
    const first = browser.tabs.open(browser.profiles.shown, A, false, "Today")
    // Read before the first tab gets its preview width: the background tab must have this full
    // room, not the 390 of the tab on screen.
    const room = browser.window.pageArea(first)
    browser.tabs.previewWidths.set(first, 390)
    const second = browser.tabs.open(browser.profiles.shown, B, false, "Today")
    yield* browser.pass()
    // A new tab goes in at index 0 of Today, so the later one stands first.
    expect(browser.idsIn("Today")).toEqual([second.id, first.id])
    expect(browser.tabs.active()).toBe(first)
    expect(pageOf(second)).toMatchObject({ loads: [B], focused: 0 })
    expect(second).toMatchObject({ url: B, title: `Title of ${B}`, waking: null })
    // At another size it would scroll to the wrong place for its anchor, or take the window for a phone's.
    expect(second.view).toMatchObject({ bounds: room })
  }),
)

it(
  "gives a profile that is not shown its first active tab",
  inBrowser(function* (browser) {
    const [shown, other] = [browser.profiles.shown, browser.addProfile("other")]
    const tab = browser.tabs.open(other, A, false, "Today")
    const second = browser.tabs.open(other, B, false, "Pinned")
    // The first tab takes the empty place of the active one and loads, but the profile on screen
    // stays. The second finds that place taken.
    expect([browser.profiles.shown, other.activeTabId, pageOf(tab).loads]).toEqual([shown, tab.id, [A]])
    // Selecting a tab of another profile brings that profile on screen as well.
    browser.tabs.select(second.id)
    expect([browser.profiles.shown, other.activeTabId]).toEqual([other, second.id])
  }),
)

it(
  "begins an empty profile with the first tab that comes asleep, and leaves another where it is",
  inBrowser(function* (browser) {
    const { shown } = browser.profiles
    const other = browser.addProfile("other")
    const bring = (owner: typeof shown) =>
      browser.tabs.addAsleep(
        owner,
        [A, B].map((url) => ({ url, zone: "Today" })),
        () => owner.pinnedTree,
      )
    const [[first, second], [away]] = [bring(shown), bring(other)]
    // A second batch must not take the active place from the first.
    bring(shown)
    yield* browser.pass()
    expect([shown.activeTabId, other.activeTabId]).toEqual([first?.id, away?.id])
    // Being active is not enough to be woken: the other profile's tab is active too, but has no
    // view as long as its profile is not shown.
    expect([first, second, away].map((tab) => tab?.view !== null)).toEqual([true, false, false])
  }),
)

it(
  "wakes a tab with its whole history, and keeps that when the page closes before it arrives",
  inBrowser(function* (browser) {
    const tab = browser.add("Today", B)
    const history = historyAt(1, A, B, A)
    tab.history = history
    browser.tabs.select(tab.id)
    yield* browser.pass()
    expect(pageOf(tab).history()).toEqual(history)
    expect([pageOf(tab).canGoBack(), pageOf(tab).canGoForward()]).toEqual([true, true])

    // From here on a page does not arrive by itself, so the next tab can be put to sleep while its
    // page is still loading.
    vi.spyOn(browser.engine, "createPageView").mockImplementation(slowView)
    const early = browser.add("Today", B)
    early.history = history
    browser.tabs.select(early.id)
    browser.tabs.sleep(early)
    // The page closed before it had taken over the history, so the record must still hold the one
    // it was given, and the address too.
    expect(early).toMatchObject({ history, url: B, view: null, waking: null })

    // Now the record has another address and no history; waking it must not bring back the old
    // one.
    Object.assign(early, { url: "https://elsewhere.test/", history: null })
    browser.tabs.wake(early)
    expect(historyOf(early)).toBeNull()
  }),
)

it(
  "calls an address what it was called, until a page there says a title, and shows no icon of another site",
  inBrowser(function* (browser) {
    vi.spyOn(browser.engine, "createPageView").mockImplementation(slowView)
    const tab = browser.tabs.add(browser.profiles.shown, "Pinned", { url: A, title: "Mail", favicon: "data:,icon" })
    browser.tabs.select(tab.id)
    const page = pageOf(tab)
    // The steps below run one after the other on the same page, so each row starts from what the
    // last one left.
    const rowAfter = function* (arrives: () => void) {
      arrives()
      yield* browser.pass()
      return [tab.title, tab.favicon]
    }
    // A title that is not explicit leaves "Mail" in place, and so does arriving with an empty one;
    // "Inbox" replaces it. On the other site neither the old title nor the old icon holds, so both
    // are dropped, even with nothing to put in their place.
    expect([
      yield* rowAfter(() => page.emit({ _tag: "TitleChanged", title: "a.test", explicit: false })),
      yield* rowAfter(() => page.arrive(A, "")),
      yield* rowAfter(() => page.arrive(A, "Inbox")),
      yield* rowAfter(() => page.arrive(B, "")),
    ]).toEqual([
      ["Mail", "data:,icon"],
      ["Mail", "data:,icon"],
      ["Inbox", "data:,icon"],
      ["", null],
    ])
  }),
)

// The number says how many milliseconds the picture stays after the event. It goes at once when
// loading has ended, well or badly, 250 after the document is there, and 4000 after a navigation
// that nothing else follows.
it.each<[string, PageEvent, number]>([
  ["stops loading", { _tag: "StoppedLoading" }, 0],
  ["has loaded", { _tag: "FinishedLoad" }, 0],
  ["has its document", { _tag: "DomReady" }, 250],
  ["can't be loaded", { _tag: "LoadFailed", code: -105, description: "", mainFrame: true, aborted: false }, 0],
  ["is gone", { _tag: "RendererGone", crashed: true }, 0],
  ["goes on loading", { _tag: "Navigated", url: A }, 4000],
])("shows the tab's picture until the page %s", (_, event, delay) =>
  inBrowser(function* (browser) {
    vi.spyOn(browser.engine, "createPageView").mockImplementation(slowView)
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    pageOf(tab).emit(event)
    // Checks both sides of the limit: for 250 the picture is still there after 249, and the pass
    // of 1 below takes it away.
    if (delay > 0) {
      yield* browser.pass(delay - 1)
      expect(tab.waking).not.toBeNull()
    }
    yield* browser.pass(1)
    expect(tab.waking).toBeNull()
    expect(tab.view).toMatchObject({ background: "#ffffffff" })
  })(),
)

it(
  "pictures a page when it is hidden or has long loaded, but no private, driven or local one",
  inBrowser(function* (browser) {
    const secret = browser.addProfile("secret", { private: true })
    const [web, driven, local] = [A, B, "file:///x"].map((url) =>
      browser.tabs.open(browser.profiles.shown, url, true, "Today"),
    )
    const hidden = browser.tabs.open(secret, A, true, "Today")
    // One tab for each reason not to take a picture: this one is driven by an agent, another has a
    // file address, and the third belongs to a private profile.
    browser.tabs.setAgent({ clients: 1, driving: [driven!.id] })
    // Each selection hides the tab before it, which is the moment for a picture. The ordinary tab
    // is hidden once in this round, so one picture is written, and it is on screen again at the
    // end.
    for (const tab of [web, driven, local, hidden, web]) {
      browser.tabs.select(tab!.id)
      yield* browser.pass()
    }
    expect(browser.called("write")).toHaveLength(1)
    expect(browser.pictures.snapshots.url(browser.profiles.shown.dir, A)).toMatch(/\/1$/)
    // Long enough on screen for the ordinary page to be pictured again, so the end of the
    // picture's address goes from 1 to 2. The driven tab still has none.
    yield* browser.pass(1500)
    expect(browser.pictures.snapshots.url(browser.profiles.shown.dir, A)).toMatch(/\/2$/)
    expect(browser.pictures.snapshots.url(browser.profiles.shown.dir, B)).toBeNull()
  }),
)

it(
  "counts a page that moves itself on and on once until its user does something, and forgets nothing for it",
  inBrowser(function* (browser) {
    commanding(browser)
    const { profile } = browser.tabs.open(browser.profiles.shown, B, true, "Today")
    yield* browser.pass()
    browser.commands.run({ _tag: "OpenTab", input: A })
    yield* browser.pass()
    const tab = browser.tabs.get(profile.activeTabId!)!
    // The page goes on by itself here, so this address is remembered with 0 visits. The return to
    // A below is typed by the user and brings A to 2.
    pageOf(tab).load(`${A}next`)
    yield* browser.pass()
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: A })
    yield* browser.pass()
    // The mouse press makes the first push the user's doing, which counts as 1. The second push
    // comes without a new press and counts as 0.
    for (const path of ["read", "alone"]) {
      if (path === "read") pageOf(tab).emit({ _tag: "MouseDown" })
      pageOf(tab).pushState(`${A}${path}`)
      yield* browser.pass()
    }
    expect(profile.history.map(({ url, visits }) => [url, visits])).toEqual([
      [`${A}alone`, 0],
      [`${A}read`, 1],
      [A, 2],
      [`${A}next`, 0],
      [B, 1],
    ])
    // A script that runs through 2000 addresses must not push the oldest entry, B, out of the
    // history.
    for (let step = 0; step < 2_000; step++) pageOf(tab).pushState(`${A}#${step}`)
    yield* browser.pass()
    expect(profile.history.at(-1)?.url).toBe(B)
  }),
)

it(
  "counts each visit to a page that rewrites its address as it loads, and none for what it and its like rewrite later",
  inBrowser(function* (browser) {
    const tabs = []
    for (let visit = 0; visit < 3; visit++) {
      const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
      yield* browser.pass()
      // The true makes this a rewrite of the current address, not a further entry. A itself
      // therefore does not stay in the history, and the three visits add up on the rewritten
      // address.
      pageOf(tab).pushState(`${A}#inbox`, true)
      yield* browser.pass()
      tabs.push(tab)
    }
    const visited = () => browser.profiles.shown.history.map(({ url, visits }) => [url, visits])
    expect(visited()).toEqual([[`${A}#inbox`, 3]])
    for (let step = 0; step < 30; step++) {
      // In step 0 the tabs stand on #0, #1 and #2, in step 1 on #1, #2 and #3: they keep moving to
      // addresses that another tab has just had.
      for (const [at, tab] of tabs.entries()) pageOf(tab).pushState(`${A}#${(step + at) % 4}`, true)
      yield* browser.pass()
    }
    // Only the sum matters, not which of the addresses holds the visits: there were three real
    // ones.
    expect(visited().reduce((sum, [, visits]) => sum + Number(visits), 0)).toBeLessThanOrEqual(3)
  }),
)

it(
  "remembers visits, also once the clock was set back; a page that rewrites its address replaces the last one",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    const visited = () => browser.profiles.shown.history.map(({ url, visits }) => [url, visits])
    const page = pageOf(tab)
    yield* browser.pass()
    page.pushState(`${A}#0`)
    yield* browser.pass()
    page.pushState(`${A}#1`)
    yield* browser.pass()
    // The same rewrite twice leaves one entry. #2 takes the place of #1, while #0 and A stay, as
    // they were left by a push.
    page.pushState(`${A}#2`, true)
    page.pushState(`${A}#2`, true)
    yield* browser.pass()
    expect(visited()).toEqual([
      [`${A}#2`, 0],
      [`${A}#0`, 0],
      [A, 1],
    ])
    expect(browser.profiles.shown.history[2]?.title).toBe(`Title of ${A}`)
    // The clock now stands an hour before zero, earlier than the visits already stored. The new
    // one must come first all the same.
    Object.assign(browser, { now: () => -3_600_000 })
    page.pushState(`${A}#3`)
    yield* browser.pass()
    expect(visited()[0]).toEqual([`${A}#3`, 0])

    // A background tab leaves a visit too, in its own profile's history. The private profile below
    // keeps none, though its page did load.
    const other = browser.tabs.open(browser.addProfile("other"), B, false, "Today")
    yield* browser.pass()
    expect(other.profile.history.map(({ url }) => url)).toEqual([B])
    const secret = browser.tabs.open(browser.addProfile("secret", { private: true }), B, true, "Today")
    yield* browser.pass()
    expect([secret.url, secret.profile.history]).toEqual([B, []])
  }),
)

it(
  "looks by http for what was typed without a scheme, and for nothing else",
  inBrowser(function* (browser) {
    commanding(browser)
    // Makes a tab that remembers what was typed, and asks where else to look after url has failed
    // with code.
    const elsewhere = (typed: string, url: string, code = -107) =>
      browser.tabs.elsewhere(Object.assign(browser.add("Today"), { unsaid: browser.tabs.unsaid(typed) }), url, code)
    yield* browser.pass()
    expect(elsewhere(" a.test", A)).toBe("http://a.test/")
    // Each case differs from the one above in one respect: the failing address is not the one that
    // was typed, the scheme was typed, the host is localhost, or the code is another.
    expect([
      elsewhere("a.test", `${A}led`),
      elsewhere("https://a.test", A),
      elsewhere("localhost", "https://localhost/"),
      elsewhere("a.test", A, -200),
    ]).toEqual(Array(4).fill(undefined))

    // A tab can get typed text in these three ways, and each has to remember it for the second
    // try.
    for (const type of [
      (input: string) => browser.commands.run({ _tag: "OpenTab", input }),
      (input: string) => browser.commands.run({ _tag: "NavigateTab", id: browser.tabs.active()!.id, input }),
      (input: string) => browser.commands.run({ _tag: "SplitWithNewTab", input }),
    ]) {
      type("a.test")
      yield* browser.pass()
      const page = pageOf(browser.tabs.active())
      // Kept so that it can be put back at the end of the round: the next round may navigate this
      // same page, which must then tell its real address again.
      const { url } = page
      // Has the page report the https address while it fails, as the second try is only for the
      // address that was typed.
      Object.assign(page, { url: () => A })
      page.emit({ _tag: "LoadFailed", code: -107, description: "", mainFrame: true, aborted: false })
      yield* browser.pass()
      expect(page.loads.at(-1)).toBe("http://a.test/")
      Object.assign(page, { url })
    }
  }),
)

it(
  "reopens the last closed tab in its place, with its history",
  inBrowser(function* (browser) {
    // With nothing closed, reopening does nothing.
    browser.tabs.reopenClosed()
    expect(browser.tabs.all.size).toBe(0)
    // The middle one of three is closed, so that index 1 cannot come from putting it at either
    // end.
    const [, tab] = [browser.add("Today"), browser.add("Today", A), browser.add("Today")]
    tab!.history = historyAt(1, B, A)
    browser.tabs.close(tab!.id, true)
    browser.tabs.reopenClosed()
    const reopened = browser.tabs.active()
    expect(browser.idsIn("Today")[1]).toBe(reopened?.id)
    expect(pageOf(reopened).canGoBack()).toBe(true)
    // Reopening takes the tab off the list, so asking again would not bring it back twice.
    expect(browser.profiles.shown.closed).toEqual([])
  }),
)

/** Has the browser follow its window, and tells it what becomes of that. */
const windowOf = (browser: TestBrowser) => {
  // These do nothing until the browser listens: the stream's callback only runs once something
  // reads the stream, so an event told before that is lost.
  let tell = (_: WindowEvent) => {}
  let resized = () => {}
  const events = Stream.callback<WindowEvent>((queue) =>
    Effect.sync(() => {
      tell = (event) => Queue.offerUnsafe(queue, event)
    }),
  )
  const onResize = (listener: () => void) => {
    resized = listener
  }
  // Must come before followWindow, so that the browser listens to these and not to the host's own.
  Object.assign(browser.window.host, { events, onResize })
  Object.assign(browser.desktop, { isDefaultBrowser: Effect.succeed(false) })
  followWindow(browser)
  return {
    tellWindow: (_tag: WindowEvent["_tag"]) => tell({ _tag }),
    resize: (width: number, height: number) => {
      // The size changes before the listener is called, so that a layout made in answer to it
      // finds the new one.
      Object.assign(browser.window.host, { contentSize: () => ({ width, height }) })
      resized()
    },
  }
}

it(
  "gives the page on screen the room that its window has by now, less that of a preview or an extension's panel",
  inBrowser(function* (browser) {
    const { resize } = windowOf(browser)
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    const view = tab.view as FakeView
    yield* browser.pass()
    const { width, height } = view.bounds
    const { width: before } = browser.window.host.contentSize()
    resize(before + 100, height)
    expect(view.bounds.width).toBe(width + 100)

    browser.tabs.previewWidths.set(tab, 390)
    browser.window.layout()
    expect(view.bounds.width).toBe(390)
    // Removed again so that only the panel narrows the page in the next check.
    browser.tabs.previewWidths.delete(tab)
    const panel = new FakeView()
    Object.assign(browser.sidePanels, { view: () => panel })
    browser.window.layout()
    expect(view.bounds.x + view.bounds.width).toBeLessThan(panel.bounds.x)
  }),
)

it(
  "fills the screen with a page until another tab is selected, even one beside it, or the window leaves that",
  inBrowser(function* (browser) {
    const { tellWindow } = windowOf(browser)
    const [tab, other] = [browser.tabs.open(browser.profiles.shown, A, true, "Today"), browser.add("Today")]
    // Both tabs are on screen from here on, which makes selecting the other one the hard case: the
    // first would stay in sight.
    browser.tabs.splitWith(other.id, "Right")
    yield* browser.pass()
    // Such a script comes with a user's gesture, with which a page could open windows.
    expect([pageOf(tab).ran, pageOf(other).ran]).toEqual([[], []])
    pageOf(tab).emit({ _tag: "EnteredFullScreen" })
    yield* browser.pass()
    expect([browser.tabs.fullScreenTab, browser.window.host.isFullScreen()]).toEqual([tab.id, true])
    expect((tab.view as FakeView).bounds).toMatchObject({ x: 0, y: 0, ...browser.window.host.contentSize() })
    // Selecting only runs a script in the page that fills the screen. The page's answer, its
    // LeftFullScreen event, is played by hand below, and after it both the tab and the window are
    // out of full screen.
    browser.tabs.select(other.id)
    yield* browser.pass()
    expect(pageOf(tab).ran.length).toBeGreaterThan(0)
    pageOf(tab).emit({ _tag: "LeftFullScreen" })
    yield* browser.pass()
    expect([browser.tabs.fullScreenTab, browser.window.host.isFullScreen()]).toEqual([null, false])

    pageOf(other).emit({ _tag: "EnteredFullScreen" })
    yield* browser.pass()
    const ran = pageOf(other).ran.length
    // The other way round: the window leaves first, and the page is told by exactly one more
    // script.
    tellWindow("LeftFullScreen")
    yield* browser.pass()
    expect([browser.tabs.fullScreenTab, pageOf(other).ran.length]).toEqual([null, ran + 1])
  }),
)

it(
  "takes on the colour of the page's top edge while the address bar lies there",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    // The bytes come as blue, green, red and alpha, so 33 22 11 has to be read as #112233.
    Object.assign(tab.view!, { top: Uint8Array.of(0x33, 0x22, 0x11, 0xff) })
    const colorAfterLoad = function* () {
      pageOf(tab).reload()
      yield* browser.pass(120)
      return tab.color
    }
    // The same reload gives no colour here and one below; only the place of the address bar
    // differs.
    expect(yield* colorAfterLoad()).toBeNull()
    browser.window.prefs = { ...browser.window.prefs, addressBar: "TopBar" }
    expect(yield* colorAfterLoad()).toBe("#112233")
  }),
)

it(
  "floats a playing video while its tab or the whole browser is out of sight",
  inBrowser(function* (browser) {
    const [tab, other] = [browser.tabs.open(browser.profiles.shown, A, true, "Today"), browser.add("Today")]
    const page = pageOf(tab)
    const { tellWindow } = windowOf(browser)
    // Sound and this reply to its scripts make the fake pass for a page whose video can float.
    Object.assign(page, { audible: true, reply: "Entered" })
    const floats = function* (move: () => void) {
      move()
      yield* browser.pass()
      // A second pass, so that work begun during the first is done too before the result is read.
      yield* browser.pass()
      return browser.media.isFloating(tab.id)
    }
    expect(yield* floats(() => browser.tabs.select(other.id))).toBe(true)
    expect(yield* floats(() => browser.tabs.select(tab.id))).toBe(false)
    expect(page.ran.at(-1)).toContain("exitPictureInPicture")
    for (const away of ["Blurred", "Minimized", "Hidden"] as const) {
      expect(yield* floats(() => tellWindow(away))).toBe(true)
      expect(yield* floats(() => tellWindow("Focused"))).toBe(false)
    }
    // With the focus in another of the browser's windows, a blurred window no longer means that
    // the user has left the browser.
    Object.assign(browser.windows, { hasFocus: () => true })
    expect(yield* floats(() => tellWindow("Blurred"))).toBe(false)

    // Leaves and returns with no pass between, so the return comes before the first move has
    // settled. The video must not be left floating, and the last script is the one that ends it.
    const back = () => {
      browser.tabs.select(other.id)
      browser.tabs.select(tab.id)
    }
    expect(yield* floats(back)).toBe(false)
    expect(page.ran.at(-1)).toContain("exitPictureInPicture")

    // The page now takes 8 seconds to answer. Until then the video does not count as floating, but
    // the late answer is still taken.
    Object.assign(page, { frames: () => [{ run: (code: string) => Effect.delay(page.run(code), "8 seconds") }] })
    expect(yield* floats(() => browser.tabs.select(other.id))).toBe(false)
    yield* browser.pass(8_000)
    expect(browser.media.isFloating(tab.id)).toBe(true)
  }),
)

it(
  "shows a failed load or a crash until the page goes elsewhere",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    const failure = { _tag: "LoadFailed", code: -3, description: "No", mainFrame: true, aborted: false } as const
    // The events go to one page in turn, so a problem stays for the next check unless the event
    // clears it.
    const problemAfter = function* (event: PageEvent) {
      pageOf(tab).emit(event)
      yield* browser.pass()
      return tab.problem?._tag ?? null
    }
    // Neither an aborted load nor a failure in a frame within the page is a problem of the tab.
    expect(yield* problemAfter({ ...failure, aborted: true })).toBeNull()
    expect(yield* problemAfter({ ...failure, mainFrame: false })).toBeNull()
    expect(yield* problemAfter(failure)).toBe("LoadFailed")
    // The start of a navigation keeps the problem in view; it goes once the page has really
    // navigated.
    expect(yield* problemAfter({ _tag: "StartedNavigation", mainFrame: true, sameDocument: false })).toBe("LoadFailed")
    expect(yield* problemAfter({ _tag: "Navigated", url: A })).toBeNull()
    expect(yield* problemAfter({ _tag: "RendererGone", crashed: true })).toBe("Crashed")
  }),
)
