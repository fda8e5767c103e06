/*
 * Checks how the left and top edges of an open page follow the sidebar as it hides, returns, is
 * dragged, or stays hidden while tabs are driven. Each test calls the window's own methods on a
 * fake browser, lets time go by with `pass`, and reads the bounds that the page's fake view holds
 * by then.
 */
import type { LayoutPrefs } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../browser-fixture.ts"
import type { FakeView } from "../tabs/fake-page.ts"

/**
 * Puts a plain merge into the prefs in place of the window's `changeLayout`, so a toggle takes
 * effect at once and saves nothing by itself.
 */
const openPage = (browser: TestBrowser) => {
  Object.assign(browser.window, {
    changeLayout: (patch: Partial<LayoutPrefs>) => {
      browser.window.prefs = { ...browser.window.prefs, ...patch }
      return true
    },
  })
  return browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today").view as FakeView
}

it(
  "slides the page over the sidebar's place in 260 ms",
  inBrowser(function* (browser) {
    const view = openPage(browser)
    browser.window.toggleSidebar()
    // A quarter of the 260 ms: the edge has left 260 but not yet reached 8.
    yield* browser.pass(65)
    expect(view.bounds.x).toBeLessThan(100)
    expect(view.bounds.x).toBeGreaterThan(8)
    yield* browser.pass(210)
    expect(view.bounds.x).toBe(8)
    // A hidden sidebar ignores the resize, so the stored width stays 260.
    browser.window.resize(300)
    expect([view.bounds.x, browser.window.prefs.sidebarWidth]).toEqual([8, 260])
    Object.assign(browser.desktop, { prefersReducedMotion: () => true })
    browser.window.toggleSidebar()
    expect(view.bounds.x).toBe(260)
  }),
)

it(
  "lets the user take the sidebar's edge while it slides",
  inBrowser(function* (browser) {
    const view = openPage(browser)
    browser.window.toggleSidebar()
    yield* browser.pass(300)
    browser.window.toggleSidebar()
    yield* browser.pass(50)
    browser.window.beginResize()
    browser.window.endResize()
    expect(view.bounds.x).toBe(260)

    browser.window.toggleSidebar()
    browser.window.toggleSidebar()
    // Two toggles leave the sidebar visible, so this resize counts: 1000 is held to 440, and the
    // slide towards 260 ends. The single save is that of `endResize` above.
    browser.window.resize(1000)
    yield* browser.pass(300)
    expect([view.bounds.x, browser.called("saveLayout")]).toEqual([440, [["saveLayout"]]])
  }),
)

it(
  "leaves room for the address bar above the page while agents work behind the hidden sidebar",
  inBrowser(function* (browser) {
    const view = openPage(browser)
    const tops = []
    for (const driving of [[], [...browser.tabs.all.keys()], []]) {
      browser.tabs.setAgent({ driving })
      if (browser.window.prefs.sidebarVisible) browser.window.toggleSidebar()
      yield* browser.pass(300)
      tops.push(view.bounds.y)
    }
    expect(tops).toEqual([8, 42, 8])
  }),
)
