/*
 * Checks that commands, actions and a few menu items take effect in a furnished test browser.
 * Tables pair a payload with a reader and the value it should give afterwards; they are flattened
 * into `ROWS`, and one parametrised test sends each row. That test first requires the reading to
 * differ, so no row passes by doing nothing. The tables' types demand a row for each command or
 * action that isn't listed as tested elsewhere. Separate tests cover saving, find in page and
 * small windows.
 */
import { basename } from "node:path"
import type { HostWindow, View } from "@ferrune/engine"
import {
  type ActionId,
  applyBrowserUpdate,
  type BrowserState,
  type BrowserUpdate,
  Channel,
  DownloadId,
  FolderId,
  PRESET_THEMES,
  PRIVACY_URL,
  ProfileId,
  type ReceivedState,
  type ShellCommand,
  TabId,
  ThemeId,
  WEB_STORE_URL,
} from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it, vi } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "./core/browser-fixture.ts"
import { shortcutsOf } from "./core/commands/keyboard.ts"
import type { FakePage, FakeView } from "./core/tabs/fake-page.ts"
import { DOWNLOADED, furnish, SECOND_THEME } from "./furnished-fixture.ts"

/**
 * The encoded form is what travels from the document, so rows can write plain strings where the
 * decoded command has branded ids.
 */
type Command = typeof ShellCommand.Encoded
/**
 * `Extract` picks the one command with the tag, and the tag itself is left out because the table's
 * key already says it; `payloadOf` puts it back.
 */
type Fields<Tag extends Command["_tag"]> = Omit<Extract<Command, { readonly _tag: Tag }>, "_tag">
/**
 * Reads one thing from the browser's own objects or from the state the document was told. It runs
 * before and after the command, so it must not change anything itself.
 */
type Seen = (browser: TestBrowser, state: BrowserState) => unknown
/** What differs afterwards, and what it is then; perhaps what has to happen before. */
type Effects = readonly [seen: Seen, then: unknown, given?: (browser: TestBrowser) => void]

/**
 * The tabs that the rows work on: 3 is pinned, 5 is the active one and 4 lies behind it. The
 * sidebar's order at the start is `1 2 3 5 4`, from which the expected orders below follow. The
 * cast is needed because `map` gives an array of unknown length.
 */
const [PINNED, BEHIND, SHOWN] = ["3", "4", "5"].map((id) => TabId.make(id)) as [TabId, TabId, TabId]
/** By then the state is pushed. */
const PUSHED = 20
const ANCHOR = { x: 1, y: 2, width: 3, height: 4 }
/**
 * Spread into rows that open something at a position. `EditProfile` expects it back as an anchor
 * of zero width and height.
 */
const POINT = { x: 1, y: 2 }
/**
 * The fields by which mod commands name their mod. A row may spread it and then replace one, as
 * `UseModProvider` does with `id`; the replacement has to come after the spread.
 */
const mod = { profile: "default", id: "notes" }
/**
 * Has to differ from the theme in use at the start, or `SelectTheme` would find its result already
 * there and fail the first check.
 */
const theme = PRESET_THEMES[3]!
const backdrop = { colors: ["#336699"], intensity: 0.5, grain: 0, scheme: "Dark" } as const

const uiPage = (browser: TestBrowser) => browser.window.ui.page as FakePage
const page = (browser: TestBrowser, id: TabId) => pageOf(browser.tabs.get(id))

/** What the main document was told by now. */
const told = (browser: TestBrowser): BrowserState => {
  // Other channels go to the same page, so the state messages are picked out first.
  const updates = uiPage(browser).sent.filter(([channel]) => channel === Channel.state)
  // The document gets updates and not whole states, so they are replayed in order from nothing. A
  // change that was made but never sent therefore fails its row, even if the browser's own state
  // is right.
  const received = updates.reduce<ReceivedState | undefined>(
    (last, [, update]) => applyBrowserUpdate(last, update as BrowserUpdate),
    undefined,
  )
  // Fails here with a clear message, where a reader would otherwise stumble over an undefined
  // state.
  if (!received) throw new Error("The document was told nothing, or what it can't follow")
  return received.state
}

/**
 * This and the makers that follow take a name or an id and return a reader, which keeps the tables
 * to one line for most rows.
 */
const state =
  (name: keyof BrowserState): Seen =>
  (_, published) =>
    published[name]
/**
 * A tab that doesn't exist reads as undefined and doesn't throw, so a wrong id shows up as an
 * unexpected value in the failed row.
 */
const tab =
  (id: TabId, name: keyof BrowserState["tabs"][number]): Seen =>
  (_, { tabs }) =>
    tabs.find((row) => row.id === id)?.[name]
const folder =
  (id: string, name: keyof BrowserState["folders"][number]): Seen =>
  (_, { folders }) =>
    folders.find((known) => known.id === id)?.[name]
/**
 * Gives the download's state only. `RetryDownload` turns `cut` to "Progressing", and the cancel
 * row needs that same retry first to have something to cancel.
 */
const download =
  (id: string): Seen =>
  (_, { downloads }) =>
    downloads.find((known) => known.id === id)?.state
/**
 * Reads the first mod of the list, so the fixture has to keep `notes` in front of `onepassword`.
 */
