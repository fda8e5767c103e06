/*
 * Drives the find bar and cache clearing through a whole browser built on fake pages. The tests
 * act through `browser.tabs`, let time pass so that page events are handled, and then look at the
 * overlay, the toast and what the page recorded. The order of searches matters, because the fake
 * page numbers them from 1 and results are matched by that number.
 */
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../browser-fixture.ts"

it(
  "counts only the matches of the last search, and steps through them",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    const page = pageOf(tab)
    const found = function* (requestId: number, matches: number) {
      page.emit({ _tag: "FoundInPage", requestId, matches, active: 1 })
      yield* browser.pass()
      return browser.overlays.shown
    }
    yield* browser.pass()
    // Nothing has been searched yet, so this opens the bar instead of stepping.
    browser.tabs.findAgain(true)
    expect(browser.overlays.shown).toEqual({ _tag: "Find", request: 1, searched: false, matches: 0, active: 0 })

    browser.tabs.findInPage("a", true)
    browser.tabs.findInPage("ab", true)
    // Request 1 was overtaken by request 2, so its nine matches must not show.
    expect(yield* found(1, 9)).toMatchObject({ searched: false })
    expect(yield* found(2, 3)).toMatchObject({ searched: true, matches: 3 })
    browser.tabs.findAgain(false)
    // The last flag is true for the third search alone: it repeats the text "ab", while the first
    // two each changed the text.
    expect(page.finds).toEqual([
      ["a", true, false],
      ["ab", true, false],
      ["ab", false, true],
    ])

    // Opening an open bar raises the request from 1 to 2 and keeps its three matches.
    browser.tabs.openFind()
    expect(browser.overlays.shown).toMatchObject({ request: 2, matches: 3 })
    browser.tabs.findInPage("", true)
    expect([page.ran, browser.overlays.shown]).toEqual([
      ["stop finding: Clear"],
      expect.objectContaining({ searched: false }),
    ])

    page.arrive("https://a.test/next")
    yield* browser.pass()
    expect(browser.overlays.shown).toBeNull()
  }),
)

it(
  "tells that the cache is cleared, or reloads the page that asked, but only when it is",
  inBrowser(function* (browser) {
    const page = pageOf(browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today"))
    browser.tabs.clearCache(browser.profiles.shown)
    yield* browser.pass()
    expect(browser.overlays.toast?.kind).toBe("ClearedCache")
    // Gives the first toast five seconds to go, since the last check needs none left over.
    yield* browser.pass(5000)
    browser.tabs.runPageAction(page, "ClearCacheAndReload", () => {})
    yield* browser.pass()
    expect(page.loads.at(-1)).toBe("reload without cache")

    // With a clearing that fails, no toast may claim success.
    Object.assign(browser.profiles.shown.session, { clearCache: Effect.fail("busy") })
    browser.tabs.clearCache(browser.profiles.shown)
    yield* browser.pass()
    expect(browser.overlays.toast).toBeNull()
  }),
)

it(
  "closes the bar for another tab, and leaves the keyboard in the pane whose click did that",
  inBrowser(function* (browser) {
    const [clicked, searched] = [
      browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today"),
      browser.add("Today"),
    ]
    browser.tabs.splitWith(searched.id, "Right")
    // A page that arrives closes the bar, too.
    yield* browser.pass()
    browser.tabs.openFind()
    // Counted after the bar has opened. The same count after the click shows that closing the bar
    // did not pull the keyboard back to the searched page.
    const timesFocused = pageOf(searched).focused
    pageOf(clicked).emit({ _tag: "MouseDown" })
    yield* browser.pass()
    expect([browser.overlays.shown, browser.tabs.active(), pageOf(searched).focused]).toEqual([
      null,
      clicked,
      timesFocused,
    ])

    browser.tabs.openFind()
    browser.tabs.select(searched.id)
    expect(browser.overlays.shown).toBeNull()
  }),
)
