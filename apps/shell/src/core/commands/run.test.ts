/*
 * Runs shell commands through browser.commands.run, the way the interface sends them, and checks
 * what they do to tabs, questions, themes, preferences and the window. The cases are mostly about
 * limits: addresses that must not load, themes that must stay, and values that are refused or held
 * within a range.
 */
import type { View } from "@ferrune/engine"
import { DEFAULT_THEME_ID, PRESET_THEMES, type ShellCommand, ThemeId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../browser-fixture.ts"
import { commanding } from "../state/state-fixture.ts"

const A = "https://a.test/"
const B = "https://b.test/"

it(
  "takes a sleeping tab to a new address without waking its old one",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.add("Pinned", A)
    // The tab has a history but no page yet, so its first load shows whether the old address was
    // woken.
    tab.history = { entries: [{ url: A, title: "" }], index: 0 }
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: B })
    yield* browser.pass()
    // Only B was loaded; A, from the history, was not loaded before it.
    expect(pageOf(tab).loads).toEqual([B])
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: A })
    expect(pageOf(tab).loads).toEqual([B, A])
    // Settings addresses open the settings overlay, whether typed into a tab or meant for a new
    // one. There are still two loads and one tab, and the section shown is that of the last
    // command.
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: "chrome://settings/appearance" })
    browser.commands.run({ _tag: "OpenTab", input: "vesk://settings/privacy" })
    expect([pageOf(tab).loads.length, browser.tabs.all.size]).toEqual([2, 1])
    expect(browser.overlays.shown).toEqual({ _tag: "Settings", section: "Privacy" })
  }),
)

it(
  "asks before a typed address goes to another application, and leaves the tabs alone",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: "mailto:no@a.test" })
    // Button 1 declines, so this address must be missing from the openOutside calls below.
    browser.answer(1)
    browser.commands.run({ _tag: "OpenTab", input: "mailto:yes@a.test" })
    expect(browser.question()?.detail).toBe("mailto:yes@a.test")
    browser.answer(0)
    // This scheme is not handed to another application: it loads in the tab, and no question comes
    // up.
    browser.commands.run({ _tag: "NavigateTab", id: tab.id, input: "shell://run" })
    yield* browser.pass()
    expect([browser.called("openOutside"), browser.question()]).toEqual([
      [["openOutside", "mailto:yes@a.test"]],
      undefined,
    ])
    expect([pageOf(tab).loads, browser.tabs.all.size]).toEqual([[A, "shell://run"], 1])
  }),
)

it(
  "deletes a theme for all profiles that wear it, if it can be deleted at all",
  inBrowser(function* (browser) {
    commanding(browser)
    const own = ThemeId.make("custom-1")
    const preset = PRESET_THEMES[1]!
    const secret = browser.addProfile("secret", { private: true })
    const [one, two] = [browser.profiles.shown, browser.addProfile("two", { themeId: own })]
    const three = browser.addProfile("three", { themeId: preset.id })
    // The shown profile and the third wear a preset and the second wears the custom theme, so a
    // deletion that touches the wrong profile shows in the list.
    one.themeId = preset.id
    browser.profiles.themes = { themeId: preset.id, themes: [{ ...preset, id: own, origin: "Custom" }] }
    const wearing = () => [one.themeId, two.themeId, three.themeId, browser.profiles.themes.themes.length]

    // Two deletions that must do nothing: a preset, and then the custom theme while a private
    // profile is shown.
    browser.commands.run({ _tag: "DeleteTheme", id: preset.id })
    browser.profiles.shown = secret
    browser.commands.run({ _tag: "DeleteTheme", id: own })
    expect(wearing()).toEqual([preset.id, own, preset.id, 1])
    browser.profiles.shown = one
    browser.commands.run({ _tag: "DeleteTheme", id: own })
    // Now the custom theme goes, and the second profile falls back to the default although it is
    // not the one shown.
    expect(wearing()).toEqual([preset.id, DEFAULT_THEME_ID, preset.id, 0])
    yield* browser.pass()
  }),
)

it(
  "keeps settings within what they may be, and says only once that one changed",
  inBrowser(function* (browser) {
    commanding(browser)
    const custom = (template: string): ShellCommand => ({
      _tag: "SetSearchEngine",
      engine: { _tag: "Custom", template },
    })
    // Both values are raised to 0.3, so the second changes nothing and setTranslucent is called
    // once.
    browser.commands.run({ _tag: "SetWindowOpacity", opacity: 0.1 })
    browser.commands.run({ _tag: "SetWindowOpacity", opacity: 0.2 })
    // A template with the placeholder in the host is refused, and the search engine stays Google.
    browser.commands.run(custom("https://%s.test"))
    expect(browser.window.prefs).toMatchObject({ windowOpacity: 0.3, searchEngine: { _tag: "Google" } })
    expect(browser.called("setTranslucent")).toEqual([["setTranslucent", true]])
    browser.commands.run(custom("https://s.test/?q=%s"))
    // The space is escaped as %20 before the words take the place of %s.
    expect(browser.tabs.resolve("two words")).toBe("https://s.test/?q=two%20words")
    yield* browser.pass()
  }),
)

it(
  "shows the start page without a tab, and brings a window out of full screen before it changes its size",
  inBrowser(function* (browser) {
    commanding(browser)
    browser.tabs.open(browser.profiles.shown, A, true, "Today")
    browser.commands.run({ _tag: "ShowFerruneHome" })
    expect(browser.profiles.shown.activeTabId).toBeNull()
    // With no active tab, no page is among the window's views, just the overlay and the interface.
    expect(browser.window.host.views()).toEqual<Array<View>>([browser.window.overlayView, browser.window.ui])

    browser.window.host.setFullScreen(true)
    // Of the three presses, Minimize must not minimize a full screen window, and only one of the
    // two Zooms toggles its size; by the end the window is out of full screen.
    browser.commands.run({ _tag: "PressWindowButton", button: "Minimize" })
    browser.commands.run({ _tag: "PressWindowButton", button: "Zoom" })
    browser.commands.run({ _tag: "PressWindowButton", button: "Zoom" })
    expect([browser.window.host.isFullScreen(), browser.called("minimize").length]).toEqual([false, 0])
    expect(browser.called("toggleMaximized")).toHaveLength(1)
    yield* browser.pass()
  }),
)
