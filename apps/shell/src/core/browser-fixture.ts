/*
 * Builds a browser for tests from the real cores and services, with recording fakes for the
 * engine, desktop, storage and windows around them. Calls that the fakes note land in one list in
 * call order, which `called` reads, while native questions wait in a queue for `answer`.
 * `inBrowser` makes a new browser for each run, hands it to the test's generator, and ends the
 * fibers started through `runFork` when the test is over. Time comes from Effect's test clock,
 * which `pass` moves.
 */
import { makeBrowserStore } from "@ferrune/browser-state"
import type { HostWindow, MessageBox, Session, View } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID, DEFAULT_THEME_ID, ProfileId, type TabId, type TabZone } from "@ferrune/protocol"
import { Clock, Effect, FiberSet, Scope, Stream } from "effect"
import { TestClock } from "effect/testing"
import { makeServices } from "../features/features.ts"
import { oneEngine } from "../features/page-engines/page-engines.ts"
import type { Asked } from "./asked.ts"
import { type Cores, makeCores } from "./cores.ts"
import { joinFeatures } from "./feature.ts"
import { NOTHING_SAVED, profileRecord } from "./profiles/profile-record.ts"
import { NO_SAVED_THEMES } from "./profiles/themes.ts"
import type { ProfileRecord, TabRecord } from "./state/records.ts"
import type { Settings } from "./state/settings.ts"
import { savedLayout } from "./storage/saved-layout.ts"
import type { Surroundings } from "./surroundings.ts"
import { type FakePage, FakeView } from "./tabs/fake-page.ts"
import type { NativeWindow } from "./window/native-window.ts"

/** The name of what was called, and its arguments. */
export type Call = readonly [name: string, ...values: ReadonlyArray<unknown>]

/**
 * The real cores and overlays. Their pages are `FakePage`s, nothing is published or commanded, and whatever the test
 * didn't give them only notes that it was called.
 */
export interface TestBrowser extends Cores {
  /** The features among them, with all that they can do. */
  readonly services: ReturnType<typeof makeServices>
  /** What the cores ask of the features; a test may put others in. */
  readonly asked: { -readonly [Name in keyof Asked]: Asked[Name] }
  /**
   * The calls noted under that name so far, oldest first; empty if there were none.
   */
  readonly called: (name: string) => ReadonlyArray<Call>
  /** Lets pages, background work and timers do what they do in that time. */
  readonly pass: (milliseconds?: number) => Effect.Effect<void>
  /**
   * Joins the profile to the others without showing it; `over` replaces fields of the finished
   * record.
   */
  readonly addProfile: (id: string, over?: Partial<ProfileRecord>) => ProfileRecord
  /** Adds a sleeping tab at the end of its zone. */
  readonly add: (zone: TabZone, url?: string, owner?: ProfileRecord) => TabRecord
  readonly idsIn: (zone: TabZone, owner?: ProfileRecord) => ReadonlyArray<TabId>
  /** The native question that waits for an answer. */
  readonly question: () => MessageBox | undefined
  /**
   * Settles the oldest waiting question with that button and takes it off the queue; does nothing
   * if none waits.
   */
  readonly answer: (button: number) => void
}

/**
 * Throws for a missing or sleeping tab, so that a test stops here and not at a later use of the
 * page.
 */
export const pageOf = (tab: TabRecord | undefined): FakePage => {
  if (!tab?.view) throw new Error("The tab has no page")
  return tab.view.page as FakePage
}

type Note = (call: Call) => void

/**
 * An object that has the known members and answers other string names with a function that notes
 * its call and returns undefined. For example, `noting({}, note).track(file)` notes `["track",
 * file]`. Known members aren't noted unless they do it themselves, and a member whose result is
 * used, such as an Effect, has to be given.
 */
const noting = <T extends object>(known: Partial<T>, note: Note): T =>
  new Proxy(known as T, {
    get: (target, name) => {
      // Symbols are looked up as usual, because the language and Effect probe objects by them and
      // would take a noting function for a real answer.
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
      events: Stream.never,
      views: () => views,
      // The default index is taken before the view is removed. Adding `a` again to `[a, b]` gives
      // index 2, removal leaves `[b]`, and splice clamps 2 to the end: `[b, a]`.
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
      // Only the flag changes: `events` never emits, so nothing hears of it from this window.
      setFullScreen: (on) => {
        fullScreen = on
      },
      isDestroyed: () => false,
    },
    note,
  )
}

/**
 * Shared by all test browsers. It lists no profiles, so `makeBrowser` adds the first one itself.
 */
const settings: Settings = {
  prefs: { ...savedLayout.read(undefined), sidebarWidth: 260, addressBar: "Sidebar" },
  themes: NO_SAVED_THEMES,
  profiles: { profiles: [], active: DEFAULT_PROFILE_ID },
  raded: [],
  readWhole: { layout: true, themes: true, profiles: true },
  agentEnabled: true,
}

const makeProfile = (id: ProfileId, scope: Scope.Closeable, note: Note, over: Partial<ProfileRecord>) => {
  const store = makeBrowserStore(() => {})
  // `clearCache` is given because callers need an Effect; it is noted when that runs, not when it
  // is read.
  const session = noting<Session>(
    { profile: id, extensions: noting({}, note), clearCache: Effect.sync(() => note(["clearCache", id])) },
    note,
  )
  const meta = { id, name: `Profile ${id}`, themeId: DEFAULT_THEME_ID, icon: { _tag: "Glyph", name: "home" } } as const
  // A new set for each profile, so that pinning in one doesn't show in another.
  const saved = { ...NOTHING_SAVED, pinned: new Set<string>() }
  const profile = profileRecord(store, meta, saved, { private: false, dir: `/user/${id}`, session, scope })
  // Changes the record in place, so `over` wins over whatever `profileRecord` derived.
  return Object.assign(profile, over)
}

