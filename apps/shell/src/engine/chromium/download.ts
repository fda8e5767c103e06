/*
 * Turns a native download into a handle with plain methods and a stream of its events. The methods
 * read or steer the native object at the time of the call, and the stream ends after its one
 * "Done".
 */
import type { DownloadEvent, DownloadHandle, Page } from "@ferrune/engine"
import type { DownloadEnd, NativeDownload } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"

const eventsOf = (download: NativeDownload): Stream.Stream<DownloadEvent> =>
  Stream.callback<DownloadEvent>((queue) => {
    // "Done" has to be offered before the queue ends, since an ended queue takes nothing more.
    const finish = (state: DownloadEnd) => {
      Queue.offerUnsafe(queue, { _tag: "Done", state })
      Queue.endUnsafe(queue)
    }
    // Small files, and ones that can't be had, are done before the caller listens.
    if (download.end) return Effect.sync(() => finish(download.end!))
    // The listeners are released with the stream, so a caller who stops early leaves none behind.
    return Effect.acquireRelease(
      Effect.sync(() => [
        download.on("updated", () => Queue.offerUnsafe(queue, { _tag: "Updated" })),
        download.on("done", finish),
      ]),
      (stops) => Effect.sync(() => stops.forEach((stop) => stop())),
    )
  })

/** The engine-neutral handle of a download. */
export const downloadOf = (download: NativeDownload, page?: Page): DownloadHandle => ({
  page,
  url: download.url,
  suggestedName: download.request?.name ?? download.suggestedName,
  folders: download.request?.folders,
  listed: download.request?.listed,
  events: eventsOf(download),
  saveTo: (path) => download.saveTo(path),
  state: () => download.state,
  receivedBytes: () => download.receivedBytes,
  totalBytes: () => download.totalBytes,
  pause: () => void download.pause(),
  resume: () => void download.resume(),
  cancel: () => download.cancel(),
})
