/*
 * Moves videos into picture in picture when their tab or the whole browser goes out of sight, and
 * ends that when the browser is back. The modules share two pieces of state: appLeft, and
 * autoPictured, which names the tabs whose video was moved here.
 */
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { autoPictureInPicture, exitPictureInPicture } from "../pages/media.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { TabOperations } from "./operations.ts"
import { isShown, shownTabs } from "./shown-tabs.ts"

type FloatingVideos = Pick<TabOperations, "floatVideo" | "floatShownVideos" | "landShownVideos">

/** A video with sound goes on in a small window of its own while its tab, or the whole browser, is out of sight. */
export const makeFloatingVideos = (browser: BrowserContext): FloatingVideos => {
  const floatVideo = (id: TabId, page: Page) => {
    if (!browser.engine.capabilities.pictureInPicture) return
    browser.runFork(
      Effect.gen(function* () {
        if ((yield* autoPictureInPicture(page)) !== "Entered") return
        // Entering takes time, so sight is checked again afterwards. If the tab came back
        // meanwhile, the video returns at once; otherwise the tab is marked only if the page is
        // still its own.
        const inSight = !browser.appLeft && isShown(browser, id) && !browser.tearingDown()
        if (inSight) yield* exitPictureInPicture(page)
        else if (browser.tabOfContents.get(page.id) === id) browser.autoPictured.add(id)
      }),
    )
  }

  const floatShownVideos = () => {
    if (browser.tearingDown()) return
    // Set before the loop, or the later check in floatVideo would find these tabs in sight and
    // undo the move.
    browser.appLeft = true
    for (const tab of shownTabs(browser)) {
      const page = live(tab)
      if (page) floatVideo(tab.id, page)
    }
  }

  const landShownVideos = () => {
    browser.appLeft = false
    for (const tab of shownTabs(browser)) {
      const page = live(tab)
      // Only marked tabs are landed, and the mark goes even when the tab has no live page.
      if (browser.autoPictured.delete(tab.id) && page) browser.runFork(exitPictureInPicture(page))
    }
  }

  return { floatVideo, floatShownVideos, landShownVideos }
}
