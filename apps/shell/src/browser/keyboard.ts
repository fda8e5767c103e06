/*
 * Holds the browser's key combinations and builds from them the list of shortcuts it acts on. The
 * application menu takes its accelerators from here too, so the keys it shows and the keys that
 * work come from one place. The further keys in ALSO go into the shortcuts but not into that menu.
 */
import type { Shortcut } from "@ferrune/engine"
import type { ActionId } from "@ferrune/protocol"
import type { BrowserContext } from "./context.ts"

const isMac = process.platform === "darwin"

/** As menus show them. */
export const ACCELERATORS: Readonly<Partial<Record<ActionId, string>>> = {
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
  ToggleFullScreen: isMac ? "Ctrl+Cmd+F" : "F11",
  PictureInPicture: "Alt+CmdOrCtrl+P",
  OpenDevTools: "Alt+CmdOrCtrl+I",
  OpenUiDevTools: "Alt+Shift+CmdOrCtrl+I",
  FindInPage: "CmdOrCtrl+F",
  FindNext: "CmdOrCtrl+G",
  FindPrevious: "Shift+CmdOrCtrl+G",
  NewFolder: "Alt+CmdOrCtrl+N",
  SplitView: "Ctrl+Plus",
}

/**
 * Quitting is not among the ACCELERATORS, so shortcutsOf and the application menu each add it
 * themselves.
 */
export const QUIT_ACCELERATOR = "CmdOrCtrl+Q"

/**
 * Takes the digit on the key, not an index: 3 gives CmdOrCtrl+3, which selects the tab at index 2.
 */
export const tabAccelerator = (number: number): string => `CmdOrCtrl+${number}`

/** Where Control is the key for everything, Control with a digit is a tab, and with a plus sign it zooms in. */
export const profileAccelerator = (number: number): string => (isMac ? `Ctrl+${number}` : `Ctrl+Alt+${number}`)

/** Further keys for the same. They also take what is spoken for already, where that differs by platform. */
const ALSO: ReadonlyArray<readonly [accelerator: string, action: ActionId]> = [
  ["CmdOrCtrl+Plus", "ZoomIn"],
  ["Alt+CmdOrCtrl+=", "SplitView"],
  ["F5", "Reload"],
  ["CmdOrCtrl+F5", "ReloadWithoutCache"],
  ["BrowserBack", "GoBack"],
  ["BrowserForward", "GoForward"],
  ...(isMac
    ? []
    : ([
        ["Alt+Left", "GoBack"],
        ["Alt+Right", "GoForward"],
        ["F12", "OpenDevTools"],
      ] as const)),
]

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9]
/**
 * Digit 9 is passed on as -1 for the last tab, while 1 to 8 become indexes 0 to 7. For profiles 9
 * is an ordinary digit and gives index 8.
 */
const LAST_TAB = 9

/** Every key that the browser acts on, wherever in its windows the keyboard is. */
export const shortcutsOf = (browser: BrowserContext): ReadonlyArray<Shortcut> => {
  const action = (accelerator: string, id: ActionId): Shortcut => ({
    accelerator,
    // Runs as "Menu", just as a click in the application menu does, whereas the RunAction command
    // passes "Ui".
    run: () => browser.runUserAction(id, "Menu"),
  })
  // ALSO stands ahead of ACCELERATORS. Off macOS, Ctrl+Plus is in both, first as ZoomIn and then
  // as SplitView, which keeps Alt+Ctrl+= as its other key.
  return [
    ...ALSO.map(([accelerator, id]) => action(accelerator, id)),
    ...(Object.keys(ACCELERATORS) as Array<ActionId>).map((id) => action(ACCELERATORS[id] ?? "", id)),
    ...DIGITS.flatMap((digit) => [
      { accelerator: tabAccelerator(digit), run: () => browser.selectTabAt(digit === LAST_TAB ? -1 : digit - 1) },
      { accelerator: profileAccelerator(digit), run: () => browser.selectProfileAt(digit - 1) },
    ]),
    { accelerator: QUIT_ACCELERATOR, run: () => void browser.runFork(browser.requestQuit) },
  ]
}
