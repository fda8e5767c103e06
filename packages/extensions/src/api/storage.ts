import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"

const METHODS = new Set(["get", "set", "remove", "clear", "getKeys", "getBytesInUse"])
const AREAS = new Set(["local", "sync", "session", "managed"])

const isText = (value: unknown): value is string => typeof value === "string"

/** As `get` gives it for all keys, for some, or for those of an object with what stands in for missing ones. */
const read = async (extension: LoadedExtension, area: string, wanted: unknown) => {
  if (wanted === null || wanted === undefined) return extension.stored(area)
  const standIns = typeof wanted === "object" && !Array.isArray(wanted) ? wanted : undefined
  const keys = standIns ? Object.keys(standIns) : [wanted].flat()
  if (keys.length === 0 || !keys.every(isText)) return undefined
  const found = await extension.stored(area, keys)
  return found && { ...standIns, ...found }
}

/** Content scripts use the extension's own storage, mostly through its worker. */
export const storageApi = ({ worlds, isPrivate }: PartitionContext): ApiFunctions => ({
  "storage.run": async ({ extension }, area: string, method: string, args: ReadonlyArray<unknown>) => {
    if (!METHODS.has(method) || !AREAS.has(area)) throw new Error(`storage.${area}.${method} is not available`)
    // Where a private profile has it, only the worker knows.
    const found = method === "get" && !isPrivate ? await read(extension, area, args[0]) : undefined
    if (found) return found
    return (await extension.send(["run", ["storage", area, method], args]))?.value
  },
  "storage.changed": ({ extension }, changes: object, area: string) => {
    for (const world of worlds.of(extension)) {
      if (world.listened.has("storage.onChanged"))
        void worlds.send(world, ["event", "storage.onChanged", [changes, area]])
      const own = `storage.${area}.onChanged`
      if (world.listened.has(own)) void worlds.send(world, ["event", own, [changes, area]])
    }
  },
})
