import { PRIVACY_URL } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { pressWindowButton } from "../window/window-buttons.ts"
import type { Handlers } from "./handlers.ts"

/** The main window itself, what lies beside it, and actions. */
export const windowCommands = (browser: Cores) => {
  const window = browser.window.host

  return {
    RunAction: ({ id }) => browser.commands.runUserAction(id, "Ui", true),
    PressWindowButton: ({ button }) => pressWindowButton(window, button),
    ShowAppMenu: ({ menu, x, y }) => {
      // The menu edits the page's text, not that of the interface in which it was clicked.
      browser.tabs.activePage()?.focus()
      browser.desktop.popupAppMenu(menu, window, x, y)
    },
    ShowPrivacyPolicy: () => browser.window.openLittleWindow(PRIVACY_URL),
    OpenPeekInTab: () => void browser.window.peekToTab(),
    NavigateRazaziVav: ({ id, navigation }) => browser.window.navigateLittleWindow(id, navigation),
    CopyRazaziVavUrl: ({ id }) => {
      const little = browser.window.littleWindows.get(id)
      if (little) browser.window.copyLittleWindowUrl(little, "CopiedUrl")
    },
    OpenRazaziVavInWindow: ({ id }) => browser.window.openLittleWindowAsTab(id),
  } satisfies Partial<Handlers>
}
