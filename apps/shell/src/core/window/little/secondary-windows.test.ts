/*
 * Tests previews and little windows against fake pages and a fake native window. Each test is a
 * generator that inBrowser runs, and browser.pass gives the fibers that listen for events their
 * turn, so a test passes after it emits an event and before it checks the result. openLittle swaps
 * the window and interface factories of the test browser, opens a little window on B and returns
 * its record with the fake window, through which a test can tell window events.
 */
import type { ContextMenuRequest, HostWindow, View, WindowEvent } from "@ferrune/engine"
import { Deferred, Effect, Queue, Stream } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../browser-fixture.ts"
import { sessionHandlers } from "../../profiles/session-handlers.ts"
import type { LittleWindow } from "../../state/records.ts"
import { type FakePage, FakeView, slowView } from "../../tabs/fake-page.ts"

/**
 * Tabs open A, previews and little windows open B, so an address shows which of them a page came
 * from. Names under .test are reserved and belong to no real site.
 */
const A = "https://a.test/"
const B = "https://b.test/"

const pageIn = (view: View) => view.page as FakePage

it(
  "closes the preview with Escape or another tab, and turns it into a tab without loading it again",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    // Opened without being selected, so that selecting it later is a real change of tab.
    const other = browser.tabs.open(browser.profiles.shown, A, false, "Today")
    const peek = () => {
      browser.window.openPeek(browser.profiles.shown, B, tab.id)
      return pageIn(browser.window.peek!.view)
    }
    const escaped = peek()
    // The last view is the topmost one, so the preview lies over everything else.
    expect(browser.window.host.views().map(pageIn).at(-1)).toBe(escaped)
    // An ordinary key is left to the page, while Escape is reported as taken.
    expect([escaped.handlers.keyDown?.("a"), escaped.handlers.keyDown?.("Escape")]).toEqual([false, true])
    const left = peek()
    // Selecting another tab must end the preview without any key.
    browser.tabs.select(other.id)
    expect([escaped.isDestroyed(), left.isDestroyed(), browser.window.peek, browser.overlays.shown]).toEqual([
      true,
      true,
      null,
      null,
    ])

    browser.tabs.select(tab.id)
    const kept = peek()
    const made = browser.window.peekToTab()
    yield* browser.pass()
    // The tab holds the very page of the preview, and B is its only load, so nothing was loaded
    // twice.
    expect([browser.tabs.active(), pageOf(made), kept.loads]).toEqual([made, kept, [B]])
    expect([browser.overlays.shown, browser.window.peek, made?.url]).toEqual([null, null, B])
  }),
)

it(
  "keeps a preview that crashed as a tab that says so",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    browser.window.openPeek(browser.profiles.shown, B, tab.id)
    // The preview's watcher has to be running before the crash is emitted.
    yield* browser.pass()
    pageIn(browser.window.peek!.view).emit({ _tag: "RendererGone", crashed: true })
    yield* browser.pass()
    expect(browser.tabs.active()).toMatchObject({ url: B, problem: { _tag: "Crashed" } })
  }),
)

it(
  "asks before a preview or its popup that objects is left",
  inBrowser(function* (browser) {
    browser.window.openPeek(browser.profiles.shown, B, browser.tabs.open(browser.profiles.shown, A, true, "Today").id)
    const [peek, popup] = [pageIn(browser.window.peek!.view), new FakeView().page]
    // The popup is followed through this event, which gives it a beforeUnload handler of its own.
    peek.emit({ _tag: "OpenedWindow", popup })
    yield* browser.pass()
    const answers = [peek, popup].map(({ handlers }) => handlers.beforeUnload?.())
    // Button 0 leaves and button 1 stays, so the preview's answer is true and the popup's false.
    browser.answer(0)
    browser.answer(1)
    expect(yield* Effect.promise(() => Promise.all(answers))).toEqual([true, false])
  }),
)

