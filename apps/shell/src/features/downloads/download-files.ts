import type * as fs from "node:fs"
import { dirname, join } from "node:path"
import type { DownloadId } from "@ferrune/protocol"
import { freeName } from "../../process/free-name.ts"

/** Where a file arrives. It gets its name when it is whole and the user wants it. */
export const arrivalPath = (folder: string, id: DownloadId): string => join(folder, `Unconfirmed ${id}.crdownload`)

/** Removes the empty file that kept the place of a download when the browser ended. */
export const removeUnusedArrival = async (disk: typeof fs, path: string, id: DownloadId): Promise<void> => {
  const arrival = arrivalPath(dirname(path), id)
  const known = await disk.promises.lstat(arrival).catch(() => undefined)
  if (known?.size === 0) await disk.promises.rm(arrival, { force: true })
}

const isFileThere = (cause: unknown) => cause instanceof Error && "code" in cause && cause.code === "EEXIST"

/**
 * Moves a file to the first free form of its name and gives its new path. The name is first taken with an empty file,
 * so that a file that another program makes at the same moment is never replaced.
 */
export const moveToFreeName = async (
  disk: typeof fs,
  from: string,
  name: string,
  isTaken: (name: string) => boolean,
): Promise<string> => {
  const refused = new Set<string>()
  for (;;) {
    const free = freeName(name, (other) => refused.has(other) || isTaken(other))
    const path = join(dirname(from), free)
    try {
      await disk.promises.writeFile(path, "", { flag: "wx" })
    } catch (cause) {
      if (!isFileThere(cause)) throw cause
      refused.add(free)
      continue
    }
    try {
      await disk.promises.rename(from, path)
      return path
    } catch (cause) {
      await disk.promises.rm(path, { force: true })
      throw cause
    }
  }
}
