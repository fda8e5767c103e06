import { makeBrowserStore } from "@ferrune/browser-state"
import type { HostWindow, MessageBox, Session, View } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID, DEFAULT_THEME_ID, ProfileId, type TabId, type TabZone } from "@ferrune/protocol"
import { Clock, Effect, FiberSet, Scope, Semaphore } from "effect"
import { TestClock } from "effect/testing"
import { makeServices } from "../features/features.ts"
import { oneEngine } from "../features/page-engines/page-engines.ts"
import type { BrowserContext, Variables } from "./context.ts"
import { joinFeatures } from "./feature.ts"
import { NOTHING_SAVED, profileRecord } from "./profiles/profile-record.ts"
import { NO_SAVED_THEMES } from "./profiles/themes.ts"
import type { ProfileRecord, TabRecord } from "./state/records.ts"
import { variablesOf } from "./state/variables.ts"
import { savedLayout } from "./storage/saved-layout.ts"
import { type FakePage, FakeView } from "./tabs/fake-page.ts"
import { makeTabOperations } from "./tabs/tab-operations.ts"
import { makeLayout } from "./window/layout.ts"
import { makeSecondaryWindows } from "./window/little/secondary-windows.ts"

/** The name of what was called, and its arguments. */
export type Call = readonly [name: string, ...values: ReadonlyArray<unknown>]

/**
 * A browser with real tabs, views and overlays. Its pages are `FakePage`s; whatever nobody gave it only notes that it
 * was called. A test puts further modules in with `Object.assign(browser, makeSiteControls(browser))`.
 */
export interface TestBrowser extends BrowserContext {
  readonly called: (name: string) => ReadonlyArray<Call>
  /** Lets pages, background work and timers do what they do in that time. */
  readonly pass: (milliseconds?: number) => Effect.Effect<void>
  readonly addProfile: (id: string, over?: Partial<ProfileRecord>) => ProfileRecord
  /** Adds a sleeping tab at the end of its zone. */
  readonly add: (zone: TabZone, url?: string, owner?: ProfileRecord) => TabRecord
  readonly idsIn: (zone: TabZone, owner?: ProfileRecord) => ReadonlyArray<TabId>
  /** The native question that waits for an answer. */
  readonly question: () => MessageBox | undefined
  readonly answer: (button: number) => void
}

export const pageOf = (tab: TabRecord | undefined): FakePage => {
  if (!tab?.contents) throw new Error("The tab has no page")
  return tab.contents as FakePage
}

type Note = (call: Call) => void

const noting = <T extends object>(known: Partial<T>, note: Note): T =>
  new Proxy(known as T, {
    get: (target, name) => {
      if (name in target || typeof name === "symbol") return Reflect.get(target, name)
      return (...values: ReadonlyArray<unknown>) => note([name, ...values])
    },
  })

const fakeWindow = (note: Note): HostWindow => {
  const views: Array<View> = []
  const bounds = { x: 0, y: 0, width: 1200, height: 800 }
  let fullScreen = false
  return noting<HostWindow>(
    {
      views: () => views,
      addView: (view, index = views.length) => {
        if (views.includes(view)) views.splice(views.indexOf(view), 1)
        views.splice(index, 0, view)
      },
      removeView: (view) => {
        if (views.includes(view)) views.splice(views.indexOf(view), 1)
      },
      contentSize: () => bounds,
      contentBounds: () => bounds,
      isFullScreen: () => fullScreen,
      setFullScreen: (on) => {
        fullScreen = on
      },
      isDestroyed: () => false,
    },
    note,
  )
}

const variables = (): Omit<Variables, "profile"> => ({
  ...variablesOf({
    prefs: { ...savedLayout.read(undefined), sidebarWidth: 260, addressBar: "Sidebar" },
    themes: NO_SAVED_THEMES,
    profiles: { profiles: [], active: DEFAULT_PROFILE_ID },
    raded: [],
    readWhole: { layout: true, themes: true, profiles: true },
    agentEnabled: true,
  }),
  windowShown: true,
})

const makeProfile = (id: ProfileId, scope: Scope.Closeable, note: Note, over: Partial<ProfileRecord>) => {
  const store = makeBrowserStore(() => {})
  const session = noting<Session>(
    { profile: id, extensions: noting({}, note), clearCache: Effect.sync(() => note(["clearCache", id])) },
    note,
  )
  const meta = { id, name: `Profile ${id}`, themeId: DEFAULT_THEME_ID, icon: { _tag: "Glyph", name: "home" } } as const
  const saved = { ...NOTHING_SAVED, pinned: new Set<string>() }
  const profile = profileRecord(store, meta, saved, { private: false, dir: `/user/${id}`, session, scope })
  return Object.assign(profile, over)
}

