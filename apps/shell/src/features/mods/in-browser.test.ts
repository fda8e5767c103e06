/*
 * Drives the mods feature through shell commands, as a browser fixture receives them, and looks at
 * what comes out: overlays, small windows, page menus, tabs and window state. `modsIn` replaces
 * the storage by a map and returns a start routine; running that again plays a restart.
 * `openWindowsOf` replaces the window and view makers by a list that the tests can compare. A
 * start routine has to run before the commands, because it is what puts the mods in the browser's
 * features.
 */
import type { ContextMenuRequest, MenuItem, View } from "@ferrune/engine"
import { type ModManifest, ONE_PASSWORD_MOD, type ShellCommand } from "@ferrune/protocol"
import { Effect, Stream } from "effect"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import { commanding } from "../../core/state/state-fixture.ts"
import { FakeView } from "../../core/tabs/fake-page.ts"
import { modsOf } from "./in-browser.ts"

/**
 * One command asks for a place in the menu of selected text and the other doesn't, so the menu can
 * be seen to choose between them.
 */
const notes: ModManifest = {
  manifestVersion: 1,
  id: "notes",
  name: "Notes",
  sidebar: { rows: [{ text: "Read", url: "https://notes.example/read" }] },
  ui: {
    source: "mod.draw()",
    state: "profile",
    commands: [
      { id: "write", title: "Write", height: 200, contextMenu: "selection" },
      { id: "list", title: "List", height: 200 },
    ],
  },
}

/** Gives what starts the mods of the shown profile, time and again over the same files. */
const modsIn = (browser: TestBrowser) => {
  commanding(browser)
  // Lives outside the returned routine, so a second start loads what the first one saved.
  const files = new Map<string, string>()
  // The map has at least one entry after `set`, so this always reports success.
  const saveNow = (file: string, text: string) => files.set(file, text).size > 0
  const save = (file: string, text: string) => Effect.sync(() => saveNow(file, text))
  Object.assign(browser.storage, { save, saveNow, load: (file: string) => Effect.sync(() => files.get(file)) })
  return function* () {
    yield* browser.pass()
    const mods = modsOf(browser, () => {})
    // The features are joined anew at each start, so commands reach the latest mods and not those
    // of the start before.
    browser.asked.features = joinFeatures([mods])
    yield* mods.startProfile(browser.profiles.shown)
  }
}

/** The small windows that are open: what each shows, and how often it was brought to the front. */
const openWindowsOf = (browser: TestBrowser) => {
  // Holds open windows in the order they were made; tests compare it directly, so closing has to
  // take an entry out.
  const open: Array<{ readonly shows?: object; raised: number }> = []
  const createWindow = () => {
    const closed = Promise.withResolvers<{ readonly _tag: "Closed" }>()
    // The same object is in the list and behind `activate`, which is why a later raise shows up in
    // the list.
    const window = { raised: 0 }
    open.push(window)
    // `events` stays silent until `close` resolves the promise, then gives the one `Closed` event.
    return {
      events: Stream.fromEffect(Effect.promise(() => closed.promise)),
      contentSize: () => ({ width: 380, height: 260 }),
      onResize: () => {},
      addView: () => {},
      activate: () => window.raised++,
      close: () => {
        open.splice(open.indexOf(window), 1)
        closed.resolve({ _tag: "Closed" })
      },
    }
  }
  // The content is credited to the window made last, so this relies on a window being created
  // before its content is loaded.
  const loadUi = (_: View, shows: object) => Object.assign(open.at(-1) ?? {}, { shows })
  Object.assign(browser.windows, { createWindow })
  Object.assign(browser.uiHost, { createUiView: () => new FakeView(), loadUi })
  Object.assign(browser.window, { mode: "shown" })
  return open
}

