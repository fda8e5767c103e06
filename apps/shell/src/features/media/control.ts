import { Channel, type MediaAction, type MediaReport, type TabId } from "@ferrune/protocol"
import { live } from "../../core/tabs/browser-model.ts"
import { pauseMedia, playMedia } from "./frames.ts"
import type { Around } from "./media.ts"

const ABILITY = {
  Play: "canPlay",
  Pause: "canPause",
  PreviousTrack: "canPrevious",
  NextTrack: "canNext",
} as const satisfies Record<MediaAction, keyof MediaReport>

export const makeMediaControl =
  ({ tabs, runFork }: Around) =>
  (id: TabId, action: MediaAction): void => {
    const tab = tabs.get(id)
    const page = tab && live(tab)
    if (!page) return
    if (page.freezing?.isFrozen()) page.freezing.resume()
    const able = tab.media?.[ABILITY[action]] ?? false
    const isTrack = action === "PreviousTrack" || action === "NextTrack"
    if (able || (tab.media && !isTrack)) page.send(Channel.mediaAction, action)
    if (able || isTrack) return
    // The page may not have said what it can do, so its media elements are played or paused as well.
    runFork(action === "Play" ? playMedia(page, tab.media === null) : pauseMedia(page))
  }