const makeBrowser = Effect.gen(function* () {
  const clock = yield* Clock.Clock
  const calls: Array<Call> = []
  const note: Note = (call) => void calls.push(call)
  const questions: Array<readonly [MessageBox, (button: number) => void]> = []
  const ask = (_: HostWindow, box: MessageBox, signal?: AbortSignal) =>
    new Promise<number>((answer) => {
      const question = [box, answer] as const
      questions.push(question)
      signal?.addEventListener("abort", () => questions.splice(questions.indexOf(question), 1))
    })
  const done = (name: string) => (file: string) => Effect.sync(() => note([name, file]))
  const scope = yield* Scope.make()

  const browser: TestBrowser = noting<TestBrowser>(
    {
      ...variables(),
      engine: noting<BrowserContext["engine"]>(
        {
          capabilities: { extensions: true, isolatedWorlds: true, pictureInPicture: true, widevine: "Unsupported" },
          createPageView: () => new FakeView(),
        },
        note,
      ),
      desktop: noting<BrowserContext["desktop"]>(
        {
          askNow: ask,
          ask: (window, box) => Effect.promise((signal) => ask(window, box, signal)),
          memory: () => ({ total: 8 * 1024 ** 3 }),
          processMemory: () => new Map(),
        },
        note,
      ),
      storage: noting<BrowserContext["storage"]>(
        {
          makeDirectory: done("makeDirectory"),
          write: (file) => Effect.as(done("write")(file), true),
          save: (file) => Effect.as(done("save")(file), true),
        },
        note,
      ),
      archives: noting<BrowserContext["archives"]>(
        {
          of: () => ({ after: "12Hours", tabs: [] }),
          add: (...values) =>
            Effect.as(
              Effect.sync(() => note(["archived", ...values])),
              true,
            ),
        },
        note,
      ),
      persistence: noting({}, note),
      features: joinFeatures([]),
      usage: noting({}, note),
      downloads: noting({}, note),
      userData: "/user",
      drawnButtons: true,
      window: fakeWindow(note),
      ui: new FakeView(),
      overlayView: new FakeView(),
      scope,
      profileStarts: yield* Semaphore.make(1),
      runFork: yield* FiberSet.makeRuntime(),
      now: () => clock.currentTimeMillisUnsafe(),
      tearingDown: () => browser.windowClosing,
      isUiPage: (page) => page === browser.ui.page || page === browser.overlayView.page,

      showProfile: (next) => {
        browser.profile = next
      },

      called: (name) => calls.filter(([called]) => called === name),
      pass: (milliseconds = 0) =>
        Effect.andThen(
          Effect.promise(() => new Promise(setImmediate)),
          TestClock.adjust(milliseconds),
        ),
      addProfile: (id, over = {}) => {
        const profile = makeProfile(ProfileId.make(id), scope, note, over)
        browser.profiles = [...browser.profiles, profile]
        return profile
      },
      add: (zone, url = "https://example.com/", owner = browser.profile) =>
        browser.addTab(owner, zone, { url }, Number.POSITIVE_INFINITY),
      idsIn: (zone, owner = browser.profile) => owner.order.filter((row) => row.zone === zone).map(({ id }) => id),
      question: () => questions[0]?.[0],
      answer: (button) => questions.shift()?.[1](button),
    },
    note,
  )
  browser.profile = browser.addProfile(DEFAULT_PROFILE_ID)
  Object.assign(browser, makeServices(browser), { pageEngines: oneEngine(() => browser.engine) })
  return Object.assign(browser, makeTabOperations(browser), makeLayout(browser), makeSecondaryWindows(browser))
})

/** A test in a browser of its own, whose clock stands still but for `pass`. */
export const inBrowser =
  (test: (browser: TestBrowser) => Generator<Effect.Effect<unknown>, void, never>): (() => Promise<void>) =>
  () =>
    makeBrowser.pipe(
      Effect.flatMap((browser) => Effect.gen(() => test(browser))),
      Effect.scoped,
      Effect.provide(TestClock.layer()),
      Effect.runPromise,
    )
