import type * as fs from "node:fs"
import { dirname } from "node:path"
import { isFull } from "./disk.ts"

/** What is saved from now on may be lost, or already was not saved. */
export interface Trouble {
  readonly file: string
  readonly isFull: boolean
  readonly isFailing: boolean
}

/** On a full disk, starting takes the room that was set aside, and saving goes on in what is left of it. */
const ALMOST_FULL_BYTES = 16 * 1024 * 1024

/** Tells of each once, and again only after every file could be saved, and there was room on a full disk. */
export const makeTroubleWatch = (disk: Pick<typeof fs, "statfsSync">) => {
  const failing = new Set<string>()
  let current: Trouble | undefined
  let listener: ((trouble: Trouble) => void) | undefined

  const isAlmostFull = (folder: string): boolean => {
    const { bavail, bsize } = disk.statfsSync(folder)
    return bavail * bsize < ALMOST_FULL_BYTES
  }

  const tell = (trouble: Trouble) => {
    if (current && (current.isFailing || !trouble.isFailing)) return
    current = trouble
    listener?.(trouble)
  }

  const approach = (file: string) => tell({ file, isFull: true, isFailing: false })

  return {
    /** The file could be saved, but only in the room that was set aside. */
    approach,
    begin: (file: string, cause: unknown) => {
      failing.add(file)
      tell({ file, isFull: isFull(cause), isFailing: true })
    },
    end: (file: string) => {
      failing.delete(file)
      if (current && failing.size === 0 && !(current.isFull && isAlmostFull(dirname(file)))) current = undefined
    },
    /** Hears of a trouble that began before, too, and of a disk that has hardly any room for the folder. */
    onTrouble: (folder: string, listen: (trouble: Trouble) => void) => {
      listener = listen
      if (current) listen(current)
      else if (isAlmostFull(folder)) approach(folder)
    },
    isFailing: () => failing.size > 0,
  }
}
