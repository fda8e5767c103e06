/*
 * Reports what an extension holds, asks the user for more and gives up what was granted. A request
 * has its sites normalised, then is compared with what is held and with the manifest, and only
 * after a yes from `approvePermissions` is it stored. Permission names and site patterns share the
 * one `granted` list.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import { covers, plainPattern, withoutPath } from "../shared/match-pattern.ts"
import type { ApiFunctions } from "./api.ts"

interface Permissions {
  readonly permissions?: ReadonlyArray<string>
  readonly origins?: ReadonlyArray<string>
}

/** The user is asked about the very sites that it gets. */
const siteIn = (origin: string): string => {
  const pattern = plainPattern(origin)
  if (pattern === undefined) throw new Error(`Invalid value for origin pattern ${origin}.`)
  return withoutPath(pattern)
}

/**
 * A request for nothing counts as held, since `every` is true of an empty list.
 */
const isHeld = (extension: LoadedExtension, { permissions = [], origins = [] }: Permissions): boolean =>
  permissions.every((permission) => extension.has(permission)) &&
  origins.every((origin) => extension.hosts.some((host) => covers(host, origin)))

export const permissionsApi = ({ handlers }: PartitionContext): ApiFunctions => ({
  "permissions.getAll": ({ extension: { permissions, hosts } }) => ({ permissions, origins: hosts }),
  "permissions.contains": ({ extension }, wanted: Permissions) => isHeld(extension, wanted),
  "permissions.request": async ({ extension }, { permissions = [], origins: wanted = [] }: Permissions) => {
    const origins = wanted.map(siteIn)
    if (isHeld(extension, { permissions, origins })) return true
    const { optional_permissions: named = [], optional_host_permissions: hosts = [] } = extension.manifest
    // Sites may stand among the optional permissions as well as the optional hosts. What is
    // already held counts too, so a request may mix held and new items.
    const isOptional =
      permissions.every((one) => named.includes(one) || extension.has(one)) &&
      origins.every((origin) =>
        [...hosts, ...named, ...extension.hosts].some((host) => covers(withoutPath(host), origin)),
      )
    if (!isOptional) throw new Error("Only permissions specified in the manifest may be requested.")
    const isAllowed = await handlers.approvePermissions(extension, { permissions, host_permissions: origins })
    if (!isAllowed) return false
    // `granted` is read after the user has answered, so what was granted meanwhile stays. The set
    // drops duplicates.
    extension.kept.change({ granted: [...new Set([...extension.kept.values.granted, ...permissions, ...origins])] })
    extension.tell("permissions.onAdded", { permissions, origins })
    return true
  },
  "permissions.remove": ({ extension }, { permissions = [], origins = [] }: Permissions) => {
    const { manifest, kept } = extension
    const sites = origins.map(withoutPath)
    const gone = new Set([...permissions, ...sites])
    // Patterns that differ only in their path count as the same site.
    const isGone = (one: string) => gone.has(withoutPath(one))
    if ([...(manifest.permissions ?? []), ...(manifest.host_permissions ?? [])].some(isGone))
      throw new Error("You cannot remove required permissions.")
    const granted = kept.values.granted.map(withoutPath)
    const left = granted.filter((one) => !gone.has(one))
    // Nothing granted was named, so there is nothing to store or tell, and the answer is still
    // true.
    if (left.length === granted.length) return true
    kept.change({ granted: left })
    // The event names only what was in the list before, not all that the caller asked to remove.
    const wasHeld = (one: string) => granted.includes(one)
    extension.tell("permissions.onRemoved", {
      permissions: permissions.filter(wasHeld),
      origins: sites.filter(wasHeld),
    })
    return true
  },
})