it(
  "opens a mod's commands in the command bar, from the page's menu and in a window, until the mod is switched off",
  inBrowser(function* (browser) {
    yield* modsIn(browser)()
    const windows = openWindowsOf(browser)
    const profile = browser.profiles.shown
    const run = (command: ShellCommand) => browser.commands.run(command)
    const open = (command: string, detach: boolean) =>
      run({ _tag: "OpenModCommand", profile: profile.id, id: "notes", command, detach })
    const showing = (command: string) => ({ view: "mod", id: "notes", command })
    run({ _tag: "SaveMod", profile: profile.id, manifest: notes })

    open("list", false)
    expect(browser.overlays.shown).toMatchObject({ _tag: "Palette", mod: { id: "notes", command: "list" } })
    // Going back from a command leads to the bar's `NewTab` mode and doesn't close the bar.
    run({ _tag: "BackModCommand" })
    expect(browser.overlays.shown).toEqual({ _tag: "Palette", mode: "NewTab" })
    open("list", false)
    open("list", true)
    // Detaching moves the command: the overlay is gone, and a single window shows it, raised once.
    expect([browser.overlays.shown, windows]).toEqual([null, [{ shows: showing("list"), raised: 1 }]])

    const menu = (request: Partial<ContextMenuRequest>) =>
      browser.features.pageMenu(profile, { linkUrl: "", selection: "", image: false, ...request } as ContextMenuRequest)
    // Without a selection the mod adds nothing to the menu, not even an empty submenu.
    expect(menu({})).toEqual([])
    const [submenu] = menu({ selection: "word" })
    const items: ReadonlyArray<MenuItem> = submenu?._tag === "Submenu" ? submenu.items : []
    expect(items).toMatchObject([{ label: "Notes · Write" }])
    // Keeps the items of this one menu, so that they can be run again after the mod is switched
    // off.
    const write = () => items.forEach((item) => void (item._tag === "Action" && item.run()))
    write()
    write()
    // The second run raises the window that is already there, hence one window with `raised` at 2.
    // The slice skips the window of `list`.
    expect(windows.slice(1)).toEqual([{ shows: showing("write"), raised: 2 }])
    const [document] = browser.features.documents()
    // The first document belongs to a window of `notes`: it may set that mod's state, but not that
    // of another id.
    const said = ["notes", "other"].map((id) =>
      document?.accepts({ _tag: "SetModState", profile: profile.id, id, instance: "", value: "1" }),
    )
    expect([browser.features.documents().length, ...said]).toEqual([2, true, false])

    run({ _tag: "SetModEnabled", profile: profile.id, id: "notes", enabled: false })
    yield* browser.pass()
    // Both the old menu item and a fresh command must do nothing now, and the two windows from
    // before must have closed by themselves.
    write()
    open("list", true)
    expect([windows, browser.features.documents(), menu({ selection: "word" })]).toEqual([[], [], []])
  }),
)

it(
  "keeps what the user made of a mod over a restart, and opens only the links that it shows",
  inBrowser(function* (browser) {
    const start = modsIn(browser)
    const { id: profile } = browser.profiles.shown
    const run = (command: ShellCommand) => browser.commands.run(command)
    const restarted = function* () {
      yield* start()
      // Turns the window's state into short rows: id, enabled, hidden surfaces, shared state.
      return browser.window.state().mods.map((mod) => [mod.manifest.id, mod.enabled, mod.hidden, mod.shared])
    }
    yield* restarted()
    for (const id of ["notes", "off", "removed"]) run({ _tag: "SaveMod", profile, manifest: { ...notes, id } })
    run({ _tag: "SetModSurface", profile, id: "notes", surface: "commands", visible: false })
    run({ _tag: "SetModEnabled", profile, id: "off", enabled: false })
    run({ _tag: "RemoveMod", profile, id: "removed" })
    // `removed` leaves no row, while `off` stays installed and keeps its place.
    expect(yield* restarted()).toEqual([
      ["notes", true, ["commands"], undefined],
      ["off", false, undefined, undefined],
    ])
    // Read after the restart, because each start gives a mod a new instance and state sent with an
    // old one is refused.
    const { instance = "" } = browser.window.state().mods[0]!
    run({ _tag: "SetModState", profile, id: "notes", instance, value: "1" })
    // Shared state is otherwise written after a delay, which the restart below wouldn't wait for.
    browser.features.saveNow()
    expect((yield* restarted())[0]).toEqual(["notes", true, ["commands"], "1"])

    // Four attempts, of which one may open a tab: `notes` is enabled and has a row for `read`. It
    // shows no `other`, and `off` shows nothing while it is disabled.
    for (const id of ["notes", "off"])
      for (const page of ["read", "other"])
        run({ _tag: "OpenModLink", profile, id, url: `https://notes.example/${page}` })
    expect([...browser.tabs.all.values()].map(({ url }) => url)).toEqual(["https://notes.example/read"])
  }),
)

it(
  "installs the extension that a mod stands for, and opens it once it is there",
  inBrowser(function* (browser) {
    yield* modsIn(browser)()
    const { id: profile, session } = browser.profiles.shown
    // `installed` also feeds `has` and `list` below, so an install changes what the provider state
    // is worked out from.
    const [installed, clicked]: [Array<object>, Array<object>] = [[], []]
    Object.assign(session.extensions, {
      provider: () => ({ id: "keeper", setupPage: "chrome-extension://keeper/", helpUrl: "https://keeper.example/" }),
      install: (id: string) => Effect.sync(() => installed.push({ id, version: "2.0" })),
      has: () => installed.length > 0,
      list: () => installed,
      activate: (_: View, button: object) => Effect.sync(() => clicked.push(button)),
    })
    browser.commands.run({ _tag: "SaveMod", profile, manifest: ONE_PASSWORD_MOD })
    const use = function* (action: "Install" | "Open") {
      browser.commands.run({ _tag: "UseModProvider", profile, id: ONE_PASSWORD_MOD.id, action })
      // Installing and clicking run as effects, so they get a turn before the result is read.
      yield* browser.pass()
      return [browser.window.state().mods[0]?.providerState, clicked.length]
    }
    // The three uses run in this order: opening what is missing clicks nothing, installing doesn't
    // click either, and the last one gives the single click.
    expect([yield* use("Open"), yield* use("Install"), yield* use("Open")]).toEqual([
      ["Missing", 0],
      ["Installed", 0],
      ["Installed", 1],
    ])
    expect(clicked).toMatchObject([{ id: "keeper", menu: false }])
  }),
)
