import { type BrowserUpdate, DEFAULT_PROFILE_ID, type RazaziVavId, type TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"
import { type FakePage, FakeView } from "../tabs/fake-page.ts"
import type { LittleWindow } from "./records.ts"
import { listen, publishing } from "./state-fixture.ts"

const updatesOf = (view: TestBrowser["window"]["ui"]) =>
  (view.page as FakePage).sent.flatMap(([channel, update]) =>
    channel === "vesk:state" ? [update as BrowserUpdate] : [],
  )

it(
  "pushes at most every 16 ms, whatever happens in between, and tells its listeners",
  inBrowser(function* (browser) {
    publishing(browser)
    Object.assign(browser.desktop, { appearance: () => "Dark" })
    let heard = 0
    browser.window.changeListeners.add(() => heard++)
    browser.window.publish()
    yield* browser.pass(0)
    expect(updatesOf(browser.window.ui)).toMatchObject([
      { _tag: "Snapshot", revision: 1, state: { appearance: "Dark", supportsExtensions: true } },
    ])

    browser.window.isDefaultBrowser = true
    for (let call = 0; call < 10; call++) browser.window.publish()
    yield* browser.pass(15)
    expect(updatesOf(browser.window.ui)).toHaveLength(1)
    yield* browser.pass(1)
    expect(updatesOf(browser.window.ui).slice(1)).toEqual([
      { _tag: "Changes", revision: 2, fields: { defaultBrowser: true }, tabs: [] },
    ])
    expect(updatesOf(browser.window.overlayView)).toEqual(updatesOf(browser.window.ui))

    browser.window.publish()
    yield* browser.pass(16)
    expect([updatesOf(browser.window.ui).length, heard]).toEqual([2, 3])
    browser.window.closing = true
    browser.window.publish()
    yield* browser.pass(16)
    expect(heard).toBe(3)
  }),
)

it(
  "tells a changed title as one row, whose neighbours stay the same objects",
  inBrowser(function* (browser) {
    publishing(browser)
    const [one, two] = ["a", "b"].map((name) => browser.add("Today", `https://${name}.example/`))
    browser.tabs.select(one!.id)
    yield* browser.pass(16)
    const before = browser.window.state()
    pageOf(one).emit({ _tag: "StartedLoading" })
    two!.title = "Renamed"
    yield* browser.pass(16)
    const after = browser.window.state()
    expect(after.tabs[0]).toBe(before.tabs[0])
    expect(after.tabs[1]).toMatchObject({ id: two!.id, title: "Renamed", asleep: true, zone: "Today" })
    expect(updatesOf(browser.window.ui).at(-1)).toMatchObject({ tabs: [{ id: two!.id, title: "Renamed" }] })
  }),
)

it(
  "gives a small window its own profile, the command bar the history once, and all of it to a document that starts again",
  inBrowser(function* (browser) {
    const other = browser.addProfile("work")
    publishing(browser)
    const toolbar = new FakeView()
    const id = "1" as RazaziVavId
    browser.window.littleWindows.set(id, {
      id,
      owner: other,
      toolbar,
      view: new FakeView(),
      favicon: null,
      title: "",
      toast: null,
    } as unknown as LittleWindow)
    browser.window.sendState()
    expect(updatesOf(toolbar)).toMatchObject([{ state: { activeProfileId: "work" } }])
    expect(updatesOf(browser.window.ui)).toMatchObject([{ state: { activeProfileId: DEFAULT_PROFILE_ID } }])

    const histories = () =>
      (browser.window.overlayView.page as FakePage).sent.filter(([channel]) => channel === "vesk:history").length
    browser.profiles.shown.history = [{ url: "https://a.example/", title: "A", favicon: null, lastVisit: 1 }]
    browser.overlays.open({ _tag: "Palette", mode: "NewTab" })
    browser.window.sendState()
    browser.window.sendState()
    expect(histories()).toBe(1)
    yield* listen(browser)("vesk:ready", { page: browser.window.overlayView.page })
    yield* browser.pass(16)
    expect(histories()).toBe(2)
    expect(updatesOf(browser.window.overlayView).at(-1)).toMatchObject({ _tag: "Snapshot", revision: 1 })
  }),
)

it(
  "publishes the tabs of the profiles beside the shown one, and a sleeping tab's way back",
  inBrowser(function* (browser) {
    const others = ["b", "c", "d"].map((id) => browser.addProfile(id))
    publishing(browser)
    for (const owner of browser.profiles.all) browser.add("Today", "https://a.example/", owner)
    browser.profiles.shown = others[1]!
    expect(browser.window.state().profiles.map(({ tabs }) => tabs.length)).toEqual([0, 1, 0, 1])

    const tab = browser.add("Today")
    const entries = ["a", "b", "c"].map((name) => ({ url: `https://${name}.example/`, title: name }))
    tab.history = { entries, index: 0 }
    Object.assign(browser.permissions, { untrustedHosts: new Set(["self-signed.example"]) })
    const unsafe = browser.add("Today", "HTTPS://Self-Signed.example/x")
    const rowOf = (id: TabId) => browser.window.state().tabs.find((row) => row.id === id)
    expect(rowOf(tab.id)).toMatchObject({ canGoBack: false, canGoForward: true, certificateError: false })
    expect(rowOf(unsafe.id)).toMatchObject({ canGoBack: false, canGoForward: false, certificateError: true })
    yield* Effect.void
  }),
)