const notes =
  (name: keyof BrowserState["mods"][number]): Seen =>
  (_, { mods }) =>
    mods[0]?.[name]
/**
 * Joined into one string to make a row easy to read: closing tab 5 turns `1 2 3 5 4` into `1 2 3
 * 4`.
 */
const order: Seen = (_, { tabs }) => tabs.map(({ id }) => id).join(" ")
/** Also how many tabs can be reopened. */
const orderAndClosed: Seen = (browser, published) => [order(browser, published), published.closedTabs]
/**
 * Serves rows that open a tab as well as those that move within one, since both end in the active
 * tab showing another address.
 */
const activeUrl: Seen = (_, { tabs, activeTabId }) => tabs.find(({ id }) => id === activeTabId)?.url
const archived: Seen = (_, { archive }) => archive.tabs.map(({ id }) => id)
const littleUrls: Seen = (_, { razaziVavs }) => razaziVavs.map(({ url }) => url)
/**
 * Finds the look through the selected id, so an edit that stored a theme without selecting it
 * would not be noticed as a change.
 */
const look = ({ themes, themeId }: BrowserState) => themes.find(({ id }) => id === themeId)?.look
const menu: Seen = (_, published) => published.menu?.label
const modIds: Seen = (_, { mods }) => mods.map(({ manifest }) => manifest.id)
const zoom: Seen = (_, { site }) => site?.zoom

/** What a stand-in was called with last, without the window. */
const called =
  (name: string): Seen =>
  (browser) =>
    browser
      .called(name)
      .at(-1)
      ?.slice(1)
      .filter((value) => value !== browser.window.host)
/**
 * Such menus never reach the published state. The last `popup` call is read instead, whose first
 * item's label is enough to tell which menu it was.
 */
const popup: Seen = (browser) => (browser.called("popup").at(-1)?.[1] as ReadonlyArray<{ label?: string }>)?.[0]?.label
/**
 * The path handed to the last `saveText`, not the text: the sidebar row expects
 * `/user/layout.json`.
 */
const written: Seen = (browser) => browser.called("saveText").at(-1)?.[1]
/**
 * The fake page lists reloads among its loads, as "reload" or "reload without cache", so one
 * reader serves navigation and reloading.
 */
const lastLoad =
  (id: TabId): Seen =>
  (browser) =>
    page(browser, id).loads.at(-1)
/**
 * Gives the whole list of what the page was made to do, so a row using it also fails if the page
 * did something besides.
 */
const did =
  (id: TabId): Seen =>
  (browser) =>
    page(browser, id).ran
/**
 * Each entry holds the text, whether the search goes forward, and a flag that is false for a new
 * search and true for a step to the next match.
 */
const finds: Seen = (browser) => page(browser, SHOWN).finds
/** What gets a name, and how often the sidebar was given the keyboard. */
const renaming: Seen = (browser, { renamingFolder, renamingTab }) => [
  renamingFolder,
  renamingTab,
  uiPage(browser).focused,
]

/**
 * Opened at one address and then sent to a second, so that there is a page to go back to and the
 * current address differs from the first.
 */
const openLittle = (browser: TestBrowser) =>
  browser.window.openLittleWindow("https://little.test/1")?.load("https://little.test/2")
const openPeek = (browser: TestBrowser) => browser.window.openPeek(browser.profiles.shown, "https://peek.test/", SHOWN)
/**
 * The folder's menu has its rename item first, which is why `ChooseMenuItem` can choose item 0 and
 * expect the folder to be renaming.
 */
const openFolderMenu = (browser: TestBrowser) => browser.commands.folderMenu(FolderId.make("folder"), 1, 2)
/**
 * Leaves one entry in `finds`, the new search for "word". `FindNext` and `FindPrevious` expect it
 * ahead of their own.
 */
const search = (browser: TestBrowser) => {
  browser.tabs.openFind()
  browser.tabs.findInPage("word", true)
}
/**
 * Sets the count back to zero, so that rows can expect exactly 1 whatever took the keyboard while
 * the browser was furnished.
 */
const restKeyboard = (browser: TestBrowser) => {
  uiPage(browser).focused = 0
}

/** Nothing of these is to be seen here. Most run in their features' tests, or in those of the real browser. */
type Elsewhere =
  | "BeginSidebarResize"
  | "CloseSidePanel"
  | "ConnectLiveFolder"
  | "ImportFromArc"
  | "ImportFromChromium"
  | "PlayHaptic"
  | "RefreshMod"
  | "StopImport"

/**
 * Each row holds the command's fields, the reader, the expected value and perhaps a preparation.
 * Fields are a function where they depend on the published state, such as the id of a prompt that
 * the preparation raised. The type ties the fields to the row's key, so a missing field fails to
 * compile, and so does a command that has neither a row nor a place in `Elsewhere`.
 */
