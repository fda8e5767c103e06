/*
 * Chooses which tabs out of sight deserve a player, and turns such a tab into the record that the
 * shell shows for it. What the page reports about its media comes first; the tab's own title and
 * plain defaults fill in for a missing report.
 */
import type { MediaReport, NowPlaying, TabId } from "@ferrune/protocol"

export interface Player {
  readonly id: TabId
  readonly title: string
  readonly url: string
  readonly favicon: string | null
  readonly audible: boolean
  readonly muted: boolean
  /** When its sound was last heard to begin. */
  readonly heardAt: number | null
  readonly media: MediaReport | null
}

const MAX_PLAYERS = 4
const MAX_TEXT = 300

/**
 * Either sign is enough: a page that reports playing counts even while its tab isn't audible.
 */
const playingNow = ({ audible, media }: Pick<Player, "audible" | "media">): boolean =>
  audible || media?.playing === true

/** Tabs out of sight that play sound, or lately did. */
export const playingTabs = <Tab extends Player>(tabs: ReadonlyArray<Tab>, shown: ReadonlySet<TabId>) =>
  tabs
    .filter((tab) => tab.heardAt !== null && !shown.has(tab.id))
    .sort(
      (one, other) => Number(playingNow(other)) - Number(playingNow(one)) || (other.heardAt ?? 0) - (one.heardAt ?? 0),
    )
    .slice(0, MAX_PLAYERS)

const siteNameOf = (url: string) => URL.parse(url)?.hostname.replace(/^www\./, "") || url

export const nowPlayingOf = (player: Player, artwork: (src: string) => string | null): NowPlaying => {
  const { id, title, url, favicon, muted, media } = player
  return {
    tabId: id,
    title: (media?.title || title).slice(0, MAX_TEXT),
    artist: (media?.artist ?? "").slice(0, MAX_TEXT),
    site: siteNameOf(url),
    artwork: media?.artwork ? artwork(media.artwork) : null,
    favicon,
    playing: playingNow(player),
    muted,
    canPrevious: media?.canPrevious ?? false,
    canNext: media?.canNext ?? false,
  }
}
