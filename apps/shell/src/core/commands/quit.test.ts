/*
 * Tests the questions asked before the browser quits: the general one, the one about running
 * downloads and the one for pages that object. Each test starts a request or calls a guard,
 * answers the question on screen, and then counts the recorded calls to quit.
 */
import type { RazaziVavId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"
import type { LittleWindow } from "../state/records.ts"
import { commanding } from "../state/state-fixture.ts"
import { FakeView } from "../tabs/fake-page.ts"

const ready = (browser: TestBrowser, downloads = 0) => {
  commanding(browser)
  // The number of running downloads is fixed, so it stays the same even after the user agrees to
  // lose them.
  Object.assign(browser.downloads, { arriving: () => downloads })
  const { desktop } = browser
  // The checkbox counts as ticked with every answer, Cancel included.
  const askWithCheckbox: typeof desktop.askWithCheckbox = (window, box) =>
    Effect.map(desktop.ask(window, box), (button) => ({ button, checked: true }))
  Object.assign(desktop, { askWithCheckbox })
}
const QUIT = 0
const CANCEL = 1
const [LEAVE, STAY] = [0, 1]

it(
  "asks once before it quits, and never again if so wished",
  inBrowser(function* (browser) {
    ready(browser)
    browser.addProfile("private", { private: true })
    browser.runFork(browser.commands.requestQuit)
    // The second request comes while the first question is open and must not add another: a single
    // answer leaves none on screen.
    browser.runFork(browser.commands.requestQuit)
    expect(browser.question()?.detail).toContain("Private profile")
    browser.answer(CANCEL)
    yield* browser.pass()
    // The box was ticked, yet cancelling keeps confirmQuit on.
    expect([browser.question(), browser.called("quit"), browser.window.prefs.confirmQuit]).toEqual([
      undefined,
      [],
      true,
    ])

    // Failing storage takes precedence over the Private profile, which is still there.
    Object.assign(browser.storage, { isFailing: () => true })
    browser.runFork(browser.commands.requestQuit)
    expect(browser.question()?.detail).toBe("Your latest changes could not be saved, and may be lost.")
    browser.answer(QUIT)
    yield* browser.pass()
    browser.runFork(browser.commands.requestQuit)
    // Two quits: one from the answer, one from the last request, which no longer asks.
    expect([browser.called("quit").length, browser.window.prefs.confirmQuit]).toEqual([2, false])
  }),
)

it(
  "asks about running downloads alone, until the user has agreed to lose them",
  inBrowser(function* (browser) {
    ready(browser, 2)
    browser.runFork(browser.commands.requestQuit)
    // With downloads running, the request skips its own question and quits directly; asking is
    // left to the guard.
    expect([browser.question(), browser.called("quit").length]).toEqual([undefined, 1])
    expect([browser.commands.guardDownloads(), browser.commands.guardDownloads()]).toEqual([false, false])
    expect(browser.question()?.message).toBe("2 downloads are in progress. Quit anyway?")
    browser.answer(CANCEL)
    yield* browser.pass()
    expect([browser.question(), browser.called("quit").length]).toEqual([undefined, 1])

    expect(browser.commands.guardDownloads()).toBe(false)
    browser.answer(QUIT)
    yield* browser.pass()
    // Having agreed once, the user is not asked again, though two downloads are still reported.
    expect([browser.called("quit").length, browser.commands.guardDownloads(), browser.question()]).toEqual([
      2,
      true,
      undefined,
    ])
  }),
)

it(
  "asks about each page that objects, be it in a small window, and quits once all may go",
  inBrowser(function* (browser) {
    ready(browser)
    const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    const little = { view: new FakeView(), window: browser.window.host }
    browser.window.littleWindows.set("1" as RazaziVavId, little as unknown as LittleWindow)
    for (const page of [pageOf(tab), little.view.page]) Object.assign(page, { objectsToClosing: async () => true })
    // Each round begins again with the first page, so the LEAVE given in the second round does not
    // carry over to the third. One STAY ends the round without a quit.
    for (const [answers, quits] of [
      [[STAY], 0],
      [[LEAVE, STAY], 0],
      [[LEAVE, LEAVE], 1],
    ] as const) {
      expect(browser.commands.guardPages()).toBe(false)
      for (const answer of answers) {
        // The page's objection arrives through a promise, so the question needs a pass to appear.
        yield* browser.pass()
        expect(browser.question()?.message).toBe("Leave this site?")
        browser.answer(answer)
      }
      yield* browser.pass()
      expect([browser.question(), browser.called("quit").length]).toEqual([undefined, quits])
    }
  }),
)