const COMMANDS: {
  readonly [Tag in Exclude<Command["_tag"], Elsewhere>]: readonly [
    fields: Fields<Tag> | ((state: BrowserState) => Fields<Tag>),
    ...Effects,
  ]
} = {
  ShowFerruneHome: [{}, state("activeTabId"), null],
  OpenTab: [{ input: "new.test" }, activeUrl, "https://new.test"],
  SelectTab: [{ id: BEHIND }, state("activeTabId"), BEHIND],
  CloseTab: [{ id: SHOWN }, orderAndClosed, ["1 2 3 4", 1]],
  RemoveTab: [{ id: PINNED }, orderAndClosed, ["1 2 5 4", 1]],
  ReloadTab: [{ id: BEHIND }, lastLoad(BEHIND), "reload"],
  NavigateTab: [{ id: BEHIND, input: "new.test" }, tab(BEHIND, "url"), "https://new.test"],
  MoveTab: [{ id: SHOWN, zone: "Favorite", index: 0 }, order, "5 1 2 3 4"],
  MovePinnedTab: [{ id: PINNED, folder: "folder", index: 0 }, order, "1 3 2 5 4"],
  MoveFolder: [{ id: "other", parent: "folder", index: 0 }, folder("other", "parent"), "folder"],
  CreateFolder: [{ at: PINNED, add: SHOWN }, tab(SHOWN, "zone"), "Pinned"],
  ToggleFolderCollapsed: [{ id: "folder" }, folder("folder", "collapsed"), true],
  RenameFolder: [
    { id: "folder", name: "Play" },
    (_, { folders, renamingFolder }) => [folders[0]?.name, renamingFolder],
    ["Play", null],
    (browser) => browser.tabs.renameFolderLater(FolderId.make("folder")),
  ],
  ShowFolderMenu: [{ id: "folder", ...POINT }, menu, "Folder"],
  EditFolderName: [{ id: "folder" }, renaming, ["folder", null, 1], restKeyboard],
  RenameTab: [
    { id: PINNED, name: "Mail" },
    (_, { tabs, renamingTab }) => [tabs[2]?.name, renamingTab],
    ["Mail", null],
    (browser) => browser.tabs.renameLater(PINNED),
  ],
  EditTabName: [{ id: PINNED }, renaming, [null, PINNED, 1], restKeyboard],
  RunAction: [{ id: "ToggleSidebar" }, state("sidebarVisible"), false],
  // It offers archived tabs too.
  OpenPalette: [{ mode: "NewTab" }, archived, ["old"]],
  OpenSiteControls: [{ anchor: ANCHOR }, state("overlay"), { _tag: "SiteControls", anchor: ANCHOR }],
  FindInPage: [{ text: "word", forward: false }, finds, [["word", false, false]], (browser) => browser.tabs.openFind()],
  CloseOverlay: [{}, state("overlay"), null, (browser) => browser.tabs.openFind()],
  FinishedOverlayExit: [
    {},
    (browser) => browser.overlays.exiting,
    false,
    (browser) => {
      // Opening and closing the bar leaves an exit under way, which is what the command reports as
      // finished.
      browser.tabs.openFind()
      browser.overlays.close()
    },
  ],
  StartedIntro: [{}, (browser) => browser.window.isShown, true],
  ShareSite: [POINT, called("share"), ["https://shown.test/2", 1, 2]],
  CaptureSite: [{}, (browser) => browser.called("writePng").length, 1],
  SubmitFeedback: [
    { kind: "Idea", title: "x", details: "", screenshot: false, diagnostics: false },
    state("overlay"),
    { _tag: "Feedback", sending: false, failed: true },
    (browser) => browser.overlays.open({ _tag: "Feedback", sending: false, failed: false }),
  ],
  SetSitePermission: [{ permission: "Camera", setting: "Block" }, (_, { site }) => site?.permissions.Camera, "Block"],
  AnswerPermissionPrompt: [
    ({ prompt }) => ({ id: prompt!.id, answer: "Block" }),
    (_, { site }) => site?.permissions.Location,
    "Block",
    ({ permissions, profiles, runFork, tabs }) =>
      runFork(
        permissions.request(profiles.shown, {
          page: tabs.activePage()!,
          requestingUrl: "https://shown.test/",
          mainFrame: true,
          permissions: ["Location"],
          link: null,
        }),
      ),
  ],
  AnswerSignIn: [
    ({ signIn }) => ({ id: signIn!.id, credentials: null }),
    state("signIn"),
    null,
    ({ permissions, runFork, tabs }) =>
      runFork(permissions.signIn({ page: tabs.activePage()!, host: "shown.test", realm: "", proxy: false })),
  ],
  ToggleSiteMuted: [{}, tab(SHOWN, "muted"), true],
  ToggleTabMuted: [{ id: BEHIND }, tab(BEHIND, "muted"), true],
  ControlMedia: [{ id: BEHIND, action: "Pause" }, (browser) => page(browser, BEHIND).ran.length, 1],
  DismissMedia: [
    { id: BEHIND },
    state("nowPlaying"),
    [],
    (browser) => {
      // With a time in place of null the tab counts as heard and is listed in `nowPlaying`.
      // Otherwise the list would be empty before the dismissal too.
      browser.tabs.get(BEHIND)!.heardAt = 0
    },
  ],
  ZoomSite: [{ direction: "In" }, zoom, 110],
  CreateBoost: [{}, (browser) => browser.profiles.shown.boosts.length, 2],
  ChangeBoost: [
    { id: "boost", change: { font: "Serif" } },
    (browser) => browser.profiles.shown.boosts.map(({ font }) => font),
    ["Serif"],
  ],
  DeleteBoost: [{ id: "boost" }, (browser) => browser.profiles.shown.boosts, []],
  ZapElements: [{}, (browser) => page(browser, SHOWN).ran.length, 1],
  ActivateExtension: [
    { profile: "default", id: "blocker", anchor: ANCHOR, alignment: "bottom left", menu: false },
    (browser) => browser.called("activate").length,
    1,
  ],
  ToggleExtensionPinned: [{ id: "blocker" }, (_, { extensions }) => extensions[0]?.pinned, true],
  InstallExtension: [{ id: "reader" }, state("extensionInstall"), { _tag: "Installing", id: "reader" }],
  UninstallExtension: [{ id: "blocker" }, called("uninstall"), ["blocker"]],
  ResizeSidebar: [{ width: 300 }, state("sidebarWidth"), 300],
  EndSidebarResize: [{}, written, "/user/layout.json"],
  SelectProfile: [
    { id: "second" },
    (_, { activeProfileId, themeId }) => [activeProfileId, themeId],
    ["second", SECOND_THEME],
  ],
  ShowProfileMenu: [{ id: "second", ...POINT }, popup, "Profile second"],
  EditProfile: [
    { id: "second", ...POINT },
    state("overlay"),
    { _tag: "EditProfile", id: "second", anchor: { ...POINT, width: 0, height: 0 } },
  ],
  RenameProfile: [{ id: "second", name: "Home" }, (_, { profiles }) => profiles[1]?.name, "Home"],
  SetProfileIcon: [
    { id: "second", icon: { _tag: "Glyph", name: "sun" } },
    (_, { profiles }) => profiles[1]?.icon,
    { _tag: "Glyph", name: "sun" },
  ],
  ShowNewMenu: [{ anchor: ANCHOR }, state("overlay"), { _tag: "NewMenu", anchor: ANCHOR }],
  ShowTabMenu: [{ id: BEHIND, ...POINT }, menu, "Tab"],
  ShowSiteMenu: [POINT, menu, "More Site Controls"],
  SelectTheme: [{ id: theme.id }, state("themeId"), theme.id],
  EditTheme: [{ backdrop }, (_, published) => JSON.stringify(look(published)).includes("#336699"), true],
  SetThemeMode: [
    { mode: "Dark" },
    (_, published) => look(published),
    { _tag: "Fixed", backdrop: expect.objectContaining({ scheme: "Dark" }) },
  ],
  DeleteTheme: [
    { id: "own" },
    (_, { themes }) => themes.some(({ id }) => id === "own"),
    false,
    ({ profiles }) => {
      // A preset copied under an id of its own, while the preset stays selected. The row then only
      // has to look for `own` in the list.
      profiles.themes = { themeId: theme.id, themes: [{ ...theme, id: ThemeId.make("own") }] }
    },
  ],
  OpenArcImport: [{}, state("overlay"), { _tag: "ArcImport" }],
  OpenChromiumImport: [{}, state("overlay"), { _tag: "ChromiumImport" }],
  OpenDownloads: [
    { anchor: null, expanded: true },
    state("overlay"),
    { _tag: "Downloads", anchor: null, expanded: true },
  ],
  OpenDownload: [{ id: "whole" }, called("openPath"), [DOWNLOADED]],
  RevealDownload: [{ id: "whole" }, called("reveal"), [DOWNLOADED]],
  CancelDownload: [
    { id: "cut" },
    download("cut"),
    "Cancelled",
    (browser) => browser.commands.run({ _tag: "RetryDownload", id: DownloadId.make("cut") }),
  ],
  RetryDownload: [{ id: "cut" }, download("cut"), "Progressing"],
  DragDownload: [{ id: "whole" }, ({ window }) => (window.overlayView.page as FakePage).ran, [`drag: ${DOWNLOADED}`]],
  ShowDownloadMenu: [{ id: "whole" }, popup, "Open"],
  OpenDownloadsFolder: [{}, called("openPath"), ["/user/downloads"]],
  StopAgents: [
    {},
    (_, { agent }) => agent.clients,
    0,
    ({ tabs }) => {
      // Pretends that an agent is connected. The listener added next plays the agent's side and
      // drops the count to 0, so the row shows that stopping reaches the listeners.
      tabs.setAgent({ clients: 1 })
      tabs.stopListeners.add(() => tabs.setAgent({ clients: 0 }))
    },
  ],
  ToggleGroupCollapsed: [{ id: "group" }, (_, { groups }) => groups[0]?.collapsed, true],
  CloseGroup: [{ id: "group" }, orderAndClosed, ["1 2 3 5", 1]],
  SaveMod: [
    {
      profile: "default",
      manifest: { manifestVersion: 1, id: "clock", name: "Clock", commands: [{ title: "Now", url: "https://a.test" }] },
    },
    modIds,
    ["notes", "onepassword", "clock"],
  ],
  OpenModCommand: [
    { ...mod, command: "write", detach: false },
    state("overlay"),
    { _tag: "Palette", mode: "NewTab", mod: { id: "notes", command: "write" } },
  ],
  BackModCommand: [
    {},
    state("overlay"),
    { _tag: "Palette", mode: "NewTab" },
    (browser) => browser.overlays.open({ _tag: "Palette", mode: "NewTab", mod: { id: "notes", command: "write" } }),
  ],
  SetModState: [({ mods }) => ({ ...mod, instance: mods[0]!.instance!, value: "1" }), notes("shared"), "1"],
  SetModSurface: [{ ...mod, surface: "sidebar", visible: false }, notes("hidden"), ["sidebar"]],
  SetModEnabled: [{ ...mod, enabled: false }, notes("enabled"), false],
  RemoveMod: [mod, modIds, ["onepassword"]],
  UseModProvider: [
    { ...mod, id: "onepassword", action: "Install" },
    state("extensionInstall"),
    { _tag: "Installing", id: "passwords" },
  ],
  OpenModLink: [{ ...mod, url: "https://notes.test/all" }, activeUrl, "https://notes.test/all"],
  ToggleLiveFolderCollapsed: [{ id: "pulls" }, (_, { liveFolders }) => liveFolders[0]?.collapsed, true],
  OpenLiveFolderItem: [{ id: "pulls", url: "https://pulls.test/1" }, activeUrl, "https://pulls.test/1"],
  ShowLiveFolderMenu: [{ id: "pulls", ...POINT }, menu, "Live Folder"],
  ChooseMenuItem: [(state) => ({ menu: state.menu!.id, item: 0 }), state("renamingFolder"), "folder", openFolderMenu],
  DismissMenu: [(state) => ({ menu: state.menu!.id }), state("overlay"), null, openFolderMenu],
  RestoreArchivedTab: [{ id: "old" }, activeUrl, "https://old.test/"],
  ForgetArchivedTab: [{ id: "old" }, (browser) => browser.archives.of(browser.profiles.shown.id).tabs, []],
  SetArchiveAfter: [{ after: "7Days" }, (_, { archive }) => archive.after, "7Days"],
  OpenPeekInTab: [{}, activeUrl, "https://peek.test/", openPeek],
  NavigateRazaziVav: [{ id: "1", navigation: "Back" }, littleUrls, ["https://little.test/1"], openLittle],
  CopyRazaziVavUrl: [{ id: "1" }, called("writeText"), ["https://little.test/2"], openLittle],
  OpenRazaziVavInWindow: [{ id: "1" }, activeUrl, "https://little.test/2", openLittle],
  BeganTabDrag: [{ id: BEHIND }, state("overlay"), { _tag: "SplitDrop", tab: BEHIND }],
  EndedTabDrag: [{}, state("overlay"), null, (browser) => browser.tabs.beginDrag(BEHIND)],
  SplitWithTab: [{ id: BEHIND, side: "Left" }, (_, { splits }) => splits.map(({ tabs }) => tabs), [[BEHIND, SHOWN]]],
  SplitWithNewTab: [{ input: "new.test" }, (_, { splits }) => splits.map(({ tabs }) => tabs), [[SHOWN, "6"]]],
  ResizeSplit: [
    ({ splits }) => ({ id: splits[0]!.id, sizes: [0.25, 0.75] }),
    ({ tabs }, { splits }) => {
      // Checks the drawn widths besides the stored sizes. With 0.25 and 0.75 the right view is
      // about three times as wide as the left, so more than twice holds, while it does not for the
      // equal halves before.
      const [left, right] = tabs.shown().map(({ view }) => (view as FakeView).bounds.width)
      return [splits[0]?.sizes, right! > 2 * left!]
    },
    [[0.25, 0.75], true],
    (browser) => browser.tabs.splitWith(BEHIND, "Left"),
  ],
  PressWindowButton: [{ button: "Minimize" }, called("minimize"), []],
  // It edits the page's text.
  ShowAppMenu: [
    { menu: "File", ...POINT },
    (browser) => [...browser.called("popupAppMenu").map(([, name]) => name), page(browser, SHOWN).focused],
    ["File", 1],
    (browser) => {
      // Cleared so that the expected 1 counts just the focus that the command gives the page.
      page(browser, SHOWN).focused = 0
    },
  ],
  SetUsageSharing: [{ enabled: true }, (_, { usageAsked, usageSharing }) => [usageAsked, usageSharing], [true, true]],
  ShowPrivacyPolicy: [{}, littleUrls, [PRIVACY_URL]],
  SetAddressBar: [{ place: "TopBar" }, state("addressBar"), "TopBar"],
  SetWindowOpacity: [{ opacity: 0.5 }, state("windowOpacity"), 0.5],
  SetConfirmQuit: [{ confirm: false }, state("confirmQuit"), false],
  SetMemorySaver: [
    { mode: "Maximum" },
    tab(BEHIND, "asleep"),
    true,
    (browser) => {
      // Dates the tab's last showing 45 minutes back by the test's clock. `manage` then runs under
      // the mode set at the start, which must leave the tab awake; only "Maximum" may put it to
      // sleep, or the first check fails.
      browser.tabs.get(BEHIND)!.lastShown = browser.now() - 45 * 60_000
      browser.tabs.manage()
    },
  ],
  SetBetaUpdates: [{ enabled: true }, state("betaUpdates"), true],
  SetWindowButtonsShown: [{ shown: false }, state("windowButtons"), "Hidden"],
  SetSearchEngine: [{ engine: { _tag: "DuckDuckGo" } }, state("searchEngine"), { _tag: "DuckDuckGo" }],
  SetAppIcon: [{ icon: "Pearl" }, state("appIcon"), "Pearl"],
  ClearBrowsingData: [
    { data: { range: "AllTime", history: false, cookies: false, cache: true, downloads: false } },
    state("clearing"),
    "Cleared",
  ],
}

