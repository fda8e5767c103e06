/*
 * Plays, pauses or changes the track of a tab's media from outside the page. What the page
 * reported in tab.media decides between sending it the action and working on its media elements
 * directly. Dismissing goes through the same path to pause, then clears heardAt.
 */
import { Channel, type MediaAction, type MediaReport } from "@ferrune/protocol"
import { pauseMedia, playMedia } from "../pages/media.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { SiteOperations } from "./operations.ts"

const ABILITY = {
  Play: "canPlay",
  Pause: "canPause",
  PreviousTrack: "canPrevious",
  NextTrack: "canNext",
} as const satisfies Record<MediaAction, keyof MediaReport>

export const makeMediaControl = (browser: BrowserContext): Pick<SiteOperations, "controlMedia" | "dismissMedia"> => {
  const controlMedia: SiteOperations["controlMedia"] = (id, action) => {
    const tab = browser.tabs.get(id)
    const page = tab && live(tab)
    if (!page) return
    // A frozen page runs no script, so it has to be resumed before it can act on a message.
    if (page.freezing?.isFrozen()) page.freezing.resume()
    // With canPlay false, Play is still sent and the elements are played as well. With canNext
    // false, NextTrack does nothing, as there is no fallback for tracks.
    const able = tab.media?.[ABILITY[action]] ?? false
    const isTrack = action === "PreviousTrack" || action === "NextTrack"
    if (able || (tab.media && !isTrack)) page.send(Channel.mediaAction, action)
    if (able || isTrack) return
    // The page may not have said what it can do, so its media elements are played or paused as well.
    browser.runFork(action === "Play" ? playMedia(page, tab.media === null) : pauseMedia(page))
  }

  return {
    controlMedia,
    dismissMedia: (id) => {
      const tab = browser.tabs.get(id)
      if (!tab) return
      controlMedia(id, "Pause")
      // Cleared without waiting for the pause, and also when the tab has no live page.
      tab.heardAt = null
      browser.publish()
    },
  }
}
