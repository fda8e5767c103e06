import type { DownloadId } from "../identifiers.ts"
import { type Download, THUMBNAIL_SCHEME } from "./download.ts"

/** The address of a completed download's picture. */
export const thumbnailUrl = (download: DownloadId, size: number): string =>
  `${THUMBNAIL_SCHEME}://thumbnail/${encodeURIComponent(download.toWellFormed())}?size=${Math.round(size)}`

/** From 0 to 1, or null while the whole size isn't known. */
export const downloadProgress = (download: Download): number | null => {
  if (download.state === "Completed") return 1
  return download.totalBytes > 0 ? Math.min(1, download.receivedBytes / download.totalBytes) : null
}

export const isDownloadActive = (download: Download): boolean =>
  download.state === "Progressing" || download.state === "Paused"
