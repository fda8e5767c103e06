import type { Stream } from "effect"
import type { Page } from "./page.ts"

export type DownloadState = "Progressing" | "Paused" | "Completed" | "Cancelled" | "Interrupted"

export type DownloadEvent =
  { readonly _tag: "Updated" } | { readonly _tag: "Done"; readonly state: "Completed" | "Cancelled" | "Interrupted" }

export interface DownloadHandle {
  /** The page that started it; absent for a download without one. */
  readonly page?: Page | undefined
  readonly url: string
  readonly suggestedName: string
  /** Below the folder of all downloads, for one that was asked for with a place. */
  readonly folders?: ReadonlyArray<string> | undefined
  /** Tells the caller that asked for the download under which id it is listed. */
  readonly listed?: ((id: string) => void) | undefined
  readonly events: Stream.Stream<DownloadEvent>
  /** Must be called before the handler of the download returns. */
  readonly saveTo: (path: string) => void
  readonly state: () => DownloadState
  readonly receivedBytes: () => number
  /** 0 while the size is not announced. */
  readonly totalBytes: () => number
  readonly pause: () => void
  readonly resume: () => void
  readonly cancel: () => void
}