/** A window that tells what happens to it. */
const makeWindow = (): HostWindow & { readonly tell: (event: WindowEvent) => void } => {
  // Events told before anyone listens wait in the queue, and the stream hands them on in order.
  const events = Effect.runSync(Queue.unbounded<WindowEvent>())
  const views: Array<View> = []
  // Shared by contentSize, contentBounds and setContentBounds, so a test can watch the window
  // grow.
  let bounds = { x: 100, y: 100, width: 960, height: 700 }
  const tell = (event: WindowEvent) => void Queue.offerUnsafe(events, event)
  return {
    tell,
    events: Stream.fromQueue(events),
    addView: (view: View) => void views.push(view),
    removeView: (view: View) => void views.splice(views.indexOf(view), 1),
    views: () => views,
    // The callback is never called, so little-windows places its views only once, on opening.
    onResize: () => {},
    contentSize: () => bounds,
    contentBounds: () => bounds,
    setContentBounds: (next: typeof bounds) => {
      bounds = next
    },
    // Closing is never held back here; close goes straight to the Closed event.
    guardClose: () => {},
    activate: () => {},
    close: () => tell({ _tag: "Closed" }),
  } as Partial<HostWindow> as ReturnType<typeof makeWindow>
}

/**
 * Later little windows get this same fake window, until openLittle is called again.
 */
const openLittle = function* (browser: TestBrowser, reducedMotion = false) {
  const window = makeWindow()
  Object.assign(browser, {
    windows: { createWindow: () => window },
    uiHost: { createUiView: () => new FakeView(), loadUi: () => {} },
  })
  Object.assign(browser.desktop, { prefersReducedMotion: () => reducedMotion })
  Object.assign(browser.window.host, { isVisible: () => true, isMinimized: () => false, keepDrawing: () => () => {} })
  browser.window.openLittleWindow(B)
  yield* browser.pass()
  // A Map keeps the order of insertion, so the last record is the one just opened.
  const little: LittleWindow = [...browser.window.littleWindows.values()].at(-1)!
  return { little, window }
}

it(
  "gives a link from outside to a public profile, in a window that closes with its page",
  inBrowser(function* (browser) {
    const open = browser.profiles.shown
    // With a private profile shown, the link must still go to the public one that was shown
    // before.
    browser.profiles.shown = browser.addProfile("hidden", { private: true })
    const { little } = yield* openLittle(browser)
    expect([little.owner, browser.window.littleWindowOf(little).url]).toEqual([open, B])
    // The page's end closes the window, whose Closed event empties the map and closes the toolbar.
    pageIn(little.view).destroy()
    yield* browser.pass()
    expect([browser.window.littleWindows.size, pageIn(little.toolbar).isDestroyed()]).toEqual([0, true])
  }),
)

it(
  "opens a page's menu in the window that the page is in",
  inBrowser(function* (browser) {
    const { little, window } = yield* openLittle(browser)
    const popup = new FakeView().page
    // Mocked, so no real menu opens and only the arguments count.
    const open = vi.spyOn(browser.commands, "contextMenu").mockReturnValue()
    pageIn(little.view).emit({ _tag: "OpenedWindow", popup })
    // Without this pass the popup would not yet be listened to when its menu event comes.
    yield* browser.pass()
    for (const page of [pageIn(little.view), popup])
      page.emit({ _tag: "ContextMenu", request: {} as ContextMenuRequest })
    yield* browser.pass()
    // The fourth argument is the window in which the menu opens.
    expect(open.mock.calls.map(([page, , , where]) => [page, where])).toEqual([
      [pageIn(little.view), window],
      [popup, window],
    ])
  }),
)

it(
  "takes a tab that still loads along to its address",
  inBrowser(function* (browser) {
    yield* openLittle(browser)
    // Only the next view is slow, the one for the tab. The tab then has no history to restore, so
    // its address must be loaded in the little window.
    vi.spyOn(browser.engine, "createPageView").mockImplementationOnce(slowView)
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    yield* browser.pass()
    const page = browser.window.openLittleWindow(A, tab) as FakePage
    expect(page.loads).toEqual([A])
  }),
)

