/*
 * Checks the page, tab, folder, site and application menus by what they say and by what choosing
 * an item does. Menus are turned into short strings for comparison, and items are found again by
 * their labels. Page menus are read from the recorded popup calls, the tab, folder and site menus
 * from the overlay, and the application menu from its builder. Most state is real core state in a
 * fixture, with stubs put over session and feature methods where a test needs them.
 */
import type { ContextMenuRequest, MenuItem } from "@ferrune/engine"
import type { FolderId, MenuEntry } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../browser-fixture.ts"
import { commanding } from "../../state/state-fixture.ts"
import { applicationMenu } from "./application-menu.ts"

/** What a menu says: "-" is a line, what can't be chosen stands in brackets, and what is checked has a tick. */
const textOf = (item: MenuItem | MenuEntry): string => {
  // A disabled "Back" reads "(Back)" and a checked "Outer" reads "✓ Outer". A submenu is its
  // label, a colon and its items, so a whole menu fits in one string.
  if (item._tag === "Separator") return "-"
  if (item._tag === "Edit") return item.role
  if (item._tag === "Submenu") return `${item.label}: ${item.items.map(textOf).join(", ")}`
  if (item._tag === "Header") return item.label
  return `${item.checked ? "✓ " : ""}${item.enabled === false ? `(${item.label})` : item.label}`
}

/**
 * Gives an empty list when no menu is open.
 */
const shown = (browser: TestBrowser) => (browser.overlays.menu?.items ?? []).map(textOf)

/**
 * Looks through submenus at any depth and takes the first action with exactly this label. A
 * missing label throws, so a test can't pass by choosing nothing.
 */
const itemIn = <Item extends MenuItem | MenuEntry>(items: ReadonlyArray<Item>, label: string) => {
  const all = (some: ReadonlyArray<MenuItem | MenuEntry>): ReadonlyArray<MenuItem | MenuEntry> =>
    some.flatMap((item) => (item._tag === "Submenu" ? all(item.items) : [item]))
  const found = all(items).find((item) => item._tag === "Action" && item.label === label)
  if (!found) throw new Error(`The menu has no "${label}"`)
  return found as Extract<Item, { readonly _tag: "Action" }>
}

/**
 * Chooses by the ids of the open menu and its item, as the overlay expects, and does not call the
 * item's function directly.
 */
const choose = (browser: TestBrowser, label: string) => {
  if (!browser.overlays.menu) throw new Error("No menu is open")
  const item = itemIn(browser.overlays.menu.items, label)
  browser.overlays.chooseMenuItem(browser.overlays.menu.id, item.id)
}

/**
 * A right click on nothing in particular. Each case overrides just the fields that it is about.
 */
const nothing: ContextMenuRequest = {
  x: 0,
  y: 0,
  linkUrl: "",
  sourceUrl: "",
  image: false,
  editable: false,
  misspelledWord: "",
  suggestions: [],
  selection: "",
}
const always = ["(Back)", "(Forward)", "Reload", "-", "Inspect Element"]

