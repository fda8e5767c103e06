import { realpath } from "node:fs/promises"
import { join, relative, sep } from "node:path"

/** Where a file of an extension lies, links followed. Nothing when it isn't there or isn't inside the folder. */
export const innerFile = async (folder: string, path: string): Promise<string | undefined> => {
  try {
    const [root, file] = await Promise.all([realpath(folder), realpath(join(folder, path.replace(/[?#].*$/s, "")))])
    const inner = relative(root, file)
    return inner === "" || inner === ".." || inner.startsWith(`..${sep}`) || inner.startsWith(sep) ? undefined : file
  } catch {
    return undefined
  }
}
