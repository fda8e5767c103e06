/*
 * Checks the overlay operations in a test browser with fake pages, moving time on with
 * browser.pass. The cases look at which overlay, menu or toast is set, whether the overlay view is
 * on top, and how often a page got the keyboard. Timed cases stop one millisecond before a
 * deadline and then take the last step.
 */
import type { MenuItem } from "@ferrune/engine"
import { expect, it, vi } from "vitest"
import { joinFeatures } from "../feature.ts"
import { inBrowser, pageOf, type TestBrowser } from "./browser-fixture.ts"
import type { FakePage, FakeView } from "./fake-page.ts"

const ANCHOR = { x: 1, y: 2, width: 3, height: 4 }

/**
 * Without a shown tab, closing an overlay would focus the page of the main interface and not the
 * one returned here.
 */
const openPage = (browser: TestBrowser) => {
  const tab = browser.openTab(browser.profile, "https://a.test/", true, "Today")
  return { page: pageOf(tab), overlayPage: browser.overlayView.page as FakePage }
}

/**
 * The last view in the window's list is the topmost one.
 */
const isRaised = (browser: TestBrowser) => browser.window.views().at(-1) === browser.overlayView

it(
  "keeps a closed overlay on top until its exit has played, and gives the page the keyboard",
  inBrowser(function* (browser) {
    const { page, overlayPage } = openPage(browser)
    const left = vi.fn()
    // Puts in a feature that only records overlayLeft, which the end of an exit must call once.
    Object.assign(browser, { features: joinFeatures([{ overlayLeft: left }]) })
    browser.openOverlay({ _tag: "Shortcuts" })
    expect([isRaised(browser), overlayPage.focused]).toEqual([true, 1])
    // The page may have been focused before, so only the increase by one counts.
    const before = page.focused
    browser.closeOverlay()
    expect([browser.overlay, isRaised(browser), page.focused]).toEqual([null, true, before + 1])
    browser.finishOverlayExit()
    expect(isRaised(browser)).toBe(false)
    expect(left).toHaveBeenCalledOnce()
  }),
)

// The times repeat EXIT_DEADLINE_MS and INTRO_EXIT_DEADLINE_MS, so a change to those must be made
// here as well. Silent means that nobody calls finishOverlayExit.
it.each([
  ["Shortcuts", 500],
  ["Intro", 1500],
] as const)("lowers the overlay view after a silent %s once %i ms have passed", (_tag, deadline) =>
  inBrowser(function* (browser) {
    openPage(browser)
    browser.openOverlay(_tag === "Intro" ? { _tag, onboarding: false } : { _tag })
    browser.closeOverlay()
    yield* browser.pass(deadline - 1)
    expect(isRaised(browser)).toBe(true)
    yield* browser.pass(1)
    expect(isRaised(browser)).toBe(false)
  })(),
)

it(
  "cuts an exit short when another overlay opens, whose view the old exit can't lower",
  inBrowser(function* (browser) {
    openPage(browser)
    browser.openPalette("NewTab")
    browser.closeOverlay()
    browser.openPalette("NewTab")
    // The report of the first exit comes late, when the palette is open again, and must change
    // nothing.
    browser.finishOverlayExit()
    // Well past the 500 ms deadline that the first close started, which must not lower the view
    // either.
    yield* browser.pass(5000)
    expect([browser.overlay, isRaised(browser)]).toEqual([{ _tag: "Palette", mode: "NewTab" }, true])
    browser.openPalette("CurrentTab")
    expect(browser.overlay).toMatchObject({ mode: "CurrentTab" })
    browser.openPalette("CurrentTab")
    expect(browser.overlay).toBeNull()
  }),
)

