import { SIDEBAR_WIDTH } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import { becomeDefaultBrowser } from "../../window/window-events.ts"
import type { Handlers } from "./handlers.ts"

/** The window, its sidebar, its profiles, and the browser as a whole. */
export const windowActions = (browser: BrowserContext) =>
  ({
    NewProfile: () => browser.newProfile(),
    NewPrivateProfile: () => browser.newPrivateProfile(),
    ClosePrivateProfile: () => void browser.runFork(browser.closePrivateProfile),
    NextProfile: () => browser.stepProfile(1),
    PreviousProfile: () => browser.stepProfile(-1),
    ToggleSidebar: () => browser.toggleSidebar(),
    ResetSidebarWidth: () => {
      browser.resize(SIDEBAR_WIDTH)
      browser.saveLayout()
    },
    SwitchAddressBar: () => browser.switchAddressBar(),
    NewFolder: () => browser.newFolder(),
    MakeDefaultBrowser: () => void becomeDefaultBrowser(browser),
    ToggleFullScreen: () => browser.window.setFullScreen(!browser.window.isFullScreen()),
    OpenUiDevTools: () => browser.ui.page.openDevTools(true),
    CheckForUpdates: () => {
      // The answer shows there.
      if (!browser.prefs.sidebarVisible) browser.toggleSidebar()
      browser.updater.check()
    },
    RestartToUpdate: () => browser.afterAskingAboutDownloads(browser.updater.restart),
    ToggleAgentControl: () => browser.toggleAgentControl(),
  }) satisfies Partial<Handlers>
