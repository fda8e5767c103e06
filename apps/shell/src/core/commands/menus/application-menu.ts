/*
 * Builds the application's whole menu as plain data from the browser's present state. Action items
 * take their title, accelerator and availability from the shared action list, while tabs, profiles
 * and extensions get items made on the spot. The groups are put together per menu, then laid out
 * in the order of `APP_MENUS`. Since labels, ticks and greyed items are fixed while building, the
 * menu has to be built again to show a later state.
 */
import type { EditRole, MenuItem } from "@ferrune/engine"
import { type ActionId, APP_MENUS, type AppMenu, actionAvailable, actionOf } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import { presentWindow } from "../../window/present-window.ts"
import { acceleratorOf, IS_MAC, profileAccelerator, QUIT_ACCELERATOR, tabAccelerator } from "../keyboard.ts"
import { action, inGroups } from "./menu-items.ts"

type Items = ReadonlyArray<MenuItem>

/**
 * One fewer than the digits, because the ninth accelerator belongs to "Last Tab".
 */
const NUMBERED_TABS = 8
const NUMBERED_PROFILES = 9

const submenu = (label: string, items: Items): MenuItem => ({ _tag: "Submenu", label, items })
const edit = (...roles: ReadonlyArray<EditRole>): Items => roles.map((role) => ({ _tag: "Edit", role }))

/**
 * Labels and keys count from 1 but `selectAt` counts from 0, so "Tab 3" selects index 2. Index -1
 * stands for the last tab, however many there are.
 */
const tabItems = (browser: Cores): Items => [
  ...Array.from({ length: NUMBERED_TABS }, (_, index) => ({
    ...action(`Tab ${index + 1}`, () => browser.tabs.selectAt(index)),
    accelerator: tabAccelerator(index + 1),
  })),
  { ...action("Last Tab", () => browser.tabs.selectAt(-1)), accelerator: tabAccelerator(9) },
]

/**
 * Profiles past the ninth are left out, as there is no single digit for them. The position in this
 * list is also the index that is selected, so the slice must start at the first profile.
 */
const profileItems = (browser: Cores, mac: boolean): Items =>
  browser.profiles.all.slice(0, NUMBERED_PROFILES).map((profile, index) => ({
    ...action(profile.name, () => browser.profiles.selectAt(index)),
    checked: profile === browser.profiles.shown,
    accelerator: profileAccelerator(index + 1, mac),
  }))

const ICON_SIZE = 32

const extensionItems = (browser: Cores): Items => {
  const { extensions } = browser.profiles.shown.session
  const open = (id: string, name: string) => {
    // The window is presented before the click on the extension's button is started.
    presentWindow(browser.window.host, browser.window.mode)
    // A failed click ends as a warning in the log that names the extension, and does not fail the
    // forked effect.
    browser.runFork(
      Effect.catch(browser.profiles.clickExtensionButton(id), (cause) =>
        Effect.logWarning(`Could not click ${name}'s button`, cause),
      ),
    )
  }
  // `sort` works in place, so the list is copied first to leave the extensions' own array alone.
  // Base sensitivity ignores case and accents, which puts "écrire" between "Dark" and "Zoom".
  const items = [...extensions.list()]
    .sort((one, other) => one.name.localeCompare(other.name, undefined, { sensitivity: "base" }))
    .map(({ id, name }) => ({ ...action(name, () => open(id, name)), icon: extensions.icon(id, ICON_SIZE) }))
  // A disabled item stands in for an empty list, so the user sees why there is nothing to choose.
  return items.length > 0 ? items : [action("No Extensions", () => {}, false)]
}

const aboutItem = ({ desktop, engine, runFork, window }: Cores): MenuItem => {
  const detail = `Version ${desktop.version}\n${engine.version}`
  return action("About Ferrune Browser", () =>
    runFork(window.ask({ kind: "Info", message: "Ferrune Browser", detail })),
  )
}

