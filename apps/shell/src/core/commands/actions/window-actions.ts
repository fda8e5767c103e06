/*
 * Maps commands about profiles, the sidebar, the address bar and the window to calls on the
 * browser's cores. The handlers keep no state of their own. Effects are started with `runFork`,
 * and results that no one waits for are dropped with `void`.
 */
import { SIDEBAR_WIDTH } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import { becomeDefaultBrowser } from "../../window/window-events.ts"
import type { Handlers } from "./handlers.ts"

/** The window, its sidebar, its profiles, and the browser as a whole. */
export const windowActions = (browser: Cores) =>
  ({
    NewProfile: () => browser.profiles.openNew(),
    NewPrivateProfile: () => browser.profiles.openPrivate(),
    ClosePrivateProfile: () => void browser.runFork(browser.profiles.closePrivate),
    NextProfile: () => browser.profiles.step(1),
    PreviousProfile: () => browser.profiles.step(-1),
    ToggleSidebar: () => browser.window.toggleSidebar(),
    ResetSidebarWidth: () => {
      // The width has to be reset before the layout is saved, or the save would run with the old
      // width still set.
      browser.window.resize(SIDEBAR_WIDTH)
      browser.window.saveLayout()
    },
    SwitchAddressBar: () => browser.window.switchAddressBar(),
    NewFolder: () => browser.tabs.newFolder(),
    MakeDefaultBrowser: () => void becomeDefaultBrowser(browser),
    ToggleFullScreen: () => browser.window.host.setFullScreen(!browser.window.host.isFullScreen()),
    OpenUiDevTools: () => browser.window.ui.page.openDevTools(true),
    ToggleAgentControl: () => browser.tabs.toggleAgentControl(),
  }) satisfies Partial<Handlers>
