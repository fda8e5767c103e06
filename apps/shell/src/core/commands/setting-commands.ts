import { clampWindowOpacity, keptSearchEngine, updateBusy } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

export const settingCommands = (browser: BrowserContext) =>
  ({
    SetAddressBar: ({ place }) => browser.setAddressBar(place),
    SetWindowOpacity: ({ opacity }) => {
      const windowOpacity = clampWindowOpacity(opacity)
      if (browser.changeLayout({ windowOpacity })) browser.window.setTranslucent(windowOpacity < 1)
    },
    SetConfirmQuit: ({ confirm }) => void browser.changeLayout({ confirmQuit: confirm }),
    SetMemorySaver: ({ mode }) => {
      if (browser.changeLayout({ memorySaver: mode })) browser.manageTabs()
    },
    SetBetaUpdates: ({ enabled }) => {
      const { updater } = browser
      if (updateBusy(updater.state().status) || !browser.changeLayout({ betaUpdates: enabled })) return
      updater.setBetaUpdates(enabled)
      if (browser.desktop.isPackaged) updater.check()
    },
    SetWindowButtonsShown: ({ shown }) => void browser.changeLayout({ windowButtonsShown: shown }),
    SetSearchEngine: ({ engine }) => {
      const searchEngine = keptSearchEngine(engine)
      if (searchEngine) browser.changeLayout({ searchEngine })
    },
    SetAppIcon: ({ icon }) => {
      if (browser.changeLayout({ appIcon: icon })) browser.showAppIcon()
    },
    SetArchiveAfter: ({ after }) => browser.setArchiveAfter(after),
  }) satisfies Partial<Handlers>
