/*
 * Turns setting commands into layout changes, or hands them straight to the window or the tabs.
 * Opacity, memory saver and app icon have a second step, which runs only when `changeLayout`
 * answers true.
 */
import { clampWindowOpacity, keptSearchEngine } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { Handlers } from "./handlers.ts"

export const settingCommands = (browser: Cores) =>
  ({
    SetAddressBar: ({ place }) => browser.window.setAddressBar(place),
    SetWindowOpacity: ({ opacity }) => {
      const windowOpacity = clampWindowOpacity(opacity)
      // Translucency follows the clamped value: 0.9 after clamping gives true, 1 gives false.
      if (browser.window.changeLayout({ windowOpacity })) browser.window.host.setTranslucent(windowOpacity < 1)
    },
    SetConfirmQuit: ({ confirm }) => void browser.window.changeLayout({ confirmQuit: confirm }),
    SetMemorySaver: ({ mode }) => {
      if (browser.window.changeLayout({ memorySaver: mode })) browser.tabs.manage()
    },
    SetWindowButtonsShown: ({ shown }) => void browser.window.changeLayout({ windowButtonsShown: shown }),
    SetSearchEngine: ({ engine }) => {
      const searchEngine = keptSearchEngine(engine)
      // An engine for which `keptSearchEngine` answers nothing leaves the present choice as it is.
      if (searchEngine) browser.window.changeLayout({ searchEngine })
    },
    SetAppIcon: ({ icon }) => {
      if (browser.window.changeLayout({ appIcon: icon })) browser.window.showAppIcon()
    },
    SetArchiveAfter: ({ after }) => browser.tabs.setArchiveAfter(after),
  }) satisfies Partial<Handlers>
