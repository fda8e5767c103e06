/*
 * Tells extensions how tabs open, close, move, change and become active. News comes by two roads:
 * the returned `refresh` compares the sidebar's rows with those last told, and the events of
 * `tabs` bring what happens to single tabs in between. `refresh` tells of new tabs first and of
 * the active one last, so that no extension hears that a tab is active before it heard of the tab.
 * Numbers of windows are asked of each extension's own `windows`, so the same event is built anew
 * for each one.
 */
import type { NativePage } from "@ferrune/platform"
import { MAIN_WINDOW } from "../extension/window-id.ts"
import type { ExtensionTab, Place, TabChange } from "../gate/tabs.ts"
import { maySee, tellMovedTab, tellTab } from "../gate/told-tabs.ts"
import type { WholePartition } from "../gate/whole-partition.ts"
import { movedRows } from "./moved-rows.ts"

/** What extensions last heard of a tab that no page tells. */
interface Told extends Place {
  readonly id: number
  readonly isAwake: boolean
  readonly isMuted: boolean
  readonly groupId: number
}

/**
 * The index isn't compared, since a move is told by `tabs.onMoved` and isn't an update.
 */
const isSame = (before: Told, now: Told): boolean =>
  before.isPinned === now.isPinned &&
  before.isMuted === now.isMuted &&
  before.groupId === now.groupId &&
  before.isAwake === now.isAwake

/**
 * Holds only what differs, as its keys are what extensions get to see. A tab that falls asleep
 * gives `discarded: true` and the status `unloaded`; one that wakes gives `discarded: false`
 * alone.
 */
const changeOf = (before: Told, now: Told): TabChange => ({
  ...(before.isPinned === now.isPinned ? {} : { pinned: now.isPinned }),
  ...(before.isMuted === now.isMuted ? {} : { mutedInfo: { muted: now.isMuted } }),
  ...(before.groupId === now.groupId ? {} : { groupId: now.groupId }),
  ...(before.isAwake === now.isAwake
    ? {}
    : { discarded: !now.isAwake, ...(now.isAwake ? {} : { status: "unloaded" as const }) }),
})

