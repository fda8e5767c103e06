import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"

const holds = (path: string, text: string): boolean => {
  try {
    return readFileSync(path, "utf8") === text
  } catch {
    return false
  }
}

/** Makes a file hold the text. A full disk or a sudden end leaves it as it was, and one that is right needs no space. */
export const keepFile = (path: string, text: string, mode = 0o600): void => {
  if (holds(path, text)) return
  const next = `${path}.next`
  try {
    writeFileSync(next, text, { mode, flush: true })
    renameSync(next, path)
  } finally {
    rmSync(next, { force: true })
  }
}
