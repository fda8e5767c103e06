/*
 * Runs the periodic jobs against a browser fixture whose time the test moves on by hand, and looks
 * at what one minute does to two idle tabs.
 */
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser } from "./core/browser-fixture.ts"
import { furnish } from "./furnished-fixture.ts"
import { startPeriodicJobs } from "./periodic.ts"

const MINUTE = 60_000
const HOUR = 60 * MINUTE

it(
  "puts tabs that nobody looks at to sleep, and later into the archive, while it syncs",
  inBrowser(function* (browser) {
    yield* furnish(browser)
    const [idle, old] = ["idle", "old"].map((name) =>
      browser.tabs.open(browser.profiles.shown, `https://${name}.test/page`, false, "Today"),
    )
    yield* browser.pass()
    // Two hours unseen are enough for sleep but not for the archive; thirteen are enough for both.
    idle!.lastShown = -2 * HOUR
    old!.lastShown = -13 * HOUR
    const done: Array<string> = []
    // Never ends, so the repetition can't start a second run and each job is noted just once.
    const once = (job: string) =>
      Effect.andThen(
        Effect.sync(() => void done.push(job)),
        Effect.never,
      )
    const pictures = { ...browser.pictures, sampleEdges: once("sampled") }
    startPeriodicJobs({ runFork: browser.runFork, tabs: browser.tabs, pictures }, () => once("synced"))
    yield* browser.pass(MINUTE)
    expect([idle?.view, browser.tabs.has(idle!.id), browser.tabs.has(old!.id)]).toEqual([null, true, false])
    expect(browser.archives.of(browser.profiles.shown.id).tabs[0]?.url).toBe("https://old.test/page")
    // Syncing comes first because it doesn't wait for its first pause.
    expect(done).toEqual(["synced", "sampled"])
  }),
)
