/*
 * Defines what the downloads layer adds to its model and the messages that its view and its timer
 * send to `update`. The view also sends "PressedOutside" and "ClickedClose", which are not in this
 * union and have no case there.
 */
import type { DownloadId } from "@ferrune/protocol"

export type Own = {
  /** Whether the pointer is taken to be over the card or the bucket. */
  readonly hovered: boolean
}

export type DownloadsMessage =
  | { readonly _tag: "EnteredCard" }
  | { readonly _tag: "LeftCard" }
  | { readonly _tag: "CompletedWaitToClose" }
  | { readonly _tag: "ClickedBucket" }
  | { readonly _tag: "ClickedShowAll" }
  | { readonly _tag: "ClickedOpenFolder" }
  | { readonly _tag: "ClickedDownload"; readonly id: DownloadId }
  | { readonly _tag: "ClickedReveal"; readonly id: DownloadId }
  | { readonly _tag: "ClickedCancel"; readonly id: DownloadId }
  | { readonly _tag: "ClickedRetry"; readonly id: DownloadId }
  | { readonly _tag: "DraggedDownload"; readonly id: DownloadId }
  | { readonly _tag: "BeganDrag" }
  | { readonly _tag: "RightClickedDownload"; readonly id: DownloadId }
