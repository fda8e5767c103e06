import { setTimeout as wait } from "node:timers/promises"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

const METHODS = new Set(["get", "set", "remove", "clear", "getKeys", "getBytesInUse", "setAccessLevel"])
const AREAS = new Set(["local", "sync", "session", "managed"])

/** A worker that doesn't even start keeps no content script from what is stored. */
const TELLING_WITHIN_MS = 1_000

/** The workers that tell of changes, since content scripts use the storage too. */
const telling = new WeakMap<LoadedExtension, Promise<unknown>>()

export const isStorageHeard = (extension: LoadedExtension): boolean => telling.has(extension)

export const hearStorage = (extension: LoadedExtension): Promise<unknown> => {
  const told = telling.get(extension) ?? extension.send({ _tag: "TellStorage" })
  telling.set(extension, told)
  return told
}

/** Extensions keep secrets where pages can't reach them, not even through their own content scripts. */
const checkAccess = ({ extension, content }: Caller, area: string, method: string): void => {
  if (content === undefined || content.isOwnPage) return
  if (extension.kept.values.closedAreas.includes(area))
    throw new Error("Access to storage is not allowed from this context.")
  if (method === "setAccessLevel") throw new Error("Context cannot set the storage access level")
}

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
export const storageApi = ({ isPrivate }: PartitionContext): ApiFunctions => ({
  "storage.run": async (caller, area: string, method: string, args: ReadonlyArray<unknown>) => {
    if (!METHODS.has(method) || !AREAS.has(area)) throw new Error(`storage.${area}.${method} is not available`)
    checkAccess(caller, area, method)
    const { extension } = caller
    // A script that reads mostly wants to hear of what changes from then on.
    await Promise.race([hearStorage(extension), wait(TELLING_WITHIN_MS, undefined, { ref: false })])
    // Where a private profile has it, only the worker knows.
    const found = method === "get" && !isPrivate ? await read(extension, area, args[0]) : undefined
    if (found) return found
    return (await extension.send({ _tag: "Run", path: `storage.${area}.${method}`, args }))?.value
  },
  "storage.setAccess": ({ extension }, area: string, level: string) => {
    const others = extension.kept.values.closedAreas.filter((closed) => closed !== area)
    extension.kept.change({ closedAreas: level === "TRUSTED_CONTEXTS" ? [...others, area] : others })
  },
  "storage.changed": ({ extension, tabs }, changes: object, area: string) => {
    const isClosed = extension.kept.values.closedAreas.includes(area)
    for (const part of tabs.parts()) {
      if (isClosed && !part.isOwnPage) continue
      const names = ["storage.onChanged", `storage.${area}.onChanged`].filter((name) => part.hears(name))
      const events = names.map((name) => ({ name, args: [changes, area] }))
      if (events.length > 0) void part.send({ _tag: "Events", events })
    }
  },
})
