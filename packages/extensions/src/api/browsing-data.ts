import type { ClearedData } from "@ferrune/engine"
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Options {
  readonly since?: number
  readonly origins?: ReadonlyArray<string>
  readonly excludeOrigins?: ReadonlyArray<string>
}

/** What each name of Chromium's stands for here. The browser keeps no passwords, no form data and nothing for plug-ins. */
const KINDS: Readonly<Record<string, keyof ClearedData | undefined>> = {
  appcache: undefined,
  cache: "cache",
  cacheStorage: "cookies",
  cookies: "cookies",
  downloads: "downloads",
  fileSystems: "cookies",
  formData: undefined,
  history: "history",
  indexedDB: "cookies",
  localStorage: "cookies",
  passwords: undefined,
  pluginData: undefined,
  serviceWorkers: "cookies",
  webSQL: "cookies",
}

const functionOf = (name: string): string => `browsingData.remove${name[0]?.toUpperCase()}${name.slice(1)}`

export const browsingDataApi = ({ session, profile }: PartitionContext): ApiFunctions => {
  const remove = async ({ since = 0, origins, excludeOrigins }: Options, names: ReadonlyArray<string>) => {
    const unknown = names.find((name) => !Object.hasOwn(KINDS, name))
    if (unknown !== undefined) throw new Error(`Unexpected property: '${unknown}'.`)
    if (excludeOrigins !== undefined) throw new Error("Sites can't be left out in this browser.")
    const kinds = Object.fromEntries(names.flatMap((name) => (KINDS[name] ? [[KINDS[name], true]] : []))) as ClearedData
    if (origins === undefined) return profile.clear(kinds, since)
    if (kinds.history || kinds.downloads || kinds.cache)
      throw new Error("Only what a site stores can be cleared for single origins.")
    await Promise.all(origins.map((origin) => session.clearData(new URL(origin).origin)))
  }

  const all = Object.fromEntries(Object.keys(KINDS).map((name) => [name, true]))
  return {
    "browsingData.settings": () => ({ options: { since: 0 }, dataToRemove: all, dataRemovalPermitted: all }),
    "browsingData.remove": (_, options: Options, wanted: Readonly<Record<string, boolean>>) =>
      remove(
        options,
        Object.keys(wanted).filter((name) => wanted[name]),
      ),
    ...Object.fromEntries(
      Object.keys(KINDS).map((name) => [functionOf(name), (_: unknown, options: Options) => remove(options, [name])]),
    ),
  }
}
