/*
 * Tests the user's actions from the call down to their effect on tabs, folders, overlays and the
 * clipboard, in a browser with fake pages. Each test sets up commanding, fires actions by name and
 * compares what is left. Where an action starts work that finishes later, the test yields to
 * pass() before it looks.
 */
import type { ActionId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../browser-fixture.ts"
import type { LittleWindow } from "../../state/records.ts"
import { commanding } from "../../state/state-fixture.ts"
import type { FakePage } from "../../tabs/fake-page.ts"

const A = "https://a.test/"

/**
 * Fires the actions one right after the other, with no pass() in between, so later ones start
 * before the pending work of earlier ones is awaited.
 */
const run = (browser: TestBrowser, ...actions: ReadonlyArray<ActionId>) => {
  for (const action of actions) browser.commands.runUserAction(action, "Ui")
}

it(
  "goes round through the tabs, and leaves Today with what is on screen when it is cleared",
  inBrowser(function* (browser) {
    commanding(browser)
    const [first, second, third] = [A, A, A].map((url) => browser.add("Today", url))
    browser.tabs.select(first!.id)
    // Going back from the first of three tabs wraps round to the third. The two steps forward then
    // lead over the first to the second.
    run(browser, "PreviousTab")
    expect(browser.profiles.shown.activeTabId).toBe(third!.id)
    run(browser, "NextTab", "NextTab")
    expect(browser.profiles.shown.activeTabId).toBe(second!.id)
    run(browser, "ClearToday")
    yield* browser.pass()
    expect(browser.idsIn("Today")).toEqual([second!.id])
    // Both other tabs went in a single call, as the list has one entry.
    expect(browser.called("archived").map((call) => call.at(-1))).toEqual(["Cleared"])
  }),
)

it(
  "pins a tab again in the folder and place that it left, as long as there is that folder",
  inBrowser(function* (browser) {
    commanding(browser)
    const [top, one, two, three] = ["top", "one", "two", "three"].map(() => browser.add("Pinned").id)
    // The folder takes place 0 at the top level, so the tree starts as [[one, two, three], top].
    const folder = browser.tabs.createFolder(browser.profiles.shown, null, 0, [one!, two!, three!])
    browser.tabs.select(two!)
    const tree = () =>
      browser.profiles.shown.pinnedTree.map((node) =>
        node._tag === "Tab" ? node.id : node.children.map(({ id }) => id),
      )
    run(browser, "TogglePin")
    expect([tree(), browser.idsIn("Today")]).toEqual([[[one, three], top], [two]])
    run(browser, "TogglePin")
    expect(tree()).toEqual([[one, two, three], top])
    run(browser, "TogglePin")
    // The folder goes while "two" is unpinned in Today, so the place that it left no longer exists
    // when it is pinned again. It still ends up between its old neighbours, now at the top level.
    browser.tabs.removeFolder(folder, false)
    run(browser, "TogglePin")
    expect(tree()).toEqual([one, two, three, top])
  }),
)

it(
  "closes the tab on screen once its user leaves the page, and keeps the place of a pinned one",
  inBrowser(function* (browser) {
    commanding(browser)
    for (const zone of ["Today", "Pinned"] as const) {
      const tab = browser.tabs.open(browser.profiles.shown, A, true, zone)
      yield* browser.pass()
      // Makes the fake page object to being left, which brings up the question.
      pageOf(tab).objects = true
      run(browser, "CloseTab")
      yield* browser.pass()
      // Until the question is answered the tab keeps its view.
      expect([browser.question()?.message, tab.view]).toEqual(["Leave this site?", expect.anything()])
      browser.answer(0)
      yield* browser.pass()
      // Both tabs lose their view, but only the pinned one is still listed in its zone.
      expect([tab.view, browser.idsIn(zone)]).toEqual([null, zone === "Pinned" ? [tab.id] : []])
    }
  }),
)

it(
  "acts on the window that has the keyboard, and on the preview before the tab below it",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.tabs.open(browser.profiles.shown, A, true, "Today")
    yield* browser.pass()
    browser.window.openPeek(browser.profiles.shown, "https://b.test/", tab.id)
    const peek = browser.window.peek!.view.page
    run(browser, "CopyUrl", "Reload")
    expect(browser.called("writeText")).toEqual([["writeText", peek.url()]])
    // The reload reached the preview alone; the tab below has just its first load.
    expect([pageOf(tab).loads, (peek as FakePage).loads]).toEqual([[A], ["https://b.test/", "reload"]])
    run(browser, "CloseTab")
    expect([browser.window.peek, browser.tabs.has(tab.id)]).toEqual([null, true])

    // The calls array is declared one line further down, which works because close() reads it only
    // when it runs.
    const little = { id: "1", window: { close: () => calls.push("closed") } } as unknown as LittleWindow
    const calls: Array<string> = []
    Object.assign(browser.window, {
      focusedLittleWindow: () => little,
      openLittleWindowAsTab: (id: string) => calls.push(`opened ${id}`),
    })
    Object.assign(browser.tabs, {
      runPageAction: (_: unknown, action: string, close: () => void) =>
        action === "CloseTab" ? close() : calls.push(action),
    })
    Object.assign(little, { view: { page: {} } })
    // The first three actions concern the little window. NewTab does not, so it falls through to
    // the main window and opens the command bar there.
    run(browser, "Reload", "CloseTab", "OpenInTab", "NewTab")
    expect(calls).toEqual(["Reload", "closed", "opened 1"])
    expect([browser.tabs.has(tab.id), browser.overlays.shown]).toEqual([true, { _tag: "Palette", mode: "NewTab" }])
  }),
)

it(
  "closes the command bar for everything but itself, and does nothing that is not to be had",
  inBrowser(function* (browser) {
    commanding(browser)
    // The last two are not available without a tab. They are refused before the command bar would
    // be closed, so it is still open afterwards.
    run(browser, "NewTab", "OpenInOtherEngine", "CloseTab")
    expect(browser.overlays.shown).toEqual({ _tag: "Palette", mode: "NewTab" })
    run(browser, "OpenLocation")
    expect(browser.overlays.shown).toEqual({ _tag: "Palette", mode: "CurrentTab" })
    // The same action again closes the bar, whereas coming from NewTab it only changed the mode.
    run(browser, "OpenLocation")
    expect(browser.overlays.shown).toBeNull()
    run(browser, "NewTab")
    run(browser, "ToggleSidebar")
    expect([browser.overlays.shown, browser.window.prefs.sidebarVisible]).toEqual([null, false])
    yield* browser.pass()
  }),
)

it(
  "says that an address is copied only when it is",
  inBrowser(function* (browser) {
    commanding(browser)
    browser.tabs.open(browser.profiles.shown, A, true, "Today")
    yield* browser.pass()
    const clipboard: Array<string> = []
    let works = false
    Object.assign(browser.desktop, {
      // Records the text even when it reports a failure, so the list at the end holds both
      // addresses although only the second copy brought up a toast.
      writeText: async (text: string) => {
        clipboard.push(text)
        return works
      },
    })
    run(browser, "CopyUrl")
    yield* browser.pass()
    expect(browser.overlays.toast).toBeNull()
    works = true
    run(browser, "CopyMarkdownUrl")
    yield* browser.pass()
    expect(browser.overlays.toast?.kind).toBe("CopiedMarkdownUrl")
    expect(clipboard).toEqual([A, `[Title of ${A}](${A})`])
  }),
)
