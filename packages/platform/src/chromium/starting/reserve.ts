import { randomBytes } from "node:crypto"
import { rmSync, statfsSync, statSync, truncateSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"

/** Chromium opens no window unless it can write to its databases, so some room is set aside for a start on a full disk. What must be saved on one takes its room from there too. */

const FILE = "reserve"
const RESERVE_BYTES = 8 * 1024 * 1024
const AFTER_START_MS = 5_000

const roomIn = (folder: string): number => {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize
}

const sizeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.size ?? 0

/** Gives the room back when it is needed, and takes it when as much is left besides. */
export const tendReserve = (profileFolder: string): void => {
  const path = join(profileFolder, FILE)
  const room = roomIn(profileFolder)
  if (room < RESERVE_BYTES) rmSync(path, { force: true })
  if (room < 2 * RESERVE_BYTES || sizeOf(path) === RESERVE_BYTES) return
  // Zeros would take no room where files are compressed.
  const take = () =>
    writeFile(path, randomBytes(RESERVE_BYTES)).catch((cause: unknown) => console.error("No room was set aside", cause))
  setTimeout(take, AFTER_START_MS).unref()
}

/** Disks give room in blocks, and folders grow. */
const BESIDE_CONTENT = 64 * 1024

/** Frees room for a file of this size. Answers whether there was any left. */
export const drawOnReserve = (profileFolder: string, bytes: number): boolean => {
  const path = join(profileFolder, FILE)
  const left = sizeOf(path)
  if (left === 0) return false
  truncateSync(path, Math.max(0, left - bytes - BESIDE_CONTENT))
  return true
}