it(
  "moves a tab to a window of its own for an extension, and leaves one that is in use where it is",
  inBrowser(function* (browser) {
    yield* openLittle(browser)
    const open = () => browser.tabs.open(browser.profiles.shown, A, false, "Today")
    const [letter, plain] = [open(), open()]
    yield* browser.pass()
    const { createWindow } = sessionHandlers(browser, () => browser.profiles.shown).extensions
    // A busy page must not be loaded anew, so the extension gets the tab's own page back and the
    // tab is selected instead.
    Object.assign(pageOf(letter)!, { busy: true })
    expect([createWindow([], letter.id), browser.tabs.active()]).toEqual([pageOf(letter), letter])
    expect(createWindow([], plain.id)).toBeTruthy()
    // The busy tab is still there, while the other has left the tabs for its window.
    expect([letter, plain].map(({ id }) => browser.tabs.get(id))).toEqual([letter, undefined])
  }),
)

it(
  "brings a page back to the tabs for an extension, unless the user did anything there",
  inBrowser(function* (browser) {
    const { little } = yield* openLittle(browser)
    const shown = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    const { takeFromWindow } = sessionHandlers(browser, () => browser.profiles.shown).extensions
    const { page } = little.view
    // A touched page is refused and its window stays; the same page goes back once the mark is
    // off.
    Object.assign(page, { touched: true })
    expect([takeFromWindow(page), browser.window.littleWindows.size]).toEqual([false, 1])
    Object.assign(page, { touched: false })
    expect([takeFromWindow(page), browser.window.littleWindows.size]).toEqual([true, 0])
    // The page is a tab again, yet the tab that was active stays so.
    expect([browser.tabs.idOf(page) !== undefined, browser.tabs.active()]).toEqual([true, shown])
  }),
)

it(
  "grows a maximized little window into the main window, where its page becomes a tab",
  inBrowser(function* (browser) {
    const { little, window } = yield* openLittle(browser)
    // Holds back the main interface's reply, so that the moment between full size and handover can
    // be checked.
    const drawn = yield* Deferred.make<boolean>()
    Object.assign(browser.window.ui.page, { run: () => Deferred.await(drawn) })
    const showsPage = () => [window, browser.window.host].map((one) => one.views().includes(little.view))
    window.tell({ _tag: "Maximized" })
    yield* browser.pass()
    yield* browser.pass(150)
    const { width } = window.contentBounds()
    // Wider than the 960 it started with but below 1200, so the growth is seen on its way and not
    // as a jump.
    expect(width > 960 && width < 1200).toBe(true)
    yield* browser.pass(200)
    yield* browser.pass(200)
    expect(window.contentBounds()).toEqual(browser.window.host.contentBounds())
    // At full size the page still lies in the little window, because the main window has not drawn
    // yet.
    expect(showsPage()).toEqual([true, false])
    yield* Deferred.succeed(drawn, true)
    yield* browser.pass()
    expect(showsPage()).toEqual([false, true])
    expect([
      browser.window.littleWindows.size,
      pageOf(browser.tabs.active()),
      pageIn(little.toolbar).isDestroyed(),
    ]).toEqual([0, little.view.page, true])
    // The toolbar was closed with the window, but the page had left the map and lives on in the
    // tab.
    expect(pageIn(little.view).isDestroyed()).toBe(false)
  }),
)

it(
  "moves a little window's page at once when motion is reduced",
  inBrowser(function* (browser) {
    const { little } = yield* openLittle(browser, true)
    // No pass follows, so the move must be complete when this call returns.
    browser.window.openLittleWindowAsTab(little.id)
    expect(browser.tabs.active()?.view).toBe(little.view)
  }),
)

it(
  "asks before a little window's page that holds its user's work loads anew in the main window",
  inBrowser(function* (browser) {
    const { little } = yield* openLittle(browser, true)
    pageIn(little.view).working = true
    // First the user stays, then leaves; the refusal must leave the window able to ask again.
    for (const [button, moves] of [
      [1, false],
      [0, true],
    ] as const) {
      browser.window.openLittleWindowAsTab(little.id)
      // A second call while the question is open must not ask twice: after one answer no question
      // is left.
      browser.window.openLittleWindowAsTab(little.id)
      browser.answer(button)
      yield* browser.pass()
      expect([browser.tabs.active()?.view === little.view, browser.question()]).toEqual([moves, undefined])
    }
  }),
)
