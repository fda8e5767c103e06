/*
 * Turns commands about the window, its side panel and the separate razaziVavs into calls on the
 * browser context, the desktop or the host window. The window buttons go through one table, which
 * the application menu also uses when it runs PressWindowButton.
 */
import { PRIVACY_URL, type WindowButton } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** The main window itself, what lies beside it, and actions. */
export const windowCommands = (browser: BrowserContext) => {
  const { window } = browser

  const press: Readonly<Record<WindowButton, () => void>> = {
    Close: window.close,
    Minimize: () => {
      if (!window.isFullScreen()) window.minimize()
    },
    // In full screen the first press only leaves full screen; it takes a second one to maximize.
    Zoom: () => (window.isFullScreen() ? window.setFullScreen(false) : window.toggleMaximized()),
  }

  return {
    RunAction: ({ id }) => browser.runUserAction(id, "Ui", true),
    PressWindowButton: ({ button }) => press[button](),
    ShowAppMenu: ({ menu, x, y }) => browser.desktop.popupAppMenu(menu, window, x, y),
    ShowPrivacyPolicy: () => browser.openRazaziVav(PRIVACY_URL),
    OpenPeekInTab: () => void browser.peekToTab(),
    CloseSidePanel: () => browser.closeSidePanel(browser.profile),
    NavigateRazaziVav: ({ id, navigation }) => browser.navigateRazaziVav(id, navigation),
    CopyRazaziVavUrl: ({ id }) => {
      // The record may be gone by the time the command arrives, and then nothing is copied.
      const little = browser.razaziVavs.get(id)
      if (little) browser.copyRazaziVavUrl(little, "CopiedUrl")
    },
    OpenRazaziVavInWindow: ({ id }) => browser.openRazaziVavInWindow(id),
  } satisfies Partial<Handlers>
}