/** As above. The second engine's run only where it is. */
type ElsewhereToo =
  | "ImportArcThemes"
  | "ImportBookmarks"
  | "NewPullRequestsFolder"
  | "OpenInOtherEngine"
  | "RestartToUpdate"
  | "ToggleSiteEngine"

/**
 * Actions take no fields, so a row starts with its reader. As with the commands, the type asks for
 * a row for each id that `ElsewhereToo` doesn't name.
 */
const ACTIONS: { readonly [Id in Exclude<ActionId, ElsewhereToo>]: Effects } = {
  NewTab: [state("overlay"), { _tag: "Palette", mode: "NewTab" }],
  OpenLocation: [state("overlay"), { _tag: "Palette", mode: "CurrentTab" }],
  CloseTab: [orderAndClosed, ["1 2 3 4", 1]],
  ReopenClosedTab: [activeUrl, "https://pinned.test/", (browser) => browser.tabs.close(PINNED, true)],
  DuplicateTab: [order, "1 2 3 6 5 4"],
  CopyUrl: [called("writeText"), ["https://shown.test/2"]],
  CopyMarkdownUrl: [called("writeText"), ["[Title of https://shown.test/2](https://shown.test/2)"]],
  OpenInTab: [activeUrl, "https://peek.test/", openPeek],
  Reload: [lastLoad(SHOWN), "reload"],
  ReloadWithoutCache: [lastLoad(SHOWN), "reload without cache"],
  ClearCache: [called("clearCache"), ["default"]],
  ClearCacheAndReload: [lastLoad(SHOWN), "reload without cache"],
  GoBack: [activeUrl, "https://shown.test/1"],
  GoForward: [activeUrl, "https://shown.test/3"],
  ZoomIn: [zoom, 110],
  ZoomOut: [zoom, 90],
  ActualSize: [zoom, 100, (browser) => browser.tabs.zoomSite("In")],
  ViewSource: [activeUrl, "view-source:https://shown.test/2"],
  Print: [did(SHOWN), ["print"]],
  TakeScreenshot: [(_, { toast }) => toast?.kind, "CopiedScreenshot"],
  NextTab: [state("activeTabId"), BEHIND],
  PreviousTab: [state("activeTabId"), PINNED],
  TogglePin: [tab(SHOWN, "zone"), "Pinned"],
  ToggleFavorite: [tab(SHOWN, "zone"), "Favorite"],
  ClearToday: [order, "1 2 3 5"],
  ShowArchive: [archived, ["old"]],
  NewProfile: [(_, { profiles }) => profiles.length, 3],
  NewPrivateProfile: [(_, { profiles }) => profiles.at(-1)?.private, true],
  ClosePrivateProfile: [(_, { profiles }) => profiles.length, 2, (browser) => browser.profiles.openPrivate()],
  NextProfile: [state("activeProfileId"), "second"],
  PreviousProfile: [
    state("activeProfileId"),
    "default",
    ({ profiles }) => profiles.select(profiles.get(ProfileId.make("second"))!),
  ],
  ToggleSidebar: [state("sidebarVisible"), false],
  ResetSidebarWidth: [state("sidebarWidth"), 260, (browser) => browser.window.resize(300)],
  SwitchAddressBar: [state("addressBar"), "TopBar"],
  EditTheme: [state("overlay"), { _tag: "ThemeEditor" }],
  ShowDownloads: [state("overlay"), { _tag: "Downloads", anchor: null, expanded: true }],
  PlayIntro: [state("overlay"), { _tag: "Intro", onboarding: false }],
  ShowOnboarding: [state("overlay"), { _tag: "Intro", onboarding: true }],
  ShowShortcuts: [state("overlay"), { _tag: "Shortcuts" }],
  SendFeedback: [state("overlay"), { _tag: "Feedback", sending: false, failed: false }],
  ShowSettings: [state("overlay"), { _tag: "Settings", section: null }],
  ClearBrowsingData: [state("overlay"), { _tag: "Settings", section: "Privacy" }],
  ToggleFullScreen: [(browser) => browser.window.host.isFullScreen(), true],
  PictureInPicture: [
    (browser) => page(browser, SHOWN).ran.some((code) => code.includes("requestPictureInPicture")),
    true,
  ],
  OpenDevTools: [did(SHOWN), ["open developer tools"]],
  OpenUiDevTools: [(browser) => uiPage(browser).ran, ["open developer tools"]],
  ImportFromArc: [state("overlay"), { _tag: "ArcImport" }],
  ToggleAgentControl: [(_, { agent }) => agent.enabled, false],
  InstallCommandLineTool: [(browser) => browser.question()?.message, "The vesk command comes with the installed app"],
  FindInPage: [(_, published) => published.overlay?._tag, "Find"],
  FindNext: [
    finds,
    [
      ["word", true, false],
      ["word", true, true],
    ],
    search,
  ],
  FindPrevious: [
    finds,
    [
      ["word", true, false],
      ["word", false, true],
    ],
    search,
  ],
  MakeDefaultBrowser: [state("defaultBrowser"), true],
  NewFolder: [(_, { folders }) => folders.length, 3],
  SplitView: [state("overlay"), { _tag: "Palette", mode: "Split" }],
  SeparateSplit: [state("splits"), [], (browser) => browser.tabs.splitWith(BEHIND, "Left")],
  CheckForUpdates: [state("sidebarVisible"), true, (browser) => browser.window.toggleSidebar()],
  AddExtension: [activeUrl, WEB_STORE_URL],
  ManageExtensions: [state("overlay"), { _tag: "Settings", section: "Extensions" }],
  ChangeAppIcon: [
    state("overlay"),
    { _tag: "Settings", section: "Appearance" },
    (browser) => Object.assign(browser.window, { drawnButtons: false }),
  ],
}

