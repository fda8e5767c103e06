/*
 * Runs the hybrid and hand-off forms inside the fake browser and checks which engine a tab ends up
 * in, what its page loads and which cookies are carried. addWebKit stands in for the second engine
 * and returns the handles that the hybrid tests use. Page creation and leaving take a moment, so
 * tests call browser.pass before they look, and pass 2000 ms where the cookie timeout matters.
 */
import type { EngineTrialForm } from "@ferrune/engine"
import { ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../core/browser-fixture.ts"
import { FakeView } from "../../core/tabs/fake-page.ts"
import { makeHandOff } from "./hand-off.ts"
import { makeHybridPages } from "./hybrid-pages.ts"

const NEWS = "https://example.com/news"
const FILM = "https://www.netflix.com/film"

/** Gives the browser a second engine, whose pages are the ones in the set. */
const addWebKit = (browser: TestBrowser, carry: () => Effect.Effect<void> = () => Effect.void) => {
  const webKit = new Set<unknown>()
  const carryCookies = vi.fn(carry)
  const trial: EngineTrialForm = {
    current: "Hybrid",
    // A view counts as Chromium's unless createWebKit below has made it.
    isChromium: (view) => !webKit.has(view),
    createWebKit: () => {
      const view = new FakeView()
      webKit.add(view)
      return view
    },
    carryCookies,
  }
  const save = vi.fn()
  const pageEngines = makeHybridPages(browser, trial, new Map(), save)
  // Installed before any tab opens, so that tabs ask this object for their pages.
  browser.asked.pageEngines = pageEngines
  const act = (action: "OpenInOtherEngine" | "ToggleSiteEngine") => pageEngines.actions?.[action]?.(undefined, true)
  const engine = () => pageEngines.state?.().engineTrial?.current
  return { act, engine, carryCookies, save }
}

test(
  "a page that objects to being left stays in its engine, and can go later",
  inBrowser(function* (browser) {
    const { act, engine, carryCookies } = addWebKit(browser)
    const tab = browser.tabs.open(browser.profiles.shown, NEWS, true, "Today")
    yield* browser.pass()
    const page = pageOf(tab)
    page.objects = true
    act("OpenInOtherEngine")
    // The second request comes while the page is still being asked and must not raise another
    // question.
    act("OpenInOtherEngine")
    yield* browser.pass()
    // Answer 1 keeps the page: same object, same engine and no question left. Answer 0 further
    // down lets it go.
    browser.answer(1)
    yield* browser.pass(2000)
    expect([engine(), pageOf(tab) === page, browser.question()]).toEqual(["Chromium", true, undefined])

    act("OpenInOtherEngine")
    yield* browser.pass()
    browser.answer(0)
    yield* browser.pass(2000)
    expect([engine(), page.isDestroyed(), pageOf(tab).url()]).toEqual(["WebKit", true, NEWS])
    // One call in all: the first Chromium page loaded without carrying. The move stays on
    // example.com, hence "Replace".
    expect(carryCookies.mock.calls).toEqual([[tab.profile.session, NEWS, "WebKit", "Replace"]])
  }),
)

test(
  "a page loads though its cookies never come, unless it went elsewhere",
  inBrowser(function* (browser) {
    // Cookies that never arrive leave the two-second timeout as the only way to a load.
    addWebKit(browser, () => Effect.never)
    const [late, gone] = [1, 2].map(() => browser.tabs.open(browser.profiles.shown, FILM, true, "Today"))
    yield* browser.pass()
    expect(pageOf(late).loads).toEqual([])
    // This page now has an address, so the delayed load of FILM must leave it alone.
    pageOf(gone).load(NEWS)
    yield* browser.pass(2000)
    expect([pageOf(late).loads, pageOf(gone).loads]).toEqual([[FILM], [NEWS]])
  }),
)

test(
  "an address takes the tab into its site's engine, but a tab of an extension opens in Chromium",
  inBrowser(function* (browser) {
    const { engine, act, save } = addWebKit(browser)
    const tab = browser.tabs.open(browser.profiles.shown, NEWS, true, "Today")
    yield* browser.pass()
    expect(browser.pageEngines.navigated(tab, "https://example.com/more")).toBe(false)
    // example.com uses Chromium and netflix.com WebKit, so the tab moves. It can still go back,
    // since its history goes along.
    expect(browser.pageEngines.navigated(tab, FILM)).toBe(true)
    yield* browser.pass()
    expect([engine(), pageOf(tab).url(), pageOf(tab).canGoBack()]).toEqual(["WebKit", FILM, true])

    browser.tabs.open(browser.profiles.shown, FILM, true, "Today", browser.pageEngines.keepInChromium)
    yield* browser.pass()
    expect(engine()).toBe("Chromium")
    act("ToggleSiteEngine")
    expect([engine(), save.mock.calls]).toEqual(["Chromium", [['{"sites":{"netflix.com":"Chromium"}}']]])
  }),
)

test(
  "where the other engine is another browser, it gets the sites that were sent there",
  inBrowser(function* (browser) {
    const open = vi.fn()
    const { actions, openedOutside, state } = makeHandOff(browser, { current: "WebKit", open })
    browser.tabs.open(browser.profiles.shown, NEWS, true, "Today")
    yield* browser.pass()
    // Nothing has been sent over yet. Once the origin is toggled, another path on it is handed to
    // open.
    expect(openedOutside(NEWS)).toBe(false)
    actions?.ToggleSiteEngine?.(undefined, true)
    expect(state?.().engineTrial).toEqual({
      current: "WebKit",
      sameWindow: false,
      origin: "https://example.com",
      siteEngine: "Chromium",
    })
    expect(openedOutside("https://example.com/more")).toBe(true)
    expect(open.mock.calls).toEqual([["https://example.com/more"]])
    // The site is still marked, but a profile other than the default one keeps its pages here.
    browser.profiles.shown = browser.addProfile(ProfileId.make("work"))
    expect([openedOutside(NEWS), state?.().engineTrial?.origin]).toEqual([false, null])
  }),
)