it(
  "offers what a right click was made on",
  inBrowser(function* (browser) {
    commanding(browser)
    const added: Array<MenuItem> = []
    // Filters anew on each call, so items pushed to `added` later in the test turn up in the next
    // menu without stubbing again.
    const additionOf = (label: string) => () => added.filter((item) => item._tag === "Header" && item.label === label)
    Object.assign(browser.profiles.shown.session.extensions, { menuItems: additionOf("Extension") })
    Object.assign(browser.features, { pageMenu: additionOf("Mod") })
    const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    yield* browser.pass()
    const itemsOn = (request: Partial<ContextMenuRequest>) => {
      browser.commands.contextMenu(pageOf(tab), { ...nothing, ...request })
      // The latest popup call is the one just caused. Its first entry is the method's name, which
      // is skipped.
      const [, items, window] = browser.called("popup").at(-1) ?? []
      expect(window).toBe(browser.window.host)
      return items as ReadonlyArray<MenuItem>
    }
    const menuOn = (request: Partial<ContextMenuRequest>) => itemsOn(request).map(textOf)
    const chooseOn = (request: Partial<ContextMenuRequest>, label: string) => {
      itemIn(itemsOn(request), label).run()
    }
    expect(menuOn({})).toEqual(always)
    expect(menuOn({ selection: "word" })).toEqual(["Copy", "-", ...always])
    expect(menuOn({ linkUrl: "https://b.test/", image: true })).toEqual([
      "Open Link in New Tab",
      "-",
      "Copy Image",
      "Copy Image Address",
      "-",
      ...always,
    ])
    chooseOn({ linkUrl: "https://b.test/" }, "Open Link in New Tab")
    chooseOn({ image: true, sourceUrl: "https://b.test/picture" }, "Copy Image Address")
    // There are two tabs now, but the first is still active, so the link was opened in the
    // background.
    expect([browser.tabs.all.size, browser.tabs.active()]).toEqual([2, tab])
    expect(browser.called("writeText")).toEqual([["writeText", "https://b.test/picture"]])
    // A link to a local file keeps its item, but greyed out.
    expect(menuOn({ linkUrl: "file:///etc/passwd" })[0]).toBe("(Open Link in New Tab)")
    const misspelled = { editable: true, misspelledWord: "wrod" }
    // Six suggestions are given and five are offered, so the sixth entry is already "Learn
    // Spelling".
    expect(menuOn({ ...misspelled, suggestions: ["a", "b", "c", "d", "e", "f"] }).slice(0, 6)).toEqual([
      ...["a", "b", "c", "d", "e"],
      "Learn Spelling",
    ])
    expect(menuOn(misspelled)).toEqual([
      "(No Guesses Found)",
      "Learn Spelling",
      "-",
      "Cut",
      "Copy",
      "Paste",
      "-",
      ...always,
    ])
    const page = pageOf(tab)
    // A second load gives the page a history, without which Back could not be chosen.
    page.load("https://a.test/next")
    for (const label of ["Back", "Forward", "Reload"]) chooseOn({}, label)
    expect(page.loads.slice(-3)).toEqual(["https://a.test/", "https://a.test/next", "reload"])
    // Emptied in place, so that the comparison below sees just the four choices that follow.
    page.ran.length = 0
    chooseOn({ ...misspelled, suggestions: ["word"] }, "word")
    chooseOn(misspelled, "Learn Spelling")
    chooseOn({ image: true }, "Copy Image")
    chooseOn({}, "Inspect Element")
    expect(page.ran).toEqual(["write: word", "learn: wrod", "copy image", "inspect element"])
    page.load("https://a.test/")
    // With no history Back and Forward are both greyed, and `slice(2)` leaves them out of the
    // comparison.
    page.forgetHistory()
    added.push({ _tag: "Header", label: "Extension" }, { _tag: "Header", label: "Mod" })
    expect(menuOn({}).slice(2)).toEqual(["Reload", "-", "Mod", "-", "Extension", "-", "Inspect Element"])

    // Makes one extension the owner of both the page and its own addresses, while other
    // extensions' addresses have no owner.
    const ownerOf = (url: string) => (/^(https:\/\/a\.test|chrome-extension:\/\/own)\//.test(url) ? "own" : undefined)
    Object.assign(browser.profiles.shown.session.extensions, { ownerOf })
    // On a page that an extension owns, the extension items and "Inspect Element" are gone, and
    // the mod's items stay.
    const ofExtension = ["(Back)", "(Forward)", "Reload", "-", "Mod"]
    // A link to the owner's own address can be opened from its page, but one to another
    // extension's address can't.
    expect(menuOn({ linkUrl: "chrome-extension://own/a" })).toEqual(["Open Link in New Tab", "-", ...ofExtension])
    expect(menuOn({ linkUrl: "chrome-extension://other/a" })[0]).toBe("(Open Link in New Tab)")
  }),
)

it(
  "moves a tab from its menu between folders, profiles and panes",
  inBrowser(function* (browser) {
    commanding(browser)
    const other = browser.addProfile("other")
    const [tab, shownTab] = [browser.add("Pinned"), browser.add("Today")]
    // Builds Outer › Inner › tab, to show that nested folders are listed by their whole path and
    // that the tick is on the innermost one.
    const outer = browser.tabs.createFolder(browser.profiles.shown, null, 0, [])
    browser.tabs.renameFolder(outer, "Outer")
    const inner = browser.tabs.createFolder(browser.profiles.shown, outer, 0, [tab.id])
    browser.tabs.renameFolder(inner, "Inner")
    browser.tabs.select(shownTab.id)

    browser.commands.tabMenu(tab.id, 1, 2)
    expect(shown(browser)).toEqual([
      "Add to Favorites",
      "Unpin Tab",
      "Add to New Folder",
      "Move to Folder: Outer, ✓ Outer › Inner",
      "Remove from Folder",
      "Rename Tab…",
      "-",
      "Copy Link",
      "Duplicate",
      "Move to Profile: Profile other",
      "-",
      "Open in Split View",
      "-",
      "Close Tab",
    ])
    choose(browser, "Remove from Folder")
    // The tab leaves both levels at once and lands at the top, right after the outer folder.
    expect(browser.profiles.shown.pinnedTree.map(({ id }) => id)).toEqual([outer, tab.id])
    browser.commands.tabMenu(tab.id, 1, 2)
    choose(browser, "Outer › Inner")
    browser.commands.tabMenu(tab.id, 1, 2)
    choose(browser, "Open in Split View")
    // The split joined the pinned tab with the active one, so the active tab's menu now offers to
    // separate it.
    browser.commands.tabMenu(shownTab.id, 1, 2)
    expect(shown(browser)).toContain("Separate Split View")
    expect(shown(browser)).not.toContain("Open in Split View")
    choose(browser, "Profile other")
    yield* browser.pass()
    // The tab arrives alone although it was in a split, and the view follows it to the other
    // profile.
    expect([browser.tabs.has(shownTab.id), browser.profiles.shown, other.order.length]).toEqual([false, other, 1])
    // Moving is not closing, so nothing is left to reopen.
    expect(browser.profiles.shown.closed).toEqual([])
    yield* browser.pass()
  }),
)

it(
  "does with a tab what its menu says",
  inBrowser(function* (browser) {
    commanding(browser)
    const { shown: owner } = browser.profiles
    const tab = browser.add("Today", "https://a.test/")
    /** Gives the zone that the tab is in then. */
    const act = (label: string) => {
      // The menu is opened again for each choice, because its labels depend on where the tab is at
      // that moment.
      browser.commands.tabMenu(tab.id, 1, 2)
      choose(browser, label)
      return owner.order.find(({ id }) => id === tab.id)?.zone
    }
    const moves = ["Add to Favorites", "Remove from Favorites", "Pin Tab", "Unpin Tab", "Pin Tab"]
    // Each result is the zone after that one step, so leaving Favorites or Pinned leads to Today
    // each time.
    expect(moves.map(act)).toEqual(["Favorite", "Today", "Pinned", "Today", "Pinned"])
    act("Rename Tab…")
    act("Copy Link")
    expect([browser.tabs.renamingTab, browser.called("writeText")]).toEqual([tab.id, [["writeText", tab.url]]])
    act("Add to New Folder")
    expect(owner.pinnedTree).toMatchObject([{ _tag: "Folder", children: [{ id: tab.id }] }])
    act("Duplicate")
    // The duplicate has the same address but its own id, and is the active tab from here on.
    expect([browser.tabs.active()?.url, browser.tabs.active()?.id === tab.id]).toEqual([tab.url, false])
    act("Unpin Tab")
    act("Close Tab")
    // Unpinning took the original out of its folder and into Today before it was closed, so the
    // duplicate remains there alone.
    expect([browser.idsIn("Today"), owner.closed.map(({ url }) => url)]).toEqual([[owner.activeTabId], [tab.url]])
    yield* browser.pass()
  }),
)

it(
  "keeps a folder's tabs or deletes them with it, as the user chose, and counts them before",
  inBrowser(function* (browser) {
    commanding(browser)
    const { shown: owner } = browser.profiles
    const [one, two] = [browser.add("Pinned"), browser.add("Pinned")]
    const makeFolder = () => browser.tabs.createFolder(owner, null, 0, [])
    const last = (folder: FolderId) => {
      browser.commands.folderMenu(folder, 0, 0)
      return shown(browser).at(-1)
    }
    // Both folders are made at index 0, so the second one stands before the first.
    const [kept, deleted] = [makeFolder(), makeFolder()]
    expect(last(kept)).toBe("(Delete Folder and Its 0 Tabs)")
    browser.tabs.movePinned(one.id, kept, 0)
    expect(last(kept)).toBe("Delete Folder and Its Tab")
    choose(browser, "Remove Folder, Keep Tabs")
    // The tab takes the place of the folder that held it, between the other folder and the second
    // tab, and nothing counts as closed.
    expect([owner.pinnedTree.map(({ id }) => id), owner.closed]).toEqual([[deleted, one.id, two.id], []])
    last(deleted)
    choose(browser, "New Folder Inside")
    // Each tab is put at index 0, so the second ends up before the first, and both before the
    // inner folder.
    for (const { id } of [one, two]) browser.tabs.movePinned(id, deleted, 0)
    expect(owner.pinnedTree).toMatchObject([{ children: [{ id: two.id }, { id: one.id }, { _tag: "Folder" }] }])
    expect(last(deleted)).toBe("Delete Folder and Its 2 Tabs")
    choose(browser, "Delete Folder and Its 2 Tabs")
    // Deleting takes the inner folder along too, and both tabs are among the closed ones.
    expect([owner.pinnedTree, owner.closed.length]).toEqual([[], 2])
    yield* browser.pass()
  }),
)

it(
  "offers for a site what there is to undo, and undoes it there alone",
  inBrowser(function* (browser) {
    commanding(browser)
    const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    yield* browser.pass()
    const { shown: owner } = browser.profiles
    const elsewhere = { origin: "https://b.test", permission: "Camera", setting: "Allow" } as const
    // The two decisions differ just in their origin, so a reset that ignored it would also remove
    // the second.
    owner.decisions = [{ ...elsewhere, origin: "https://a.test" }, elsewhere]
    const cleared: Array<string | undefined> = []
    Object.assign(owner.session, { clearData: (origin?: string) => Effect.sync(() => cleared.push(origin)) })
    // Any zoom other than 1 gives "Actual Size" something to undo.
    pageOf(tab).zoomed = 1.5
    const menu = () => {
      browser.commands.siteMenu(0, 0)
      return shown(browser)
    }
    expect(menu()).toEqual([
      "Clear Cookies and Site Data",
      "Reset Permissions for This Site",
      "-",
      "Actual Size",
      "Reload Without Cache",
      "-",
      "View Page Source",
    ])
    choose(browser, "Actual Size")
    expect(pageOf(tab).zoomed).toBe(1)
    menu()
    choose(browser, "Reset Permissions for This Site")
    expect(owner.decisions).toEqual([elsewhere])
    menu()
    choose(browser, "Clear Cookies and Site Data")
    yield* browser.pass()
    // Data is cleared for this one origin, and the page is then reloaded.
    expect([cleared, pageOf(tab).loads.at(-1)]).toEqual([["https://a.test"], "reload"])
    menu()
    choose(browser, "Reload Without Cache")
    menu()
    choose(browser, "View Page Source")
    expect([pageOf(tab).loads.at(-1), browser.tabs.active()?.url]).toEqual([
      "reload without cache",
      "view-source:https://a.test/",
    ])
    // The source view became the active tab, and the site menu is about the active one, so the
    // first tab is selected again.
    browser.tabs.select(tab.id)
    pageOf(tab).load("about:blank")
    // A blank page has no site to clear, reset or view the source of, but it can still be
    // reloaded.
    expect(menu()).toEqual([
      "(Clear Cookies and Site Data)",
      "(Reset Permissions for This Site)",
      "-",
      "(Actual Size)",
      "Reload Without Cache",
      "-",
      "(View Page Source)",
    ])
  }),
)

it(
  "greys out in the application's menu what is not to be had now, and opens extensions by their names",
  inBrowser(function* (browser) {
    commanding(browser)
    const all = applicationMenu(browser).map(textOf)
    expect(all).toContain("Extensions: (No Extensions), -, Add Chrome Extension…, Vesk Store & Extensions…")
    // Given out of order, with an accent and a lower-case initial, so that sorting by plain
    // character codes would give another result.
    const installed = ["Zoom", "écrire", "Dark"].map((name) => ({ id: `of ${name}`, name, version: "1" }))
    Object.assign(browser.profiles.shown.session.extensions, { list: () => installed })
    const extensions = applicationMenu(browser).find((menu) => textOf(menu).startsWith("Extensions"))
    expect(extensions && textOf(extensions)).toMatch(/^Extensions: Dark, écrire, Zoom, -/)
    const [dark] = extensions?._tag === "Submenu" ? extensions.items : []
    if (dark?._tag === "Action") dark.run()
    // The anchor ends 8 short of the right edge: it starts 40 before the edge and is 32 wide.
    const anchor = { x: browser.window.host.contentSize().width - 40, y: 8, width: 32, height: 32 }
    expect(browser.called("activate")[0]).toContainEqual(
      expect.objectContaining({ id: "of Dark", menu: false, anchor }),
    )
    // No tab has been added, so there is nothing in Today to clear.
    expect(all).toContain("Archive: Show Archive, -, (Clear Today)")
    expect(all.find((menu) => menu.startsWith("Profiles"))).toContain("Go to Profile: ✓ Profile default")
    yield* browser.pass()
  }),
)

it(
  "does what the application's menu says",
  inBrowser(function* (browser) {
    commanding(browser)
    const second = browser.addProfile("second")
    // The menu lists the extensions of the shown profile, so the second profile needs this too
    // once it is shown.
    Object.assign(second.session.extensions, { list: () => [] })
    const [one, two] = ["a", "b"].map((name) => browser.add("Today", `https://${name}.test/`))
    const chosen = (label: string) => {
      // Built anew for each choice, so that every item acts on the state left by the one before.
      itemIn(applicationMenu(browser, false), label).run()
      return browser.profiles.shown.activeTabId
    }
    // The last tab is the second one here, and the step back from it gives the first.
    expect(["Tab 2", "Tab 1", "Last Tab", "Previous Tab"].map(chosen)).toEqual(
      [two, one, two, one].map((tab) => tab?.id),
    )
    chosen("Profile second")
    expect(browser.profiles.shown).toBe(second)
    chosen("About Ferrune Browser")
    expect(browser.question()?.message).toBe("Ferrune Browser")
    // Lets "Quit Ferrune" quit at once, without a question first.
    browser.window.changeLayout({ confirmQuit: false })
    for (const label of ["Minimize", "Zoom", "Close", "Quit Ferrune"]) chosen(label)
    expect(["minimize", "toggleMaximized", "close", "quit"].map((name) => browser.called(name).length)).toEqual([
      1, 1, 1, 1,
    ])
    yield* browser.pass()
  }),
)

it(
  "keeps settings and quitting under the application's name on macOS, and under File elsewhere",
  inBrowser(function* (browser) {
    commanding(browser)
    // Gives the names of the menus whose text contains the label, which is the part before the
    // first colon.
    const holding = (label: string, mac: boolean) =>
      applicationMenu(browser, mac)
        .map(textOf)
        .flatMap((menu) => (menu.includes(label) ? menu.split(":", 1) : []))
    const places = (mac: boolean) => ["Settings…", "Quit Ferrune", "About"].flatMap((label) => holding(label, mac))
    expect(places(false)).toEqual(["File", "File", "Help"])
    expect(places(true)).toEqual(["Ferrune Browser", "Ferrune Browser", "Ferrune Browser"])
    yield* browser.pass()
  }),
)