it(
  "opens the list of downloads on hover only when nothing else is open, and keeps its place when it grows",
  inBrowser(function* (browser) {
    const { overlayPage } = openPage(browser)
    browser.openDownloads(ANCHOR, false)
    // A second hover with another anchor is ignored, so x stays 1 below, and neither hover focuses
    // the overlay page.
    browser.openDownloads({ ...ANCHOR, x: 9 }, false)
    expect([browser.overlay, overlayPage.focused]).toEqual([{ _tag: "Downloads", anchor: ANCHOR, expanded: false }, 0])
    // Growing with a null anchor keeps the one from the hover; asking once more closes the list.
    browser.openDownloads(null, true)
    expect(browser.overlay).toEqual({ _tag: "Downloads", anchor: ANCHOR, expanded: true })
    browser.openDownloads(null, true)
    expect(browser.overlay).toBeNull()
  }),
)

it(
  "shows a toast for two seconds, one for all steps of zooming, and none under an overlay",
  inBrowser(function* (browser) {
    openPage(browser)
    browser.showZoom(110)
    const first = browser.toast
    // A further zoom step changes the number but keeps the id, while the CopiedUrl toast below
    // gets a new one.
    browser.showZoom(120)
    expect(browser.toast).toEqual({ id: first?.id, kind: "Zoomed", zoom: 120 })
    const corner = (browser.overlayView as FakeView).bounds
    browser.showToast("CopiedUrl")
    expect(browser.toast?.id).not.toBe(first?.id)
    expect((browser.overlayView as FakeView).bounds).not.toEqual(corner)
    yield* browser.pass(1999)
    expect(browser.toast?.kind).toBe("CopiedUrl")
    yield* browser.pass(1)
    // The toast is gone after 2000 ms, but the view stays on top a little longer and is down 200
    // ms later.
    expect([browser.toast, isRaised(browser)]).toEqual([null, true])
    yield* browser.pass(200)
    expect(isRaised(browser)).toBe(false)

    browser.openOverlay({ _tag: "Archive" })
    // A toast under an open overlay is dropped, not kept for later.
    browser.showToast("CopiedUrl")
    expect(browser.toast).toBeNull()
    browser.closeOverlay()
    // During an exit a toast is accepted, but the view keeps the fit of the window until the exit
    // has finished.
    browser.showToast("ClearedCache")
    expect(browser.overlayFits).toBe("Window")
    browser.finishOverlayExit()
    expect([browser.overlayFits, browser.toast?.kind, isRaised(browser)]).toEqual(["Toast", "ClearedCache", true])
  }),
)

it(
  "runs the chosen entry of the menu that is shown, over the site controls too",
  inBrowser(function* (browser) {
    openPage(browser)
    const chosen: Array<string> = []
    const item = (label: string): MenuItem => ({ _tag: "Action", label, run: () => void chosen.push(label) })
    browser.showMenu("Tab", [item("old")], 5, 6)
    const old = browser.menu!.id
    // Opening the site controls drops the Tab menu, so the old id is stale and the calls with it
    // must not touch the More menu.
    browser.openSiteControls(ANCHOR)
    browser.showMenu("More", [item("a"), item("b")], 5, 6)
    browser.chooseMenuItem(old, 0)
    browser.dismissMenu(old)
    expect(browser.menu).toMatchObject({ label: "More", x: 5, y: 6, viewport: { width: 1200, height: 800 } })
    browser.chooseMenuItem(browser.menu!.id, 1)
    // The site controls outlive a menu shown over them. A menu shown by itself is the overlay, as
    // below, and closes with it.
    expect([chosen, browser.menu, browser.overlay?._tag]).toEqual([["b"], null, "SiteControls"])

    browser.closeOverlay()
    browser.showMenu("Tab", [item("c")], 5, 6)
    expect(browser.overlay?._tag).toBe("Menu")
    // Index 7 is outside a menu of one entry: nothing runs, yet the menu closes.
    browser.chooseMenuItem(browser.menu!.id, 7)
    expect([chosen, browser.menu, browser.overlay]).toEqual([["b"], null, null])
  }),
)
