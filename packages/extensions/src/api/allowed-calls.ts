import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { API } from "../shared/api-table.ts"

/**
 * The extension's own `chrome` lacks what it may not do, but a page that took its process over could ask nevertheless. Fails
 * as the call does then.
 */
export const checkCall = (extension: Pick<LoadedExtension, "has">, name: string): void => {
  const [space = ""] = name.split(".")
  const { needs } = (Object.hasOwn(API, space) && API[space]) || {}
  // Side panels refuse by themselves, with a text of their own.
  if (space !== "sidePanel" && needs?.some((permission) => extension.has(permission)) === false)
    throw new Error(`${name} needs the "${needs[0]}" permission.`)
}
