import { Favicon, glyphIcon, IconButton, ownAddress } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { NowPlaying } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import type { Message } from "../message.ts"
import type { RegionProps } from "../rules.ts"

const imageReference = (address: string | null): string =>
  address === null ? "none" : `url(${JSON.stringify(ownAddress(address))})`

type CardProps = { readonly media: NowPlaying; readonly depth: number; readonly send: Send<Message> }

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

const Controls = ({ media, send }: CardProps) => {
  const { tabId: id, playing, muted, canPrevious, canNext } = media
  return (
    <div class="controls">
      <IconButton
        icon="previous"
        label="Previous Track"
        disabled={!canPrevious}
        onClick={() => send({ _tag: "ClickedMediaPrevious", id })}
      />
      <IconButton
        icon={playing ? "pause-solid" : "play-solid"}
        label={playing ? "Pause" : "Play"}
        class="main"
        onClick={() => send({ _tag: playing ? "ClickedMediaPause" : "ClickedMediaPlay", id })}
      />
      <IconButton
        icon="next"
        label="Next Track"
        disabled={!canNext}
        onClick={() => send({ _tag: "ClickedMediaNext", id })}
      />
      <IconButton
        icon={muted ? "muted" : "sound"}
        label={muted ? "Unmute" : "Mute"}
        onClick={() => send({ _tag: "ClickedMediaSound", id })}
      />
    </div>
  )
}

const Card = ({ media, depth, send }: CardProps) => {
  const { tabId: id, title, artist, site, playing } = media
  return (
    <article class={classList({ behind: depth > 0, playing })} style={{ "--depth": depth }} aria-label={title}>
      <button
        type="button"
        class="body"
        title={`Go to ${title}`}
        onClick={() => send({ _tag: "ClickedMediaPlayer", id })}
      >
        <Artwork {...media} />
        <span class="by">
          <b>{title}</b>
          {artist === "" ? site : `${artist} · ${site}`}
        </span>
      </button>
      <IconButton icon="close" label="Close Player" small onClick={() => send({ _tag: "ClickedMediaClose", id })} />
      <Controls media={media} depth={depth} send={send} />
    </article>
  )
}

/** What plays, one card on the other; the pointer or the focus spreads them. */
export const MediaStack = ({ model: { browser }, send }: RegionProps) => {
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
        <Card key={media.tabId} media={media} depth={depth} send={send} />
      ))}
    </section>
  )
}