/** Items of menus, by the command that opens the menu. */
const MENU_ITEMS: ReadonlyArray<readonly [opens: keyof typeof COMMANDS, label: string, ...Effects]> = [
  ["ShowFolderMenu", "Rename Folder…", state("renamingFolder"), "folder"],
  ["ShowFolderMenu", "Collapse Folder", folder("folder", "collapsed"), true],
  ["ShowLiveFolderMenu", "Open Pull Requests on GitHub", activeUrl, "https://github.com/pulls"],
  ["ShowLiveFolderMenu", "Remove Folder", state("liveFolders"), []],
]

/**
 * Joins the table's key and fields into a whole command. Fields given as a function are worked out
 * from the state passed in, so that state has to be taken after the row's preparation.
 */
const payloadOf = (_tag: keyof typeof COMMANDS, published: BrowserState) => {
  const [fields] = COMMANDS[_tag]
  return { _tag, ...(typeof fields === "function" ? fields(published) : fields) }
}

/**
 * Items are numbered when a menu is built, so a row names its item by label and the id is looked
 * up in the published menu. If the label isn't there, `item` becomes false and the command names
 * no item, so the row fails and doesn't choose a neighbour.
 */
const choiceOf = ({ menu }: BrowserState, label: string) => {
  const item = menu?.items.find((entry) => entry._tag === "Action" && entry.label === label)
  return { _tag: "ChooseMenuItem", menu: menu?.id, item: item?._tag === "Action" && item.id }
}

