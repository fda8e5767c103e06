import * as fs from "node:fs"
import { Context } from "effect"

/** The file system under `Storage`. */
export const Disk = Context.Reference<typeof fs>("vesk/Disk", { defaultValue: () => fs })

export const isMissing = (cause: unknown): boolean =>
  cause instanceof Error && "code" in cause && cause.code === "ENOENT"
