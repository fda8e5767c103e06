/*
 * Builds the application's menus afresh on each call. menusOf fills a table with the items of
 * every menu, and applicationMenu returns the items of one, or wraps them all as submenus when the
 * name is null. Nothing is updated afterwards, so what is enabled or checked holds for the moment
 * of building.
 */
import type { EditRole, MenuItem } from "@ferrune/engine"
import { type ActionId, APP_MENUS, type AppMenu, actionAvailable, actionOf, COMING_ACTIONS } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import { ACCELERATORS, profileAccelerator, QUIT_ACCELERATOR, tabAccelerator } from "../keyboard.ts"
import { action, inGroups } from "./menu-items.ts"

type Items = ReadonlyArray<MenuItem>

/**
 * Eight, because digit 9 belongs to Last Tab: Tab 1 to Tab 8 select indexes 0 to 7, the same as
 * the digit keys in shortcutsOf.
 */
const NUMBERED_TABS = 8
/**
 * One profile for each digit from 1 to 9; a tenth gets no entry.
 */
const NUMBERED_PROFILES = 9

const submenu = (label: string, items: Items): MenuItem => ({ _tag: "Submenu", label, items })
const edit = (...roles: ReadonlyArray<EditRole>): Items => roles.map((role) => ({ _tag: "Edit", role }))

const menusOf = (browser: BrowserContext): Readonly<Record<AppMenu, Items>> => {
  // Taken once, so that all entries are enabled or disabled by the same state.
  const state = browser.state()
  const { window, desktop } = browser

  // Turns ids into entries in the order given. Ids in COMING_ACTIONS are left out, so a group can
  // come out shorter than it is written, or empty.
  const actions = (...ids: ReadonlyArray<ActionId>): Items =>
    ids
      .filter((id) => !COMING_ACTIONS.has(id))
      .map((id) => ({
        _tag: "Action",
        label: actionOf(id).title,
        accelerator: ACCELERATORS[id],
        enabled: actionAvailable(id, state),
        run: () => browser.runUserAction(id, "Menu"),
      }))

  // The number of entries is fixed and does not follow the tabs that exist: with three tabs open,
  // Tab 6 is still listed.
  const tabs = (): Items => [
    ...Array.from({ length: NUMBERED_TABS }, (_, index) => ({
      ...action(`Tab ${index + 1}`, () => browser.selectTabAt(index)),
      accelerator: tabAccelerator(index + 1),
    })),
    { ...action("Last Tab", () => browser.selectTabAt(-1)), accelerator: tabAccelerator(9) },
  ]

  // The private profile stands last in browser.profiles, so with nine public ones it is the tenth
  // and falls outside the slice.
  const profiles = (): Items =>
    browser.profiles.slice(0, NUMBERED_PROFILES).map((profile, index) => ({
      ...action(profile.name, () => browser.selectProfileAt(index)),
      checked: profile === browser.profile,
      accelerator: profileAccelerator(index + 1),
    }))

  const about = () =>
    browser.runFork(
      desktop.ask(window, { kind: "Info", message: "Ferrune Browser", detail: `Version ${desktop.version}` }),
    )

  const quit = {
    ...action("Quit Ferrune", () => browser.runFork(browser.requestQuit)),
    accelerator: QUIT_ACCELERATOR,
  }

  // Each argument of inGroups is one group; the spreads only join several lists into the same
  // group. Minimize and Zoom in the Window menu run PressWindowButton, so they follow the same
  // full-screen rules as the window's own buttons.
  return {
    File: inGroups(
      actions("NewTab", "NewPrivateProfile", "OpenLocation"),
      [
        ...actions("CloseTab", "ReopenClosedTab", "DuplicateTab", "CopyUrl", "CopyMarkdownUrl"),
        ...actions("TakeScreenshot", "OpenInTab"),
      ],
      actions("Print"),
      actions("ImportFromArc", "ImportBookmarks", "MakeDefaultBrowser"),
      actions("ShowSettings", "ClearBrowsingData"),
      [quit],
    ),
    Edit: inGroups(edit("Undo", "Redo"), edit("Cut", "Copy", "Paste", "Delete", "SelectAll"), [
      submenu("Find", actions("FindInPage", "FindNext", "FindPrevious")),
    ]),
    View: inGroups(
      actions("ToggleSidebar", "ResetSidebarWidth", "SwitchAddressBar"),
      actions("EditTheme", "ImportArcThemes"),
      actions("ShowDownloads"),
      actions("Reload", "ReloadWithoutCache", "ClearCacheAndReload", "GoBack", "GoForward"),
      actions("ActualSize", "ZoomIn", "ZoomOut"),
      actions("ViewSource", "OpenDevTools", "OpenUiDevTools", "ToggleAgentControl"),
      actions("PictureInPicture", "ToggleFullScreen"),
    ),
    Profiles: inGroups(
      [...actions("NextProfile", "PreviousProfile"), submenu("Go to Profile", profiles())],
      actions("NewProfile", "NewPrivateProfile", "ClosePrivateProfile"),
    ),
    Tabs: inGroups(
      [...actions("NextTab", "PreviousTab"), submenu("Go to Tab", tabs())],
      actions("TogglePin", "ToggleFavorite"),
      actions("NewFolder", "SplitView", "SeparateSplit"),
      actions("NewPullRequestsFolder"),
    ),
    Archive: inGroups(
      actions("ShowArchive").map((item) => ({ ...item, label: "Show Archive" })),
      actions("ClearToday"),
    ),
    Extensions: inGroups([action("No Extensions", () => {}, false)], actions("AddExtension", "ManageExtensions")),
    Window: [
      action("Minimize", () => browser.run({ _tag: "PressWindowButton", button: "Minimize" })),
      action("Zoom", () => browser.run({ _tag: "PressWindowButton", button: "Zoom" })),
      action("Close", window.close),
    ],
    Help: inGroups(actions("ShowShortcuts"), [action("About Ferrune Browser", about)]),
  }
}

/** One of the application's menus, or all of them in one. */
export const applicationMenu = (browser: BrowserContext, name: AppMenu | null): Items => {
  const menus = menusOf(browser)
  // APP_MENUS sets the order of the submenus; the order of the table above has no effect on it.
  return name === null ? APP_MENUS.map((label) => submenu(label, menus[label])) : menus[name]
}
