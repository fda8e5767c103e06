import type { View } from "@ferrune/engine"
import {
  DEFAULT_THEME_ID,
  type FeedbackReport,
  MAX_FEEDBACK_SCREENSHOT,
  PRESET_THEMES,
  type ShellCommand,
  ThemeId,
} from "@ferrune/protocol"
import { Effect, Scope } from "effect"
import { expect, it } from "vitest"
import { Feedback } from "../../features/feedback/feedback.ts"
import { makeUpdater } from "../../features/updates/updater.ts"
import { inBrowser, pageOf } from "../browser-fixture.ts"
import { commanding } from "../state/state-fixture.ts"

const A = "https://a.test/"
const B = "https://b.test/"

it(
  "takes a sleeping tab to a new address without waking its old one",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.add("Pinned", A)
    tab.history = { entries: [{ url: A, title: "" }], index: 0 }
    browser.run({ _tag: "NavigateTab", id: tab.id, input: B })
    yield* browser.pass()
    expect(pageOf(tab).loads).toEqual([B])
    browser.run({ _tag: "NavigateTab", id: tab.id, input: A })
    expect(pageOf(tab).loads).toEqual([B, A])
    browser.run({ _tag: "NavigateTab", id: tab.id, input: "chrome://settings/appearance" })
    browser.run({ _tag: "OpenTab", input: "vesk://settings/privacy" })
    expect([pageOf(tab).loads.length, browser.tabs.size]).toEqual([2, 1])
    expect(browser.overlays.shown).toEqual({ _tag: "Settings", section: "Privacy" })
  }),
)

it(
  "asks before a typed address goes to another application, and leaves the tabs alone",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.openTab(browser.profile, A, true, "Today")
    browser.run({ _tag: "NavigateTab", id: tab.id, input: "mailto:no@a.test" })
    browser.answer(1)
    browser.run({ _tag: "OpenTab", input: "mailto:yes@a.test" })
    expect(browser.question()?.detail).toBe("mailto:yes@a.test")
    browser.answer(0)
    browser.run({ _tag: "NavigateTab", id: tab.id, input: "shell://run" })
    yield* browser.pass()
    expect([browser.called("openOutside"), browser.question()]).toEqual([
      [["openOutside", "mailto:yes@a.test"]],
      undefined,
    ])
    expect([pageOf(tab).loads, browser.tabs.size]).toEqual([[A, "shell://run"], 1])
  }),
)

it(
  "deletes a theme for all profiles that wear it, if it can be deleted at all",
  inBrowser(function* (browser) {
    commanding(browser)
    const own = ThemeId.make("custom-1")
    const preset = PRESET_THEMES[1]!
    const secret = browser.addProfile("secret", { private: true })
    const [one, two] = [browser.profile, browser.addProfile("two", { themeId: own })]
    one.themeId = preset.id
    browser.themes = { themeId: preset.id, themes: [{ ...preset, id: own, origin: "Custom" }] }
    const wearing = () => [one.themeId, two.themeId, browser.themes.themes.length]

    browser.run({ _tag: "DeleteTheme", id: preset.id })
    browser.profile = secret
    browser.run({ _tag: "DeleteTheme", id: own })
    expect(wearing()).toEqual([preset.id, own, 1])
    browser.profile = one
    browser.run({ _tag: "DeleteTheme", id: own })
    expect(wearing()).toEqual([preset.id, DEFAULT_THEME_ID, 0])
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
    browser.run({ _tag: "SetWindowOpacity", opacity: 0.1 })
    browser.run({ _tag: "SetWindowOpacity", opacity: 0.2 })
    browser.run(custom("https://%s.test"))
    expect(browser.prefs).toMatchObject({ windowOpacity: 0.3, searchEngine: { _tag: "Google" } })
    expect(browser.called("setTranslucent")).toEqual([["setTranslucent", true]])
    browser.run(custom("https://s.test/?q=%s"))
    expect(browser.resolve("two words")).toBe("https://s.test/?q=two%20words")
    yield* browser.pass()
  }),
)

it(
  "shows the start page without a tab, and brings a window out of full screen before it changes its size",
  inBrowser(function* (browser) {
    commanding(browser)
    browser.openTab(browser.profile, A, true, "Today")
    browser.run({ _tag: "ShowFerruneHome" })
    expect(browser.profile.activeTabId).toBeNull()
    expect(browser.window.views()).toEqual<Array<View>>([browser.overlayView, browser.ui])

    browser.window.setFullScreen(true)
    browser.run({ _tag: "PressWindowButton", button: "Minimize" })
    browser.run({ _tag: "PressWindowButton", button: "Zoom" })
    browser.run({ _tag: "PressWindowButton", button: "Zoom" })
    expect([browser.window.isFullScreen(), browser.called("minimize").length]).toEqual([false, 0])
    expect(browser.called("toggleMaximized")).toHaveLength(1)
    yield* browser.pass()
  }),
)

it(
  "says for a while why there are no updates, in a sidebar that it shows for that",
  inBrowser(function* (browser) {
    commanding(browser)
    const updater = yield* Scope.provide(
      makeUpdater({
        version: "1.0.0",
        source: { problem: "Not here" },
        folder: "",
        install: () => {},
        runFork: browser.runFork,
      }),
      browser.scope,
    )
    Object.assign(browser, { updater })
    browser.changeLayout({ sidebarVisible: false })
    browser.run({ _tag: "RunAction", id: "CheckForUpdates" })
    yield* browser.pass(11_999)
    expect(browser.state()).toMatchObject({ sidebarVisible: true, update: { status: { _tag: "Failed" } } })
    yield* browser.pass(1)
    expect(browser.state().update).toMatchObject({ status: { _tag: "Idle" }, manual: false })
  }),
)

it(
  "never thanks for feedback that was not sent",
  inBrowser(function* (browser) {
    commanding(browser)
    Object.assign(browser, { feedback: yield* Effect.provide(Feedback, Feedback.disabled) })
    const submit = (title: string) =>
      browser.run({ _tag: "SubmitFeedback", kind: "Idea", title, details: "", screenshot: false, diagnostics: false })
    browser.overlays.open({ _tag: "Feedback", sending: false, failed: false })
    submit(" ")
    expect(browser.overlays.shown).toMatchObject({ sending: false, failed: false })
    submit("Tabs on the right")
    yield* browser.pass()
    expect([browser.overlays.shown, browser.overlays.toast]).toEqual([
      { _tag: "Feedback", sending: false, failed: true },
      null,
    ])
  }),
)

it(
  "sends a bug with the picture of its page, unless that is too large, and an idea without one",
  inBrowser(function* (browser) {
    commanding(browser)
    const pictures: Array<string | null> = []
    const send = ({ screenshot }: FeedbackReport) =>
      Effect.sync(() => {
        pictures.push(screenshot)
        return { url: A }
      })
    Object.assign(browser, { feedback: { send } })
    const page = pageOf(browser.openTab(browser.profile, A, true, "Today"))
    const submit = function* (kind: FeedbackReport["kind"], size: number) {
      page.picture = new Uint8Array(size)
      browser.overlays.open({ _tag: "Feedback", sending: false, failed: false })
      browser.run({ _tag: "SubmitFeedback", kind, title: "Tabs", details: "", screenshot: true, diagnostics: false })
      yield* browser.pass()
    }
    yield* submit("Bug", 3)
    yield* submit("Bug", MAX_FEEDBACK_SCREENSHOT)
    yield* submit("Idea", 3)
    expect([pictures, browser.overlays.shown]).toEqual([["AAAA", null, null], null])
  }),
)
