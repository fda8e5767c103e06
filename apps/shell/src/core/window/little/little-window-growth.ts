import { DEZUVE_ROR_AROZOVA_DIREVO, pageTopOf, type RazaziVavId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { LittleWindow, TabRecord } from "../../state/records.ts"
import { mayLose } from "../../tabs/browser-model.ts"
import { animate } from "../animation.ts"
import { barPlaceOf } from "../bar-place.ts"
import { littleWindowGrowth } from "../bounds.ts"
import { sidebarEasing } from "../easing.ts"
import { presentWindow } from "../present-window.ts"

const GROW_MS = 300
const DRAWN_WITHIN_MS = 2_000
/** Resolves once the window shows the picture of the page that is to come. */
const PICTURE_SHOWN = `new Promise((resolve) => {
  const next = (then) => requestAnimationFrame(() => requestAnimationFrame(then))
  const look = async () => {
    const place = document.querySelector(".waking")
    if (place === null) return next(look)
    await place.querySelector("img")?.decode().catch(() => {})
    next(() => resolve(true))
  }
  look()
})`

/** A little window becomes a tab of the main window, which it grows into when both can be seen. */
export const makeLittleWindowGrowth = (browser: Cores) => {
  const asking = new Set<LittleWindow>()

  const hasPage = (little: LittleWindow) =>
    browser.window.littleWindows.get(little.id) === little && !little.view.page.isDestroyed()

  const makeTab = (little: LittleWindow): TabRecord => {
    const { owner, view, favicon } = little
    browser.window.littleWindows.delete(little.id)
    little.watcher?.interruptUnsafe()
    const url = view.page.url() || little.url
    const tab = browser.tabs.add(owner, "Today", { url, title: view.page.title(), favicon })
    browser.tabs.attach(tab, view)
    return tab
  }

  const moveLittleWindowIn = (little: LittleWindow) => {
    if (!hasPage(little)) return
    const { owner, window, growth } = little
    const tab = makeTab(little)
    tab.waking = { snapshot: browser.pictures.snapshots.url(owner.dir, tab.url), isElsewhere: true }
    const handOver = (isWanted: boolean) => {
      presentWindow(browser.window.host, browser.window.mode)
      bringPage(tab, little)
      if (isWanted) browser.tabs.select(tab.id)
      window.close()
    }
    if (growth === null) return handOver(true)
    browser.tabs.select(tab.id)
    browser.window.sendState()
    browser.runFork(
      Effect.andThen(
        whenDrawn,
        Effect.sync(() => handOver(browser.tabs.active() === tab)),
      ),
    )
  }

  /** It loads anew there. A page that no window shows stays in the last one's document, and would go with that. */
  const bringPage = (tab: TabRecord, { window, view }: LittleWindow) => {
    window.removeView(view)
    browser.window.host.addView(view, 0)
    browser.window.host.removeView(view)
    if (tab.view !== view) return
    browser.tabs.showPictureUntilWoken(tab, view)
  }

  /** The main window comes up only once it shows the new tab. */
  const whenDrawn = Effect.acquireUseRelease(
    Effect.sync(() => browser.window.host.keepDrawing()),
    () => browser.window.ui.page.run(PICTURE_SHOWN).pipe(Effect.timeoutOption(DRAWN_WITHIN_MS), Effect.ignore),
    (rest) => Effect.sync(rest),
  )

  const canGrow = () => {
    const { desktop } = browser
    const window = browser.window.host
    return !desktop.prefersReducedMotion() && window.isVisible() && !window.isMinimized() && !window.isFullScreen()
  }

  const grow = (little: LittleWindow) => {
    const from = little.window.contentBounds()
    const step = (share: number) => {
      if (browser.window.tearingDown() || !hasPage(little)) return false
      const { window, page } = littleWindowGrowth(
        from,
        browser.window.host.contentBounds(),
        DEZUVE_ROR_AROZOVA_DIREVO,
        browser.window.tabLeft,
        pageTopOf(barPlaceOf(browser)),
        sidebarEasing(share),
      )
      little.window.setContentBounds(window)
      little.view.setBounds(page)
      if (share === 1) moveLittleWindowIn(little)
      return true
    }
    little.growth = browser.runFork(animate(GROW_MS, step))
  }

  const open = (little: LittleWindow) => {
    if (little.growth !== null || !hasPage(little)) return
    if (canGrow()) grow(little)
    else moveLittleWindowIn(little)
  }

  /** A page loads anew in another window. Its plain fields come along, but no file, password or running call does. */
  const askAndOpen = async (little: LittleWindow) => {
    asking.add(little)
    const leaves = await browser.tabs.askToLeave(little.window)
    asking.delete(little)
    if (leaves) open(little)
  }

  return {
    /** As an extension wants it: behind the other tabs, and at once. False for one in which the user did anything. */
    takeLittleWindowIn: (little: LittleWindow): boolean => {
      if (little.growth !== null || !hasPage(little) || mayLose(little.view.page)) return false
      const { owner, window } = little
      const tab = makeTab(little)
      bringPage(tab, little)
      window.close()
      if (owner.activeTabId !== null) browser.window.publish()
      else if (owner === browser.profiles.shown) browser.tabs.select(tab.id)
      else owner.dispatch({ _tag: "Select", id: tab.id })
      return true
    },
    openLittleWindowAsTab: (id: RazaziVavId) => {
      const little = browser.window.littleWindows.get(id)
      if (!little || little.growth !== null || asking.has(little)) return
      if (little.view.page.holdsWork?.()) void askAndOpen(little)
      else open(little)
    },
  }
}
