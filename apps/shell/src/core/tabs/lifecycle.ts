/*
 * Decides when tabs give up their page and when they leave for the archive. `manage` gathers the
 * live pages, lets the planner sort them into resume, freeze and sleep, and carries the plan out.
 * Both sleeping and archiving of idle tabs pass through `ifUnopposed`, which asks pages the user
 * has touched, so part of the work happens after the call returns. Conditions are therefore
 * checked again at that point. Objections are remembered per page and make it count as in use.
 */
import { MAX_CLOSED_TABS } from "@ferrune/browser-state"
import type { Page } from "@ferrune/engine"
import type { ArchiveAfter, ArchiveReason, PlacedTab, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import { originOf, permissionsFor } from "../profiles/site-permissions.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { archivable, type LeavingTab } from "../storage/archive.ts"
import { keepPlaceOfPage, live, mayLose, urlOf } from "./browser-model.ts"
import { isShortOfMemory, type LifecycleCandidate, planTabLifecycle } from "./memory-saver.ts"

/** Pages in one process share its memory evenly. */
export const sharesOf = (
  pages: ReadonlyArray<Page>,
  processes: ReadonlyMap<number, number>,
): ReadonlyMap<Page, number | undefined> => {
  const processOf = (page: Page) => page.processId?.()
  const counts = new Map<number | undefined, number>()
  for (const page of pages) counts.set(processOf(page), (counts.get(processOf(page)) ?? 0) + 1)
  return new Map(
    pages.map((page) => {
      const process = processOf(page)
      const bytes = process === undefined ? undefined : processes.get(process)
      // A process of 300 MB that holds three pages gives each 100 MB. A page without a known
      // process, or whose process has no reading, gets undefined rather than 0.
      return [page, bytes && bytes / (counts.get(process) ?? 1)]
    }),
  )
}

const leavingOf = (tab: TabRecord): LeavingTab => ({ url: urlOf(tab), title: tab.title, favicon: tab.favicon })

export const makeLifecycle = (browser: Cores) => {
  /** Those that objected to being left, with when their tab was shown last. */
  const objecting = new WeakMap<Page, number>()

  /** A page that would lose something if it went to sleep. */
  const inUse = (tab: TabRecord, page: Page): boolean =>
    objecting.get(page) === tab.lastShown ||
    browser.tabs.isDriven(tab.id) ||
    browser.tabs.isUnloading(tab.id) ||
    tab.media?.playing === true ||
    page.isAudible() ||
    page.isDevToolsOpen() ||
    page.devTools?.isAttached() === true ||
    (page.isInUse?.() ?? browser.media.isFloating(tab.id))

  // The place is kept before the page closes, because afterwards there is no page to take it from.
  // A tab that has no live page is skipped.
  const sleep = (tab: TabRecord) => {
    if (!live(tab)) return
    keepPlaceOfPage(tab)
    browser.persistence.changed(tab.profile)
    browser.tabs.closePage(tab)
  }

  // Drops ids whose tab has gone meanwhile, as can happen while pages are being asked.
  const tabsIn = (ids: ReadonlyArray<TabId>) => ids.flatMap((id) => browser.tabs.get(id) ?? [])

  /** A drawing or an upload has nothing typed in it. So pages that the user did something in are asked before they are left. */
  const ifUnopposed = (ids: ReadonlyArray<TabId>, leave: (ids: ReadonlyArray<TabId>) => void) => {
    const { touched = [], others = [] } = Object.groupBy(ids, (id) =>
      browser.tabs.pageOf(id)?.isTouched?.() ? "touched" : "others",
    )
    // Untouched tabs leave within this call and the touched ones after their answer, so `leave`
    // may run twice, once or not at all.
    if (others.length > 0) leave(others)
    if (touched.length === 0) return
    void browser.tabs.heldByUser(touched).then((held) => {
      for (const tab of tabsIn(held)) {
        const page = live(tab)
        // Stored with the time of showing, which `inUse` compares: the objection lapses once
        // `lastShown` changes, and the page is then asked again.
        if (page) objecting.set(page, tab.lastShown)
      }
      // Read after the answers, since the user may have moved to one of these tabs in the
      // meantime.
      const current = browser.tabs.current()
      const free = touched.filter((id) => !held.includes(id) && !current.has(id))
      if (free.length > 0 && !browser.window.tearingDown()) leave(free)
    })
  }

  /** The user wants to hear from it, which they only do while the page is there. */
  const mayNotify = ({ profile }: TabRecord, page: Page): boolean =>
    permissionsFor(profile.decisions, originOf(page.url())).Notifications === "Allow"

  // An active tab, which is one in view or driven, is never marked busy, and its state hides
  // whether it is frozen. Permission to notify counts as busy while memory is plentiful and stops
  // counting when it is short.
  const candidateOf = (
    tab: TabRecord,
    page: Page,
    current: boolean,
    isShort: boolean,
  ): Omit<LifecycleCandidate, "memory"> => {
    const active = current || browser.tabs.isDriven(tab.id)
    return {
      id: tab.id,
      state: active ? "Active" : page.freezing?.isFrozen() ? "Frozen" : "Background",
      lastShown: tab.lastShown,
      busy:
        !active && (tab.waking !== null || page.isLoading() || inUse(tab, page) || (!isShort && mayNotify(tab, page))),
      canFreeze: page.freezing !== undefined,
    }
  }

  const manage = () => {
    if (browser.window.tearingDown()) return
    const current = browser.tabs.current()
    const awake = [...browser.tabs.all.values()].flatMap((tab) => {
      const page = live(tab)
      return page ? [{ tab, page }] : []
    })
    const shares = sharesOf(
      awake.map(({ page }) => page),
      browser.desktop.processMemory?.() ?? new Map(),
    )
    // The same reading serves the candidates and the plan, so both judge the shortage alike.
    const memory = browser.desktop.memory?.()
    const isShort = isShortOfMemory(memory)
    const candidates = awake.map(({ tab, page }) => ({
      ...candidateOf(tab, page, current.has(tab.id), isShort),
      memory: shares.get(page),
    }))
    const plan = planTabLifecycle(candidates, browser.now(), memory, browser.window.prefs.memorySaver)
    // Pages are looked up afresh by id, and one that is no longer live is passed over.
    for (const tab of tabsIn(plan.resume)) live(tab)?.freezing?.resume()
    for (const tab of tabsIn(plan.freeze)) live(tab)?.freezing?.freeze()
    // Publishes inside the callback, because touched pages may fall asleep long after `manage` has
    // returned.
    ifUnopposed(plan.sleep, (ids) => {
      tabsIn(ids).forEach(sleep)
      browser.window.publish()
    })
  }

  /**
   * The tabs close once the archive is on the disk, and only those that may still leave by then. One that is in use may stay
   * after all: it is archived as it closes.
   */
  const moveToArchive = (
    owner: ProfileRecord,
    ids: ReadonlyArray<TabId>,
    reason: ArchiveReason,
    reopenable: boolean,
    mayLeave: (id: TabId) => boolean,
  ) => {
    // For a private profile this succeeds without writing, so its tabs still close but leave no
    // trace in the archive.
    const keep = (tabs: ReadonlyArray<TabRecord>) =>
      owner.private ? Effect.succeed(true) : browser.archives.add(owner.id, tabs.map(leavingOf), reason)
    // A tab without a page has nothing to lose and counts as free.
    const { used = [], free = [] } = Object.groupBy(ids, (id) => {
      const page = browser.tabs.pageOf(id)
      return page && mayLose(page) ? "used" : "free"
    })
    browser.runFork(
      Effect.map(keep(free.flatMap((id) => browser.tabs.get(id) ?? [])), (safe) => {
        // If the write did not succeed, the tabs stay open, so nothing is closed that the archive
        // lacks.
        if (!safe || browser.window.tearingDown()) return
        // `mayLeave` runs after the write, so a tab that the user returned to meanwhile stays
        // open, although it is in the archive by then.
        browser.tabs.remove(free.filter(mayLeave), reopenable)
        browser.window.sendState()
      }),
    )
    // These are archived one by one as they close, so a page that its user decides to stay on is
    // not archived.
    browser.tabs.remove(
      used.filter(mayLeave),
      reopenable,
      (tab) => void browser.runFork(Effect.map(keep([tab]), browser.window.sendState)),
    )
  }

  // A sleeping tab has no page and so is never busy here. Zone, age and being current still
  // decide.
  const isIdle = (owner: ProfileRecord, { id, zone }: PlacedTab, current: ReadonlySet<TabId>) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return false
    const page = live(tab)
    const idle = {
      zone,
      current: current.has(id),
      busy: page !== undefined && inUse(tab, page),
      lastShown: tab.lastShown,
    }
    return archivable(idle, browser.archives.of(owner.id).after, browser.now())
  }

  const idleTabs = (owner: ProfileRecord): ReadonlyArray<TabId> => {
    const current = browser.tabs.current()
    return owner.order.filter((row) => isIdle(owner, row, current)).map(({ id }) => id)
  }

  return {
    inUse,
    sleep,
    manage,

    archiveIdle: () => {
      if (browser.window.tearingDown()) return
      for (const owner of browser.profiles.all) {
        const ids = idleTabs(owner)
        // The idle list is worked out again when the tabs are about to close, so one that was used
        // during the question or the write is spared.
        ifUnopposed(ids, (free) => moveToArchive(owner, free, "Archived", false, (id) => idleTabs(owner).includes(id)))
      }
    },

    // The user asked for this, so age does not matter: being current is what holds a tab back.
    archive: (owner: ProfileRecord, ids: ReadonlyArray<TabId>, reason: ArchiveReason, reopenable: boolean) =>
      moveToArchive(owner, ids, reason, reopenable, (id) => !browser.tabs.current().has(id)),

    /** Closes a folder's or a group's tabs. Where they are more than can be reopened, the archive has them too. */
    removeTogether: (ids: ReadonlyArray<TabId>, reopenable: boolean) => {
      const tabs = ids.flatMap((id) => browser.tabs.get(id) ?? [])
      const owner = tabs[0]?.profile
      // Exactly MAX_CLOSED_TABS tabs can all be reopened and are not archived. One more and the
      // whole set is. The tabs close without waiting for the write.
      if (reopenable && tabs.length > MAX_CLOSED_TABS && owner?.private === false)
        browser.runFork(
          Effect.map(browser.archives.add(owner.id, tabs.map(leavingOf), "Cleared"), browser.window.sendState),
        )
      browser.tabs.remove(ids, reopenable)
    },

    setArchiveAfter: (after: ArchiveAfter) => {
      browser.runFork(Effect.map(browser.archives.setAfter(browser.profiles.shown.id, after), browser.window.sendState))
    },
  }
}