/**
 * The payload is a function even where it is constant, because some payloads need ids that exist
 * only once the row's preparation has run.
 */
type Row = readonly [name: string, payload: (published: BrowserState) => unknown, effects: Effects]
/**
 * `Object.entries` widens the keys to plain strings, hence the cast back to a command's tag.
 */
const ROWS: ReadonlyArray<Row> = [
  ...Object.entries(COMMANDS).map(
    ([tag, [, ...effects]]): Row => [tag, (published) => payloadOf(tag as keyof typeof COMMANDS, published), effects],
  ),
  ...Object.entries(ACTIONS).map(([id, effects]): Row => [id, () => ({ _tag: "RunAction", id }), effects]),
  ...MENU_ITEMS.map(([opens, label, seen, then]): Row => {
    // Opening the menu is the row's preparation. By the time the payload is worked out the menu is
    // published, and `choiceOf` can find its id and the item's.
    const open = (browser: TestBrowser) =>
      browser.commands.run(payloadOf(opens, browser.window.state()) as ShellCommand)
    return [label, (published) => choiceOf(published, label), [seen, then, open]]
  }),
]

// `it.for` passes the row as one argument, where `it.each` would spread it, and `%s` puts the
// row's name into the title.
it.for(ROWS)("carries out %s", ([, payload, [seen, then, given]]) =>
  inBrowser(function* (browser) {
    const send = yield* furnish(browser)
    given?.(browser)
    // Gives the preparation time to reach the document, so that both the first reading and the
    // payload see it.
    yield* browser.pass(PUSHED)
    const before = told(browser)
    // Guards against rows that prove nothing: if the expected value is already there, the command
    // can't be shown to have caused it.
    expect(seen(browser, before)).not.toEqual(then)
    yield* send("vesk:command", { payload: payload(before) })
    // Some features load their modules on first use. Passing test time doesn't finish an import,
    // so it is awaited before the clock moves on.
    yield* Effect.promise(() => vi.dynamicImportSettled())
    yield* browser.pass(PUSHED)
    // Replays all updates once more, including those that the command caused, and reads from the
    // result.
    expect(seen(browser, told(browser))).toEqual(then)
  })(),
)

