/*
 * Tests how tabs are arranged in the sidebar: names, folders, groups, splits and dragging. They
 * call the same browser.tabs methods that the interface's actions come down to and compare the
 * profile's tree, order and splits afterwards. Most build up state step by step, so each
 * expectation depends on the calls before it and the order of the lines matters.
 */
import { MAX_CLOSED_TABS } from "@ferrune/browser-state"
import { type FolderId, foldersOf, type TabId, type TabZone, tabsOf } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../browser-fixture.ts"
import { folderPath } from "./folders.ts"

const DAY = 24 * 60 * 60 * 1000

const idsOf = (browser: TestBrowser, zone: TabZone, count: number): ReadonlyArray<TabId> =>
  Array.from({ length: count }, () => browser.add(zone).id)

const folderAt = (browser: TestBrowser, index: number) => foldersOf(browser.profiles.shown.pinnedTree)[index]!

it.each<[string, (browser: TestBrowser, pin: TabId, today: TabId) => void]>([
  ["moved", (browser, pin) => browser.tabs.move(pin, "Today", 0)],
  ["grouped", (browser, pin, today) => browser.tabs.createGroup("Work", "Blue", [today, pin])],
  [
    "joined to a split",
    (browser, pin, today) => {
      // splitWith joins a tab to the shown one, so the tab in Today has to be on screen first.
      browser.tabs.select(today)
      browser.tabs.splitWith(pin, "Right")
    },
  ],
])("a pinned tab that is %s into Today counts as just shown and loses its name", (_, bring) =>
  inBrowser(function* (browser) {
    const [pin, today] = [browser.add("Pinned"), browser.add("Today")]
    browser.tabs.rename(pin.id, "Mail")
    expect(pin.name).toBe("Mail")
    // The clock moves on a day before the tab is brought over, so a lastShown of DAY can only come
    // from the move.
    yield* browser.pass(DAY)
    bring(browser, pin.id, today.id)
    expect(browser.idsIn("Today")).toContain(pin.id)
    expect(pin).toMatchObject({ name: null, lastShown: DAY })
  })(),
)

it(
  "names pinned tabs only, and forgets a name that is blank or the title",
  inBrowser(function* (browser) {
    const [pin, today] = [
      browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Pinned"),
      browser.add("Today"),
    ]
    yield* browser.pass()
    const renamed = (name: string) => {
      browser.tabs.rename(pin.id, name)
      return pin.name
    }
    // The leading space is trimmed before the cut, or only 119 of the letters would be left.
    expect(renamed(` ${"x".repeat(200)}`)).toBe("x".repeat(120))
    // Naming the tab again in between shows that the page's title clears the name by itself, and
    // that the last null isn't left over from the blank.
    expect(["Mail", "  ", "Mail", pageOf(pin).title()].map(renamed)).toEqual(["Mail", null, "Mail", null])
    browser.tabs.renameLater(today.id)
    expect(browser.tabs.renamingTab).toBeNull()
  }),
)

it(
  "makes a folder of two tabs where the first stood, and moves tabs and folders in and out",
  inBrowser(function* (browser) {
    const [a, b, c, today] = [...idsOf(browser, "Pinned", 3), browser.add("Today").id] as [TabId, TabId, TabId, TabId]
    // Neither call makes a folder: the first target isn't pinned, and the second drops a tab on
    // itself.
    browser.tabs.createFolderAt(today, a)
    browser.tabs.createFolderAt(b, b)
    expect(foldersOf(browser.profiles.shown.pinnedTree)).toEqual([])

    // The folder takes b's place between a and c, and the tab from Today becomes pinned by landing
    // in it.
    browser.tabs.createFolderAt(b, today)
    const outer = folderAt(browser, 0)
    expect(browser.profiles.shown.pinnedTree.map(({ id }) => id)).toEqual([a, outer.id, c])
    expect([tabsOf([outer]), browser.tabs.renamingFolder]).toEqual([[b, today], outer.id])

    // The target is already inside the outer folder, so the new one is nested there: outer holds b
    // and inner, and inner holds today and c.
    browser.tabs.createFolderAt(today, c)
    const inner = folderAt(browser, 1)
    browser.tabs.renameFolder(outer.id, "Outer")
    browser.tabs.renameFolder(inner.id, "   ")
    expect(folderPath(browser.profiles.shown.pinnedTree, inner.id)).toBe("Outer › New Folder")

    const before = browser.profiles.shown.pinnedTree
    // Both moves are refused, one because a folder can't go inside its own descendant, the other
    // because the target folder doesn't exist.
    browser.tabs.moveFolder(outer.id, inner.id, 0)
    browser.tabs.movePinned(a, "gone" as FolderId, 0)
    expect(browser.profiles.shown.pinnedTree).toEqual(before)

    // Index 1 puts a between today and c. Read from top to bottom, the tree is then b, today, a,
    // c.
    browser.tabs.movePinned(a, inner.id, 1)
    expect(browser.idsIn("Pinned")).toEqual([b, today, a, c])
    // Without closing its tabs, the outer folder gives its place to its contents, b and the inner
    // folder. Removing the inner one with its tabs then closes three and leaves b.
    browser.tabs.removeFolder(outer.id, false)
    expect(browser.profiles.shown.pinnedTree.map(({ id }) => id)).toEqual([b, inner.id])
    browser.tabs.removeFolder(inner.id, true)
    expect([browser.idsIn("Pinned"), browser.profiles.shown.closed.length]).toEqual([[b], 3])
    yield* browser.pass()
  }),
)

