import { randomUUID } from "node:crypto"
import { constants } from "node:fs"
import { lstat, open, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { isMissing } from "../../core/storage/disk.ts"
import { refuse } from "./problem.ts"

export const VAULT = "Vesk Sync"
export const HEADER = "vault-v1"
export const LOCAL = "sync-v1"
export const MAX_BYTES = 16 * 1024 * 1024

/** Others write into the shared folder: a link or a pipe there must lead nowhere and hold nothing up. */
export const read = async (path: string, limit = MAX_BYTES): Promise<Buffer> => {
  await using file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  const found = await file.stat()
  if (!found.isFile() || found.size > limit) refuse("Invalid file")
  return await file.readFile()
}

export const write = async (path: string, bytes: Buffer): Promise<void> => {
  if (bytes.length > MAX_BYTES) refuse("Sync file too large")
  const temp = `${path}.${randomUUID()}.tmp`
  try {
    await writeFile(temp, bytes, { flag: "wx", mode: 0o600, flush: true })
    await rename(temp, path)
  } finally {
    await rm(temp, { force: true })
  }
}

/** A link counts as itself. Fails when it can't be told. */
export const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    (cause) => (isMissing(cause) ? false : Promise.reject(cause)),
  )

/** Whether this device takes part. */
export const configured = (root: string): Promise<boolean> => exists(join(root, LOCAL))
