/*
 * Brings together the media commands, the floating of videos and the list of what plays, for all
 * tabs. Commands arrive with a tab id and actions with a page, and both end in scripts or messages
 * sent to that page. A tab is listed only while its `heardAt` is set and it has a live page, so
 * clearing that field is how a dismissed tab goes away. The floating functions are spread into the
 * result, and share their record of floating tabs with the code here.
 */
import type { Page } from "@ferrune/engine"
import type { NowPlaying, TabId } from "@ferrune/protocol"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { live, urlOf } from "../../core/tabs/browser-model.ts"
import { isWebLink } from "../../process/web-link.ts"
import { makeMediaControl } from "./control.ts"
import { makeFloatingVideos } from "./floating-videos.ts"
import { exitPageFullScreen, exitPictureInPicture, togglePictureInPicture } from "./frames.ts"
import { nowPlayingOf, playingTabs } from "./now-playing.ts"

const MAX_ARTWORK_LENGTH = 4096

/** The interface loads it itself, and has our own schemes under reserved hosts. */
const keptArtwork = (address: string) =>
  address.length <= MAX_ARTWORK_LENGTH && isWebLink(address) && !new URL(address).hostname.endsWith(".invalid")
    ? address
    : null

/**
 * Sound and mute state are read from the page at each call, while the title and the media report
 * come from the tab's record.
 */
const playerOf = (tab: TabRecord, page: Page, favicon: string | null) => ({
  id: tab.id,
  title: tab.title,
  url: urlOf(tab),
  favicon,
  audible: page.isAudible(),
  muted: page.isMuted(),
  heardAt: tab.heardAt,
  media: tab.media,
})

export type Around = Pick<Cores, "engine" | "pictures" | "profiles" | "runFork" | "tabs" | "window">

/** Sound and video of the tabs: what plays out of sight, its controls, and the videos that float. */
export const makeMedia = (browser: Around) => {
  const { runFork } = browser
  const floating = makeFloatingVideos(browser)
  const control = makeMediaControl(browser)

  const dismiss = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (!tab) return
    // The pause is asked for first, then the tab is struck from the floating record, so a later
    // landing won't send a second exit for it. The exit is asked for here whether or not the video
    // floated automatically.
    control(id, "Pause")
    floating.letGo(id)
    const page = live(tab)
    if (page) runFork(exitPictureInPicture(page))
    // Without this the tab would stay in `nowPlaying`, and it must be cleared before the new state
    // is published.
    tab.heardAt = null
    browser.window.publish()
  }

  const nowPlaying = (): ReadonlyArray<NowPlaying> => {
    const players = [...browser.tabs.all.values()].flatMap((tab) => {
      const page = tab.heardAt === null ? undefined : live(tab)
      return page ? [playerOf(tab, page, browser.pictures.iconUrl(tab.favicon, tab.profile, page.url()))] : []
    })
    if (players.length === 0) return []
    // Shown tabs are passed on as a set of ids, because `playingTabs` lists only what is out of
    // sight.
    const shown = new Set(browser.tabs.shown().map(({ id }) => id))
    return playingTabs(players, shown).map((player) => nowPlayingOf(player, keptArtwork))
  }

  return {
    commands: {
      ControlMedia: ({ id, action }) => control(id, action),
      DismissMedia: ({ id }) => dismiss(id),
    } satisfies Feature["commands"],
    actions: {
      PictureInPicture: (page) => {
        const tab = page && browser.tabs.idOf(page)
        if (!page || !tab || !browser.engine.capabilities.pictureInPicture) return
        // Once the user toggles it, the video no longer counts as floated automatically, so coming
        // back to the tab won't close it.
        floating.letGo(tab)
        runFork(togglePictureInPicture(page))
      },
    } satisfies Feature["actions"],
    state: () => ({ nowPlaying: nowPlaying() }),
    ...floating,
    leaveFullScreen: (page: Page) => void runFork(exitPageFullScreen(page)),
  }
}

export type Media = ReturnType<typeof makeMedia>
