import { Desktop, type HostWindow, type Page, type Session } from "@ferrune/engine"
import { canRetry, DownloadId, type ProfileId } from "@ferrune/protocol"
import { Effect, FiberSet } from "effect"
import { Disk } from "../../core/storage/disk.ts"
import type { DownloadList, DownloadsState, ListedDownload } from "./download-list.ts"
import { downloadMenu } from "./download-menu.ts"
import { isRisky } from "./download-name.ts"
import type { DownloadQuestions } from "./download-questions.ts"

export interface DownloadActionOptions {
  readonly window: HostWindow
  /** Called before the user leaves the browser for another program. */
  readonly closeOverlay: () => void
  /** Without an id, the shown profile's. */
  readonly sessionOf: (profile?: ProfileId) => Session | undefined
}

/** What the user does with the listed downloads. */
export const makeDownloadActions = Effect.fnUntraced(function* (
  { window, closeOverlay, sessionOf }: DownloadActionOptions,
  state: DownloadsState,
  downloads: DownloadList,
  { mayOpen }: DownloadQuestions,
  thumbnailOf: (download: ListedDownload) => Uint8Array | undefined,
) {
  const [desktop, disk] = yield* Effect.all([Desktop, Disk])
  const runFork = yield* FiberSet.makeRuntime<never>()

  const isThere = ({ path }: ListedDownload) => disk.existsSync(path)
  const openFolder = () => desktop.openPath(desktop.path("downloads"))
  const remove = (id: DownloadId) => downloads.remove((download) => download.id === id)
  const whole = (id: DownloadId) => {
    const download = downloads.get(id)
    return download?.state === "Completed" && isThere(download) ? download : undefined
  }

  const open = (id: DownloadId) => {
    const download = whole(id)
    if (!download) return
    const consent = isRisky(download.name) ? mayOpen(download) : Effect.succeed(true)
    runFork(Effect.map(consent, (opens) => opens && desktop.openPath(download.path)))
  }

  const reveal = (id: DownloadId) => {
    const download = downloads.get(id)
    if (download && isThere(download)) desktop.reveal(download.path)
    else openFolder()
  }

  const retry = (id: DownloadId) => {
    const download = downloads.get(id)
    const session = download && canRetry(download) ? sessionOf(download.profile) : undefined
    if (!download || !session) return
    downloads.settle(id, "Progressing")
    session.download(download.url, {
      listed: (listed) => {
        const next = DownloadId.make(listed)
        if (!downloads.takePlaceOf(id, next)) remove(next)
      },
    })
  }

  const cancel = (id: DownloadId) => {
    const arriving = state.arriving.get(id)
    if (arriving) arriving.cancel()
    else if (downloads.get(id)?.state === "Progressing") downloads.settle(id, "Cancelled")
  }

  const trash = ({ id, path }: ListedDownload) =>
    desktop.trash(path).pipe(
      Effect.andThen(Effect.sync(() => remove(id))),
      Effect.catchCause((cause) => Effect.logWarning(`Could not trash ${path}`, cause)),
    )

  const leaving = (action: (id: DownloadId) => void, id: DownloadId) => () => {
    closeOverlay()
    action(id)
  }

  const pause = (id: DownloadId) => state.arriving.get(id)?.item.pause()
  const resume = (id: DownloadId) => state.arriving.get(id)?.item.resume()

  const menu = (id: DownloadId) => {
    const download = downloads.get(id)
    if (!download) return
    const items = downloadMenu(download, isThere(download), {
      open: leaving(open, id),
      reveal: leaving(reveal, id),
      retry: () => retry(id),
      pause: () => pause(id),
      resume: () => resume(id),
      copyLink: () => desktop.writeText(download.url),
      remove: () => remove(id),
      trash: () => runFork(trash(download)),
    })
    desktop.popup(items, window)
  }

  return {
    open,
    reveal,
    cancel,
    retry,
    pause,
    resume,
    remove,
    isThere: (id: DownloadId) => whole(id) !== undefined,
    deleteFile: async (id: DownloadId) => {
      const download = whole(id)
      if (download) await disk.promises.rm(download.path, { force: true })
    },
    openFolder,
    startDrag: (id: DownloadId, page: Page) => {
      const download = whole(id)
      if (download) page.startDrag(download.path, thumbnailOf(download))
    },
    menu,
  }
})

export type DownloadActions = Effect.Success<ReturnType<typeof makeDownloadActions>>
