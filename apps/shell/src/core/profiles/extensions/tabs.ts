import type { TabsForExtensions } from "@ferrune/engine"
import { splitOf, TabId, type TabZone } from "@ferrune/protocol"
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
  /** A tab comes into the group that it will stand in the midst of, and out of one that it will stand apart from. */
  const regroup = (id: TabId, zone: TabZone, index: number) => {
    const moving = splitOf(owner().splits, id)?.tabs ?? [id]
    const others = owner().order.filter((row) => row.zone === zone && !moving.includes(row.id))
    const at = Math.min(index, others.length)
    const [before, after] = [others[at - 1], others[at]].map((row) => row && browser.tabs.groupOf(row.id))
    const own = browser.tabs.groupOf(id)
    if (before === own || after === own) return
    // Groups have no splits, and the user's stay whole.
    if (before && before === after && moving.length === 1) browser.tabs.addToGroup(before.id, moving)
    else if (own?.tabs.some((tab) => !moving.includes(tab))) browser.tabs.ungroup(moving)
  }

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
        const at = Math.max(0, index - owner().order.findIndex((row) => row.zone === zone))
        regroup(tab.id, zone, at)
        browser.tabs.move(tab.id, zone, at)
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
