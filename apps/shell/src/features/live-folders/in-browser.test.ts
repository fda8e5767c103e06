import type { WindowEvent } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"
import { afterEach, expect, it, vi } from "vitest"
import { inBrowser, type TestBrowser } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import { commanding } from "../../core/state/state-fixture.ts"
import { liveFoldersOf } from "./in-browser.ts"

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const pull = {
  html_url: "https://github.com/me/atlas/pull/7",
  title: "Draw the huts",
  number: 7,
  repository_url: "https://api.github.com/repos/me/atlas",
}

const soon = (test: () => void) => Effect.promise(() => vi.waitFor(test, { timeout: 10_000 }))

const choose = (browser: TestBrowser, label: string) => {
  const { menu } = browser.overlays
  const item = menu?.items.find((entry) => entry._tag === "Action" && entry.label === label)
  if (!menu || item?._tag !== "Action") throw new Error(`The menu has no "${label}"`)
  browser.overlays.chooseMenuItem(menu.id, item.id)
}

it(
  "a folder explains the sign-in, fills once there is one, stays fresh, folds, and goes when it is removed",
  inBrowser(function* (browser) {
    commanding(browser)
    const fetched = vi.fn(async () => ({ status: 200, ok: true, json: async () => ({ items: [pull] }) }))
    vi.stubGlobal("fetch", fetched)
    // Neither the environment nor GitHub's own tool knows a sign-in.
    for (const name of ["GH_TOKEN", "GITHUB_TOKEN", "GITHUB_API_URL"]) vi.stubEnv(name, "")
    vi.stubEnv("GH_CONFIG_DIR", "/nowhere")
    const clock = vi.spyOn(performance, "now").mockReturnValue(0)
    const events = yield* Queue.unbounded<WindowEvent>()
    Object.assign(browser.window.host, { events: Stream.fromQueue(events) })
    const liveFolders = liveFoldersOf(browser)
    browser.asked.features = joinFeatures([liveFolders])
    yield* liveFolders.startProfile(browser.profiles.shown)

    const folder = () => browser.window.state().liveFolders[0]
    const titles = () => folder()?.items.map(({ title }) => title)
    const tabs = () => [...browser.tabs.all.values()].map(({ url }) => url)
    browser.commands.run({ _tag: "RunAction", id: "NewPullRequestsFolder" })
    yield* soon(() => expect(folder()?.status).toBe("SignedOut"))
    const { id } = folder()!
    browser.commands.run({ _tag: "ConnectLiveFolder", id })
    yield* soon(() => expect(browser.question()?.message).toBe("Sign in to GitHub"))
    browser.answer(1)
    yield* soon(() => expect(tabs()).toEqual(["https://cli.github.com/manual/gh_auth_login"]))
    vi.stubEnv("GH_TOKEN", "secret")
    browser.commands.run({ _tag: "ConnectLiveFolder", id })
    yield* soon(() => expect(titles()).toEqual(["Draw the huts"]))

    /** How often GitHub is asked meanwhile: for reviews, and for the user's own. */
    const readsIn = function* (act: () => void, time = 0) {
      const before = fetched.mock.calls.length
      act()
      yield* browser.pass(time)
      yield* browser.pass()
      return (fetched.mock.calls.length - before) / 2
    }
    const comeBack = (after: number) => () => {
      clock.mockReturnValue(after)
      Queue.offerUnsafe(events, { _tag: "Focused" })
    }
    const openMenu = () => browser.commands.run({ _tag: "ShowLiveFolderMenu", id, x: 1, y: 2 })
    openMenu()
    expect([
      yield* readsIn(() => {}, 180_000),
      yield* readsIn(comeBack(59_000)),
      yield* readsIn(comeBack(61_000)),
      yield* readsIn(() => choose(browser, "Refresh")),
    ]).toEqual([1, 0, 1, 1])

    browser.commands.run({ _tag: "ToggleLiveFolderCollapsed", id })
    expect(folder()).toMatchObject({ collapsed: true, items: [{ number: 7 }] })
    openMenu()
    choose(browser, "Open Pull Requests on GitHub")
    expect(tabs()).toContain("https://github.com/pulls")
    openMenu()
    choose(browser, "Remove Folder")
    expect(folder()).toBeUndefined()
    expect(browser.called("saveText").map(([, , text]) => JSON.parse(String(text)))).toMatchObject([
      [{ collapsed: false }],
      [{ collapsed: true }],
      [],
    ])
  }),
)
