/*
 * Draws a card for each tab in the browser state's `nowPlaying`, in the order of that list. The
 * stack hands each card its depth, and the card passes its media on to the artwork and the
 * controls. Nothing about playback is kept here: a press sends an order with the tab's id, and the
 * card changes when a new state arrives in the model.
 */
import { Favicon, glyphIcon, IconButton, ownAddress } from "@ferrune/interface/kit"
import type { NowPlaying } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import type { ModelProps } from "../rules.ts"

/**
 * `JSON.stringify` quotes the address and escapes quotes and backslashes in it, so a bracket or a
 * quote can't end the CSS `url()` early.
 */
const imageReference = (address: string | null): string =>
  address === null ? "none" : `url(${JSON.stringify(ownAddress(address))})`

/**
 * A depth of 0 is the front card; greater ones get the class `behind`.
 */
type CardProps = { readonly media: NowPlaying; readonly depth: number }

const Artwork = ({ artwork, favicon, playing, site }: NowPlaying) => (
  <span
    class={classList({ covered: artwork !== null }, "art")}
    style={{ "--art": imageReference(artwork), "--icon": imageReference(favicon) }}
  >
    {favicon === null ? glyphIcon("sound") : <Favicon address={favicon} initial={site.charAt(0).toUpperCase()} />}
    {playing ? (
      <span class="bars" aria-hidden="true">
        <span />
        <span />
        <span />
      </span>
    ) : null}
  </span>
)

/**
 * The play button's icon and label both tell what a press will do. The sound button differs: its
 * icon shows the present state, its label the action, so a muted tab has the `muted` icon and the
 * label Unmute.
 */
const Controls = ({ media }: Pick<CardProps, "media">) => {
  const { tabId: id, playing, muted, canPrevious, canNext } = media
  return (
    <div class="controls">
      <IconButton
        icon="previous"
        label="Previous Track"
        disabled={!canPrevious}
        onClick={() => order({ _tag: "ControlMedia", id, action: "PreviousTrack" })}
      />
      <IconButton
        icon={playing ? "pause-solid" : "play-solid"}
        label={playing ? "Pause" : "Play"}
        class="main"
        onClick={() => order({ _tag: "ControlMedia", id, action: playing ? "Pause" : "Play" })}
      />
      <IconButton
        icon="next"
        label="Next Track"
        disabled={!canNext}
        onClick={() => order({ _tag: "ControlMedia", id, action: "NextTrack" })}
      />
      <IconButton
        icon={muted ? "muted" : "sound"}
        label={muted ? "Unmute" : "Mute"}
        onClick={() => order({ _tag: "ToggleTabMuted", id })}
      />
    </div>
  )
}

/**
 * The close button and the controls stand beside the body button, not in it: buttons can't be
 * nested in HTML, and a press on them would otherwise select the tab as well.
 */
const Card = ({ media, depth }: CardProps) => {
  const { tabId: id, title, artist, site, playing } = media
  return (
    <article class={classList({ behind: depth > 0, playing })} style={{ "--depth": depth }} aria-label={title}>
      <IconButton icon="close" label="Close Player" small onClick={() => order({ _tag: "DismissMedia", id })} />
      <button type="button" class="body" title={`Go to ${title}`} onClick={() => order({ _tag: "SelectTab", id })}>
        <Artwork {...media} />
        <span class="by">
          <b dir="auto">{title}</b>
          {artist === "" ? site : `${artist} · ${site}`}
        </span>
      </button>
      <Controls media={media} />
    </article>
  )
}

/** What plays, one card on the other; the pointer or the focus spreads them. */
export const MediaStack = ({ model: { browser } }: ModelProps) => {
  // A missing browser state counts as nothing playing. Two playing tabs give a `--count` of 2,
  // depths 0 and 1 and the class `stacked`; a single one gets neither that class nor a number in
  // its label.
  const playing = browser?.nowPlaying ?? []
  const count = playing.length
  if (count === 0) return null
  return (
    <section
      class={classList({ stacked: count > 1 }, "media")}
      style={{ "--count": count }}
      aria-label={count > 1 ? `Now Playing, ${count} tabs` : "Now Playing"}
    >
      {playing.map((media, depth) => (
        <Card key={media.tabId} media={media} depth={depth} />
      ))}
    </section>
  )
}
