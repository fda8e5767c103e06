/*
 * Answers requests for thumbnails with PNG pictures of completed downloads, and with 404
 * otherwise. The address gives the id and the size, the id leads to the list entry, and the
 * picture comes from a cache or else from the desktop. The returned function reads the same cache
 * without filling it, so it finds nothing until a picture has been made for a request.
 */
import { Desktop, UiHost, type UiRequest } from "@ferrune/engine"
import { answerWith } from "@ferrune/platform/answer"
import { type DownloadId, THUMBNAIL_SCHEME } from "@ferrune/protocol"
import { Effect } from "effect"
import type { ListedDownload } from "./download-list.ts"

const MIN_SIZE = 16
const MAX_SIZE = 1024
const DEFAULT_SIZE = 128

const sizeOf = (address: URL) => {
  // A missing size is null, which becomes 0 and is raised to 16; abc becomes NaN and gives 128;
  // 5000 is lowered to 1024.
  const size = Number(address.searchParams.get("size"))
  return Number.isFinite(size) ? Math.min(MAX_SIZE, Math.max(MIN_SIZE, size)) : DEFAULT_SIZE
}

const idOf = (address: URL) => {
  try {
    return decodeURIComponent(address.pathname.slice(1)) as DownloadId
  } catch {
    // A broken escape such as %E0%A4%A makes the decoder throw, and the request then ends in a
    // 404.
    return undefined
  }
}

/** Serves the interface documents pictures of the downloaded files. */
export const serveThumbnails = Effect.fnUntraced(function* (get: (id: DownloadId) => ListedDownload | undefined) {
  const [desktop, uiHost] = yield* Effect.all([Desktop, UiHost])
  /** A completed download stays the same object for as long as it is listed. */
  const pictures = new WeakMap<ListedDownload, Map<number, Uint8Array>>()

  const pictureOf = Effect.fnUntraced(function* (download: ListedDownload, size: number) {
    const known = pictures.get(download) ?? new Map<number, Uint8Array>()
    const picture = known.get(size) ?? (yield* desktop.thumbnail(download.path, size))
    // Only a picture that exists is kept, so a file without one is asked about again at the next
    // request.
    if (picture) pictures.set(download, known.set(size, picture))
    return picture
  })

  const answer = Effect.fnUntraced(function* ({ url }: UiRequest) {
    const address = URL.parse(url)
    const id = address?.hostname === "thumbnail" ? idOf(address) : undefined
    const download = id === undefined ? undefined : get(id)
    const picture = address && download?.state === "Completed" && (yield* pictureOf(download, sizeOf(address)))
    if (!picture) return answerWith(null, { status: 404 })
    return answerWith(picture, {
      headers: { "content-type": "image/png", "cache-control": "max-age=3600" },
    })
  })

  uiHost.serveUi(THUMBNAIL_SCHEME, answer)
  // A Map keeps the order of insertion, so this is the picture in the size that was made first.
  return (download: ListedDownload): Uint8Array | undefined => pictures.get(download)?.values().next().value
})
