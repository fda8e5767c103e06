import * as fs from "node:fs"
import { Context } from "effect"

/** The file system under `Storage`. */
export const Disk = Context.Reference<typeof fs>("vesk/Disk", { defaultValue: () => fs })

export const isMissing = (cause: unknown): boolean =>
  cause instanceof Error && "code" in cause && cause.code === "ENOENT"

/** Frees this much of the room that was set aside for a full disk, and answers whether there was any. */
export const DiskReserve = Context.Reference<(bytes: number) => boolean>("vesk/DiskReserve", {
  defaultValue: () => () => false,
})

/** Whether the disk, or the user's share of it, has no room left. */
export const isFull = (cause: unknown): boolean =>
  cause instanceof Error &&
  (("code" in cause && (cause.code === "ENOSPC" || cause.code === "EDQUOT")) || isFull(cause.cause))
