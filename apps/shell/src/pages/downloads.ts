/*
 * Ties together the parts that handle a window's downloads and offers what the user can do with
 * them. Arrivals, the list and its changes work on one shared `state`: `entries` is what is
 * listed, and `arriving` holds those still under way, by id. Actions take an id and look the
 * download up anew, so an id that is no longer listed does no harm.
 */
import { Desktop, type HostWindow, type Page, type Session } from "@ferrune/engine"
import { canRetry, type DownloadId, type ProfileId } from "@ferrune/protocol"
import { Clock, Effect, FiberSet } from "effect"
import { Disk } from "../storage/disk.ts"
import { type Admission, makeArrivals, newDownloadId } from "./download-arrivals.ts"
import { makeDownloadChanges } from "./download-changes.ts"
import { type DownloadsState, type ListedDownload, makeDownloadList } from "./download-list.ts"
import { downloadMenu } from "./download-menu.ts"
import { isRisky } from "./download-name.ts"
import { makeDownloadQuestions } from "./download-questions.ts"
import { serveThumbnails } from "./download-thumbnails.ts"
import { restoreDownloads } from "./saved-downloads.ts"

export interface DownloadsOptions {
  readonly window: HostWindow
  readonly onChange: () => void
  /** Called before a choice of the menu that leaves the browser. */
  readonly beforeMenuAction: () => void
  readonly admission?: Admission
  /** Without an id, the shown profile's. */
  readonly sessionOf: (profile?: ProfileId) => Session | undefined
}

/** The window's downloads: what arrives, what is listed, and what the user does with it. */
export const makeDownloads = Effect.fn("makeDownloads")(function* (options: DownloadsOptions) {
  const { window, onChange, beforeMenuAction, admission = () => undefined, sessionOf } = options
  const [desktop, disk, clock] = yield* Effect.all([Desktop, Disk, Clock.Clock])
  // Forks tasks that belong to the scope in which `makeDownloads` runs; they are interrupted when
  // it closes.
  const runFork = yield* FiberSet.makeRuntime<never>()
  // Handed to the other makers as the same object, so `entries` and `arriving` must be read
  // through `state` and not copied out.
  const state: DownloadsState = {
    entries: yield* restoreDownloads(desktop.path("userData")),
    arriving: new Map(),
  }
  const downloads = makeDownloadList(state, yield* makeDownloadChanges(state, window, onChange))
  const questions = yield* makeDownloadQuestions(window)
  const track = yield* makeArrivals(state, downloads, questions, admission)
  const cachedThumbnail = yield* serveThumbnails(downloads.get)

  const isThere = ({ path }: ListedDownload) => disk.existsSync(path)
  const openFolder = () => desktop.openPath(desktop.path("downloads"))
  const removeOne = (id: DownloadId) => downloads.remove((download) => download.id === id)
  // Asks the disk each time, since a completed file may have been moved or deleted since.
  const whole = (id: DownloadId) => {
    const download = downloads.get(id)
    return download?.state === "Completed" && isThere(download) ? download : undefined
  }

  const open = (id: DownloadId) => {
    const download = whole(id)
    if (!download) return
    // The user is asked only when the name looks risky. Refusing leaves the download as it is.
    const consent = isRisky(download.name) ? questions.mayOpen(download) : Effect.succeed(true)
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
    // Checked before anything is removed, so a download whose session can't be found stays in the
    // list.
    if (!download || !session) return
    // The old entry goes before the new download starts, so that the same file isn't listed twice.
    removeOne(id)
    session.download(download.url)
  }

  // The entry is removed only after the file has gone to the trash. If that fails, it stays listed
  // and the failure is logged.
  const trash = ({ id, path }: ListedDownload) =>
    desktop.trash(path).pipe(
      Effect.andThen(Effect.sync(() => removeOne(id))),
      Effect.catchCause((cause) => Effect.logWarning(`Could not trash ${path}`, cause)),
    )

  // Gives a handler for later: `beforeMenuAction` runs when the item is chosen, not when the menu
  // is built.
  const leaving = (action: () => void) => () => {
    beforeMenuAction()
    action()
  }

  const menu = (id: DownloadId) => {
    const download = downloads.get(id)
    if (!download) return
    const items = downloadMenu(download, isThere(download), {
      open: leaving(() => open(id)),
      reveal: leaving(() => reveal(id)),
      retry: () => retry(id),
      // Looked up at the time of the click, since the download may have ended while the menu was
      // open; then nothing happens.
      pause: () => state.arriving.get(id)?.item.pause(),
      resume: () => state.arriving.get(id)?.item.resume(),
      copyLink: () => desktop.writeText(download.url),
      remove: () => removeOne(id),
      trash: () => runFork(trash(download)),
    })
    desktop.popup(items, window)
  }

  return {
    track,
    list: downloads.list,
    // The time itself counts: with 1000, a download started at 1000 goes and one started at 999
    // stays. What is still arriving stays in either case.
    forgetSince: (time: number) =>
      downloads.remove(({ id, startedAt }) => startedAt >= time && !state.arriving.has(id)),
    arriving: () => state.arriving.size,
    privateIds: (): ReadonlySet<DownloadId> =>
      new Set(state.entries.filter(({ privateTo }) => privateTo !== undefined).map(({ id }) => id)),
    forgetPrivate: (profile: ProfileId) => downloads.remove(({ privateTo }) => privateTo === profile),
    /** Lists a file that the browser wrote itself. */
    addFile: (path: string, privateTo: ProfileId | null) => {
      const startedAt = clock.currentTimeMillisUnsafe()
      const id = newDownloadId(startedAt)
      // `privateTo` is left out and not set to null, because `privateIds` takes whatever isn't
      // undefined as private.
      downloads.add({ id, url: "", path, startedAt, ...(privateTo !== null && { privateTo }) })
    },
    open,
    reveal,
    cancel: (id: DownloadId) => state.arriving.get(id)?.cancel(),
    retry,
    openFolder,
    startDrag: (id: DownloadId, page: Page) => {
      // A drag hands over a real file, so one that is incomplete or missing starts none.
      const download = whole(id)
      if (download) page.startDrag(download.path, cachedThumbnail(download))
    },
    menu,
  }
})

export type Downloads = Effect.Success<ReturnType<typeof makeDownloads>>
