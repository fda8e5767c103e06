import { DesktopFailed, ExtensionInstallFailed } from "@ferrune/engine"
import type { MediaReport } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { captureName } from "../../features/pictures/capture.ts"
import { inBrowser, pageOf, type TestBrowser } from "../browser-fixture.ts"

const open = (browser: TestBrowser) => {
  const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
  return Effect.as(browser.pass(), tab)
}

/** A downloads folder and a clipboard, either of which may refuse. */
const openWithFiles = function* (browser: TestBrowser, refuses: { copies?: boolean; writes?: boolean }) {
  const files = new Map<string, Uint8Array>()
  const { storage, desktop } = browser
  Object.assign(storage, {
    list: () => Effect.sync(() => [...files.keys()].map((file) => file.split("/").at(-1)!)),
    write: (file: string, data: Uint8Array) =>
      Effect.map(Effect.yieldNow, () => {
        if (!refuses.writes) files.set(file, data)
        return !refuses.writes
      }),
  })
  Object.assign(desktop, {
    path: () => "/downloads",
    writePng: () => (refuses.copies ? new DesktopFailed({ cause: "no clipboard" }) : Effect.void),
  })
  const tab = yield* open(browser)
  return { tab, files }
}

it(
  "saves each capture under a name of its own, although two fall into one second",
  inBrowser(function* (browser) {
    const { files } = yield* openWithFiles(browser, {})
    const results = yield* Effect.all([browser.pictures.capture, browser.pictures.capture], { concurrency: 2 })
    expect(results).toEqual(Array(2).fill({ copied: true, saved: true }))
    const name = captureName(browser.now())
    expect([...files.keys()]).toEqual([`/downloads/${name}`, `/downloads/${name.replace(".png", " (1).png")}`])
    expect(browser.called("addFile")).toHaveLength(2)
    expect(captureName(new Date(2026, 2, 7, 9, 5, 3).getTime())).toBe("Ferrune Screenshot 2026-03-07 at 09.05.03.png")
  }),
)

it(
  "says of a capture only what is true",
  inBrowser(function* (browser) {
    const refuses = { copies: true, writes: false }
    const { tab } = yield* openWithFiles(browser, refuses)
    expect(yield* browser.pictures.capture).toEqual({ copied: false, saved: true })
    Object.assign(refuses, { copies: false, writes: true })
    expect(yield* browser.pictures.capture).toEqual({ copied: true, saved: false })
    pageOf(tab).picture = undefined
    expect(yield* browser.pictures.capture).toEqual({ copied: false, saved: false })
    expect(browser.called("addFile")).toHaveLength(1)
  }),
)

it(
  "zooms in steps within its limits and shows the new zoom",
  inBrowser(function* (browser) {
    const page = pageOf(yield* open(browser))
    const zoom = (from: number, direction: "In" | "Out" | "Reset") => {
      page.setZoom(from)
      browser.tabs.zoomShown(direction)
      return [page.zoom(), browser.overlays.toast?.zoom]
    }
    expect([zoom(1.25, "In"), zoom(3, "In"), zoom(0.3, "Out"), zoom(2, "Reset")]).toEqual([
      [1.35, 135],
      [3, 300],
      [0.3, 30],
      [1, 100],
    ])
  }),
)

it(
  "answers a waiting prompt when the site controls decide it, and forgets a decision set back to asking",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const answers: Array<boolean> = []
    const request = { tab: tab.id, origin: "https://a.test", embedder: null, permissions: ["Camera"] as const }
    browser.permissions.prompts.add({ ...request, link: null }, (granted) => answers.push(granted))
    browser.tabs.setSitePermission("Camera", "Ask")
    expect(answers).toEqual([])
    browser.tabs.setSitePermission("Camera", "Block")
    expect([answers, browser.profiles.shown.decisions.length]).toEqual([[false], 1])
    browser.tabs.setSitePermission("Camera", "Ask")
    expect(browser.profiles.shown.decisions).toEqual([])
  }),
)

const REPORT: MediaReport = {
  ...{ title: "", artist: "", album: "", artwork: null, playing: true },
  ...{ canPlay: false, canPause: true, canPrevious: false, canNext: false },
}

it(
  "leaves media to a page that says it can, and helps the others",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const page = pageOf(tab)
    Object.assign(page, { frames: () => [{ run: page.run }] })
    const control = function* (action: "Play" | "Pause" | "NextTrack") {
      const before = [page.sent.length, page.ran.length] as const
      browser.media.commands.ControlMedia({ _tag: "ControlMedia", id: tab.id, action })
      yield* browser.pass()
      return [page.sent.length > before[0], page.ran.length > before[1]]
    }
    expect([yield* control("Pause"), yield* control("NextTrack")]).toEqual([
      [false, true],
      [false, false],
    ])
    tab.media = REPORT
    expect([yield* control("Pause"), yield* control("Play"), yield* control("NextTrack")]).toEqual([
      [true, false],
      [true, true],
      [false, false],
    ])
  }),
)

it(
  "installs one extension at a time and says why one failed",
  inBrowser(function* (browser) {
    yield* open(browser)
    const asked: Array<string> = []
    const fail = Promise.withResolvers<never>()
    Object.assign(browser.profiles.shown.session.extensions, {
      has: (id: string) => id === "there",
      install: (id: string) => {
        asked.push(id)
        return Effect.tryPromise({
          try: () => fail.promise,
          catch: (cause) => new ExtensionInstallFailed({ id, cause }),
        })
      },
    })
    for (const id of ["there", "a", "b"]) browser.profiles.installExtension(id)
    expect([asked, browser.profiles.shown.extensionInstall]).toEqual([["a"], { _tag: "Installing", id: "a" }])
    fail.reject(new Error("The store is closed"))
    yield* browser.pass()
    expect(browser.profiles.shown.extensionInstall).toEqual({ _tag: "Failed", id: "a", message: "The store is closed" })
  }),
)