it(
  "writes down what the user changes, but nothing of a private profile",
  inBrowser(function* (browser) {
    const send = yield* furnish(browser)
    // One command for each file that should be written. They run one after another in the same
    // browser, so a later one meets what the earlier ones changed.
    const changes: Partial<Record<keyof typeof COMMANDS, string>> = {
      SelectTheme: "themes.json",
      RenameProfile: "profiles.json",
      SetConfirmQuit: "layout.json",
      ToggleExtensionPinned: "extensions.json",
      SetSitePermission: "site-permissions.json",
      ChangeBoost: "boosts.json",
      ToggleLiveFolderCollapsed: "live-folders.json",
      SetModSurface: "mods.json",
      SetArchiveAfter: "archive.json",
      RetryDownload: "downloads.json",
    }
    // Sends a command and returns the names of the files written since, so earlier writes don't
    // count. It is a plain generator, which callers run within their own through `yield*`.
    const writtenBy = function* (tag: keyof typeof COMMANDS) {
      const before = ["saveText", "save"].map((name) => [name, browser.called(name).length] as const)
      yield* send("vesk:command", { payload: payloadOf(tag, browser.window.state()) })
      // Longer than the wait for a push, to take in saves that are put off for a while.
      yield* browser.pass(1000)
      const calls = before.flatMap(([name, count]) => browser.called(name).slice(count))
      // The second element of a recorded call is the path. Its folder is dropped, so a profile's
      // own files and shared ones compare alike.
      return calls.map(([, file]) => basename(String(file)))
    }
    for (const [tag, file] of Object.entries(changes)) {
      // The tag stands on both sides so that a failure names its command. Other files may be
      // written as well; only the expected one has to be among them.
      expect([tag, yield* writtenBy(tag as keyof typeof COMMANDS)]).toEqual([tag, expect.arrayContaining([file])])
    }

    browser.profiles.openPrivate()
    yield* browser.pass()
    // The private profile needs an open site of its own, as `SetSitePermission` applies to the
    // site in view.
    browser.tabs.open(browser.profiles.shown, "https://secret.test/", true, "Today")
    // Lets the writes caused by opening the profile and the tab pass, or they would be counted
    // against the first command.
    yield* browser.pass(1000)
    for (const tag of ["SelectTheme", "ToggleExtensionPinned", "SetSitePermission", "CreateBoost"] as const) {
      // An exact empty list this time: any write at all fails, whichever file it goes to.
      expect([tag, yield* writtenBy(tag)]).toEqual([tag, []])
    }
    const { boosts, decisions } = browser.profiles.shown
    // Shows that the commands did work in memory, one boost and one decision, so the empty lists
    // above don't come from commands that were ignored.
    expect([boosts.length, decisions.length]).toEqual([1, 1])
  }),
)

