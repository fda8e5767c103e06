/*
 * Checks which tabs are listed as playing and in what order, and how a card gets its texts.
 * `player` builds a silent tab without a report, so each case states only what differs.
 */
import { type MediaReport, TabId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { nowPlayingOf, type Player, playingTabs } from "./now-playing.ts"

const player = (id: string, over: Partial<Player> = {}): Player => ({
  id: TabId.make(id),
  title: "Tab",
  url: "https://www.a.test/x",
  favicon: null,
  audible: false,
  muted: false,
  heardAt: 1,
  media: null,
  ...over,
})

const REPORT: MediaReport = {
  title: "T".repeat(500),
  artist: "Ann",
  album: "",
  artwork: "data:,x",
  playing: true,
  canPlay: true,
  canPause: true,
  canPrevious: false,
  canNext: true,
}

it("lists four tabs out of sight: what plays first, then what was heard last", () => {
  // "reported" isn't audible but its report says it plays, so it ranks with "loud" and comes first
  // as heard later. "shown" is in sight, "never" has no `heardAt`, and "oldest" would be the
  // fifth.
  const players = [
    player("silent", { heardAt: 9 }),
    player("older", { heardAt: 2 }),
    player("oldest", { heardAt: 1 }),
    player("loud", { heardAt: 3, audible: true }),
    player("reported", { heardAt: 4, media: REPORT }),
    player("shown", { audible: true }),
    player("never", { heardAt: null, audible: true }),
  ]
  const listed = playingTabs(players, new Set([TabId.make("shown")]))
  expect(listed.map(({ id }) => id)).toEqual(["reported", "loud", "silent", "older"])
})

it("names what plays as the page does, else by its tab", () => {
  const card = nowPlayingOf(player("1", { media: REPORT }), () => null)
  expect(card).toMatchObject({ title: "T".repeat(300), artist: "Ann", artwork: null, site: "a.test", canNext: true })
  // An empty title in the report gives way to the tab's, and an address without a host stands as
  // the site itself.
  const plain = nowPlayingOf(player("1", { url: "about:blank", media: { ...REPORT, title: "" } }), (src) => src)
  expect(plain).toMatchObject({ title: "Tab", artwork: "data:,x", site: "about:blank" })
})
