import type { Page } from "@ferrune/engine"
import type { NowPlaying, TabId } from "@ferrune/protocol"
import type { Feature } from "../../core/feature.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { live, urlOf } from "../../core/tabs/browser-model.ts"
import type { RunFork } from "../../process/run-fork.ts"
import { isWebLink } from "../../process/web-link.ts"
import { makeMediaControl } from "./control.ts"
import { makeFloatingVideos } from "./floating-videos.ts"
import { exitPageFullScreen, exitPictureInPicture, togglePictureInPicture } from "./frames.ts"
import { nowPlayingOf, playingTabs } from "./now-playing.ts"

const MAX_ARTWORK_LENGTH = 4096

export interface MediaOptions {
  readonly canFloat: boolean
  readonly tabs: ReadonlyMap<TabId, TabRecord>
  readonly shownTabs: () => ReadonlyArray<TabRecord>
  readonly iconOf: (tab: TabRecord) => string | null
  readonly runFork: RunFork
  readonly tearingDown: () => boolean
  readonly publish: () => void
}

/** The interface loads it itself, and has our own schemes under reserved hosts. */
const keptArtwork = (address: string) =>
  address.length <= MAX_ARTWORK_LENGTH && isWebLink(address) && !new URL(address).hostname.endsWith(".invalid")
    ? address
    : null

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

/** Sound and video of the tabs: what plays out of sight, its controls, and the videos that float. */
export const makeMedia = (options: MediaOptions) => {
  const { tabs, shownTabs, canFloat, iconOf, runFork, publish } = options
  const floating = makeFloatingVideos(options)
  const control = makeMediaControl(options)

  const dismiss = (id: TabId) => {
    const tab = tabs.get(id)
    if (!tab) return
    control(id, "Pause")
    floating.letGo(id)
    const page = live(tab)
    if (page) runFork(exitPictureInPicture(page))
    tab.heardAt = null
    publish()
  }

  const nowPlaying = (): ReadonlyArray<NowPlaying> => {
    const players = [...tabs.values()].flatMap((tab) => {
      const page = tab.heardAt === null ? undefined : live(tab)
      return page ? [playerOf(tab, page, iconOf(tab))] : []
    })
    if (players.length === 0) return []
    const shown = new Set(shownTabs().map(({ id }) => id))
    return playingTabs(players, shown).map((player) => nowPlayingOf(player, keptArtwork))
  }

  return {
    commands: {
      ControlMedia: ({ id, action }) => control(id, action),
      DismissMedia: ({ id }) => dismiss(id),
    } satisfies Feature["commands"],
    actions: {
      PictureInPicture: (page) => {
        const tab = page && tabs.values().find(({ view }) => view?.page === page)
        if (!page || !tab || !canFloat) return
        floating.letGo(tab.id)
        runFork(togglePictureInPicture(page))
      },
    } satisfies Feature["actions"],
    state: () => ({ nowPlaying: nowPlaying() }),
    ...floating,
    leaveFullScreen: (page: Page) => void runFork(exitPageFullScreen(page)),
  }
}

export type Media = ReturnType<typeof makeMedia>
