/*
 * Ties the commands for downloads to their actions, passing on the id where there is one. Opening
 * a file or the folder closes the overlay first, while the other commands leave it as it is.
 */
import type { Page } from "@ferrune/engine"
import type { Feature } from "../../core/feature.ts"
import type { DownloadActions } from "./download-actions.ts"

export interface DownloadCommandOptions {
  readonly closeOverlay: () => void
  /** The document that the list stands in. */
  readonly listPage: () => Page
}

export const downloadCommands = (actions: DownloadActions, { closeOverlay, listPage }: DownloadCommandOptions) =>
  ({
    OpenDownload: ({ id }) => {
      closeOverlay()
      actions.open(id)
    },
    RevealDownload: ({ id }) => actions.reveal(id),
    CancelDownload: ({ id }) => actions.cancel(id),
    RetryDownload: ({ id }) => actions.retry(id),
    // The page is looked up at each drag, so it is the one that holds the list at that moment.
    DragDownload: ({ id }) => actions.startDrag(id, listPage()),
    ShowDownloadMenu: ({ id }) => actions.menu(id),
    OpenDownloadsFolder: () => {
      closeOverlay()
      actions.openFolder()
    },
  }) satisfies Feature["commands"]
