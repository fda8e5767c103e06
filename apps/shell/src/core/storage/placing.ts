import type * as fs from "node:fs"
import { dirname } from "node:path"
import { Schema } from "effect"
import { backupOf, setAsideOf, tempOf } from "./recovery.ts"

class NotRenamed extends Schema.TaggedError<NotRenamed>()("NotRenamed", { cause: Schema.Defect() }) {}

const OWNER_ONLY = 0o600

export interface Placement {
  readonly file: string
  readonly turn: number
  readonly backup: boolean
}

interface Outcome {
  readonly placed: (placement: Placement) => void
  /** Answers whether there is room now, though perhaps not for long. */
  readonly refused: (placement: Placement, cause: unknown, bytes: number) => boolean
  readonly failed: (placement: Placement, cause: unknown) => void
}

/** Puts whole files in place. Of several writes of one file the one asked for last stays, however late the others end. */
export const makePlacing = (disk: typeof fs, { placed, refused, failed }: Outcome) => {
  const landed = new Map<string, number>()
  let asked = 0

  const keepPrevious = (file: string) => {
    if (!disk.existsSync(file)) return
    const backup = backupOf(file)
    if (disk.statSync(backup, { throwIfNoEntry: false })?.isDirectory()) {
      disk.renameSync(backup, setAsideOf(file, Date.now()))
    }
    disk.rmSync(backup, { force: true })
    try {
      disk.linkSync(file, backup)
    } catch {
      disk.copyFileSync(file, backup)
    }
  }

  // Without a pause between its steps, so that `placeNow` can't land between them.
  const commit = ({ file, turn, backup }: Placement, temp: string) => {
    if ((landed.get(file) ?? 0) > turn) return disk.rmSync(temp, { force: true })
    try {
      if (backup) keepPrevious(file)
      disk.renameSync(temp, file)
    } catch (cause) {
      throw new NotRenamed({ cause })
    }
    landed.set(file, turn)
  }

  const write = async (placement: Placement, data: string | Uint8Array) => {
    const temp = tempOf(placement.file)
    try {
      const handle = await disk.promises.open(temp, "wx", OWNER_ONLY)
      try {
        await handle.writeFile(data)
        await handle.sync()
      } finally {
        await handle.close()
      }
      commit(placement, temp)
    } catch (cause) {
      await disk.promises.rm(temp, { force: true }).catch(() => {})
      throw cause
    }
  }

  const writeNow = (placement: Placement, data: string | Uint8Array) => {
    const temp = tempOf(placement.file)
    try {
      writeDurablySync(disk, temp, data)
      commit(placement, temp)
    } catch (cause) {
      removeQuietly(disk, temp)
      throw cause
    }
    syncFolder(disk, dirname(placement.file))
  }

  const recover = (placement: Placement, data: string | Uint8Array, refusal: unknown) => {
    try {
      if (!refused(placement, refusal, Buffer.byteLength(data))) throw refusal
      writeNow(placement, data)
      placed(placement)
    } catch (cause) {
      failed(placement, cause)
      throw cause
    }
  }

  const place = async (placement: Placement, data: string | Uint8Array) => {
    try {
      await write(placement, data)
      placed(placement)
    } catch (cause) {
      recover(placement, data, cause)
    }
  }

  const placeNow = (placement: Placement, text: string) => {
    try {
      writeNow(placement, text)
      placed(placement)
    } catch (cause) {
      recover(placement, text, cause)
    }
  }

  return { ask: () => ++asked, place, placeNow }
}

const writeDurablySync = (disk: typeof fs, file: string, data: string | Uint8Array) => {
  const descriptor = disk.openSync(file, "wx", OWNER_ONLY)
  try {
    disk.writeFileSync(descriptor, data)
    disk.fsyncSync(descriptor)
  } finally {
    disk.closeSync(descriptor)
  }
}

const removeQuietly = (disk: typeof fs, file: string) => {
  try {
    disk.rmSync(file, { force: true })
  } catch {
    // The next load sweeps it.
  }
}

/** Makes a rename outlast a power cut. Not every system opens folders; there the rename is durable by itself. */
const syncFolder = (disk: typeof fs, folder: string) => {
  let descriptor: number | undefined
  try {
    descriptor = disk.openSync(folder, "r")
    disk.fsyncSync(descriptor)
  } catch {
    // The content is in place either way.
  } finally {
    if (descriptor !== undefined) disk.closeSync(descriptor)
  }
}
