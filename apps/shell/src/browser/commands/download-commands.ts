/*
 * Passes commands about downloads on to `browser.downloads`, mostly by id. Opening a file or the
 * folder closes the overlay first, as the user moves on to another program; the other commands
 * leave it open.
 */
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

export const downloadCommands = (browser: BrowserContext) =>
  ({
    OpenDownloads: ({ anchor, expanded }) => browser.openDownloads(anchor, expanded),
    OpenDownload: ({ id }) => {
      browser.closeOverlay()
      browser.downloads.open(id)
    },
    RevealDownload: ({ id }) => browser.downloads.reveal(id),
    CancelDownload: ({ id }) => browser.downloads.cancel(id),
    RetryDownload: ({ id }) => browser.downloads.retry(id),
    // The drag starts from the overlay's page, looked up when the command arrives.
    DragDownload: ({ id }) => browser.downloads.startDrag(id, browser.overlayView.page),
    ShowDownloadMenu: ({ id }) => browser.downloads.menu(id),
    OpenDownloadsFolder: () => {
      browser.closeOverlay()
      browser.downloads.openFolder()
    },
  }) satisfies Partial<Handlers>
