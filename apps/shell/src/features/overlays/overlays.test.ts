/*
 * Drives browser.overlays through opening, closing, toasts and menus in a fake browser, and checks
 * both the state it shows and whether its view lies on top. Closing happens in two steps: shown
 * becomes null at once, while the view stays raised until finishExit runs or a deadline passes.
 * Time moves when a test calls browser.pass, so the tests can stand one millisecond before a
 * deadline and then on it. Toasts share the overlay view, which is why several cases mix the two.
 */
import type { MenuItem } from "@ferrune/engine"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import type { FakePage, FakeView } from "../../core/tabs/fake-page.ts"

const ANCHOR = { x: 1, y: 2, width: 3, height: 4 }

/**
 * Opens a shown tab first, so that closing an overlay has a page to hand the keyboard to, and
 * returns both fake pages for counting focus calls.
 */
const openPage = (browser: TestBrowser) => {
  const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
  return { page: pageOf(tab), overlayPage: browser.window.overlayView.page as FakePage }
}

/**
 * The last view in the host's list counts as the topmost one.
 */
const isRaised = (browser: TestBrowser) => browser.window.host.views().at(-1) === browser.window.overlayView

it(
  "keeps a closed overlay on top until its exit has played, and gives the page the keyboard",
  inBrowser(function* (browser) {
    const { page, overlayPage } = openPage(browser)
    const left = vi.fn()
    browser.asked.features = joinFeatures([{ overlayLeft: left }])
    browser.overlays.open({ _tag: "Shortcuts" })
    expect([isRaised(browser), overlayPage.focused]).toEqual([true, 1])
    // Opening the tab may have focused the page already, so the count is compared with its value
    // just before closing.
    const before = page.focused
    browser.overlays.close()
    expect([browser.overlays.shown, isRaised(browser), page.focused]).toEqual([null, true, before + 1])
    browser.overlays.finishExit()
    expect(isRaised(browser)).toBe(false)
    expect(left).toHaveBeenCalledOnce()
  }),
)

it.each([
  ["Shortcuts", 500],
  ["Intro", 1500],
] as const)("lowers the overlay view after a silent %s once %i ms have passed", (_tag, deadline) =>
  inBrowser(function* (browser) {
    openPage(browser)
    browser.overlays.open(_tag === "Intro" ? { _tag, onboarding: false } : { _tag })
    browser.overlays.close()
    // One millisecond short of the deadline the view must still be up: 499 for Shortcuts, 1499 for
    // Intro. The next millisecond lowers it.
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
    browser.overlays.openPalette("NewTab")
    browser.overlays.close()
    // Opening again ends the exit begun by the close above. The late finishExit and the old
    // deadline, which falls within the 5000 ms, both find an overlay shown and do nothing.
    browser.overlays.openPalette("NewTab")
    browser.overlays.finishExit()
    yield* browser.pass(5000)
    expect([browser.overlays.shown, isRaised(browser)]).toEqual([{ _tag: "Palette", mode: "NewTab" }, true])
    // Another mode changes the open palette, while asking for the mode that is already shown
    // closes it.
    browser.overlays.openPalette("CurrentTab")
    expect(browser.overlays.shown).toMatchObject({ mode: "CurrentTab" })
    browser.overlays.openPalette("CurrentTab")
    expect(browser.overlays.shown).toBeNull()
  }),
)

it(
  "opens the list of downloads on hover only when nothing else is open, and keeps its place when it grows",
  inBrowser(function* (browser) {
    const { overlayPage } = openPage(browser)
    browser.overlays.openDownloads(ANCHOR, false)
    // A second hover while the list is open is ignored, so the anchor keeps x at 1 rather than 9.
    // The focus count of 0 shows that hovering leaves the keyboard where it was.
    browser.overlays.openDownloads({ ...ANCHOR, x: 9 }, false)
    expect([browser.overlays.shown, overlayPage.focused]).toEqual([
      { _tag: "Downloads", anchor: ANCHOR, expanded: false },
      0,
    ])
    // Without an anchor of its own, the expanded list takes over the one from the hover. The same
    // call on a list that is already expanded closes it.
    browser.overlays.openDownloads(null, true)
    expect(browser.overlays.shown).toEqual({ _tag: "Downloads", anchor: ANCHOR, expanded: true })
    browser.overlays.openDownloads(null, true)
    expect(browser.overlays.shown).toBeNull()
  }),
)

