import { basename } from "node:path"
import type { DownloadHandle } from "@ferrune/engine"
import type { Download, DownloadId, ProfileId } from "@ferrune/protocol"
import type { DownloadChanges } from "./download-changes.ts"
import { MAX_DOWNLOADS, type SavedDownload } from "./saved-downloads.ts"

export interface ListedDownload extends SavedDownload {
  /** The private profile whose page downloaded it: nothing of it is saved. */
  readonly privateTo?: ProfileId
}

export interface Arriving {
  readonly item: DownloadHandle
  /** The path that the file will have. */
  readonly path: string
  readonly cancel: () => void
}

export interface DownloadsState {
  /** The newest first. */
  entries: ReadonlyArray<ListedDownload>
  readonly arriving: Map<DownloadId, Arriving>
}

const bytesOf = (item: DownloadHandle) => ({ receivedBytes: item.receivedBytes(), totalBytes: item.totalBytes() })

const published = ({ id, name, url, state, receivedBytes, totalBytes, startedAt }: ListedDownload): Download => ({
  id,
  name,
  url,
  state,
  receivedBytes,
  totalBytes,
  startedAt,
})

/** The window's list of downloads. */
export const makeDownloadList = (state: DownloadsState, { changed, progressed }: DownloadChanges) => {
  const get = (id: DownloadId) => state.entries.find((entry) => entry.id === id)

  const replace = (id: DownloadId, patch: Partial<ListedDownload>) => {
    state.entries = state.entries.map((entry) => (entry.id === id ? { ...entry, ...patch } : entry))
  }

  return {
    get,
    list: (): ReadonlyArray<Download> => state.entries.map(published),

    add: (download: Omit<ListedDownload, "name" | "state" | "receivedBytes" | "totalBytes">, arriving?: Arriving) => {
      const { id, path } = download
      const progress = arriving
        ? ({ state: "Progressing", ...bytesOf(arriving.item) } as const)
        : ({ state: "Completed", receivedBytes: 0, totalBytes: 0 } as const)
      const added = { ...download, ...progress, name: basename(path) }
      if (arriving) state.arriving.set(id, arriving)
      state.entries = [added, ...state.entries].slice(0, MAX_DOWNLOADS)
      changed()
    },

    update: (id: DownloadId, item: DownloadHandle) => {
      const before = get(id)
      if (!before) return
      const reported = item.state()
      // How it ended counts only once the file has its name.
      const next = reported === "Completed" || reported === "Cancelled" ? before.state : reported
      replace(id, { ...bytesOf(item), state: next })
      if (next === before.state) progressed()
      else changed()
    },

    /** `path` is where a whole file lies now. */
    end: (id: DownloadId, end: "Completed" | "Cancelled" | "Interrupted", path?: string) => {
      const item = state.arriving.get(id)?.item
      if (!item) return
      state.arriving.delete(id)
      replace(id, { ...bytesOf(item), state: end, ...(path !== undefined && { name: basename(path), path }) })
      changed()
    },

    /** Says of one that is not arriving how it stands: it is asked for again, or no more. */
    settle: (id: DownloadId, next: "Progressing" | "Cancelled") => {
      replace(id, { state: next, receivedBytes: 0, totalBytes: 0 })
      changed()
    },

    /** Where the user tried it again, the new download stands in place of the old one; false when that isn't awaited any more. */
    takePlaceOf: (old: DownloadId, id: DownloadId): boolean => {
      const added = get(id)
      if (!added || get(old)?.state !== "Progressing") return false
      const others = state.entries.filter((entry) => entry !== added)
      state.entries = others.map((entry) => (entry.id === old ? added : entry))
      changed()
      return true
    },

    /** Takes downloads off the list, and cancels those that are still arriving. */
    remove: (isGone: (download: ListedDownload) => boolean) => {
      const gone = new Set(state.entries.filter(isGone))
      if (gone.size === 0) return
      state.entries = state.entries.filter((entry) => !gone.has(entry))
      for (const { id } of gone) state.arriving.get(id)?.cancel()
      changed()
    },
  }
}

export type DownloadList = ReturnType<typeof makeDownloadList>
