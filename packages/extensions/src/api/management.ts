/*
 * Describes the profile's extensions to each other in the form of the `management` calls. All
 * three calls answer through `describe`, which reads the manifest and fills in what it leaves out.
 * The two that reach beyond the caller itself pass `check` first.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

const describe = (extension: LoadedExtension) => {
  const { manifest, nativeId, origin, name, version } = extension
  const { permissions = [], options_page: page, options_ui: inner, icons = {} } = manifest
  const { description = "", homepage_url: home = "", short_name: shortName, version_name: versionName } = manifest
  // The page in `options_ui` wins over the older `options_page`. Either is resolved against the
  // extension's origin below, and without one the address is empty.
  const options = inner?.page ?? page
  return {
    id: nativeId,
    name,
    shortName: shortName === undefined ? name : extension.text(shortName),
    description: extension.text(description),
    version,
    ...(versionName === undefined ? {} : { versionName }),
    mayDisable: true,
    enabled: true,
    type: "extension",
    isApp: false,
    installType: "normal",
    homepageUrl: home,
    offlineEnabled: false,
    optionsUrl: options === undefined ? "" : new URL(options, `${origin}/`).href,
    icons: Object.entries(icons).map(([size, path]) => ({ size: Number(size), url: new URL(path, `${origin}/`).href })),
    permissions: permissions.filter((permission) => !permission.includes("://")),
    hostPermissions: extension.hosts,
  }
}

/** Every extension may know of itself, and with the permission of the profile's others. */
export const managementApi = ({ all }: PartitionContext): ApiFunctions => {
  // Throws before anything is looked up, so without the permission a caller can't learn from the
  // error whether an id exists.
  const check = ({ extension }: Caller, name: string) => {
    if (!extension.has("management")) throw new Error(`management.${name} needs the "management" permission.`)
  }
  return {
    "management.getSelf": ({ extension }) => describe(extension),
    "management.getAll": (caller) => {
      check(caller, "getAll")
      return all().map(describe)
    },
    "management.get": (caller, id: string) => {
      check(caller, "get")
      // Either of an extension's two ids finds it, but the description always carries `nativeId`.
      const extension = all().find((one) => one.nativeId === id || one.id === id)
      if (extension === undefined) throw new Error(`Failed to find extension with id ${id}.`)
      return describe(extension)
    },
  }
}
