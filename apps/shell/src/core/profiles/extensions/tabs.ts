import type { TabsForExtensions } from "@ferrune/engine"
import { TabId, type TabZone } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord, TabRecord } from "../../state/records.ts"
import { historyOf, live, placeOf, urlOf } from "../../tabs/browser-model.ts"

export const tabsFor = (browser: Cores, owner: () => ProfileRecord): TabsForExtensions => {
  const find = (id: string): TabRecord | undefined => {
    const tab = browser.tabs.get(TabId.make(id))
    return tab?.profile === owner() ? tab : undefined
  }
  const on = (id: string, act: (tab: TabRecord) => void) => {
    const tab = find(id)
    if (tab) act(tab)
  }
  const holdPlace = (id: string) =>
    on(id, (tab) => {
      if (browser.tabs.keepsPlace(tab.id)) tab.ledFrom ??= placeOf(tab)
      tab.isLed = true
    })
  const wake = (tab: TabRecord) => {
    browser.tabs.wake(tab)
    browser.window.publish()
  }
  const zoneOf = (id: string): TabZone => owner().order.find((row) => row.id === id)?.zone ?? "Today"

  return {
    order: () => owner().order,
    active: () => owner().activeTabId,
    // After each change all tabs are gone through for what is new, which asks little of them.
    find: (id) => {
      const tab = find(id)
      return (
        tab && {
          id,
          page: live(tab)?.id,
          group: browser.tabs.groupOf(tab.id)?.id ?? null,
          opener: tab.opener ?? null,
          favicon: tab.favicon,
          lastShown: tab.lastShown,
          get url() {
            return urlOf(tab)
          },
          get title() {
            return tab.title
          },
        }
      )
    },
    ofPage: (page) => {
      const id = browser.tabs.idOf({ id: page })
      return id !== undefined && find(id) ? id : undefined
    },
    // A profile that isn't shown keeps its selection for when it is.
    select: (id) =>
      on(id, (tab) =>
        owner() === browser.profiles.shown
          ? browser.tabs.select(tab.id)
          : void owner().dispatch({ _tag: "Select", id: tab.id }),
      ),
    close: (id) =>
      on(id, (tab) => (tab.ledFrom ? browser.tabs.closeAsking(tab.id, true) : browser.tabs.close(tab.id, true))),
    rest: (id) => on(id, (tab) => browser.tabs.closeAsking(tab.id, true)),
    move: (id, index) =>
      on(id, (tab) => {
        const zone = zoneOf(id)
        browser.tabs.move(tab.id, zone, index - owner().order.findIndex((row) => row.zone === zone))
      }),
    pin: (id, isPinned) =>
      on(id, (tab) => {
        if (browser.tabs.keepsPlace(tab.id) === isPinned) return
        browser.tabs.move(tab.id, isPinned ? "Pinned" : "Today", isPinned ? Number.POSITIVE_INFINITY : 0)
      }),
    sleep: (id) =>
      on(id, (tab) => {
        browser.tabs.sleep(tab)
        browser.window.publish()
      }),
    holdPlace,
    load: (id, url) =>
      on(id, (tab) => {
        holdPlace(id)
        const page = live(tab)
        if (page) return (page.lead ?? page.load)(url)
        Object.assign(tab, { url, title: "", favicon: null, history: null })
        wake(tab)
      }),
    reload: (id, ignoringCache) =>
      on(id, (tab) => {
        const page = live(tab)
        if (page === undefined) return wake(tab)
        tab.isLed = true
        if (ignoringCache) page.reloadIgnoringCache()
        else page.reload()
      }),
    duplicate: (id) => {
      const source = find(id)
      if (source === undefined) throw new Error("The tab is closed")
      const zone = zoneOf(id)
      const at = owner()
        .order.filter((row) => row.zone === zone)
        .findIndex((row) => row.id === id)
      const copy = browser.tabs.add(owner(), zone, { ...source, url: urlOf(source), title: source.title }, at + 1)
      copy.history = historyOf(source)
      copy.opener = source.id
      if (owner() === browser.profiles.shown) browser.tabs.select(copy.id)
      return copy.id
    },
    setOpener: (id, opener) =>
      on(id, (tab) => {
        tab.opener = TabId.make(opener)
      }),
  }
}
