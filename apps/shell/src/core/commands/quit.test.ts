import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../browser-fixture.ts"
import { commanding } from "../state/state-fixture.ts"

const ready = (browser: TestBrowser, downloads = 0) => {
  commanding(browser)
  Object.assign(browser.downloads, { arriving: () => downloads })
  const { desktop } = browser
  const askWithCheckbox: typeof desktop.askWithCheckbox = (window, box) =>
    Effect.map(desktop.ask(window, box), (button) => ({ button, checked: true }))
  Object.assign(desktop, { askWithCheckbox })
}
const QUIT = 0
const CANCEL = 1

it(
  "asks once before it quits, and never again if so wished",
  inBrowser(function* (browser) {
    ready(browser)
    browser.addProfile("private", { private: true })
    browser.runFork(browser.commands.requestQuit)
    browser.runFork(browser.commands.requestQuit)
    expect(browser.question()?.detail).toContain("Private profile")
    browser.answer(CANCEL)
    yield* browser.pass()
    expect([browser.question(), browser.called("quit"), browser.window.prefs.confirmQuit]).toEqual([
      undefined,
      [],
      true,
    ])

    Object.assign(browser.storage, { isFailing: () => true })
    browser.runFork(browser.commands.requestQuit)
    expect(browser.question()?.detail).toBe("Your latest changes could not be saved, and may be lost.")
    browser.answer(QUIT)
    yield* browser.pass()
    browser.runFork(browser.commands.requestQuit)
    expect([browser.called("quit").length, browser.window.prefs.confirmQuit]).toEqual([2, false])
  }),
)

it(
  "asks about running downloads alone, until the user has agreed to lose them",
  inBrowser(function* (browser) {
    ready(browser, 2)
    browser.runFork(browser.commands.requestQuit)
    expect([browser.question(), browser.called("quit").length]).toEqual([undefined, 1])
    expect([browser.commands.guardDownloads(), browser.commands.guardDownloads()]).toEqual([false, false])
    expect(browser.question()?.message).toBe("2 downloads are in progress. Quit anyway?")
    browser.answer(CANCEL)
    yield* browser.pass()
    expect([browser.question(), browser.called("quit").length]).toEqual([undefined, 1])

    expect(browser.commands.guardDownloads()).toBe(false)
    browser.answer(QUIT)
    yield* browser.pass()
    expect([browser.called("quit").length, browser.commands.guardDownloads(), browser.question()]).toEqual([
      2,
      true,
      undefined,
    ])
  }),
)