it(
  "archives a deleted folder or group of more tabs than can be reopened",
  inBrowser(function* (browser) {
    const archived: Array<number> = []
    // Stands in for the archive and notes only how many tabs each call brings.
    const add = (_: unknown, tabs: ReadonlyArray<unknown>) => Effect.sync(() => archived.push(tabs.length) > 0)
    Object.assign(browser.archives, { add })
    // Exactly the maximum can still be reopened and archives nothing. One more is archived whole,
    // once for the folder and once for the group, hence 26 twice.
    for (const count of [MAX_CLOSED_TABS, MAX_CLOSED_TABS + 1]) {
      browser.tabs.createFolderAt(browser.add("Pinned").id, browser.add("Pinned").id)
      const folder = folderAt(browser, 0).id
      // Two tabs are in the folder from its creation, so count - 2 more fill it.
      for (const id of idsOf(browser, "Pinned", count - 2)) browser.tabs.movePinned(id, folder, 0)
      browser.tabs.removeFolder(folder, true)
      browser.tabs.closeGroup(browser.tabs.createGroup("Work", "Blue", idsOf(browser, "Today", count)), true)
    }
    yield* browser.pass()
    expect([browser.idsIn("Pinned"), archived]).toEqual([[], [26, 26]])
  }),
)

it(
  "moves a split into a folder as a whole",
  inBrowser(function* (browser) {
    const [left, right] = idsOf(browser, "Today", 2) as [TabId, TabId]
    browser.tabs.newFolder()
    browser.tabs.select(left)
    browser.tabs.splitWith(right, "Right")
    // Only the right tab is named, yet the left one comes along and stays in front of it.
    browser.tabs.movePinned(right, folderAt(browser, 0).id, 0)
    expect(tabsOf([folderAt(browser, 0)])).toEqual([left, right])
    yield* browser.pass()
  }),
)

it(
  "keeps a tab in one group of its own profile while it stands in Today",
  inBrowser(function* (browser) {
    const [a, b, c] = idsOf(browser, "Today", 3) as [TabId, TabId, TabId]
    const stranger = browser.add("Today", undefined, browser.addProfile("other")).id
    // The group belongs to the profile of b, its first tab, so the stranger is left out. The order
    // given, b before a, becomes the order in the sidebar.
    const first = browser.tabs.createGroup("First", "Blue", [b, a, stranger])
    const second = browser.tabs.createGroup("Second", "Red", [c])
    const shown = () => browser.tabs.groupsShown().map(({ name, tabs }) => [name, ...tabs])
    expect(shown()).toEqual([
      ["First", b, a],
      ["Second", c],
    ])
    // The second group loses its only tab and is no longer shown, but it still exists and can take
    // a tab again below.
    browser.tabs.addToGroup(first, [c])
    expect(shown()).toEqual([["First", b, a, c]])
    browser.tabs.addToGroup(second, [a])
    // Pinning b, closing c and the earlier move of a empty the first group.
    browser.tabs.move(b, "Pinned", 0)
    browser.tabs.close(c, false)
    expect(shown()).toEqual([["Second", a]])
    browser.tabs.closeGroup(second, false)
    expect([shown(), browser.tabs.has(a), browser.tabs.has(b), browser.profiles.shown.closed]).toEqual([
      [],
      false,
      true,
      [],
    ])
    yield* browser.pass()
  }),
)

it(
  "opens a new tab beside the shown one, or by itself where it can't share the window",
  inBrowser(function* (browser) {
    browser.tabs.select(browser.add("Pinned").id)
    // Three new tabs join the pinned one, which makes 4 panes, and each is pinned like the tab it
    // joins.
    for (let panes = 2; panes <= 4; panes++) browser.tabs.splitWithNew("https://a.test/")
    const split = browser.profiles.shown.splits[0]
    expect([split?.tabs.length, split?.tabs.at(-1)]).toEqual([4, browser.profiles.shown.activeTabId])
    expect(browser.idsIn("Pinned")).toEqual(split?.tabs)
    // A fifth pane doesn't fit, so the tab opens alone in Today and the split stays as it was.
    browser.tabs.splitWithNew("https://a.test/")
    expect([browser.idsIn("Today"), browser.profiles.shown.splits]).toEqual([
      [browser.profiles.shown.activeTabId],
      [split],
    ])

    browser.tabs.select(browser.add("Favorite").id)
    browser.tabs.splitWithNew("https://a.test/")
    expect(browser.idsIn("Today")).toHaveLength(2)
    browser.tabs.splitWithNew("vesk://settings")
    // Four panes, the fifth tab, the favorite and the tab opened from it make 7. The settings
    // address opens an overlay and adds no tab.
    expect([browser.tabs.all.size, browser.overlays.shown?._tag]).toEqual([7, "Settings"])
    yield* browser.pass()
  }),
)

it(
  "lets a tab be dragged beside the shown one, until it closes",
  inBrowser(function* (browser) {
    const [shown, tab] = idsOf(browser, "Today", 2) as [TabId, TabId]
    const [favorite, stranger] = [browser.add("Favorite").id, browser.add("Today", "", browser.addProfile("other")).id]
    browser.tabs.select(shown)
    // None of these starts a drag: the first is the only tab on screen, the second a favorite, and
    // the third belongs to another profile.
    for (const id of [shown, favorite, stranger]) browser.tabs.beginDrag(id)
    expect(browser.overlays.shown).toBeNull()
    browser.tabs.beginDrag(tab)
    expect(browser.overlays.shown).toEqual({ _tag: "SplitDrop", tab })
    browser.tabs.close(tab, true)
    expect(browser.overlays.shown).toBeNull()
    yield* browser.pass()
  }),
)
