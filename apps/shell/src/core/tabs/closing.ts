import type { ClosedTab } from "@ferrune/browser-state"
import type { HostWindow, MessageBox, Page } from "@ferrune/engine"
import { placeInZone, type TabId } from "@ferrune/protocol"
import { Effect, type Fiber } from "effect"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"
import { heldPage, mayLeaveAll } from "../window/leaving-guard.ts"
import { keepPlaceOfPage, live, mayLose, placeOf } from "./browser-model.ts"

const UNLOAD_DEADLINE_MS = 1000
/** A busy machine must not cost the user what they typed. */
const IN_USE_DEADLINE_MS = 5000

const LEAVE_QUESTION: MessageBox = {
  kind: "Question",
  message: "Leave this site?",
  detail: "Changes you made may not be saved.",
  buttons: ["Leave", "Stay"],
  defaultButton: 0,
  cancelButton: 1,
}

/** A tab whose page was asked to close. */
interface Unloading {
  readonly reopenable: boolean
  /** The tab stays in its place, asleep. */
  readonly rests: boolean
  readonly leaves?: ((tab: TabRecord) => void) | undefined
  /** It stays when its page objects. */
  readonly isUnasked?: boolean
  /** Absent while the user is asked whether to leave. */
  deadline?: Fiber.Fiber<void> | undefined
}

