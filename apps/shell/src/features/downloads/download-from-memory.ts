/*
 * Gives bytes in memory the shape of a download handle, with saving as one synchronous write. The
 * event stream holds a single Done whose state is read when the stream runs, so the save or the
 * cancel has to come before that.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import type { DownloadEvent, DownloadHandle, DownloadRequest } from "@ferrune/engine"
import { Stream } from "effect"

/** A download of what is here already: it is whole as soon as it has a place. */
export const downloadFromMemory = (
  url: string,
  bytes: Uint8Array,
  { name = "download", ...request }: DownloadRequest,
): DownloadHandle => {
  // Stands until a write succeeds, so a failed save ends as Interrupted.
  let end: "Completed" | "Interrupted" | "Cancelled" = "Interrupted"
  return {
    ...request,
    url,
    suggestedName: name,
    events: Stream.suspend(() => Stream.make<[DownloadEvent]>({ _tag: "Done", state: end })),
    saveTo: (path) => {
      try {
        mkdirSync(dirname(path), { recursive: true })
        // The flag makes the write fail where a file already lies, so that file is kept.
        writeFileSync(path, bytes, { flag: "wx" })
        end = "Completed"
      } catch (cause) {
        console.error("A download could not be saved", cause)
      }
    },
    state: () => end,
    receivedBytes: () => bytes.length,
    totalBytes: () => bytes.length,
    pause: () => {},
    resume: () => {},
    cancel: () => {
      end = "Cancelled"
    },
  }
}