it(
  "shows a toast for two seconds, one for all steps of zooming, and none under an overlay",
  inBrowser(function* (browser) {
    openPage(browser)
    browser.overlays.showZoom(110)
    const first = browser.overlays.toast
    // A zoom toast that is still up keeps its id and changes its number from 110 to 120.
    browser.overlays.showZoom(120)
    expect(browser.overlays.toast).toEqual({ id: first?.id, kind: "Zoomed", zoom: 120 })
    // Zoom toasts sit in the corner and other toasts don't, so the next toast must move the view
    // although its fit stays "Toast".
    const corner = (browser.window.overlayView as FakeView).bounds
    browser.overlays.showToast("CopiedUrl")
    expect(browser.overlays.toast?.id).not.toBe(first?.id)
    expect((browser.window.overlayView as FakeView).bounds).not.toEqual(corner)
    // The two seconds count from the latest toast, since each one restarts the timer.
    yield* browser.pass(1999)
    expect(browser.overlays.toast?.kind).toBe("CopiedUrl")
    yield* browser.pass(1)
    // The toast is gone after 2000 ms, but its view stays raised for another 200 ms so that it can
    // fade.
    expect([browser.overlays.toast, isRaised(browser)]).toEqual([null, true])
    yield* browser.pass(200)
    expect(isRaised(browser)).toBe(false)

    browser.overlays.open({ _tag: "Archive" })
    browser.overlays.showToast("CopiedUrl")
    expect(browser.overlays.toast).toBeNull()
    browser.overlays.close()
    // Asked for during an exit, a toast is stored but can't take the view yet, so fits stays
    // "Window" until finishExit hands the view over.
    browser.overlays.showToast("ClearedCache")
    expect(browser.overlays.fits).toBe("Window")
    browser.overlays.finishExit()
    expect([browser.overlays.fits, browser.overlays.toast?.kind, isRaised(browser)]).toEqual([
      "Toast",
      "ClearedCache",
      true,
    ])
  }),
)

it(
  "runs the chosen entry of the menu that is shown, over the site controls too",
  inBrowser(function* (browser) {
    openPage(browser)
    const chosen: Array<string> = []
    const item = (label: string): MenuItem => ({ _tag: "Action", label, run: () => void chosen.push(label) })
    browser.overlays.showMenu("Tab", [item("old")], 5, 6)
    const old = browser.overlays.menu!.id
    browser.overlays.openSiteControls(ANCHOR)
    browser.overlays.showMenu("More", [item("a"), item("b")], 5, 6)
    // The id belongs to the first menu, so neither call may touch the second one, which has
    // replaced it.
    browser.overlays.chooseMenuItem(old, 0)
    browser.overlays.dismissMenu(old)
    expect(browser.overlays.menu).toMatchObject({ label: "More", x: 5, y: 6, viewport: { width: 1200, height: 800 } })
    // Index 1 is "b". Choosing it takes away the menu but leaves the site controls, because the
    // menu was drawn over them and not opened as an overlay itself.
    browser.overlays.chooseMenuItem(browser.overlays.menu!.id, 1)
    expect([chosen, browser.overlays.menu, browser.overlays.shown?._tag]).toEqual([["b"], null, "SiteControls"])

    browser.overlays.close()
    browser.overlays.showMenu("Tab", [item("c")], 5, 6)
    expect(browser.overlays.shown?._tag).toBe("Menu")
    // No entry has number 7, so nothing runs, yet the menu and its overlay still close.
    browser.overlays.chooseMenuItem(browser.overlays.menu!.id, 7)
    expect([chosen, browser.overlays.menu, browser.overlays.shown]).toEqual([["b"], null, null])
  }),
)
