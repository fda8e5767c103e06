import { type Glyph, IconButton, ownAddress } from "@ferrune/interface/kit"
import { memo, type Send } from "@ferrune/interface/runtime"
import { canRetry, type Download, downloadProgress, isDownloadActive, thumbnailUrl } from "@ferrune/protocol"
import { fileKindLabel } from "./download-text.ts"
import type { DownloadsMessage } from "./message.ts"

type ItemProps = {
  readonly download: Download
  readonly detail: string
  readonly thumbnailSize: number
  /** What the system calls showing a file in its folder. */
  readonly reveal: string
  readonly send: Send<DownloadsMessage>
}

/** The system's icon for files without a picture is no larger, and blurs when it fills a tile. */
const ICON_SIZE = 48

const showThumbnail = ({ currentTarget }: { readonly currentTarget: HTMLImageElement }) => {
  currentTarget.dataset.loaded = currentTarget.naturalWidth > ICON_SIZE ? "picture" : "icon"
}

const picture = (download: Download, size: number) => {
  const progress = downloadProgress(download)
  const ring = progress === null ? "ring unknown" : "ring"
  return (
    <span class="picture">
      {isDownloadActive(download) ? (
        <span class={ring} style={{ "--progress": `${(progress ?? 0.25) * 360}deg` }} />
      ) : (
        <span class="kind">{fileKindLabel(download.name)}</span>
      )}
      {download.state === "Completed" ? (
        <img src={ownAddress(thumbnailUrl(download.id, size))} alt="" draggable={false} onLoad={showThumbnail} />
      ) : null}
    </span>
  )
}

const progressBar = (download: Download) => {
  if (!isDownloadActive(download)) return null
  const progress = downloadProgress(download)
  const percent = progress === null ? undefined : Math.round(progress * 100)
  return (
    <span
      class="bar"
      role="progressbar"
      aria-valuenow={percent}
      aria-label={download.name}
      style={{ "--filled": `${percent ?? 30}%` }}
    />
  )
}

const action = ({ download, reveal, send }: ItemProps) => {
  const { id, name } = download
  const button = (icon: Glyph, text: string, onClick: (event: MouseEvent) => void) => (
    <IconButton small icon={icon} label={`${text}: ${name}`} title={text} onClick={onClick} />
  )
  if (isDownloadActive(download))
    return button("close", "Cancel Download", ({ detail }) => {
      // The second click of a double one was meant for what stood here before, to try again.
      if (detail <= 1) send({ _tag: "ClickedCancel", id })
    })
  if (canRetry(download)) return button("reload", "Retry", () => send({ _tag: "ClickedRetry", id }))
  return button("search", reveal, () => send({ _tag: "ClickedReveal", id }))
}

const isFailed = ({ state }: Download): boolean => state === "Cancelled" || state === "Interrupted"

/** One file: a row of the small card, a tile of the large one. */
export const DownloadItem = memo("DownloadItem", (props: ItemProps) => {
  const { download, detail, thumbnailSize, send } = props
  const { id, name } = download
  const askForMenu = (event: Event) => {
    event.preventDefault()
    send({ _tag: "RightClickedDownload", id })
  }
  return (
    <li
      class={isFailed(download) ? "download ink failed" : "download ink"}
      draggable
      // A drag can't wait for its file, so that is asked for when one may begin.
      onPointerDown={({ button }) => button === 0 && send({ _tag: "DraggedDownload", id })}
      onDragStart={(event) => (event.dataTransfer?.files.length ? send({ _tag: "BeganDrag" }) : event.preventDefault())}
      onContextMenu={askForMenu}
    >
      <button type="button" class="open" title={name} onClick={() => send({ _tag: "ClickedDownload", id })}>
        {picture(download, thumbnailSize)}
        <span class="about">
          <b>{name}</b>
          {detail}
          {progressBar(download)}
        </span>
      </button>
      {action(props)}
    </li>
  )
})