export const makeClosing = (browser: Cores) => {
  const unloading = new Map<TabId, Unloading>()
  /** About a tab, which is shown for it: so there is one at a time. */
  let question: Promise<boolean> | undefined

  const keepsPlace = (id: TabId): boolean => {
    const zone = browser.tabs.get(id)?.profile.order.find((row) => row.id === id)?.zone
    return zone === "Favorite" || zone === "Pinned"
  }

  const startDeadline = (id: TabId, closing: Unloading, milliseconds = UNLOAD_DEADLINE_MS) => {
    closing.deadline = browser.runFork(
      Effect.delay(
        Effect.sync(() => finishClosing(id)),
        milliseconds,
      ),
    )
  }

  const stopDeadline = (closing: Unloading | undefined) => {
    closing?.deadline?.interruptUnsafe()
    if (closing) closing.deadline = undefined
  }

  const stopUnloading = (id: TabId) => {
    stopDeadline(unloading.get(id))
    unloading.delete(id)
  }

  const unload = (tab: TabRecord, page: Page, choice: Unloading) => {
    // A frozen page could not ask to stay.
    if (page.freezing?.isFrozen()) page.freezing.resume()
    // Once the page is gone, its place is lost.
    keepPlaceOfPage(tab)
    browser.persistence.changed(tab.profile)
    unloading.set(tab.id, choice)
    startDeadline(tab.id, choice, page.isInUse?.() ? IN_USE_DEADLINE_MS : UNLOAD_DEADLINE_MS)
    page.close(true)
  }

  const closeAsking = (id: TabId, reopenable: boolean) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined || unloading.has(id)) return
    const rests = keepsPlace(id)
    const page = live(tab)
    if (page === undefined) return rests ? rest(tab) : close(id, reopenable)
    unload(tab, page, { reopenable, rests })
  }

  /**
   * Closes tabs for good, wherever they stand; a page with unsaved input may object first. `leaves` hears of each that does
   * close. Those that can't be reopened aren't closed by the user, who is asked nothing and loses nothing.
   */
  const remove = (ids: ReadonlyArray<TabId>, reopenable: boolean, leaves?: (tab: TabRecord) => void) => {
    const isActive = (id: TabId) => browser.profiles.shown.activeTabId === id
    // Last, or the tabs to which it hands on would load their pages only to close.
    for (const id of ids.toSorted((a, b) => Number(isActive(a)) - Number(isActive(b)))) {
      const tab = browser.tabs.get(id)
      const page = tab && live(tab)
      if (tab === undefined) continue
      if (!page || !mayLose(page) || !(reopenable || page.isTouched?.())) {
        leaves?.(tab)
        close(id, reopenable)
      } else if (!unloading.has(id)) unload(tab, page, { reopenable, rests: false, leaves, isUnasked: !reopenable })
    }
  }

  /** Asks whether to leave a page that objects to it, in the main window or the one given. */
  const askToLeave = async (window: HostWindow = browser.window.host, signal?: AbortSignal): Promise<boolean> =>
    (await browser.desktop.askNow(window, LEAVE_QUESTION, signal)) === 0

  const askInTab = async (id: TabId, signal?: AbortSignal) => {
    const page = browser.tabs.pageOf(id)
    if (!page || signal?.aborted) return page === undefined
    const before = browser.tabs.active()
    if (!browser.tabs.isShown(id)) browser.tabs.select(id)
    const leaves = await askToLeave(browser.window.host, signal)
    // A user who closed a tab from another one wants to stay there.
    if (leaves && before && unloading.has(id) && browser.tabs.active()?.id === id) browser.tabs.select(before.id)
    return leaves
  }

  const askInTurn = async (id: TabId, signal?: AbortSignal): Promise<boolean> => {
    while (question) await question
    question = askInTab(id, signal)
    return question.finally(() => {
      question = undefined
    })
  }

  /** The same for a tab's page, which is shown meanwhile; "Stay" also keeps a tab that was closing. */
  const mayUnload = async (id: TabId, signal?: AbortSignal): Promise<boolean> => {
    const closing = unloading.get(id)
    stopDeadline(closing)
    const leaves = !closing?.isUnasked && (await askInTurn(id, signal))
    if (closing === undefined || unloading.get(id) !== closing) return leaves
    if (leaves) {
      startDeadline(id, closing)
      return true
    }
    unloading.delete(id)
    browser.pageEngines.stayed(id)
    const tab = browser.tabs.get(id)
    if (tab) tab.history = null
    return false
  }

  /** A frozen page could not object. */
  const thawedPage = (id: TabId): Page | undefined => {
    const tab = browser.tabs.get(id)
    const page = tab && live(tab)
    if (page?.freezing?.isFrozen()) page.freezing.resume()
    return page
  }

  /** The tabs whose pages object to closing, or hold their user's text, after they did something there. Nobody is asked. */
  const heldByUser = async (ids: ReadonlyArray<TabId>): Promise<ReadonlyArray<TabId>> => {
    const touched = ids.filter((id) => browser.tabs.pageOf(id)?.isTouched?.())
    const objections = await Promise.all(touched.map((id) => thawedPage(id)?.objectsToClosing?.()))
    const objecting = touched.filter((_, index) => objections[index])
    return ids.filter((id) => objecting.includes(id) || browser.tabs.pageOf(id)?.hasUsersText?.())
  }

  /** Whether these tabs may close for good, all of them or none: their pages are asked first, and the user about each that objects. */
  const mayClose = async (ids: ReadonlyArray<TabId>): Promise<boolean> => {
    const before = browser.tabs.active()
    const held = ids.flatMap((id) => heldPage(thawedPage(id), () => mayUnload(id)))
    const leaves = await mayLeaveAll(held)
    const active = browser.tabs.active()
    // A user who was only shown the page for the question wants to go back.
    if (leaves && before && active && ids.includes(active.id) && !ids.includes(before.id))
      browser.tabs.select(before.id)
    return leaves
  }

  const finishClosing = (id: TabId) => {
    const tab = browser.tabs.get(id)
    const closing = unloading.get(id)
    stopUnloading(id)
    if (!browser.window.tearingDown() && browser.pageEngines.switched(id)) return
    // What an extension loaded in a pin may close itself.
    if (tab && (closing?.rests ?? tab.ledFrom !== undefined)) return rest(tab)
    if (tab) closing?.leaves?.(tab)
    close(id, closing?.reopenable ?? true)
  }

  const closedTabOf = (tab: TabRecord): ClosedTab | undefined => {
    const place = placeInZone(tab.profile.order, tab.id)
    return place && { ...place, ...placeOf(tab) }
  }

  /** After the tab's page is gone: shows the tab that took its place. */
  const handOn = ({ id, profile }: TabRecord, wasActive: boolean) => {
    if (browser.window.peek?.opener === id) browser.overlays.closeIfShowing("Peek")
    if (profile === browser.profiles.shown) {
      if (wasActive && profile.activeTabId !== null) browser.tabs.showActive(profile)
      else {
        if (wasActive) browser.overlays.closeIfShowing("SiteControls", "Find")
        browser.window.layout()
      }
    }
    browser.permissions.showNext()
    browser.window.publish()
  }

  const rest = (tab: TabRecord) => {
    if (browser.window.tearingDown()) return
    stopUnloading(tab.id)
    const wasActive = tab.profile.activeTabId === tab.id
    tab.profile.dispatch({ _tag: "Close", id: tab.id, keep: true })
    browser.tabs.closePage(tab)
    handOn(tab, wasActive)
  }

  const forget = (id: TabId) => {
    browser.tabs.all.delete(id)
    browser.tabs.leaveGroup(id)
    browser.tabs.endRenaming(id)
    browser.tabs.endDriving(id)
    const overlay = browser.overlays.shown
    if (overlay?._tag === "SplitDrop" && overlay.tab === id) browser.tabs.endDrag()
  }

  const close = (id: TabId, reopenable: boolean) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined || browser.window.tearingDown()) return
    stopUnloading(id)
    const wasActive = tab.profile.activeTabId === id
    const closed = reopenable ? closedTabOf(tab) : undefined
    tab.profile.dispatch({ _tag: "Close", id, keep: false, closed })
    forget(id)
    browser.tabs.closePage(tab)
    handOn(tab, wasActive)
  }

  return {
    keepsPlace,
    closeAsking,
    remove,
    askToLeave,
    mayUnload,
    mayClose,
    heldByUser,
    finishClosing,
    isUnloading: (id: TabId): boolean => unloading.has(id),
    close,
  }
}
