/*
 * Takes captures in a test browser whose downloads folder is a map and whose clipboard can fail.
 * The helper puts both in place and opens a tab; the tests then compare the reported outcome with
 * the files written and the addFile calls.
 */
import { DesktopFailed } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../core/browser-fixture.ts"
import { captureName } from "./capture.ts"

/** A downloads folder and a clipboard, either of which may refuse. */
const openWithFiles = function* (browser: TestBrowser, refuses: { copies?: boolean; writes?: boolean }) {
  const files = new Map<string, Uint8Array>()
  const { storage, desktop } = browser
  Object.assign(storage, {
    list: () => Effect.sync(() => [...files.keys()].map((file) => file.split("/").at(-1)!)),
    // Gives up its turn before writing, so a second capture could list the folder in between and
    // choose the same name if saves were not held apart.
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
  const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
  yield* browser.pass()
  return { tab, files }
}

it(
  "saves each capture under a name of its own, although two fall into one second",
  inBrowser(function* (browser) {
    const { files } = yield* openWithFiles(browser, {})
    const results = yield* Effect.all([browser.pictures.capture, browser.pictures.capture], { concurrency: 2 })
    expect(results).toEqual(Array(2).fill({ copied: true, saved: true }))
    const name = captureName(browser.now())
    // The second save finds the first file listed and moves on to " (1)".
    expect([...files.keys()]).toEqual([`/downloads/${name}`, `/downloads/${name.replace(".png", " (1).png")}`])
    expect(browser.called("addFile")).toHaveLength(2)
    // Months count from zero here, so 2 is March.
    expect(captureName(new Date(2026, 2, 7, 9, 5, 3).getTime())).toBe("Ferrune Screenshot 2026-03-07 at 09.05.03.png")
  }),
)

it(
  "says of a capture only what is true",
  inBrowser(function* (browser) {
    const refuses = { copies: true, writes: false }
    const { tab } = yield* openWithFiles(browser, refuses)
    expect(yield* browser.pictures.capture).toEqual({ copied: false, saved: true })
    // The fakes read this object at each call, so changing it is enough.
    Object.assign(refuses, { copies: false, writes: true })
    expect(yield* browser.pictures.capture).toEqual({ copied: true, saved: false })
    // Without a picture neither the copy nor the save is tried.
    pageOf(tab).picture = undefined
    expect(yield* browser.pictures.capture).toEqual({ copied: false, saved: false })
    expect(browser.called("addFile")).toHaveLength(1)
  }),
)
