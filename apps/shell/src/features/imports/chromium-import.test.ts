/*
 * Runs the Chromium import against a test browser and a reader that answers from constants.
 * importerOf wires the two together and lets a test replace single reader methods, mostly to delay
 * or fail them. The tests share an order: open the sheet, let the scan finish with a pass, start,
 * then pass again before looking at progress, tabs or history. Closing takes three steps: close
 * the overlay, finish its exit, and tell the feature with overlayLeft.
 */
import type { ChromiumImport, ChromiumProfile, HistoryEntry } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { inBrowser, type TestBrowser } from "../../core/browser-fixture.ts"
import type { ImportedBookmark } from "./bookmark-file.ts"
import { makeChromiumImport } from "./chromium-import.ts"
import { ChromiumImportProblem, type ChromiumReader } from "./chromium-reader.ts"

const source: ChromiumProfile = {
  id: "Edge:1",
  browser: "Edge",
  name: "Ada",
  bookmarks: 4,
  bookmarksProblem: null,
  history: true,
}

/**
 * Each folder's id is the JSON of the names down to it, as in a parsed file, so both uses of Work
 * below mean the same folder.
 */
const bookmark = (url: string, ...names: ReadonlyArray<string>): ImportedBookmark => ({
  url,
  title: url === "https://a.example/" ? "Allotment" : url,
  favicon: null,
  folders: names.map((name, at) => ({ id: JSON.stringify(names.slice(0, at + 1)), name })),
})

/**
 * Covers three cases: two new addresses, one that the first test already has open, and a repeat of
 * the first address in another folder.
 */
const BOOKMARKS = [
  bookmark("https://a.example/", "Imported from Edge"),
  bookmark("https://b.example/", "Imported from Edge", "Work"),
  bookmark("https://open.example/", "Imported from Edge", "Work"),
  bookmark("https://a.example/", "Imported from Edge", "Work"),
]
const VISIT: HistoryEntry = { url: "https://a.example/", title: "A", favicon: null, lastVisit: 5, visits: 2 }

const importerOf = (browser: TestBrowser, reader: Partial<ChromiumReader> = {}) => {
  const feature = makeChromiumImport({
    reader: {
      scan: Effect.succeed<Extract<ChromiumImport, { _tag: "Ready" }> & { profiles: Array<ChromiumProfile> }>({
        _tag: "Ready",
        profiles: [source],
      }),
      readBookmarks: () => Effect.succeed([...BOOKMARKS]),
      readHistory: () => Effect.succeed([VISIT]),
      ...reader,
    } as ChromiumReader,
    overlay: () => browser.overlays.shown,
    overlayExiting: () => browser.overlays.exiting,
    openOverlay: browser.overlays.open,
    // Nothing listens for changes here; the tests read the state directly through progress.
    publish: () => {},
    runFork: browser.runFork,
    shownProfile: () => browser.profiles.shown,
    isOpen: (profile) => browser.profiles.all.includes(profile),
    // Reads the addresses from the tabs as they stand at the call, so a second import sees what
    // the first one added and what was removed since.
    addressesIn: (profile) => new Set(profile.order.flatMap(({ id }) => browser.tabs.get(id)?.url ?? [])),
    addTabs: browser.tabs.addAsleep,
    changeHistory: (profile, history) => {
      profile.history = history
    },
  })
  const start = () =>
    feature.commands.ImportFromChromium({
      _tag: "ImportFromChromium",
      selection: { profileId: source.id, bookmarks: true, history: true },
    })
  return { ...feature, start, progress: () => feature.state().chromiumImport }
}

/**
 * Draws the pinned tree as nested arrays: a tab is its address, and a folder is its name, whether
 * it is collapsed, and then its contents.
 */
const outline = (browser: TestBrowser) => {
  const draw = (nodes: TestBrowser["profiles"]["shown"]["pinnedTree"]): ReadonlyArray<unknown> =>
    nodes.map((node) =>
      node._tag === "Tab" ? browser.tabs.get(node.id)?.url : [node.name, node.collapsed, ...draw(node.children)],
    )
  return draw(browser.profiles.shown.pinnedTree)
}

