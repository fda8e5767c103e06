import type { Shortcut } from "@ferrune/engine"
import { ACTIONS, type ActionId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"

const ACCELERATORS: Readonly<Partial<Record<ActionId, string>>> = {
  NewTab: "CmdOrCtrl+T",
  OpenLocation: "CmdOrCtrl+L",
  CloseTab: "CmdOrCtrl+W",
  ReopenClosedTab: "CmdOrCtrl+Shift+T",
  CopyUrl: "CmdOrCtrl+Shift+C",
  CopyMarkdownUrl: "Alt+Shift+CmdOrCtrl+C",
  OpenInTab: "CmdOrCtrl+O",
  Reload: "CmdOrCtrl+R",
  ReloadWithoutCache: "CmdOrCtrl+Shift+R",
  ClearCacheAndReload: "Alt+Shift+CmdOrCtrl+R",
  GoBack: "CmdOrCtrl+[",
  GoForward: "CmdOrCtrl+]",
  ZoomIn: "CmdOrCtrl+=",
  ZoomOut: "CmdOrCtrl+-",
  ActualSize: "CmdOrCtrl+0",
  ViewSource: "Alt+CmdOrCtrl+U",
  Print: "CmdOrCtrl+P",
  TakeScreenshot: "CmdOrCtrl+Shift+2",
  NextTab: "Ctrl+Tab",
  PreviousTab: "Ctrl+Shift+Tab",
  TogglePin: "CmdOrCtrl+D",
  NewPrivateProfile: "Shift+CmdOrCtrl+N",
  NextProfile: "Alt+CmdOrCtrl+Right",
  PreviousProfile: "Alt+CmdOrCtrl+Left",
  ToggleSidebar: "CmdOrCtrl+S",
  ShowDownloads: "CmdOrCtrl+Shift+J",
  ShowShortcuts: "CmdOrCtrl+/",
  ShowSettings: "CmdOrCtrl+,",
  ClearBrowsingData: "Shift+CmdOrCtrl+Backspace",
  ToggleFullScreen: "Ctrl+Cmd+F",
  PictureInPicture: "Alt+CmdOrCtrl+P",
  OpenDevTools: "Alt+CmdOrCtrl+I",
  OpenUiDevTools: "Alt+Shift+CmdOrCtrl+I",
  FindInPage: "CmdOrCtrl+F",
  FindNext: "CmdOrCtrl+G",
  FindPrevious: "Shift+CmdOrCtrl+G",
  NewFolder: "Alt+CmdOrCtrl+N",
  SplitView: "Ctrl+Plus",
}

/** Where Control is the key for everything, Control with a plus sign zooms in, and most keyboards need Shift for one. */
const OFF_MAC: typeof ACCELERATORS = { ToggleFullScreen: "F11", SplitView: "Ctrl+Alt+=" }

export const IS_MAC = process.platform === "darwin"

/** As menus show it. */
export const acceleratorOf = (id: ActionId, mac: boolean): string | undefined =>
  (mac ? undefined : OFF_MAC[id]) ?? ACCELERATORS[id]

export const QUIT_ACCELERATOR = "CmdOrCtrl+Q"

export const tabAccelerator = (number: number): string => `CmdOrCtrl+${number}`

/** Where Control is the key for everything, Control with a digit is a tab. */
export const profileAccelerator = (number: number, mac: boolean): string => `${mac ? "Ctrl" : "Ctrl+Alt"}+${number}`

type Keys = ReadonlyArray<readonly [accelerator: string, action: ActionId]>

/** Further keys for the same, which no menu shows. */
const ALSO: Keys = [
  ["CmdOrCtrl+Plus", "ZoomIn"],
  ["F5", "Reload"],
  ["BrowserRefresh", "Reload"],
  ["CmdOrCtrl+F5", "ReloadWithoutCache"],
  ["BrowserBack", "GoBack"],
  ["BrowserForward", "GoForward"],
]

const ALSO_ON_MAC: Keys = [["Alt+Cmd+=", "SplitView"]]

const ALSO_OFF_MAC: Keys = [
  ["Alt+Left", "GoBack"],
  ["Alt+Right", "GoForward"],
  ["F12", "OpenDevTools"],
]

const actionKeys = (mac: boolean): Keys => [
  ...ACTIONS.flatMap(({ id }): Keys => {
    const accelerator = acceleratorOf(id, mac)
    return accelerator === undefined ? [] : [[accelerator, id]]
  }),
  ...ALSO,
  ...(mac ? ALSO_ON_MAC : ALSO_OFF_MAC),
]

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9]
const LAST_TAB = 9

const closeFind = (browser: Cores) => {
  const little = browser.window.focusedLittleWindow()
  if (little) browser.window.closeLittleFind(little)
  else browser.overlays.closeIfShowing("Find")
}

/** Every key that the browser acts on, wherever in its windows the keyboard is. */
export const shortcutsOf = (browser: Cores, mac = IS_MAC): ReadonlyArray<Shortcut> => [
  ...actionKeys(mac).map(([accelerator, id]) => ({
    accelerator,
    run: () => browser.commands.runUserAction(id, "Menu"),
  })),
  ...DIGITS.flatMap((digit) => [
    { accelerator: tabAccelerator(digit), run: () => browser.tabs.selectAt(digit === LAST_TAB ? -1 : digit - 1) },
    { accelerator: profileAccelerator(digit, mac), run: () => browser.profiles.selectAt(digit - 1) },
  ]),
  { accelerator: "Escape", run: () => closeFind(browser) },
  { accelerator: QUIT_ACCELERATOR, run: () => void browser.runFork(browser.commands.requestQuit) },
]
