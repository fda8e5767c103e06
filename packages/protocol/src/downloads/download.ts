/*
 * Defines the record of one download and decides from its state and address whether it can be
 * fetched again.
 */
import { Schema } from "effect"
import { DownloadId } from "../identifiers.ts"

export const DownloadState = Schema.Literals(["Progressing", "Paused", "Completed", "Cancelled", "Interrupted"])
export type DownloadState = typeof DownloadState.Type

/**
 * Sizes and start must be finite, so NaN and infinity are refused. downloadProgress takes a
 * totalBytes of 0 as not known.
 */
export const Download = Schema.Struct({
  id: DownloadId,
  name: Schema.String,
  url: Schema.String,
  state: DownloadState,
  receivedBytes: Schema.Finite,
  totalBytes: Schema.Finite,
  startedAt: Schema.Finite,
})
export type Download = typeof Download.Type

export const THUMBNAIL_SCHEME = "vesk-file"

/** Files that the browser added itself have no address to fetch again. */
export const canRetry = (download: Download): boolean =>
  (download.state === "Cancelled" || download.state === "Interrupted") && download.url !== ""
