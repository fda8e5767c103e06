import type { DownloadsForExtensions } from "@ferrune/engine"
import type { DownloadId } from "@ferrune/protocol"
import type { Effect } from "effect"
import type { ProfileRecord } from "../../core/state/records.ts"
import { downloadFromMemory } from "./download-from-memory.ts"
import type { makeDownloads } from "./downloads.ts"

type List = Effect.Success<ReturnType<typeof makeDownloads>>

/** The downloads of one profile, for its extensions. */
export const forExtensions = (downloads: List, owner: () => ProfileRecord): DownloadsForExtensions => {
  const list = () => downloads.entries().filter(({ profile }) => profile === owner().id)
  const on = (id: string, act: (id: DownloadId) => void) => {
    const found = list().find((download) => download.id === id)
    if (found) act(found.id)
  }

  return {
    list,
    start: ({ url, bytes, path }) => {
      const { id, ...own } = owner()
      const started = Promise.withResolvers<string>()
      const folders = path?.split(/[/\\]/) ?? []
      const request = { name: folders.pop(), folders, listed: started.resolve }
      if (bytes === undefined) own.session.download(url, request)
      else downloads.track(downloadFromMemory(url, bytes, request), id, own.private ? id : null)
      return started.promise
    },
    isThere: (id) => downloads.isThere(id as DownloadId),
    pause: (id) => on(id, downloads.pause),
    resume: (id) => on(id, downloads.resume),
    cancel: (id) => on(id, downloads.cancel),
    open: (id) => on(id, downloads.open),
    reveal: (id) => on(id, downloads.reveal),
    openFolder: downloads.openFolder,
    forget: (id) => on(id, downloads.remove),
    deleteFile: async (id) => {
      const found = list().find((download) => download.id === id)
      if (found) await downloads.deleteFile(found.id)
    },
  }
}
