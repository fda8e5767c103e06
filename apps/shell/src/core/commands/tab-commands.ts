/*
 * Opens, loads, closes and restores tabs for the interface. Typed input passes the same stages in
 * OpenTab and NavigateTab: `openedElsewhere` may take it, `resolve` makes an address of it, and
 * `openedOutside` may take that address before a tab is touched.
 */
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"
import { live } from "../tabs/browser-model.ts"
import type { Handlers } from "./handlers.ts"

/** Opening, moving through and closing tabs. */
export const tabCommands = (browser: Cores) => {
  // A tab with a live page loads the address there. One without has its record rewritten first, so
  // that `wake` finds the new address and not the old title and history.
  const navigate = (tab: TabRecord, url: string) => {
    const page = live(tab)
    tab.ledFrom = undefined
    tab.reached = undefined
    if (page) {
      page.load(url)
      return page.focus()
    }
    Object.assign(tab, { url, title: "", history: null })
    browser.persistence.changed(tab.profile)
    browser.tabs.wake(tab).page.focus()
  }

  // The state is sent only after the archive has forgotten the tab; if that fails, nothing is
  // sent.
  const forgetArchived = (id: Parameters<typeof browser.archives.forget>[1]) =>
    browser.archives.forget(browser.profiles.shown.id, id).pipe(Effect.andThen(Effect.sync(browser.window.sendState)))

  return {
    ShowFerruneHome: () => {
      browser.overlays.closeIfShowing("Peek", "SiteControls", "Find")
      browser.profiles.shown.dispatch({ _tag: "Home" })
      browser.window.showTabs()
      browser.window.ui.page.focus()
      browser.permissions.showNext()
      browser.window.publish()
    },
    OpenTab: ({ input }) => {
      if (browser.tabs.openedElsewhere(input)) return
      const url = browser.tabs.resolve(input)
      if (browser.pageEngines.openedOutside(url)) return
      // `unsaid` comes from the raw input, since the resolved address no longer shows what was
      // typed.
      browser.tabs.open(browser.profiles.shown, url, true, "Today").unsaid = browser.tabs.unsaid(input)
    },
    SelectTab: ({ id }) => browser.tabs.select(id),
    CloseTab: ({ id }) => browser.tabs.closeAsking(id, true),
    RemoveTab: ({ id }) => browser.tabs.close(id, true),
    ReloadTab: ({ id }) => browser.tabs.pageOf(id)?.reload(),
    NavigateTab: ({ id, input }) => {
      const tab = browser.tabs.get(id)
      if (!tab || browser.tabs.openedElsewhere(input)) return
      const url = browser.tabs.resolve(input)
      // For a tab of a profile that is not shown, `openedOutside` is not even asked, and the
      // address stays with the tab.
      if (tab.profile === browser.profiles.shown && browser.pageEngines.openedOutside(url)) return
      tab.unsaid = browser.tabs.unsaid(input)
      // The page engines are asked first; `navigate` runs only if they have not dealt with the
      // address themselves.
      if (!browser.pageEngines.navigated(tab, url)) navigate(tab, url)
    },
    RestoreArchivedTab: ({ id }) => browser.tabs.restoreArchived(id),
    ForgetArchivedTab: ({ id }) => void browser.runFork(forgetArchived(id)),
    StopAgents: () => browser.tabs.stopAgents(),
  } satisfies Partial<Handlers>
}
