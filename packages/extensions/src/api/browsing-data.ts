/*
 * Clears browsing data for extensions, through the profile for history, downloads and cache, and
 * through the caller's data for what sites keep. The general function and those for a single kind
 * all end in remove, which refuses what it can't do before it clears anything.
 */
import type { PartitionContext } from "../gate/partition-context.ts"
import { checkDataKinds, DATA_KINDS, SITE_KINDS } from "../shared/data-kinds.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Options {
  readonly since?: number
  readonly origins?: ReadonlyArray<string>
  readonly excludeOrigins?: ReadonlyArray<string>
  readonly originTypes?: { readonly unprotectedWeb?: boolean; readonly extension?: boolean }
}

/**
 * Turns "cookies" into "browsingData.removeCookies".
 */
const functionOf = (name: string): string => `browsingData.remove${name[0]?.toUpperCase()}${name.slice(1)}`

export const browsingDataApi = ({ profile, clearOwnCookies }: PartitionContext): ApiFunctions => {
  const remove = async ({ data }: Caller, options: Options, names: ReadonlyArray<string>) => {
    // The default applies only when originTypes is missing altogether. Given as {}, it selects no
    // site data.
    const { since = 0, origins, excludeOrigins, originTypes = { unprotectedWeb: true } } = options
    if (excludeOrigins !== undefined) throw new Error("Sites can't be left out in this browser.")
    if (originTypes.extension) throw new Error("What extensions keep can't be cleared in this browser.")
    const has = (name: string) => names.includes(name)
    const [history, downloads] = [has("history"), has("downloads")]
    const kinds = (originTypes.unprotectedWeb ? Object.keys(SITE_KINDS).filter(has) : []) as ReadonlyArray<
      keyof typeof SITE_KINDS
    >
    // These checks must stay ahead of the first clearing, or a refused call would already have
    // deleted something.
    if (origins && (history || downloads))
      throw new Error("At least one data type doesn't support filtering by origin.")
    if (origins && kinds.length > 0 && since > 0)
      throw new Error("What chosen sites keep can't be cleared by its time in this browser.")
    // What lies in the cache isn't told apart by its site.
    await profile.clear({ history, downloads, cache: has("cache") }, since)
    await data.clear(kinds, since, origins)
    // Runs only when cookies are cleared for all sites and all time.
    if (kinds.includes("cookies") && origins === undefined && since <= 0) await clearOwnCookies()
  }

  const all = Object.fromEntries(DATA_KINDS.map((name) => [name, true]))
  return {
    "browsingData.settings": () => ({ options: { since: 0 }, dataToRemove: all, dataRemovalPermitted: all }),
    "browsingData.remove": (caller, options: Options, wanted: Readonly<Record<string, boolean>>) => {
      checkDataKinds(wanted)
      // Kinds given as false are dropped: { cache: true, history: false } leaves ["cache"].
      const names = Object.keys(wanted).filter((name) => wanted[name])
      return remove(caller, options, names)
    },
    ...Object.fromEntries(
      DATA_KINDS.map((name) => [
        functionOf(name),
        (caller: Caller, options: Options) => remove(caller, options, [name]),
      ]),
    ),
  }
}