const makeBrowser = Effect.gen(function* () {
  const clock = yield* Clock.Clock
  const calls: Array<Call> = []
  const note: Note = (call) => void calls.push(call)
  const questions: Array<readonly [MessageBox, (button: number) => void]> = []
  // The promise stays pending until `answer` calls its resolver with a button number.
  const ask = (_: HostWindow, box: MessageBox, signal?: AbortSignal) =>
    new Promise<number>((answer) => {
      const question = [box, answer] as const
      questions.push(question)
      signal?.addEventListener("abort", () => questions.splice(questions.indexOf(question), 1))
    })
  // Notes the file alone, not what was to be written, and only once the effect runs.
  const done = (name: string) => (file: string) => Effect.sync(() => note([name, file]))
  const scope = yield* Scope.make()

  const surroundings: Surroundings = {
    engine: noting<Surroundings["engine"]>(
      {
        capabilities: { extensions: true, isolatedWorlds: true, pictureInPicture: true, widevine: "Unsupported" },
        createPageView: () => new FakeView(),
      },
      note,
    ),
    desktop: noting<Surroundings["desktop"]>(
      {
        isPackaged: false,
        askNow: ask,
        // Interrupting this effect aborts the signal, which withdraws a question still waiting.
        ask: (window, box) => Effect.promise((signal) => ask(window, box, signal)),
        memory: () => ({ total: 8 * 1024 ** 3 }),
        processMemory: () => new Map(),
      },
      note,
    ),
    storage: noting<Surroundings["storage"]>(
      {
        makeDirectory: done("makeDirectory"),
        write: (file) => Effect.as(done("write")(file), true),
        save: (file) => Effect.as(done("save")(file), true),
      },
      note,
    ),
    archives: noting<Surroundings["archives"]>(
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
    windows: noting<Surroundings["windows"]>({ createWindow: () => fakeWindow(note) }, note),
    uiHost: noting<Surroundings["uiHost"]>({ createUiView: () => new FakeView() }, note),
    // Noted as `saveText` to keep it apart from the storage's own `write`.
    write: (...values) => note(["saveText", ...values]),
    flushWrites: () => note(["flushWrites"]),
    userData: "/user",
    scope,
    runFork: yield* FiberSet.makeRuntime(),
    // Reads the test clock, so the cores' time agrees with the timers that `pass` sets off.
    now: () => clock.currentTimeMillisUnsafe(),
  }
  const native: NativeWindow = {
    host: fakeWindow(note),
    ui: new FakeView(),
    overlayView: new FakeView(),
    drawnButtons: true,
    mode: "hidden",
  }
  // Services are made from the cores, and the cores ask for services, so both come in as
  // functions. Neither may be called before the constants below are assigned, or it throws.
  const cores = makeCores(
    surroundings,
    settings,
    native,
    () => services,
    () => asked,
  )
  const services = makeServices(cores)
  const asked: Asked = {
    features: joinFeatures([]),
    pageEngines: oneEngine(() => cores.engine),
    downloads: noting({}, note),
    usage: noting({}, note),
  }
  // Replaced on the cores themselves, after the services are made; arguments aren't noted.
  for (const name of ["publish", "sendState", "saveLayout"] as const) cores.window[name] = () => note([name])
  cores.commands.run = (command) => note(["run", command])
  cores.commands.runUserAction = (...values) => note(["runUserAction", ...values])

  // Extends the cores object itself, so the browser and `cores` are one object and a change
  // through either shows in both.
  const browser: TestBrowser = Object.assign(cores, {
    asked,
    services,
    called: (name: string) => calls.filter(([called]) => called === name),
    // First a real turn of the event loop, so that settled promises can go on and start their
    // timers, then the clock moves. With 0 it still gives that turn.
    pass: (milliseconds = 0) =>
      Effect.andThen(
        Effect.promise(() => new Promise(setImmediate)),
        TestClock.adjust(milliseconds),
      ),
    addProfile: (id: string, over: Partial<ProfileRecord> = {}) => {
      const profile = makeProfile(ProfileId.make(id), scope, note, over)
      // A new array takes the place of the old, so a list read earlier doesn't grow.
      cores.profiles.all = [...cores.profiles.all, profile]
      return profile
    },
    add: (zone: TabZone, url = "https://example.com/", owner = cores.profiles.shown) =>
      cores.tabs.add(owner, zone, { url }, Number.POSITIVE_INFINITY),
    // Follows the order of the profile's rows, which hold all zones together.
    idsIn: (zone: TabZone, owner = cores.profiles.shown) =>
      owner.order.filter((row) => row.zone === zone).map(({ id }) => id),
    question: () => questions[0]?.[0],
    answer: (button: number) => questions.shift()?.[1](button),
  })
  // Has to come last: `addProfile` exists only now, and `add` and `idsIn` fall back on the shown
  // profile.
  browser.profiles.shown = browser.addProfile(DEFAULT_PROFILE_ID)
  return browser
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
