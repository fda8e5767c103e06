import { statfsSync } from "node:fs"
import { dirname } from "node:path"
import type { Cores } from "./cores.ts"
import type { Trouble } from "./storage/trouble.ts"

const textsOf = ({ file, isFull }: Trouble) =>
  isFull
    ? {
        message: "Your disk is full",
        detail:
          "Ferrune can't go on saving your tabs and settings. Free some space, or your latest changes may be lost.",
      }
    : {
        message: "Ferrune can't save your tabs and settings",
        detail: `Nothing can be written in “${dirname(file)}”. Your latest changes may be lost when Ferrune closes.`,
      }

/** On a full disk, starting takes the room that was set aside, and saving goes on in what is left of it. */
const ALMOST_FULL_BYTES = 16 * 1024 * 1024

const isAlmostFull = (folder: string): boolean => {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize < ALMOST_FULL_BYTES
}

export const tellOfSavingTrouble = ({ storage, userData, runFork, window }: Cores): void => {
  const tell = (trouble: Trouble) => void runFork(window.ask({ kind: "Warning", ...textsOf(trouble) }))
  if (isAlmostFull(userData)) tell({ file: userData, isFull: true })
  storage.onTrouble(tell)
}
