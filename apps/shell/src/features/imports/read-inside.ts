import { open, realpath } from "node:fs/promises"
import { isAbsolute, join, relative } from "node:path"

const MAX_BYTES = 4 * 1024 * 1024

/** Reads a file whose path another program names. It must lie in the folder, wherever links lead, and be of a sane size. */
export const readInside = async (folder: string, ...path: ReadonlyArray<string>): Promise<Uint8Array | undefined> => {
  try {
    const [root, file] = await Promise.all([realpath(folder), realpath(join(folder, ...path))])
    const within = relative(root, file)
    if (within.startsWith("..") || isAbsolute(within)) return undefined
    await using handle = await open(file)
    const { size } = await handle.stat()
    return size > MAX_BYTES ? undefined : await handle.readFile()
  } catch {
    // Missing files are usual: an extension may have been removed since.
    return undefined
  }
}
