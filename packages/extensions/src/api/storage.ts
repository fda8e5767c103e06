import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"

const METHODS = new Set(["get", "set", "remove", "clear", "getKeys", "getBytesInUse"])
const AREAS = new Set(["local", "sync", "session", "managed"])

/** Content scripts use the extension's own storage, through its worker. */
export const storageApi = ({ worlds }: PartitionContext): ApiFunctions => ({
  "storage.run": async ({ extension }, area: string, method: string, args: ReadonlyArray<unknown>) => {
    if (!METHODS.has(method) || !AREAS.has(area)) throw new Error(`storage.${area}.${method} is not available`)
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