it(
  "searches a small window, a preview or the tab, whichever the user is in",
  inBrowser(function* (browser) {
    const send = yield* furnish(browser)
    openLittle(browser)
    yield* browser.pass()
    const little = browser.window.littleWindows.values().next().value!
    // Replaces the answer to which window has the keyboard, the thing that decides where the
    // menu's action goes. Undefined stands for none being focused.
    const focusing = (window: HostWindow | undefined) => Object.assign(browser.windows, { focusedWindow: () => window })
    // Opens the bar as the user would and then sends the search from the page that holds that bar.
    // Expecting exactly one search in the right page also shows that earlier rounds didn't reach
    // it.
    const find = function* (searched: View, bar: View) {
      browser.commands.runUserAction("FindInPage", "Menu")
      const command = { _tag: "FindInPage", text: "word", forward: true }
      yield* send("vesk:command", { payload: command, page: bar.page })
      expect((searched.page as FakePage).finds).toEqual([["word", true, false]])
    }
    const { overlayView } = browser.window
    // The small window's bar has a state of its own, apart from the main window's overlay, and is
    // undefined while closed.
    const finding = () => browser.window.state().razaziVavs[0]?.finding
    focusing(little.window)
    yield* find(little.view, little.toolbar)
    expect(finding()).toBeDefined()
    // Sent from the toolbar's page, which is how the command comes to close the small window's
    // bar.
    yield* send("vesk:command", { payload: { _tag: "CloseOverlay" }, page: little.toolbar.page })
    expect(finding()).toBeUndefined()
    browser.commands.runUserAction("FindInPage", "Menu")
    // Opened once more to check the second way of closing it: the Escape shortcut has to act on
    // the focused small window.
    shortcutsOf(browser)
      .find(({ accelerator }) => accelerator === "Escape")
      ?.run()
    expect(finding()).toBeUndefined()

    focusing(undefined)
    // The preview lies over the active tab, so the search must go to the preview first although
    // the tab is active as well.
    openPeek(browser)
    yield* browser.pass()
    yield* find(browser.window.peek!.view, overlayView)
    // With the overlay closed the same action reaches the active tab, which has seen no search
    // until now.
    browser.overlays.close()
    yield* find(browser.tabs.active()!.view!, overlayView)
  }),
)

it(
  "moves through a small window's pages",
  inBrowser(function* (browser) {
    yield* furnish(browser)
    openLittle(browser)
    const { id, view } = browser.window.littleWindows.values().next().value!
    for (const navigation of ["Back", "Forward", "Reload"] as const)
      browser.commands.run({ _tag: "NavigateRazaziVav", id, navigation })
    // Opening and loading give the first two entries. Back loads the first address again, Forward
    // the second, and Reload adds its own mark, five entries in all.
    const urls = ["https://little.test/1", "https://little.test/2"]
    expect((view.page as FakePage).loads).toEqual([...urls, ...urls, "reload"])
  }),
)
