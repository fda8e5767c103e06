import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser } from "./core/browser-fixture.ts"
import { furnish } from "./furnished-fixture.ts"
import { startPeriodicJobs } from "./periodic.ts"

const HOUR = 60 * 60_000

it(
  "puts a tab that nobody looks at to sleep, and later into the archive, and syncs meanwhile",
  inBrowser(function* (browser) {
    yield* furnish(browser)
    const behind = browser.tabs.all.values().find(({ url }) => url.startsWith("https://behind.test/"))!
    const done = { synced: 0, sampled: 0 }
    const once = (job: keyof typeof done) =>
      Effect.andThen(
        Effect.sync(() => void done[job]++),
        Effect.never,
      )
    const pictures = { ...browser.pictures, sampleEdges: once("sampled") }
    startPeriodicJobs({ runFork: browser.runFork, tabs: browser.tabs, pictures }, () => once("synced"))
    yield* browser.pass(2 * HOUR)
    expect([behind.view, browser.tabs.has(behind.id), done]).toEqual([null, true, { synced: 1, sampled: 1 }])
    yield* browser.pass(12 * HOUR)
    expect(browser.tabs.has(behind.id)).toBe(false)
    expect(browser.archives.of(browser.profiles.shown.id).tabs[0]?.url).toBe("https://behind.test/next")
  }),
)
