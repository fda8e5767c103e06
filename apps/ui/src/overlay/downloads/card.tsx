/*
 * Draws the downloads card in its two forms from the browser state in `shown`. The small one has
 * up to five rows and a footer, the expanded one a header and the whole list as tiles. Nothing is
 * kept here: clicks and pointer moves leave through `send`, and the layer's update decides what
 * they lead to.
 */
import { Button, glyphIcon, HoldFocus, IconButton, systemWindowButtons } from "@ferrune/interface/kit"
import { WithMounts } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import type { LayerProps } from "../layer/index.ts"
import { DownloadItem } from "./download-item.tsx"
import { downloadDetail } from "./download-text.ts"
import type { DownloadsMessage, Own } from "./message.ts"

const PEEK_DOWNLOADS = 5
/**
 * `peekCardHeight` adds these numbers up without measuring, so they have to agree with what is
 * drawn. Two downloads give 16 + 2 × 56 + 40 = 168. An empty list still gets one row, 112, for its
 * message, and from five downloads on the height stays at 336.
 */
const DOWNLOAD_ROW_HEIGHT = 56
const PEEK_FOOTER_HEIGHT = 40
const ROW_THUMBNAIL_SIZE = 96
const TILE_THUMBNAIL_SIZE = 440

export type Props = LayerProps<Own, DownloadsMessage>

/** The height of the small card. */
export const peekCardHeight = ({ downloads }: BrowserState): number =>
  16 + Math.max(1, Math.min(PEEK_DOWNLOADS, downloads.length)) * DOWNLOAD_ROW_HEIGHT + PEEK_FOOTER_HEIGHT

/**
 * Takes the downloads in the order they come in. An end of `undefined` makes `slice` keep the
 * whole list for the expanded card.
 */
const list = ({ model, shown, send }: Props, expanded: boolean) => {
  if (shown.downloads.length === 0)
    return (
      <p class="none soft">
        {glyphIcon("downloads")}
        Nothing downloaded yet
      </p>
    )
  return (
    <ul class={expanded ? "tiles" : undefined}>
      {shown.downloads.slice(0, expanded ? undefined : PEEK_DOWNLOADS).map((download) => (
        <DownloadItem
          key={download.id}
          download={download}
          detail={downloadDetail(download, model.at)}
          thumbnailSize={expanded ? TILE_THUMBNAIL_SIZE : ROW_THUMBNAIL_SIZE}
          reveal={systemWindowButtons(shown) ? "Show in Finder" : "Show in Folder"}
          send={send}
        />
      ))}
    </ul>
  )
}

const head = ({ shown, send }: Props) => (
  <header>
    Downloads
    <span class="count">{shown.downloads.length}</span>
    <Button onClick={() => send({ _tag: "ClickedOpenFolder" })}>
      {glyphIcon("folder")}
      Open Folder
    </Button>
    <IconButton icon="close" label="Close" onClick={() => send({ _tag: "ClickedClose" })} />
  </header>
)

/**
 * The number appears only when the card leaves some out: five downloads give "Show All", seven
 * give "Show All 7".
 */
const foot = ({ shown: { downloads }, send }: Props) => (
  <footer>
    <button type="button" class="ink" onClick={() => send({ _tag: "ClickedShowAll" })}>
      {downloads.length > PEEK_DOWNLOADS ? `Show All ${downloads.length}` : "Show All"}
      {glyphIcon("expand")}
    </button>
  </footer>
)

/**
 * Once `open` is false the card is inert, so it takes no clicks or focus while it is still on
 * screen. Both forms report the pointer coming and going; that only the small one closes by it is
 * settled in the update.
 */
export const Card = ({ expanded, ...props }: Props & { readonly expanded: boolean }) => (
  // The small card opens under the pointer, while the user types elsewhere.
  <WithMounts mounts={expanded && props.open ? [HoldFocus({})] : []}>
    <div
      class={expanded ? "float downloads expanded" : "float downloads"}
      role="dialog"
      aria-label="Downloads"
      tabIndex={-1}
      inert={!props.open}
      onPointerEnter={() => props.send({ _tag: "EnteredCard" })}
      onPointerLeave={() => props.send({ _tag: "LeftCard" })}
    >
      {expanded ? head(props) : null}
      {list(props, expanded)}
      {expanded ? null : foot(props)}
    </div>
  </WithMounts>
)
