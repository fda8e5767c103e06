/*
 * Gives extensions the downloads of a single profile. The list is filtered by the owner's id, and
 * most actions look their download up in it first. A new download runs through the session, or is
 * tracked from memory when its bytes are already there.
 */
import type { DownloadsForExtensions } from "@ferrune/engine"
import type { DownloadId } from "@ferrune/protocol"
import { downloadFromMemory } from "../../../features/downloads/download-from-memory.ts"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

export const downloadsFor = (browser: Cores, owner: () => ProfileRecord): DownloadsForExtensions => {
  const { downloads } = browser
  const list = () => downloads.entries().filter(({ profile }) => profile === owner().id)
  // An id that isn't in the profile's own list is ignored without an error.
  const on = (id: string, act: (id: DownloadId) => void) => {
    const found = list().find((download) => download.id === id)
    if (found) act(found.id)
  }

  return {
    list,
    start: ({ url, bytes, path }) => {
      const { id, ...own } = owner()
      const started = Promise.withResolvers<string>()
      // The last part is the name and the rest are folders: "a/b/c.zip" gives c.zip in a and b.
      // Without a path the name is undefined and the folders are empty.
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
    // Doesn't go through the helper above, which would drop the promise that has to be awaited
    // here.
    deleteFile: async (id) => {
      const found = list().find((download) => download.id === id)
      if (found) await downloads.deleteFile(found.id)
    },
  }
}
