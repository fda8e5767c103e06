/*
 * Turns changes to the downloads into a progress bar on the window, a call to publish and a
 * delayed save. A change of the list is published at once and saved after a pause, while mere
 * progress is published on a timer and does not ask for a save. The timers and the saved flag are
 * shared by both paths, and quitting writes what the save timer has not reached.
 */
import { join } from "node:path"
import { Desktop, type HostWindow } from "@ferrune/engine"
import { Effect } from "effect"
import { Storage } from "../../core/storage/storage.ts"
import { makeTimer } from "../../process/timer.ts"
import type { DownloadsState } from "./download-list.ts"
import { savedDownloads } from "./saved-downloads.ts"

const PROGRESS_INTERVAL_MS = 100
const SAVE_DELAY_MS = 500

export interface DownloadChanges {
  /** Publishes and saves the list. */
  readonly changed: () => void
  /** Publishes the progress, at most every 100 ms. */
  readonly progressed: () => void
}

/** Shows how much of all arriving files is there. */
const showProgress = (window: HostWindow, { arriving }: DownloadsState) => {
  if (window.isDestroyed()) return
  const items = [...arriving.values()].map(({ item }) => item)
  const total = items.reduce((bytes, item) => bytes + item.totalBytes(), 0)
  const received = items.reduce((bytes, item) => bytes + item.receivedBytes(), 0)
  // A file of unknown size adds received bytes but no total: 5 of 10 bytes beside 20 unsized ones
  // gives 2.5, which is cut to 1.
  const share = total > 0 ? Math.min(1, received / total) : "Indeterminate"
  window.setProgress(items.length === 0 ? null : share)
}

/** What is to be done when the state of the downloads has changed. */
export const makeDownloadChanges = Effect.fnUntraced(function* (
  state: DownloadsState,
  window: HostWindow,
  publish: () => void,
) {
  const [storage, desktop] = yield* Effect.all([Storage, Desktop])
  const file = join(desktop.path("userData"), savedDownloads.name)
  const [saving, publishing] = yield* Effect.all([makeTimer, makeTimer])
  let isSaved = true

  const textToSave = () => {
    // Set before the write starts, so a change that comes during it resets the flag and is still
    // saved on quitting.
    isSaved = true
    return savedDownloads.write(state.entries.filter(({ privateTo }) => privateTo === undefined))
  }
  // The text is built when the timer runs this, not when it is set, so it holds the latest list.
  const save = Effect.suspend(() => Effect.asVoid(storage.save(file, textToSave())))
  desktop.beforeQuit(() => {
    if (!isSaved) storage.saveNow(file, textToSave())
  })

  return {
    changed: () => {
      isSaved = false
      saving.restart(SAVE_DELAY_MS, save)
      // The publish below already carries the newest progress, so a waiting one would only repeat
      // it.
      publishing.cancel()
      showProgress(window, state)
      publish()
    },
    progressed: () => {
      showProgress(window, state)
      publishing.startIfIdle(PROGRESS_INTERVAL_MS, Effect.sync(publish))
    },
  } satisfies DownloadChanges
})
