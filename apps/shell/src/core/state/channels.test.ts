import { expect, it, vi } from "vitest"
import { inBrowser, pageOf } from "../browser-fixture.ts"
import { FakePage } from "../tabs/fake-page.ts"
import { listen } from "./state-fixture.ts"

it(
  "runs valid commands of interface documents alone",
  inBrowser(function* (browser) {
    const send = listen(browser)
    const payload = { _tag: "CloseOverlay" }
    yield* send("vesk:command", { payload, fromUiDocument: false })
    yield* send("vesk:command", { payload, page: new FakePage() })
    yield* send("vesk:command", { payload: { _tag: "SelectTab", id: 7 } })
    yield* send("vesk:command", { payload: "nonsense" })
    expect(browser.called("run")).toEqual([])
    yield* send("vesk:command", { payload })
    expect(browser.called("run")).toEqual([["run", payload]])
  }),
)

it(
  "closes the command bar before a command of its own document, but for those that go on in it",
  inBrowser(function* (browser) {
    const send = listen(browser)
    browser.overlays.open({ _tag: "Palette", mode: "NewTab" })
    const { page } = browser.window.overlayView
    const opening = { _tag: "OpenTab", input: "example.com" }
    yield* send("vesk:command", { payload: opening })
    yield* send("vesk:command", { page, payload: { _tag: "BackModCommand" } })
    expect(browser.overlays.shown).toMatchObject({ _tag: "Palette" })
    yield* send("vesk:command", { page, payload: opening })
    expect(browser.overlays.shown).toBeNull()
  }),
)

it(
  "lists what the main frames of tabs play until they go elsewhere, and brings a floating video's tab back",
  inBrowser(function* (browser) {
    const send = listen(browser)
    const [one, two] = [browser.add("Today"), browser.add("Today")]
    browser.tabs.select(one.id)
    browser.tabs.select(two.id)
    const page = pageOf(one)
    const payload = {
      title: "Song",
      artist: "",
      album: "",
      artwork: null,
      playing: true,
      canPlay: true,
      canPause: true,
      canPrevious: false,
      canNext: false,
    }
    yield* send("vesk:media", { page, payload, fromMainFrame: false, fromUiDocument: false })
    expect(one.media).toBeNull()
    yield* send("vesk:media", { page, payload, fromUiDocument: false })
    expect(one.media).toEqual(payload)

    const cards = function* (change: () => void) {
      change()
      yield* browser.pass()
      return browser.services.media.state().nowPlaying.map(({ title }) => title)
    }
    page.audible = true
    expect(yield* cards(() => page.emit({ _tag: "AudioChanged", audible: true }))).toEqual(["Song"])
    expect(yield* cards(() => page.arrive("https://loud.test/", "Loud"))).toEqual(["Loud"])
    page.audible = false
    expect(yield* cards(() => page.arrive("https://silent.test/"))).toEqual([])

    yield* send("vesk:back-to-tab", { page, fromMainFrame: false, fromUiDocument: false })
    expect(browser.profiles.shown.activeTabId).toBe(one.id)
    expect(browser.called("activate")).toHaveLength(1)
  }),
)

it(
  "gives a window button of a little window's toolbar to that window, not to the main one",
  inBrowser(function* (browser) {
    const send = listen(browser)
    const toolbar = { page: new FakePage() }
    const window = { close: vi.fn() }
    Object.assign(browser.window, {
      littleWindows: new Map([["1", { toolbar, window, owner: browser.profiles.shown }]]),
      isUiPage: () => true,
    })
    yield* send("vesk:command", { payload: { _tag: "PressWindowButton", button: "Close" }, page: toolbar.page })
    expect(window.close).toHaveBeenCalledOnce()
    expect(browser.called("run")).toEqual([])
  }),
)