test(
  "bookmarks become pinned tabs in their folders, once, and fill the same folders again",
  inBrowser(function* (browser) {
    browser.add("Today", "https://open.example/")
    const { actions, start, progress } = importerOf(browser)
    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    yield* browser.pass()
    const done = { _tag: "Done", browser: "Edge", problems: [] }
    // Of the four bookmarks, a and b are pinned and the open one is skipped. The repeat of a is
    // neither, as it is dropped without being counted.
    expect(progress()).toEqual({ ...done, pinned: 2, skipped: 1, history: 1 })
    // Only the outermost folder is collapsed, and a stands in it directly because its first
    // appearance decides the place.
    const everything = [["Imported from Edge", true, "https://a.example/", ["Work", false, "https://b.example/"]]]
    expect(outline(browser)).toEqual(everything)

    // The first one's page is there, and has a title of its own.
    const labels = browser.idsIn("Pinned").map((id) => browser.tabs.get(id)?.name ?? browser.tabs.get(id)?.title)
    expect(labels).toEqual(["Title of https://a.example/", "https://b.example/"])
    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    yield* browser.pass()
    // Now all four addresses are in tabs, and the repeat of a counts as well, which makes 4
    // skipped. The visit is already in the history, so none is added.
    expect(progress()).toEqual({ ...done, pinned: 0, skipped: 4, history: 0 })
    expect(outline(browser)).toEqual(everything)

    // With b removed, the next import brings back only b, and it must land in the same Work folder
    // instead of a second one.
    const [, second] = browser.idsIn("Pinned")
    if (second) browser.tabs.remove([second], false)
    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    yield* browser.pass()
    expect(outline(browser)).toEqual(everything)
  }),
)

test(
  "a part that fails is told, and what comes after the sheet was closed still arrives",
  inBrowser(function* (browser) {
    const problem = Effect.fail(new ChromiumImportProblem({ message: "No bookmarks" }))
    const { actions, start, progress, rescan, overlayLeft } = importerOf(browser, {
      // The delay keeps the import at its bookmarks step while the sheet is closed.
      readBookmarks: () => Effect.delay(problem, 100),
    })
    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    // A rescan during an import must not replace its progress, which the check below still finds
    // at Bookmarks.
    rescan()
    browser.overlays.close()
    browser.overlays.finishExit()
    overlayLeft()
    expect(progress()).toEqual({ _tag: "Importing", step: "Bookmarks" })
    yield* browser.pass(100)
    yield* browser.pass()
    // The failed bookmarks don't hold back the history, and with the sheet gone the finished
    // import leaves no state to show.
    expect([progress(), browser.profiles.shown.history]).toEqual([null, [VISIT]])
  }),
)

test(
  "a scan that ends after its sheet was closed shows nothing",
  inBrowser(function* (browser) {
    const ready: ChromiumImport = { _tag: "Ready", profiles: [source] }
    const { actions, progress, overlayLeft } = importerOf(browser, {
      scan: Effect.delay(Effect.succeed(ready), 100) as ChromiumReader["scan"],
    })
    actions.ImportBookmarks()
    // There is no pass before this check, so the state must change as soon as the action is
    // called.
    expect(progress()).toEqual({ _tag: "Scanning" })
    browser.overlays.close()
    browser.overlays.finishExit()
    overlayLeft()
    // Lets the delayed scan run out after the sheet has left; its result must not bring the state
    // back.
    yield* browser.pass(100)
    expect(progress()).toBeNull()
  }),
)

test(
  "an import that is stopped brings nothing more over",
  inBrowser(function* (browser) {
    browser.tabs.select(browser.add("Today", "about:blank").id)
    const { actions, start, stop, progress, overlayLeft } = importerOf(browser, {
      // The delay leaves time to stop after the bookmarks have arrived but before the history
      // does.
      readHistory: () => Effect.delay(Effect.succeed([VISIT]), 100),
    })
    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    yield* browser.pass()
    stop()
    browser.overlays.close()
    browser.overlays.finishExit()
    overlayLeft()
    yield* browser.pass(100)
    // What was brought over before the stop stays: three tabs, since open.example isn't open in
    // this test and only the repeat of a is dropped. The history stays empty even after the delay
    // has passed.
    expect([progress(), browser.idsIn("Pinned").length, browser.profiles.shown.history]).toEqual([null, 3, []])

    actions.ImportBookmarks()
    yield* browser.pass()
    start()
    yield* browser.pass()
    stop()
    yield* browser.pass()
    // Stopped while the sheet is still shown, the feature goes back to the list of profiles
    // instead of null, so another import can be started.
    expect(progress()).toEqual({ _tag: "Ready", profiles: [source] })
  }),
)