/** Tells the extensions of a profile what happens to its tabs. The answer looks for what changed in the sidebar. */
export const makeTabEvents = (
  { tabs, profile, all }: Pick<WholePartition, "tabs" | "profile" | "all">,
  heard: { readonly activated: () => void; readonly opened: (tab: ExtensionTab, from: NativePage) => void },
): (() => void) => {
  // By the row's id, in the order of the sidebar, from which `tellOfKept` finds the moves.
  let told: ReadonlyMap<string, Told> | undefined
  let active: string | null = null

  const tell = (event: string, ...args: ReadonlyArray<unknown>) => {
    for (const extension of all()) extension.tell(event, ...args)
  }

  const tellClosed = (tabId: number, isAlone: boolean) => {
    for (const extension of all()) {
      // Asked before `lose`, as both events below name the window that the tab was in.
      const windowId = extension.windows.of(tabId)
      const isLast = extension.windows.lose(tabId)
      extension.tell("tabs.onRemoved", tabId, { windowId, isWindowClosing: isLast || isAlone })
      if (isLast) extension.tell("windows.onRemoved", windowId)
    }
  }

  const tellUpdate = (tab: ExtensionTab, change: TabChange) => {
    // Address, title and icon are only for extensions that may see the tab. For the others, a new
    // title alone leaves nothing to tell.
    const { url: _, title: __, favIconUrl: ___, ...open } = change
    for (const extension of all()) {
      const known = maySee(tabs, tab, extension) ? change : open
      if (Object.keys(known).length === 0) continue
      const { status } = change
      // The status of this change wins, so that the described tab agrees with the change beside
      // it.
      const described = { ...tellTab(tabs, tab, extension), ...(status ? { status } : {}) }
      extension.tell("tabs.onUpdated", tab.id, known, described)
    }
  }

  const read = (): ReadonlyMap<string, Told> =>
    new Map(
      tabs.listed.map((tab) => {
        const { id, page, row } = tab
        const groupId = tabs.groupIdOf(row?.group)
        // A tab that sleeps has no page and counts as not muted.
        const isMuted = page?.isMuted ?? false
        return [row?.id ?? "", { ...tabs.placeOf(tab), id, isAwake: page !== undefined, isMuted, groupId }]
      }),
    )

  const tellOfActive = () => {
    const now = profile.tabs.active()
    if (now === active) return
    active = now
    // Called even when no tab is active any more, of which extensions hear nothing.
    heard.activated()
    const tabId = now === null ? undefined : tabs.ofRow(now)?.id
    if (tabId === undefined) return
    for (const extension of all()) {
      const windowId = extension.windows.of(tabId)
      extension.tell("tabs.onActivated", { tabId, windowId })
      extension.tell("tabs.onHighlighted", { tabIds: [tabId], windowId })
    }
  }

  const tellOfCreated = (before: ReadonlyMap<string, Told>, now: ReadonlyMap<string, Told>) => {
    for (const [row, { id }] of now) {
      const tab = before.has(row) ? undefined : tabs.find(id)
      if (tab === undefined) continue
      // A tab that comes back from a window of its own isn't new to the extensions, so they hear
      // of a move. `delete` also takes the mark away, and the tab is an ordinary one again.
      if (tab.page && tabs.moved.delete(tab.page)) {
        for (const extension of all()) tellMovedTab(extension, id, MAIN_WINDOW, tabs.placeOf(tab).index)
        continue
      }
      for (const extension of all()) extension.tell("tabs.onCreated", tellTab(tabs, tab, extension))
      const opener = tabs.openerOf(tab)?.page
      if (opener) heard.opened(tab, opener)
    }
  }

  const tellOfClosed = (before: ReadonlyMap<string, Told>, now: ReadonlyMap<string, Told>) => {
    for (const [row, { id }] of before) {
      if (now.has(row)) continue
      tabs.forget(row)
      // It has a window of its own now.
      if (tabs.find(id)) continue
      tellClosed(id, false)
    }
  }

  const tellOfKept = (before: ReadonlyMap<string, Told>, now: ReadonlyMap<string, Told>) => {
    // Both indexes count the whole lists: when abcd becomes xcabd, c alone moved, from 2 to 1,
    // though x is new.
    for (const { id, from, to } of movedRows([...before.keys()], [...now.keys()]))
      tell("tabs.onMoved", now.get(id)?.id, { windowId: MAIN_WINDOW, fromIndex: from, toIndex: to })
    for (const [row, present] of now) {
      const known = before.get(row)
      if (known === undefined || isSame(known, present)) continue
      const tab = tabs.find(present.id)
      if (tab) tellUpdate(tab, changeOf(known, present))
    }
  }

  /** Compares the sidebar with what was last told of it. */
  const refresh = () => {
    if (all().length === 0) {
      // Otherwise an extension that comes later would hear of changes made while there was none.
      told = undefined
      return
    }
    const now = read()
    const before = told ?? now
    // Kept before anything is told, so that a `refresh` called from within doesn't tell the same
    // again.
    told = now
    tellOfCreated(before, now)
    tellOfClosed(before, now)
    tellOfKept(before, now)
    tellOfActive()
  }

  tabs.on("updated", ({ tab, change }) => {
    if (tab.row === undefined) return
    // A page may speak before the extensions heard of its tab.
    if (told?.has(tab.row.id) !== true) refresh()
    tellUpdate(tab, change)
  })
  tabs.on("returned", refresh)
  tabs.on("gone", (page) => {
    // Only for tabs in a window of their own; `tellOfClosed` finds the others by their missing
    // row.
    if (tabs.moved.has(page)) tellClosed(page.tabId, true)
  })
  tabs.on("zoomed", ({ tab, from, to }) => {
    if (tab.row === undefined) return
    const zoomSettings = { mode: "automatic", scope: "per-tab", defaultZoomFactor: 1 }
    tell("tabs.onZoomChange", { tabId: tab.id, oldZoomFactor: from, newZoomFactor: to, zoomSettings })
  })

  return refresh
}
