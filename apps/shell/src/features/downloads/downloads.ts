import { Desktop } from "@ferrune/engine"
import type { DownloadId, ProfileId } from "@ferrune/protocol"
import { Clock, Effect } from "effect"
import { type DownloadActionOptions, makeDownloadActions } from "./download-actions.ts"
import { type Admission, makeArrivals, newDownloadId } from "./download-arrivals.ts"
import { makeDownloadChanges } from "./download-changes.ts"
import { type DownloadCommandOptions, downloadCommands } from "./download-commands.ts"
import { type DownloadsState, makeDownloadList } from "./download-list.ts"
import { makeDownloadQuestions } from "./download-questions.ts"
import { serveThumbnails } from "./download-thumbnails.ts"
import { restoreDownloads } from "./saved-downloads.ts"

export interface DownloadsOptions extends DownloadActionOptions, DownloadCommandOptions {
  readonly onChange: () => void
  readonly admission?: Admission
}

/** The window's downloads: what arrives, what is listed, and what the user does with it. */
export const makeDownloads = Effect.fn("makeDownloads")(function* (options: DownloadsOptions) {
  const entries = yield* restoreDownloads((yield* Desktop).path("userData"))
  const state: DownloadsState = { entries, arriving: new Map() }
  const downloads = makeDownloadList(state, yield* makeDownloadChanges(state, options.window, options.onChange))
  const questions = yield* makeDownloadQuestions(options.window)
  const thumbnailOf = yield* serveThumbnails(downloads.get)
  const actions = yield* makeDownloadActions(options, state, downloads, questions, thumbnailOf)
  const clock = yield* Clock.Clock

  return {
    list: downloads.list,
    /** With the profile and the path of each. */
    entries: () => state.entries,
    track: yield* makeArrivals(state, downloads, questions, options.admission ?? (() => undefined)),
    /** Takes off the list what began since then and has ended. */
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
      downloads.add({ id, url: "", path, startedAt, ...(privateTo !== null && { privateTo }) })
    },
    ...actions,
    commands: downloadCommands(actions, options),
    state: () => ({ downloads: downloads.list() }),
  }
})

export type Downloads = Effect.Success<ReturnType<typeof makeDownloads>>
