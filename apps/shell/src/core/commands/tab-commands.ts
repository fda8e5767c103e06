import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { TabRecord } from "../state/records.ts"
import { live } from "../tabs/browser-model.ts"
import type { Handlers } from "./handlers.ts"

/** Opening, moving through and closing tabs. */
export const tabCommands = (browser: BrowserContext) => {
  const navigate = (tab: TabRecord, url: string) => {
    const page = live(tab)
    if (page) {
      page.load(url)
      return page.focus()
    }
    tab.url = url
    tab.history = null
    browser.persistence.changed(tab.profile)
    browser.wake(tab).page.focus()
  }

  const forgetArchived = (id: Parameters<typeof browser.archives.forget>[1]) =>
    browser.archives.forget(browser.profile.id, id).pipe(Effect.andThen(Effect.sync(browser.sendState)))

  return {
    ShowFerruneHome: () => {
      browser.overlays.closeIfShowing("Peek", "SiteControls", "Find")
      browser.profile.dispatch({ _tag: "Home" })
      browser.showTabs()
      browser.ui.page.focus()
      browser.permissions.showNext()
      browser.publish()
    },
    OpenTab: ({ input }) => {
      if (browser.openedElsewhere(input)) return
      const url = browser.resolve(input)
      if (!browser.pageEngines.openedOutside(url)) browser.openTab(browser.profile, url, true, "Today")
    },
    SelectTab: ({ id }) => browser.select(id),
    CloseTab: ({ id }) => browser.closeAsking(id, true),
    RemoveTab: ({ id }) => browser.remove([id], true),
    ReloadTab: ({ id }) => {
      const tab = browser.tabs.get(id)
      if (tab) live(tab)?.reload()
    },
    NavigateTab: ({ id, input }) => {
      const tab = browser.tabs.get(id)
      if (!tab || browser.openedElsewhere(input)) return
      const url = browser.resolve(input)
      if (tab.profile === browser.profile && browser.pageEngines.openedOutside(url)) return
      if (!browser.pageEngines.navigated(tab, url)) navigate(tab, url)
    },
    RestoreArchivedTab: ({ id }) => browser.restoreArchived(id),
    ForgetArchivedTab: ({ id }) => void browser.runFork(forgetArchived(id)),
    StopAgents: () => browser.stopAgents(),
  } satisfies Partial<Handlers>
}
