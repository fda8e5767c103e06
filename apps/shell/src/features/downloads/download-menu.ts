/*
 * Builds the context menu of one download from its state and from whether its file is still there.
 * Retry, Pause and Resume are left out where they don't apply, while Open, Copy Download Link and
 * Move to Trash stay visible but disabled. The entries only call the given actions.
 */
import type { MenuItem } from "@ferrune/engine"
import { canRetry } from "@ferrune/protocol"
import type { ListedDownload } from "./download-list.ts"

interface DownloadMenuActions {
  readonly open: () => void
  readonly reveal: () => void
  readonly retry: () => void
  readonly copyLink: () => void
  readonly remove: () => void
  readonly trash: () => void
  readonly pause: () => void
  readonly resume: () => void
}

const SEPARATOR: MenuItem = { _tag: "Separator" }

const item = (label: string, run: () => void, enabled = true): MenuItem => ({ _tag: "Action", label, run, enabled })

/** `isThere` tells whether the download's file lies where it was saved. */
export const downloadMenu = (
  download: ListedDownload,
  isThere: boolean,
  actions: DownloadMenuActions,
): ReadonlyArray<MenuItem> => {
  // Both conditions count: a completed download whose file was moved away can still be revealed or
  // removed from the list, but not opened or trashed.
  const canOpen = download.state === "Completed" && isThere
  return [
    item("Open", actions.open, canOpen),
    item(process.platform === "darwin" ? "Show in Finder" : "Show in Folder", actions.reveal),
    ...(canRetry(download) ? [item("Retry Download", actions.retry)] : []),
    ...(download.state === "Progressing" ? [item("Pause Download", actions.pause)] : []),
    ...(download.state === "Paused" ? [item("Resume Download", actions.resume)] : []),
    SEPARATOR,
    item("Copy Download Link", actions.copyLink, download.url !== ""),
    SEPARATOR,
    item("Remove from List", actions.remove),
    item("Move to Trash", actions.trash, canOpen),
  ]
}
