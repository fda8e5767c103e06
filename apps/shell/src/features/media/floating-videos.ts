import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { live } from "../../core/tabs/browser-model.ts"
import { autoPictureInPicture, exitPictureInPicture } from "./frames.ts"
import type { Around } from "./media.ts"

/** A video with sound goes on in a small window of its own while its tab, or the whole browser, is out of sight. */
export const makeFloatingVideos = (browser: Around) => {
  const { runFork } = browser
  /** What floats because its tab went out of sight. */
  const floating = new Set<TabId>()
  let appLeft = false

  const float = (id: TabId, page: Page) => {
    if (!browser.engine.capabilities.pictureInPicture) return
    runFork(
      Effect.gen(function* () {
        if ((yield* autoPictureInPicture(page)) !== "Entered") return
        const inSight = !appLeft && browser.tabs.isShown(id) && !browser.window.tearingDown()
        if (inSight) yield* exitPictureInPicture(page)
        else if (browser.tabs.get(id)?.view?.page === page) floating.add(id)
      }),
    )
  }

  const land = (id: TabId, page: Page | undefined) => {
    if (floating.delete(id) && page) runFork(exitPictureInPicture(page))
  }

  return {
    float,
    land,
    isFloating: (id: TabId): boolean => floating.has(id),
    /** The user has taken it into their own hands. */
    letGo: (id: TabId) => floating.delete(id),
    floatShown: () => {
      if (browser.window.tearingDown()) return
      appLeft = true
      for (const tab of browser.tabs.shown()) {
        const page = live(tab)
        if (page) float(tab.id, page)
      }
    },
    landShown: () => {
      appLeft = false
      for (const tab of browser.tabs.shown()) land(tab.id, live(tab))
    },
  }
}
