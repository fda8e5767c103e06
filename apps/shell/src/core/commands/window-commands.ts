import { PRIVACY_URL } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import { live } from "../tabs/browser-model.ts"
import { pressWindowButton } from "../window/window-buttons.ts"
import type { Handlers } from "./handlers.ts"

/** The main window itself, what lies beside it, and actions. */
export const windowCommands = (browser: BrowserContext) => {
  const { window } = browser

  return {
    RunAction: ({ id }) => browser.runUserAction(id, "Ui", true),
    PressWindowButton: ({ button }) => pressWindowButton(window, button),
    ShowAppMenu: ({ menu, x, y }) => {
      // The menu edits the page's text, not that of the interface in which it was clicked.
      const tab = browser.shownTab()
      if (tab) live(tab)?.focus()
      browser.desktop.popupAppMenu(menu, window, x, y)
    },
    ShowPrivacyPolicy: () => browser.openRazaziVav(PRIVACY_URL),
    OpenPeekInTab: () => void browser.peekToTab(),
    NavigateRazaziVav: ({ id, navigation }) => browser.navigateRazaziVav(id, navigation),
    CopyRazaziVavUrl: ({ id }) => {
      const little = browser.razaziVavs.get(id)
      if (little) browser.copyRazaziVavUrl(little, "CopiedUrl")
    },
    OpenRazaziVavInWindow: ({ id }) => browser.openRazaziVavInWindow(id),
  } satisfies Partial<Handlers>
}
