import type { ClearedData } from "@ferrune/engine"
import type { PartitionContext } from "../gate/partition-context.ts"
import { checkDataKinds, DATA_KINDS } from "../shared/data-kinds.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Options {
  readonly since?: number
  readonly origins?: ReadonlyArray<string>
  readonly excludeOrigins?: ReadonlyArray<string>
}

const functionOf = (name: string): string => `browsingData.remove${name[0]?.toUpperCase()}${name.slice(1)}`

export const browsingDataApi = ({ profile }: PartitionContext): ApiFunctions => {
  const remove = async ({ data }: Caller, options: Options, names: ReadonlyArray<string>) => {
    const { since = 0, origins, excludeOrigins } = options
    if (excludeOrigins !== undefined) throw new Error("Sites can't be left out in this browser.")
    const kinds = Object.fromEntries(
      names.flatMap((name) => (DATA_KINDS[name] ? [[DATA_KINDS[name], true]] : [])),
    ) as ClearedData
    if (origins === undefined) return profile.clear(kinds, since)
    if (kinds.history || kinds.downloads) throw new Error("At least one data type doesn't support filtering by origin.")
    // What lies in the cache isn't told apart by its site.
    if (kinds.cache) await profile.clear({ cache: true }, since)
    if (kinds.cookies) await Promise.all(origins.map((origin) => data.clear(new URL(origin).origin)))
  }

  const all = Object.fromEntries(Object.keys(DATA_KINDS).map((name) => [name, true]))
  return {
    "browsingData.settings": () => ({ options: { since: 0 }, dataToRemove: all, dataRemovalPermitted: all }),
    "browsingData.remove": (caller, options: Options, wanted: Readonly<Record<string, boolean>>) => {
      checkDataKinds(wanted)
      const names = Object.keys(wanted).filter((name) => wanted[name])
      return remove(caller, options, names)
    },
    ...Object.fromEntries(
      Object.keys(DATA_KINDS).map((name) => [
        functionOf(name),
        (caller: Caller, options: Options) => remove(caller, options, [name]),
      ]),
    ),
  }
}
