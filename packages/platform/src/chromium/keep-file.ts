import { readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"

const holds = (path: string, text: string): boolean => {
  try {
    return readFileSync(path, "utf8") === text
  } catch {
    return false
  }
}

/** A user who copies files by hand can leave a folder where a file belongs. */
const moveFolderAside = (path: string): void => {
  if (statSync(path, { throwIfNoEntry: false })?.isDirectory()) renameSync(path, `${path}.set-aside-${Date.now()}`)
}

/** Makes a file hold the text. A full disk or a sudden end leaves it as it was, and one that is right needs no space. */
export const keepFile = (path: string, text: string, mode = 0o600): void => {
  if (holds(path, text)) return
  const next = `${path}.next`
  try {
    writeFileSync(next, text, { mode, flush: true })
    moveFolderAside(path)
    renameSync(next, path)
  } finally {
    rmSync(next, { force: true })
  }
}