const quitItem = (browser: Cores): MenuItem => ({
  ...action("Quit Ferrune", () => browser.runFork(browser.commands.requestQuit)),
  accelerator: QUIT_ACCELERATOR,
})

type ActionItems = (...ids: ReadonlyArray<ActionId>) => Items

const actionItems = (browser: Cores, mac: boolean): ActionItems => {
  // Read once for all items of this menu, so that their availability is judged by the same state.
  const state = browser.window.state()
  return (...ids) =>
    ids.map((id) => ({
      _tag: "Action",
      label: actionOf(id).title,
      accelerator: acceleratorOf(id, mac),
      enabled: actionAvailable(id, state),
      // Goes through the same entry as the keyboard shortcuts, with "Menu" as the source.
      run: () => browser.commands.runUserAction(id, "Menu"),
    }))
}

/**
 * The record type asks for an entry for every `AppMenu`, so a new menu name does not compile until
 * its items are given here.
 */
const menusOf = (browser: Cores, actions: ActionItems, mac: boolean): Readonly<Record<AppMenu, Items>> => {
  // Gives an empty group on macOS, which `inGroups` drops together with its line. The items
  // concerned are in the application's own menu there.
  const offMac = (items: Items) => (mac ? [] : items)
  return {
    File: inGroups(
      actions("NewTab", "NewPrivateProfile", "OpenLocation"),
      [
        ...actions("CloseTab", "ReopenClosedTab", "DuplicateTab", "CopyUrl", "CopyMarkdownUrl"),
        ...actions("TakeScreenshot", "OpenInTab"),
      ],
      actions("Print"),
      actions("ImportFromArc", "ImportBookmarks", "MakeDefaultBrowser"),
      offMac(actions("ShowSettings", "ClearBrowsingData")),
      offMac([quitItem(browser)]),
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
      [
        ...actions("ViewSource", "OpenDevTools", "OpenUiDevTools", "ToggleAgentControl"),
        ...(mac ? actions("InstallCommandLineTool") : []),
      ],
      actions("PictureInPicture", "ToggleFullScreen"),
    ),
    Profiles: inGroups(
      [...actions("NextProfile", "PreviousProfile"), submenu("Go to Profile", profileItems(browser, mac))],
      actions("NewProfile", "NewPrivateProfile", "ClosePrivateProfile"),
    ),
    Tabs: inGroups(
      [...actions("NextTab", "PreviousTab"), submenu("Go to Tab", tabItems(browser))],
      actions("TogglePin", "ToggleFavorite"),
      actions("NewFolder", "SplitView", "SeparateSplit"),
      actions("NewPullRequestsFolder"),
    ),
    Archive: inGroups(
      actions("ShowArchive").map((item) => ({ ...item, label: "Show Archive" })),
      actions("ClearToday"),
    ),
    Extensions: inGroups(extensionItems(browser), actions("AddExtension", "ManageExtensions")),
    Window: [
      action("Minimize", () => browser.commands.run({ _tag: "PressWindowButton", button: "Minimize" })),
      action("Zoom", () => browser.commands.run({ _tag: "PressWindowButton", button: "Zoom" })),
      action("Close", browser.window.host.close),
    ],
    Help: inGroups(actions("ShowShortcuts"), offMac([aboutItem(browser)])),
  }
}

/** What macOS keeps under the application's name. */
const ownMenu = (browser: Cores, actions: ActionItems): MenuItem =>
  submenu(
    "Ferrune Browser",
    inGroups([aboutItem(browser)], actions("ShowSettings", "ChangeAppIcon", "ClearBrowsingData"), [quitItem(browser)]),
  )

/**
 * On macOS the application's own menu has to come first, before those in `APP_MENUS`. Passing
 * `mac` explicitly builds the menu of either platform on any machine.
 */
export const applicationMenu = (browser: Cores, mac = IS_MAC): Items => {
  const actions = actionItems(browser, mac)
  const menus = menusOf(browser, actions, mac)
  return [...(mac ? [ownMenu(browser, actions)] : []), ...APP_MENUS.map((label) => submenu(label, menus[label]))]
}
