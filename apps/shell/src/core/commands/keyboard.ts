import type { Shortcut } from "@ferrune/engine"
import { ACTIONS, type ActionId, actionOf } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"

/** How menus write the symbols of the keys that an action is listed with. */
const NAMES: Readonly<Record<string, string>> = {
  "⌘": "CmdOrCtrl",
  "⌃": "Ctrl",
  "⌥": "Alt",
  "⇧": "Shift",
  "⇥": "Tab",
  "⌫": "Backspace",
  "←": "Left",
  "→": "Right",
}

type Accelerators = Readonly<Partial<Record<ActionId, string>>>

const ON_MAC: Accelerators = { ToggleFullScreen: "Ctrl+Cmd+F", SplitView: "Ctrl+Plus" }
/** Where Control is the key for everything, Control with a plus sign zooms in, and most keyboards need Shift for one. */
const OFF_MAC: Accelerators = { ToggleFullScreen: "F11", SplitView: "Ctrl+Alt+=" }

export const IS_MAC = process.platform === "darwin"

/** As menus show it. */
export const acceleratorOf = (id: ActionId, mac: boolean): string | undefined => {
  const { shortcut } = actionOf(id)
  // The plus sign is the key of the equals sign, and needs Shift.
  const listed = shortcut && [...shortcut.replace("+", "=")].map((symbol) => NAMES[symbol] ?? symbol).join("+")
  return (mac ? ON_MAC : OFF_MAC)[id] ?? listed ?? undefined
}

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
  ["Alt+D", "OpenLocation"],
  ["F6", "OpenLocation"],
  ["Ctrl+J", "ShowDownloads"],
  ["Ctrl+PageUp", "PreviousTab"],
  ["Ctrl+PageDown", "NextTab"],
  ["F12", "OpenDevTools"],
  ["Ctrl+Shift+I", "OpenDevTools"],
  ["Ctrl+Shift+Delete", "ClearBrowsingData"],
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
  if (little) browser.window.closeOwnFind(little)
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
  ...browser.features.shortcuts,
  { accelerator: "Escape", run: () => closeFind(browser) },
  { accelerator: QUIT_ACCELERATOR, run: () => void browser.runFork(browser.commands.requestQuit) },
]
