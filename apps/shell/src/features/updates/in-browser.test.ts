import { Effect, Scope } from "effect"
import { expect, it } from "vitest"
import { inBrowser } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import { commanding } from "../../core/state/state-fixture.ts"
import { updatesOf } from "./in-browser.ts"
import { Updater } from "./native-updater.ts"
import { makeUpdater } from "./updater.ts"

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
    const updates = Effect.provideService(updatesOf(browser), Updater, updater)
    browser.asked.features = joinFeatures([yield* Scope.provide(updates, browser.scope)])
    browser.window.changeLayout({ sidebarVisible: false })
    browser.commands.run({ _tag: "RunAction", id: "CheckForUpdates" })
    yield* browser.pass(11_999)
    expect(browser.window.state()).toMatchObject({ sidebarVisible: true, update: { status: { _tag: "Failed" } } })
    yield* browser.pass(1)
    expect(browser.window.state().update).toMatchObject({ status: { _tag: "Idle" }, manual: false })
  }),
)
